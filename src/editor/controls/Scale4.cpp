/*
 * Draws a curve of four points and lets the user drag them, with one curve for the played key and
 * one for the velocity. Both live in a single block of 16 bytes, which is the lasting state:
 * drawing, pressing and dragging decode the shown half into a ScaleCurve, and a drag encodes it
 * again and sends the whole block through port 0. A press has to pick a point before a drag does
 * anything. The picked index and the unrounded place of the point carry over from one drag event
 * to the next.
 */
#include "editor/controls/Scale4.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int blockKinds[] = {0x304}, meterKinds[] = {AM_Param_Meter};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Scale", blockKinds}, {1, "Meter", meterKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Dot", "Line", "Text", "SelectDot", "Meter"};
// These index `colourSlots`, so both lists must keep the same order.
enum { k_Background, k_Border, k_Dot, k_Line };
constexpr const char* graphicSlots[] = {"Background"};

// Stored backwards, as getByte reads it: the inputs rise as 48, 64, 80, 96, and each of them gives
// 127.
constexpr uint8_t newCurve[8] = {96, 80, 64, 48, 127, 127, 127, 127};
constexpr float margin = 5, reach = 7;     // units
constexpr int firstKey = 20, numKeys = 90; // of the plot
// Limits for a dragged point, one key inside either end of the plot, which spans keys 20 to 110.
constexpr int lowestKey = 21, highestKey = 109;
constexpr const char* noteNames[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};

} // namespace

// --- The curve

/// In a word, whose highest byte comes last.
static int getByte(int point) {
    // Point 0 is in byte 3 and point 3 in byte 0.
    return ScaleCurve::k_NumPoints - 1 - point;
}

ScaleCurve ScaleCurve::read(const uint8_t* bytes) {
    ScaleCurve curve;
    // The mask drops the top bit, so no byte can give a number above 127.
    for (int i = 0; i < k_NumPoints; i++)
        curve.points[i] = {bytes[getByte(i)] & 0x7F, bytes[getByte(i) + k_NumPoints] & 0x7F};
    return curve;
}

void ScaleCurve::write(uint8_t* bytes) const {
    for (int i = 0; i < k_NumPoints; i++) {
        bytes[getByte(i)] = static_cast<uint8_t>(points[i].x);
        bytes[getByte(i) + k_NumPoints] = static_cast<uint8_t>(points[i].y);
    }
}

// Stores the point, then swaps it past its neighbours until `x` rises again; at most one of the
// two loops does anything. Points with equal `x` don't change places. With inputs 48, 64, 80, 96,
// moving index 0 to 70 passes only 64 and answers 1.
int ScaleCurve::move(int index, Point to) {
    points[index] = to;
    for (; index < k_NumPoints - 1 && points[index + 1].x < to.x; index++)
        std::swap(points[index], points[index + 1]);
    for (; index > 0 && points[index - 1].x > to.x; index--)
        std::swap(points[index], points[index - 1]);
    return index;
}

// --- The control

const AM_ControlTypeInfo AM_View_Scale4::typeInfo = {"Scale4", 132, 68, 0, createControlOf<AM_View_Scale4>};

AM_View_Scale4::AM_View_Scale4(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Scale4");
    for (size_t i = 0; i < curveBlock.size(); i++)
        curveBlock[i] = newCurve[i % k_CurveSize];
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

void AM_View_Scale4::setParameterValue(int port, const AM_ParameterValue& newValue) {
    // A block of fewer than 16 bytes replaces only the beginning and leaves the rest as it was; a
    // longer one is cut off.
    if (port == 0)
        std::copy_n(newValue.bytes().begin(), std::min(newValue.bytes().size(), curveBlock.size()), curveBlock.begin());
    AM_ViewControl::setParameterValue(port, newValue);
}

void AM_View_Scale4::sendParameterValue(int port, const AM_ParameterValue& newValue) {
    if (const AM_ParamInfo* const parameter = getParamInfo(port))
        getViewMan()->setParameter(*parameter, newValue);
    showPoint();
}

/// The selected one, in the info line.
void AM_View_Scale4::showPoint() {
    const AM_ParamInfo* const parameter = getParamInfo(0);
    if (!parameter || selectedPoint < 0)
        return;
    // Key 60 reads as C2, since 60 % 12 is 0 and 60 / 12 - 3 is 2.
    const auto [x, y] = getCurve().points[selectedPoint];
    getViewMan()->showInfo(*parameter, forVelocity ? "Velocity Scale" : "Key Scale",
                           forVelocity ? AM_STD::formatText("Vel%d -> %d", x, y)
                                       : AM_STD::formatText("%s%d -> %d", noteNames[x % 12], x / 12 - 3, y));
}

void AM_View_Scale4::sendBlock() {
    setPortValue(0, AM_ParameterValue(curveBlock.data(), curveBlock.size()));
}

AM_Rect AM_View_Scale4::getPlot() const {
    return {bounds.x + margin, bounds.y + margin, bounds.width - 2 * margin, bounds.height - 2 * margin};
}

AM_Vec2 AM_View_Scale4::getPosition(ScaleCurve::Point point) const {
    const AM_Rect plot = getPlot();
    // Keys outside the plot are drawn at its edge. Key 65 lies in the middle: 45 of 90.
    const int key = std::clamp(point.x - firstKey, 0, numKeys);
    const float part = forVelocity ? static_cast<float>(point.x) / 127 : static_cast<float>(key) / numKeys;
    return {plot.x + part * plot.width, plot.y + (1 - static_cast<float>(point.y) / 127) * plot.height};
}

// --- What the user does

bool AM_View_Scale4::mouseDown(AM_Point point, int) {
    lastPoint = point;
    selectedPoint = -1;
    // A point exactly this far away still counts. If none is near enough, the press is refused and
    // no point stays selected.
    float nearest = reach;
    const ScaleCurve curve = getCurve();
    for (int i = ScaleCurve::k_NumPoints - 1; i >= 0; i--) // the first of equally near ones
        if (const float distance = (getPosition(curve.points[i]) - point).length(); distance <= nearest) {
            nearest = distance;
            selectedPoint = i;
        }
    if (selectedPoint < 0)
        return false;
    pointPos = getPosition(curve.points[selectedPoint]);
    showPoint();
    return true;
}

void AM_View_Scale4::mouseDrag(AM_Point point) {
    const AM_Rect plot = getPlot();
    if (selectedPoint < 0 || plot.isEmpty() || point == lastPoint)
        return;
    // The place adds up unrounded and unlimited. Otherwise moves smaller than one step would be
    // lost, and a pointer coming back from outside the plot would move the point too early.
    pointPos = pointPos + (point - lastPoint);
    lastPoint = point;
    // The part is limited before it is rounded, so that a pointer far outside can't give a number
    // too large for an int.
    const auto toStep = [](float part, int steps) {
        return static_cast<int>(std::lround(std::clamp(part, -1.f, 2.f) * static_cast<float>(steps)));
    };
    const float x = (pointPos.x - plot.x) / plot.width, y = (pointPos.y - plot.y) / plot.height;
    ScaleCurve curve = getCurve();
    // The point may have passed others, so the selection takes its new index; with the old one,
    // the next drag event would move a neighbour.
    selectedPoint =
        curve.move(selectedPoint, {forVelocity ? std::clamp(toStep(x, 127), 0, 127)
                                               : std::clamp(firstKey + toStep(x, numKeys), lowestKey, highestKey),
                                   std::clamp(127 - toStep(y, 127), 0, 127)});
    // Only the shown half is rewritten, though sendBlock sends both.
    curve.write(&curveBlock[forVelocity ? k_CurveSize : 0]);
    sendBlock();
}

void AM_View_Scale4::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("secondary", forVelocity);
}

// --- Drawing and the skin

void AM_View_Scale4::draw(AM_Context& context) {
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    paintGraphic(*this, context, 0, 1);

    const AM_Rect plot = getPlot();
    const ScaleCurve curve = getCurve();
    if (const AM_Colour* const colour = getColour(k_Line)) {
        context.setPaintColour(colour);
        // The curve is continued level to both edges of the plot, at the output of the first and
        // of the last point.
        AM_Vec2 from = {plot.x, getPosition(curve.points[0]).y};
        for (const ScaleCurve::Point point : curve.points)
            context.drawLine(std::exchange(from, getPosition(point)), getPosition(point), 1);
        context.drawLine(from, {plot.x + plot.width, from.y}, 1);
    }
    for (const ScaleCurve::Point point : curve.points) {
        // Whole coordinates keep the dot sharp: a point at 10.7 fills 8 to 13, with pixel 10 in
        // the middle.
        const AM_Vec2 place = getPosition(point);
        fillWithColour(*this, context, k_Dot, {std::trunc(place.x) - 2, std::trunc(place.y) - 2, 5, 5});
    }
}

void AM_View_Scale4::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.push_back({"scaleVal", &forVelocity, false});
}
