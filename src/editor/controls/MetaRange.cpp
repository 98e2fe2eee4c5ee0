/*
 * Shows and edits three connected parameters: an upper and a lower offset, and a reference whose
 * value is the number of the target parameter. When the reference changes, setTarget looks the
 * target up and fitOffsets gives both offsets a range that matches it. Drags on the two handles
 * write the offset ports, while a drag on the marker writes the target itself. The timer polls the
 * target and the axis, because neither of them is connected to a port here. The offsets array has
 * entries for the two offset ports only, so code that uses it has to keep the target port out.
 */
#include "editor/controls/MetaRange.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "model/ParamInfo.h"

#include <algorithm>

namespace {

constexpr int offsetKinds[] = {AM_Param_Continuous}, targetKinds[] = {AM_Param_Reference};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "Upper", offsetKinds}, {1, "Lower", offsetKinds}, {2, "Param", targetKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Value", "MetaLine"};
enum { k_Background, k_Border, k_Value, k_MetaLine };
constexpr const char* graphicSlots[] = {"MetaRangeBackground", "MetaRangeUpper", "MetaRangeLower", "MetaUniPolar",
                                        "MetaBiPolar"};
// The graphics for the upper and lower handle, slots 1 and 2, get no name here, since draw paints
// the handles as triangles.
enum { k_BackGraphic, k_UniPolar = 3, k_BiPolar };

constexpr char k_Core[] = "PCore";
constexpr const char* axisNames[] = {"X_1", "Y_1", "X_2", "Y_2", "X_3", "Y_3", "X_4", "Y_4"};
constexpr float k_HandleWidth = 7, k_Reach = 10;

float getDistanceSquared(AM_Point a, AM_Point b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

} // namespace

const AM_ControlTypeInfo AM_View_MetaRange::typeInfo = {"MetaRange", 167, 167, 0, createControlOf<AM_View_MetaRange>};

AM_View_MetaRange::AM_View_MetaRange(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("MetaRange");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

// --- Parameters

void AM_View_MetaRange::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == k_Upper && parameter) {
        // The tens digit of the upper parameter's name picks the axis: ML47 gives 47 / 10 - 1 = 3,
        // which is Y_2. The limits 10 and 89 keep the index within the eight names. Any other name
        // leaves no axis, and then no line is drawn for it.
        int number = 0;
        const bool isSlot = AM_STD::SScanf(parameter->shortName, "ML%d", &number) == 1;
        axis = isSlot && number >= 10 && number < 90 ? getInterface().findParameter(k_Core, axisNames[number / 10 - 1])
                                                     : nullptr;
    }
    if (port != k_Target && parameter)
        offsets[port] = {parameter->minValue, parameter->maxValue, parameter->defaultValue, offsets[port].value};
    AM_ViewControl::connectParameterPort(port, parameter);
    // Comes after the base class has taken the connection, because fitOffsets asks getParamInfo
    // for the parameter.
    if (port != k_Target && parameter && target)
        fitOffsets();
}

void AM_View_MetaRange::setParameterValue(int port, const AM_ParameterValue& newValue) {
    redraw();
    // This value is the number of a parameter and not a position, so it doesn't go into offsets. A
    // negative one means that there is no target.
    if (port == k_Target)
        return setTarget(static_cast<int>(newValue.number()));
    offsets[port].value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

void AM_View_MetaRange::setTarget(int parameter) {
    target = parameter < 0 ? nullptr : getInterface().getParameterInfo(parameter, false);
    if (target)
        targetValue = getInterface().getParameterValue(target->ParamID).number();
    fitOffsets();
}

/// The offsets can move the target through its whole range, and without one through a range of its own.
void AM_View_MetaRange::fitOffsets() {
    // A target from 0 to 127 gives offsets from -127 to 127, and one from -100 to 100 gives -200
    // to 200, enough to get from either end to the other.
    const float range = target ? target->maxValue - target->minValue : 100;
    for (const Port port : {k_Upper, k_Lower}) {
        const AM_ParamInfo* const parameter = getParamInfo(port);
        // The range is set only where it differs, so a parameter that fits already is left alone.
        if (parameter && (parameter->minValue != -range || parameter->maxValue != range)) {
            const AM_ObjectNameRecord* const module = getInterface().getModule(parameter->moduleIndex);
            getInterface().setParameterRange(module ? module->shortId : k_Core, parameter->shortName, -range, range, 0);
        }
        const float value = target && parameter ? getInterface().getParameterValue(parameter->ParamID).number() : 0;
        // A value outside the new range is brought to its nearer end: 150 becomes 127 for a target
        // from 0 to 127. Without a target both handles go to 0, the middle.
        offsets[port] = {-range, range, 0, std::min(std::max(value, -range), range)};
        AM_ViewControl::setParameterValue(port, offsets[port].value);
    }
}

void AM_View_MetaRange::timer() {
    if (!isVisible() || !target)
        return;
    bool hasChanged = false;
    const auto follow = [&](const AM_ParamInfo* parameter, float& shown) {
        // Without a parameter the shown value is compared with itself, so a missing axis causes no
        // redraw.
        const float value = parameter ? getInterface().getParameterValue(parameter->ParamID).number() : shown;
        hasChanged |= value != shown;
        shown = value;
    };
    follow(target, targetValue);
    follow(axis, axisValue);
    if (hasChanged)
        redraw();
}

// --- Geometry

float AM_View_MetaRange::getHandleX(Port port) const {
    // Half a handle stays free at both ends, so that the triangle fits into the box at either
    // limit. With a width of 107 and an offset of 0 between -100 and 100 the handle stands at 3.5
    // + 100 * 0.5 = 53.5, the middle.
    const Offset& offset = offsets[port];
    return bounds.x + k_HandleWidth / 2 +
           (bounds.width - k_HandleWidth) * normalise(offset.value, offset.minimum, offset.maximum);
}

AM_Graphic* AM_View_MetaRange::getMarker() const {
    // The marker for two sides is used when the range is symmetrical around 0. Null without a
    // target, which is why getMarkerRect may use the target without a test of its own.
    return target ? getGraphic(target->maxValue == -target->minValue ? k_BiPolar : k_UniPolar) : nullptr;
}

/// It slides to the left while the target rises.
AM_Rect AM_View_MetaRange::getMarkerRect(const AM_Graphic& marker) const {
    const float width = marker.getWidth(), height = marker.getHeight();
    // At the minimum the left edge of the marker is at the centre of the box, at the maximum its
    // right edge.
    return {bounds.x + bounds.width / 2 - width * normalise(targetValue, target->minValue, target->maxValue),
            bounds.y + (bounds.height - height) / 2, width, height};
}

// --- What the user does

bool AM_View_MetaRange::mouseDown(AM_Point point, int) {
    pressPoint = point;
    // A handle is caught near its base at the top or bottom edge. Both are tested before the
    // marker, which can lie beneath them, and at equal distance the lower one wins.
    const float toUpper = getDistanceSquared(point, {getHandleX(k_Upper), bounds.y});
    const float toLower = getDistanceSquared(point, {getHandleX(k_Lower), bounds.y + bounds.height});
    const AM_Graphic* const marker = getMarker();
    if (std::min(toUpper, toLower) < k_Reach * k_Reach) {
        grab = toUpper < toLower ? Grab::Upper : Grab::Lower;
    } else if (marker && getMarkerRect(*marker).contains(point)) {
        grab = Grab::Target;
        // Reads the value anew, because the one from the last timer call may be out of date and
        // the drag counts from here.
        pressValue = targetValue = getInterface().getParameterValue(target->ParamID).number();
    } else {
        return false;
    }
    return true;
}

void AM_View_MetaRange::mouseDrag(AM_Point point) {
    const float way = bounds.width - k_HandleWidth;
    // Without room to move, the divisions below would have no meaning.
    if (!(way > 0))
        return;
    if (grab == Grab::Target) {
        if (!target || point.x == pressPoint.x)
            return;
        // The drag is relative to the press and reversed, so the marker goes along with the
        // pointer: with a range of 200 and a way of 160, 8 to the right lowers the target by 200 /
        // 160 * 8 = 10.
        const float range = target->maxValue - target->minValue;
        const float value =
            std::min(std::max(pressValue - range / way * (point.x - pressPoint.x), target->minValue), target->maxValue);
        if (value == targetValue)
            return;
        targetValue = value;
        getViewMan()->setParameter(*target, value);
        redraw();
    } else if (grab != Grab::None) {
        const Port port = grab == Grab::Upper ? k_Upper : k_Lower;
        const Offset& offset = offsets[port];
        // Unlike the marker, a handle goes straight to the pointer: a place of 0.75 between -100
        // and 100 gives 50.
        const float place = std::clamp((point.x - (bounds.x + 3)) / way, 0.f, 1.f);
        const float value = offset.minimum + place * (offset.maximum - offset.minimum);
        if (value != offset.value)
            setPortValue(port, value);
    }
}

void AM_View_MetaRange::mouseDoubleClick(AM_Point, int) {
    if (isInEditMode())
        return getViewMan()->startTextInput(this, 31, "", 0, false);
    // Without a target only the defaults make sense, so the shared step is passed over.
    const int step = target ? cycle.load() : 0;
    const float down = target ? target->minValue - targetValue : 0, up = target ? target->maxValue - targetValue : 0;
    // The rows are the defaults, then the whole way down and up, then the two exchanged. For a
    // target from 0 to 100 that stands at 30, the second row is -30 and 70. They are worked out
    // before the first write, so that it can't change the second.
    const float values[3][2] = {{offsets[k_Upper].defaultValue, offsets[k_Lower].defaultValue}, {down, up}, {up, down}};
    setPortValue(k_Upper, values[step][k_Upper]);
    setPortValue(k_Lower, values[step][k_Lower]);
    cycle = (step + 1) % 3;
}

void AM_View_MetaRange::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    if (message != AM_Message_TextInputEnded || number != 0 || !isInEditMode())
        return AM_ViewControl::receiveMessage(sender, message, number, data);
    // Stays 0 when no number is read, and connectSlot turns 0 away.
    int slot = 0;
    AM_STD::scanInt(static_cast<const char*>(data), &slot);
    connectSlot(slot);
}

/// The tens are the axis, the ones its target.
void AM_View_MetaRange::connectSlot(int number) {
    if (number < 11 || number > 88)
        return;
    // Number 47 connects ML47, MR47 and MT47, one for each port.
    for (const auto& [port, format] :
         {std::pair("Upper", "ML%d%d"), std::pair("Lower", "MR%d%d"), std::pair("Param", "MT%d%d")})
        connectParameter(port, k_Core, AM_STD::formatText(format, number / 10, number % 10).c_str(), "generic");
}

// --- Drawing

/// How far the pad moves the target at this moment.
void AM_View_MetaRange::drawMetaLine(AM_Context& context) {
    // The sign of the axis chooses the handle. Dividing by the limit of the same sign makes a
    // lower offset of -50 of -100 count as 0.5, so the line goes to the left with a negative axis
    // value. At an axis value of 100 and a full offset it covers half of the way, from the centre
    // to the end.
    const Offset& offset = offsets[axisValue >= 0 ? k_Upper : k_Lower];
    const float most = axisValue >= 0 ? offset.maximum : offset.minimum;
    const float part = most != 0 ? offset.value / most : 0;
    const AM_Point centre = bounds.getCentre();
    context.setPaintColour(getColour(k_MetaLine));
    context.drawLine(centre, {centre.x + (bounds.width - k_HandleWidth) * axisValue * part * 0.005f, centre.y}, 0.8f);
}

void AM_View_MetaRange::draw(AM_Context& context) {
    // Set up before anything is drawn, since the marker can slide past the edges of the box.
    const BoundsClip clip(*this, context);
    const AM_Rect& box = bounds;
    const float middle = box.y + box.height / 2, bottom = box.y + box.height;
    fillWithColour(*this, context, k_Background, box);
    paintGraphic(*this, context, k_BackGraphic, 1);
    if (AM_Graphic* const marker = getMarker())
        marker->drawDefault(context, getMarkerRect(*marker), 1);
    if (target && axis && getColour(k_MetaLine))
        drawMetaLine(context);
    if (const AM_Colour* const colour = getColour(k_Border)) {
        const float centre = box.x + box.width / 2;
        context.setPaintColour(colour);
        context.drawRect({box.x + 0.5f, box.y + 0.5f, box.width - 1, box.height - 1}, 0.8f);
        context.drawLine({centre, box.y + 0.5f}, {centre, bottom - 0.5f}, 0.8f);
    }
    if (const AM_Colour* const colour = getColour(k_Value)) {
        const float half = k_HandleWidth / 2, upper = getHandleX(k_Upper), lower = getHandleX(k_Lower);
        // Both triangles have their tips at half the height, so equal offsets meet in one point.
        const AM_Vec2 fromTop[] = {{upper - half, box.y}, {upper, middle}, {upper + half, box.y}};
        const AM_Vec2 fromBottom[] = {{lower + half, bottom}, {lower, middle}, {lower - half, bottom}};
        context.setPaintColour(colour);
        context.fillPolygon(fromTop, 3);
        context.fillPolygon(fromBottom, 3);
    }
}
