/*
 * Edits an angle and a radius with one pointer. A press on the ball moves it freely and sets both
 * parameters, while a press elsewhere turns the angle alone by vertical movement. The press
 * decides which of the two a drag does. Positions come from the values stored by port, for the
 * ball as well as for the meter mark that the timer keeps up to date. Placing and dragging the
 * ball are inverse calculations, so a change to one needs the same change in the other.
 */
#include "editor/controls/RadiusDial.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis}, meterKinds[] = {AM_Param_Meter};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "RadiusDial Angle", valueKinds},
                                                  {1, "RadiusDial Radius", valueKinds},
                                                  {2, "RadiusDial AngleMeter", meterKinds},
                                                  {3, "RadiusDial RadiusMeter", meterKinds}};
enum { k_Angle, k_Radius, k_AngleMeter, k_RadiusMeter };
constexpr const char* graphicSlots[] = {"RadiusDialBackground", "RadiusDialBall", "RadiusDialMeter"};
enum { k_Background, k_Ball, k_Meter };

constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

float chooseSensitivity(float range) {
    // Keeps the pointer's way for a full range similar across parameters. With the factor 0.5 in
    // mouseDrag(), a range of 100 takes 200 units, one of 360 takes 180 and one of 5 takes 250.
    if (range > 320)
        return 4;
    if (range > 190)
        return 3;
    if (range > 130)
        return 2;
    return range < 8 ? 0.04f : range < 16 ? 0.2f : range < 75 ? 0.4f : 1;
}

} // namespace

const AM_ControlTypeInfo AM_View_RadiusDial::typeInfo = {"RadiusDial", 64, 64, 0, createControlOf<AM_View_RadiusDial>};

AM_View_RadiusDial::AM_View_RadiusDial(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("RadiusDial");
    setupControl({.ports = portTable, .graphics = graphicSlots, .wantsTimer = true});
}

void AM_View_RadiusDial::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // A null parameter leaves the last limits in place.
    if (port == k_Angle && parameter) {
        angleMax = parameter->maxValue;
        dragSensitivity = chooseSensitivity(parameter->maxValue - parameter->minValue);
    } else if (port == k_Radius && parameter) {
        radiusMax = parameter->maxValue;
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_RadiusDial::setParameterValue(int port, const AM_ParameterValue& newValue) {
    // Guards the array, which has one cell for each of the four ports.
    if (port >= k_Angle && port <= k_RadiusMeter)
        values[port] = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

void AM_View_RadiusDial::timer() {
    for (const auto& [port, threshold] : {std::pair(k_AngleMeter, 0.01f), std::pair(k_RadiusMeter, 1.f)})
        if (const AM_ParamInfo* const meter = getParamInfo(port)) {
            const AM_ParameterValue now = getInterface().getParameterValue(meter->ParamID);
            // Compared with the value last shown, not the last one read, so a slow drift still
            // shows once it adds up to the threshold.
            if (std::fabs(now.number() - values[port]) > threshold)
                setParameterValue(port, now);
        }
}

/// An angle of 0 lies at half past ten.
AM_Rect AM_View_RadiusDial::getPlace(const AM_Graphic& graphic, float atAngle, float atRadius) const {
    const float width = graphic.getWidth(), height = graphic.getHeight();
    // Angles run clockwise from an eighth of a turn before the top. With a maximum of 100, 12.5
    // points straight up and 37.5 to the right.
    const float turn = angleMax != 0 ? atAngle / angleMax * fullTurn - fullTurn / 8 : 0;
    // At the full radius the graphic just touches the side of the bounds: in a width of 64, one 8
    // wide moves up to 28 from the centre.
    const float distance = radiusMax != 0 ? (bounds.width - width) * 0.5f * atRadius / radiusMax : 0;
    return {bounds.x + (bounds.width - width) / 2 + std::sin(turn) * distance,
            bounds.y + (bounds.height - height) / 2 - std::cos(turn) * distance, width, height};
}

float AM_View_RadiusDial::intoTurn(float value) const {
    // The maximum itself is kept and not wrapped to 0, so both ends of the range can be set.
    if (value >= 0 && value <= angleMax)
        return value;
    // std::fmod keeps the sign of its first argument. With a maximum of 100, -10 stays -10 and
    // becomes 90 below, while 110 gives 10. The maximum must not be 0, which mouseDrag() sees to.
    const float rest = std::fmod(value, angleMax);
    return rest < 0 ? rest + angleMax : rest;
}

bool AM_View_RadiusDial::mouseDown(AM_Point point, int modifiers) {
    pressPoint = point;
    if (modifiers & platform::ModifierSecondary)
        return showParameterMenu(*this, point);
    const AM_Graphic* const ball = getGraphic(k_Ball);
    const AM_Rect place = ball ? getPlace(*ball, values[k_Angle], values[k_Radius]) : AM_Rect{};
    ballDrag = ball && place.contains(point);
    ballCentre = place.getCentre();
    // Without a ball graphic nothing can be hit, and the press turns the angle.
    takeHold(ballDrag ? k_Radius : k_Angle);
    dragStartAngle = values[k_Angle];
    return true;
}

void AM_View_RadiusDial::dragBall(AM_Point point) {
    // The same distance as in getPlace(). The ball graphic must exist, which mouseDrag() checks
    // before each call.
    const float way = (bounds.width - getGraphic(k_Ball)->getWidth()) * 0.5f;
    if (!(way > 0) || point == pressPoint) // a ball in the centre has no angle: it would be lost
        return;
    // The centre follows the pointer even beyond the rim, where only the radius is limited. The
    // ball therefore keeps its place under the pointer when that comes back.
    ballCentre = ballCentre + (point - pressPoint);
    pressPoint = point;
    const AM_Vec2 toCentre = bounds.getCentre() - ballCentre;
    // Undoes getPlace(). For a ball to the right of the centre atan2 gives a quarter turn below
    // zero, so with a maximum of 100 the result is -(-0.25 - 0.125) * 100 = 37.5.
    const float angle = -((std::atan2(toCentre.x, toCentre.y) / fullTurn - 0.125f) * angleMax);
    setPortValue(k_Angle, intoTurn(angle));
    setPortValue(k_Radius, std::min(toCentre.length() / way * radiusMax, radiusMax));
}

void AM_View_RadiusDial::mouseDrag(AM_Point point) {
    if (!(angleMax > 0))
        return;
    if (ballDrag && getGraphic(k_Ball)) {
        dragBall(point);
        return;
    }
    // Counted from the press, so rounding doesn't add up. From 95 of 100, moving 20 up at
    // sensitivity 1 gives 105, which wraps to 5.
    const float angle = intoTurn(dragStartAngle + (pressPoint.y - point.y) * 0.5f * dragSensitivity);
    if (angle != values[k_Angle])
        setPortValue(k_Angle, angle);
}

void AM_View_RadiusDial::draw(AM_Context& context) {
    paintGraphic(*this, context, k_Background, 1);
    if (AM_Graphic* const mark = getGraphic(k_Meter))
        mark->drawDefault(context, getPlace(*mark, values[k_AngleMeter], values[k_RadiusMeter]), 1);
    // Drawn last, so the ball lies over the meter mark where they meet.
    if (AM_Graphic* const ball = getGraphic(k_Ball))
        ball->drawDefault(context, getPlace(*ball, values[k_Angle], values[k_Radius]), 1);
}
