#pragma once

#include "editor/panels/MidiMapWatch.h"
#include "editor/panels/Pane.h"

#include <memory>

/// Lies over the whole editor while controllers are learned: it marks what can be learned, and a click on a control
/// chooses its parameters. The editor knows it by the name "MidiLearnPane".
class AM_View_MidiLearnPane final : public AM_View_Pane {
public:
    AM_View_MidiLearnPane(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_View_MidiLearnPane() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void receiveCom(const char* subject, const char* body) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override;
    void timer() override;

    void draw(AM_Context& context) override;
    void getProperties(PropertyRows& rows) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    struct Shown {
        ControlRef<AM_View_MidiLearnPane> pane;
    };

    AM_ViewControl* findBeneath(AM_Point point);
    bool pressUsable(AM_ViewControl& control, AM_Point point, int modifiers);
    bool learn(AM_ViewControl& control, AM_Point point);
    void refreshSoon(int ticks);
    void collectControls();
    void paintOverlay();

    const std::shared_ptr<Shown> shown;
    ControlList controls; // beneath, as far as they can be reached
    int refreshTicks = 0; // they are collected anew on so many ticks: something is moving
    ControlRef<AM_ViewControl> dragTarget;
    bool linkOverlayHidden = false; // by this pane
    MidiMapWatch mapWatch;

    float clickThroughAlpha = 0.5f; // of the tint over what stays usable
    std::unique_ptr<AM_Context> overlay;
    bool overlayValid = false;
    float overlayAlpha = 0;
};
