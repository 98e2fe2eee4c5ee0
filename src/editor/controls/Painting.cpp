#include "editor/controls/Painting.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"

#include <cmath>

void paintGraphic(AM_ViewControl& control, AM_Context& context, int slot, float value) {
    if (AM_Graphic* const graphic = control.getGraphic(slot))
        graphic->drawDefault(context, control.getBounds(), value);
}

void fillWithColour(AM_ViewControl& control, AM_Context& context, int slot, const AM_Rect& rect) {
    if (const AM_Colour* const colour = control.getColour(slot)) {
        context.setPaintColour(colour);
        context.fillRect(rect);
    }
}

void frameWithColour(AM_ViewControl& control, AM_Context& context, int slot) {
    if (const AM_Colour* const colour = control.getColour(slot)) {
        const AM_Rect& bounds = control.getBounds();
        context.setPaintColour(colour);
        context.drawRect({bounds.x + 0.5f, bounds.y + 0.5f, bounds.width - 1, bounds.height - 1}, 1);
    }
}

void setTextColour(AM_ViewControl& control, AM_Context& context, int slot) {
    if (const AM_Colour* const colour = control.getColour(slot))
        context.setPaintColour(colour);
    else
        context.setColour(0x000000FFu);
}

AM_Rect getValueBar(const AM_Rect& area, float value, float minimum, float range, bool vertical) {
    if (range == 0)
        return {area.x, area.y, 0, 0};
    const float length = std::fabs(value / range);
    if (vertical) {
        const float zero = area.y + area.height * (1 + minimum / range), height = area.height * length;
        return {area.x, value > 0 ? zero - height : zero, area.width, height};
    }
    const float zero = area.x - area.width * minimum / range, width = area.width * length;
    return {value < 0 ? zero - width : zero, area.y, width, area.height};
}

void showValueText(AM_ViewControl& control, int port, std::string_view text) {
    const AM_ParamInfo* const parameter = control.getParamInfo(port);
    if (!parameter)
        return;
    const AM_ObjectNameRecord* const module = control.getInterface().getModule(parameter->moduleIndex);
    control.getViewMan()->showInfo(0, 1, module ? module->longName : "", parameter->name, text);
}
