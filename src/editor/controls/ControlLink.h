#pragma once

#include "editor/core/ViewControl.h"

#include <array>

/// A handle that moves two other controls at once. With Alt the first one goes the opposite way.
class AM_View_ControlLink final : public AM_ViewControl {
public:
    AM_View_ControlLink(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void setParameterValue(int, const AM_ParameterValue&) override {}

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void timer() override;
    bool isMidiLearnable() const override { return midiLearnable; }
    void collectMidiLearnParameters(std::vector<const AM_ParamInfo*>& list) override;
    void collectPortParameters(ControlMenu& menu) override;
    void buildContextMenu(ControlMenu& menu) override;
    AM_ViewControl* getControlInPoint(AM_Point point) override;
    AM_ViewControl* findControlBelow(); // under the link's centre

    void draw(AM_Context& context) override;
    void drawMidiAssignMarker(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

private:
    template <class Action> void forLinked(const Action& action);
    std::vector<const AM_ParamInfo*> getLinkedParameters(bool knobsOnly) const;

    std::array<ControlRef<AM_ViewControl>, 2> linked;
    std::array<bool, 2> pressAccepted{};
    AM_Point pressPoint = {}, lastPoint = {};
    bool pressed = false, mirrorFirst = false;
    bool midiLearnable = true;
    bool probing = false;    // looks for what lies below
    bool forwarding = false; // what comes back from the linked controls is ignored
    int activeTicks = 0;     // left to show that it works
};
