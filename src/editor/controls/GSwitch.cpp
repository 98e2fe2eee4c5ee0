/*
 * A small control that shows a background and border and opens the appearance menu when pressed.
 * Its constructor declares two ports and then connects them itself to parameters it looks up by
 * name.
 */
#include "editor/controls/GSwitch.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/AppearanceMenu.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "model/ParamInfo.h"

static constexpr int textKinds[] = {AM_Param_Text}, integerKinds[] = {AM_Param_Integer};
static constexpr AM_ControlPortDescriptor portTable[] = {{0, "File", textKinds}, {1, "Scale", integerKinds}};
static constexpr const char* colourSlots[] = {"Background", "Border"};
static constexpr const char* graphicSlots[] = {"GSwitchBackground"};

const AM_ControlTypeInfo AM_View_GSwitch::typeInfo = {"GSwitch", 16, 16, k_LabelBelowLeft,
                                                      createControlOf<AM_View_GSwitch>};

AM_View_GSwitch::AM_View_GSwitch(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("GSwitch");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
    // Comes after setupControl, which hands over the table that describes ports 0 and 1.
    connectParameterPort(0, getInterface().findParameter("PCore", "GFile"));
    connectParameterPort(1, getInterface().findParameter("PCore", "GScale"));
}

// The modifiers are ignored, so a press with any of them opens the same menu. The answer is
// whatever show returns.
bool AM_View_GSwitch::mouseDown(AM_Point point, int) {
    ControlMenu menu(*this, point);
    addAppearanceItems(menu, *getViewMan(), false);
    return menu.show();
}

void AM_View_GSwitch::draw(AM_Context& context) {
    // The numbers index graphicSlots and colourSlots: graphic 0, then colour 0 over it, then
    // colour 1 as the frame. Reordering those tables changes what is painted.
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, 0, bounds);
    frameWithColour(*this, context, 1);
}
