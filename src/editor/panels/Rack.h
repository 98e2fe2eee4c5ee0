#pragma once

#include "editor/core/ViewControl.h"

#include <array>
#include <memory>
#include <string>

/// A scrolling column of panes. Its children belong to units, which are switched on and off by name: the rack stacks
/// the members of those that are on.
class AM_View_Rack final : public AM_ViewControl {
public:
    static constexpr int k_MaxUnits = 32;
    enum UnitCommand { HideUnit, ShowUnit, SelectUnit };

    AM_View_Rack(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;

    // Units are its layers.
    void unitCommand(std::string_view name, int command); // a name that no unit has does nothing
    void selectLayer(int unit) override;
    const char* getLayerName(int unit) const override;
    void createLayer() override;
    /// A mask of -1 makes a unit for the child.
    AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned unitMask, bool relative) override;
    void layoutMembers(); // moves them a step towards their places
    AM_Point getPlaceInSkin(const AM_ViewControl& member) const override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void drawEditOverlay(AM_Context& context) override;
    void drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) override;
    void drawAll(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    enum AutoScroll { NoScroll, IntoView, ToTop };

    int findUnit(std::string_view name) const; // -1 when there is none
    float getHeightBefore(const AM_ViewControl* member) const;
    void select(const std::string& unit);
    void bringIntoView(int unit);
    void scrollTo(float offset);

    std::array<std::string, k_MaxUnits> unitNames;
    unsigned shownUnits = ~0u;
    std::string selectedUnit;
    bool movable = false; // only kept for skins
    bool hideOnInit = false;

    AutoScroll autoScroll = IntoView;
    float contentHeight = 0;           // of the members that show
    float scrollOffset = 0;            // of the first member, 0 or below
    float smoothing = 0.75f;           // how much of a long way members move in a step
    float pressY = 0, pressOffset = 0; // where a drag has begun, and scrollOffset then
};
