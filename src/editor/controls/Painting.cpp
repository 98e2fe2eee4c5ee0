/*
 * Paints what several controls have in common, such as graphics, fills, frames, handles and value
 * bars, and passes parameter texts on. Callers needn't check a slot first, since an empty one is
 * dealt with here. Colours go through the context's current paint, which is set and not put back,
 * so whatever is drawn next must choose its own. Nothing is kept between calls.
 */
#include "editor/controls/Painting.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

// The clip is pushed before it is narrowed, so the destructor's pop brings back the caller's clip
// on every way out of the scope, early returns included.
BoundsClip::BoundsClip(const AM_ViewControl& control, AM_Context& context) : context(context) {
    context.pushClip();
    context.clipTo(control.getBounds());
}

BoundsClip::~BoundsClip() {
    context.popClip();
}

void paintGraphic(AM_ViewControl& control, AM_Context& context, int slot, float value) {
    if (AM_Graphic* const graphic = control.getGraphic(slot))
        graphic->drawDefault(context, control.getBounds(), value);
}

void paintHandle(AM_Context& context, AM_Graphic* handle, AM_Rect way, bool vertical, float position) {
    // The sizes are divisors below. Written as !(x > 0), the test also turns away NaN.
    if (!handle || !(handle->getWidth() > 0) || !(handle->getHeight() > 0))
        return;
    // The handle is scaled to fill the way's breadth and keeps its proportions. One of 20 by 10 on
    // a way 40 wide becomes 20 high. Position 1 puts it at the top, because y grows downwards.
    if (vertical) {
        const float height = handle->getHeight() * way.width / handle->getWidth();
        way.y += (way.height - height) * (1 - position);
        way.height = height;
    } else {
        const float width = handle->getWidth() * way.height / handle->getHeight();
        way.x += (way.width - width) * position;
        way.width = width;
    }
    handle->drawDefault(context, way, position);
}

void fillWithColour(AM_ViewControl& control, AM_Context& context, int slot, const AM_Rect& rect) {
    if (const AM_Colour* const colour = control.getColour(slot)) {
        context.setPaintColour(colour);
        context.fillRect(rect);
    }
}

void frameWithColour(AM_ViewControl& control, AM_Context& context, int slot, float lineWidth) {
    if (const AM_Colour* const colour = control.getColour(slot)) {
        const AM_Rect& bounds = control.getBounds();
        context.setPaintColour(colour);
        // Half a unit inside the bounds on all sides, so a line of width 1 centred on it stays
        // within a BoundsClip.
        context.drawRect({bounds.x + 0.5f, bounds.y + 0.5f, bounds.width - 1, bounds.height - 1}, lineWidth);
    }
}

void setTextColour(AM_ViewControl& control, AM_Context& context, int slot) {
    if (const AM_Colour* const colour = control.getColour(slot))
        context.setPaintColour(colour);
    else
        context.setColour(0x000000FFu);
}

AM_Rect getValueBar(const AM_Rect& area, float value, float minimum, float range, bool vertical, float zero) {
    if (range == 0)
        return {area.x, area.y, 0, 0};
    const auto limit = [&](float place) {
        return std::min(std::max(place, std::min(minimum, minimum + range)), std::max(minimum, minimum + range));
    };
    // With a range from 20 to 120, zero moves to 20 and the bar starts at that end.
    zero = limit(zero);
    const float way = limit(value) - zero, length = std::fabs(way / range);
    if (vertical) {
        const float line = area.y + area.height * (1 + (minimum - zero) / range), height = area.height * length;
        return {area.x, way > 0 ? line - height : line, area.width, height};
    }
    // For -50 to 50 on a width of 100, the zero line lies at 50. A value of 25 gives a bar from 50
    // to 75, and -25 one from 25 to 50.
    const float line = area.x - area.width * (minimum - zero) / range, width = area.width * length;
    return {way < 0 ? line - width : line, area.y, width, area.height};
}

ValueNames nameValues(const AM_ViewControl& control, const AM_ParamInfo& parameter) {
    // The callback refers to the control and the parameter, so it may be called only while both
    // exist.
    return {parameter.minValue, parameter.maxValue,
            [&](float value) { return control.getInterface().getParameterText(parameter.ParamID, value); }};
}

void showValueText(AM_ViewControl& control, int port, std::string_view text) {
    if (const AM_ParamInfo* const parameter = control.getParamInfo(port))
        control.getViewMan()->showInfo(*parameter, parameter->name, text);
}
