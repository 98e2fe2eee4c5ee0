/*
 * Lets the user set two parameters at once by moving a puck over a field, port 0 across and port 1
 * upwards. A press or drag goes through moveTo, which turns the point into a value in the
 * control's own space and passes it to setPortValue if it differs from the one held. Incoming
 * values are converted to that same space by setParameterValue and kept in values, from which
 * getPosition and draw place the puck.
 */
#include "editor/controls/XY.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "X Value", valueKinds}, {1, "Y Value", valueKinds}};
// These are the port numbers of portTable and also the indices into values, so the three must stay
// in step.
enum { k_X, k_Y };
constexpr const char* colourSlots[] = {"Background", "Border", "Value"};
enum { k_Background, k_Border, k_Value };
constexpr const char* graphicSlots[] = {"XYBackground", "XYPuck"};
enum { k_BackGraphic, k_Puck };

constexpr float k_Margin = 3, k_PuckSize = 7; // the field is smaller by the puck

} // namespace

const AM_ControlTypeInfo AM_View_XY::typeInfo = {"XY", 167, 167, 0, createControlOf<AM_View_XY>};

AM_View_XY::AM_View_XY(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("XY");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

void AM_View_XY::setParameterValue(int port, const AM_ParameterValue& newValue) {
    values[port] = curveValue(port, ToControl, newValue.number());
    AM_ViewControl::setParameterValue(port, newValue);
}

float AM_View_XY::getPosition(int port) const {
    // An axis without a parameter rests in the middle.
    return getParamInfo(port) ? normalise(values[port], getMinValue(port), getMaxValue(port)) : 0.5f;
}

void AM_View_XY::moveTo(int port, AM_Point point) {
    if (!getParamInfo(port))
        return;
    // The puck's size is taken off the travel: with a width of 167, a press 83 from the left gives
    // (83 - 3) / (167 - 7) = 0.5. A field no larger than the puck has no travel, and the test
    // keeps the divisor above zero.
    const auto getPlace = [](float distance, float size) {
        return size > k_PuckSize ? std::clamp((distance - k_Margin) / (size - k_PuckSize), 0.f, 1.f) : 0;
    };
    // Points count downwards but the Y value grows upwards, hence the 1 - here and in draw.
    const float position =
        port == k_X ? getPlace(point.x - bounds.x, bounds.width) : 1 - getPlace(point.y - bounds.y, bounds.height);
    const float minimum = getMinValue(port), target = minimum + position * (getMaxValue(port) - minimum);
    if (target != values[port])
        setPortValue(port, target);
}

// --- What the user does

bool AM_View_XY::mouseDown(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierSecondary) {
        ControlMenu menu(*this, point);
        collectPortParameters(menu);
        return menu.show();
    }
    lastPoint = point;
    for (const int port : {k_X, k_Y})
        moveTo(port, point);
    return true;
}

void AM_View_XY::mouseDrag(AM_Point point) {
    const AM_Point last = std::exchange(lastPoint, point);
    // Only an axis along which the pointer moved is set, so a purely horizontal drag leaves the Y
    // parameter alone.
    if (point.x != last.x)
        moveTo(k_X, point);
    if (point.y != last.y)
        moveTo(k_Y, point);
}

void AM_View_XY::mouseDoubleClick(AM_Point, int) {
    // The default is stored in the parameter's terms and needs the same conversion as in
    // setParameterValue.
    for (const int port : {k_X, k_Y})
        if (const AM_ParamInfo* const parameter = getParamInfo(port))
            setPortValue(port, curveValue(port, ToControl, parameter->defaultValue));
}

// --- Drawing

void AM_View_XY::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border, 0.8f);
    paintGraphic(*this, context, k_BackGraphic, 1);

    const float x = getPosition(k_X), y = 1 - getPosition(k_Y);
    if (AM_Graphic* const puck = getGraphic(k_Puck)) {
        // A graphic travels by its own size instead of k_PuckSize, which keeps it inside the
        // bounds at both ends.
        const float width = puck->getWidth(), height = puck->getHeight();
        puck->drawDefault(
            context, {bounds.x + (bounds.width - width) * x, bounds.y + (bounds.height - height) * y, width, height},
            1);
    } else if (const AM_Colour* const colour = getColour(k_Value)) {
        context.setPaintColour(colour);
        context.drawRect({bounds.x + (bounds.width - k_PuckSize) * x + 0.5f,
                          bounds.y + (bounds.height - k_PuckSize) * y + 0.5f, k_PuckSize - 1, k_PuckSize - 1},
                         0.8f);
    }
}
