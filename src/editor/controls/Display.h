#pragma once

#include "editor/controls/FontControl.h"

/// Shows a stepped parameter as the name of its value, or as a frame of a graphic, and offers the values in a menu.
/// A parameter that stands for a target of modulation is set by pulling a beam to the control of that target.
class AM_View_Display final : public AM_FontControl {
public:
    AM_View_Display(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    const AM_ValueMenu* getValueMenu(int port) const override { return port == 0 ? valueMenu : nullptr; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    void setPortValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override;
    void timer() override;
    bool isMidiLearnable() const override { return true; }
    std::span<const ControlRef<AM_ViewControl>> getClientPanes() const override { return {&clientPane, 1}; }
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void drawDisplayPass(AM_Context& context, const AM_Rect& area) override;
    AM_Rect getDisplayBounds() const override { return beamRect; }

    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view text) override;

private:
    int getKind() const; // of the parameter, -1 without one
    float getRange() const { return maxValue - minValue; }
    std::string getValueText() const; // what stands in the display
    void switchClientPane(int layer);
    void stepToNext();
    void copyToSibling(AM_Point point);

    // Menus (Display_menus.cpp)
    bool showValueMenu(AM_Point point, bool withValues, bool withParameterItems);
    bool showTargetMenu(AM_Point point);
    void chooseValue(int value);

    // The beam (Display_beam.cpp)
    void beginBeam(AM_Point point);
    void dragBeam(AM_Point point);
    void endBeam();
    void updateBeamRect(bool replace);
    void drawBeam(AM_Context& context) const;
    void drawBeamEnd(AM_Context& context) const;
    const AM_ParamInfo* getBeamTargetParameter() const;

    ValueNames valueNames;
    const AM_ValueMenu* valueMenu = nullptr; // in place of the names, when there is one
    float minValue = 0, maxValue = 16, defaultValue = 0;
    float currentValue = 0;
    float meterValue = 0, meterMin = 0, meterMax = 1;
    ControlRef<AM_ViewControl> clientPane; // its layer follows the value

    bool dragMode = false; // the range is too wide for a menu
    AM_Point pointer = {}; // of the drag under way
    bool iterate = false;  // a click goes to the next value
    bool invisibleDefault = false;
    bool menuUpsideDown = false, sortMenu = false;
    int normedMouseTravel = 0; // percent of the editor's height for the whole range; 0: a unit for each value

    bool assigningTarget = false; // a beam is being pulled
    AM_Point beamOrigin = {};
    AM_Rect beamRect; // all that it covers
    ControlRef<AM_ViewControl> beamTarget;
    bool linkOverlayWasVisible = false;
};
