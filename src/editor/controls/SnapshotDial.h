#pragma once

#include "editor/core/ViewControl.h"

/// Chooses one of several snapshots of a group of parameters. The engine keeps a copy of each parameter for every
/// snapshot, at equal distances in its list; the controls of the group turn to the copies of the chosen one.
class AM_View_SnapshotDial final : public AM_ViewControl {
public:
    static constexpr int k_MaxEntries = 64;

    AM_View_SnapshotDial(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    std::optional<AM_ParameterValue> getPortParameterData(int port) const override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void timer() override;
    bool hasRoundMarker() const override { return true; }
    bool isMidiLearnable() const override { return true; }
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;
    void settingsChanged() override;

    /// The entry's parameter for a step; 0 when there is none.
    int getStepParameter(int entry, int step) const;

private:
    /// A parameter of the group.
    struct Entry {
        int parameter = -1; // of step 0
        int alias = -1;     // of step 1
        float copied = 0;
        bool isCopied = false;
    };
    int getNumSteps() const { return std::max(static_cast<int>(numSnapSots), 1); }
    bool isOnRing(AM_Point point) const;
    int getStepAt(AM_Point point) const;
    void selectStep(int step);
    void beginDrag(float y);
    void turnTo(float place);
    const AM_ParamInfo* findStepParameter(const Entry& entry, int step) const; // null when it doesn't count
    void copy(int step);
    void paste(int step);
    void interpolate(int start, int end);
    Entry& getEntry(int id);

    std::vector<Entry> entries;
    int currentStep = 0;
    float numSnapSots = 8;  // steps of a full turn
    float position = 0;     // of the dial, in steps
    float meterValue = 0;   // where the engine is
    bool autoSelect = true; // turning the dial selects steps, too
    bool hasScrapBook = false;
    float pressY = 0, lastDragY = 0, pressPosition = 0; // of the drag under way
};
