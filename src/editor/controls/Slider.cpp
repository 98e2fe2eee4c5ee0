/*
 * Turns presses, drags and wheel steps into values of one parameter, and draws the result as a
 * handle graphic, a value graphic and a bar. Connecting the value port supplies the range, and
 * with an integer parameter also list mode, in which the track is divided into equal cells. A
 * press decides how the drag that follows is read: straight from the pointer, finely, or relative
 * to where it began. What the user enters goes through setPortValue, which keeps it within the
 * range. A second port can feed back a value, which the timer polls and which may take the place
 * of the slider's own.
 */
#include "editor/controls/Slider.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/core/WheelSteps.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis, AM_Param_Integer}, meterKinds[] = {AM_Param_Meter};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Slider Value", valueKinds}, {1, "Feedback", meterKinds}};
// The three enums here index the tables above them, so the order must agree.
enum { k_ValuePort, k_FeedbackPort };
constexpr const char* colourSlots[] = {"Background", "Border", "Value"};
enum { k_Background, k_Border, k_Value };
constexpr const char* graphicSlots[] = {"SliderBackground", "SliderValue", "SliderHandle"};
enum { k_BackGraphic, k_ValueGraphic, k_Handle };

} // namespace

const AM_ControlTypeInfo AM_View_Slider::typeInfo = {"Slider", 24, 103, k_LabelBelow, createControlOf<AM_View_Slider>};

AM_View_Slider::AM_View_Slider(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Slider");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

// --- Values

void AM_View_Slider::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == k_ValuePort && parameter) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        defaultValue = parameter->defaultValue;
        // Integer parameters get one cell for each value, and texts instead of bare numbers.
        listMode = parameter->kind() == AM_Param_Integer;
        valueTexts = {};
        if (listMode)
            valueTexts = nameValues(*this, *parameter);
    }
    AM_ViewControl::connectParameterPort(port, parameter);
    // Only feedback has to be polled, so the timer starts with its connection.
    if (port == k_FeedbackPort && parameter)
        setTimerEnabled(true);
}

// Takes the number as it comes, without limiting it; setPortValue does that for what the user
// enters.
void AM_View_Slider::setParameterValue(int port, const AM_ParameterValue& newValue) {
    (port == k_FeedbackPort ? feedbackValue : value) = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

void AM_View_Slider::setPortValue(int port, const AM_ParameterValue& newValue) {
    // Unlike std::clamp, this nesting is also defined when the minimum lies above the maximum; the
    // maximum wins then.
    AM_ViewControl::setPortValue(port, std::min(std::max(newValue.number(), minValue), maxValue));
    const AM_ParamInfo* const parameter = getParamInfo(k_ValuePort);
    if (!listMode || !parameter)
        return;
    // A converter on the port goes before the parameter's own names. If neither gives a text, the
    // whole number is shown.
    AM_ValueToStringObject* const converter = getPort(k_ValuePort)->valueToString;
    std::string text = converter ? converter->valueToString(getViewMan(), parameter, value) : valueTexts[value];
    if (text.empty())
        text = AM_STD::formatText("%d", static_cast<int>(value));
    showValueText(*this, k_ValuePort, text);
}

void AM_View_Slider::timer() {
    const AM_ParamInfo* const feedback = getParamInfo(k_FeedbackPort);
    // Nothing is read while the slider is hidden; the first tick after it reappears catches up.
    if (!feedback || !isVisible())
        return;
    const float newValue = getInterface().getParameterValue(feedback->ParamID).number();
    if (newValue != feedbackValue) {
        feedbackValue = newValue;
        redraw();
    }
}

// --- Geometry

float AM_View_Slider::normalisedPosition() const {
    // Upside down, the position is mirrored: a quarter of the range gives 0.75.
    const float position = normalise(value, minValue, maxValue);
    return upsideDown ? 1 - position : position;
}

AM_Rect AM_View_Slider::getTrack() const {
    return {bounds.x + leftInset, bounds.y + topInset, bounds.width - leftInset - rightInset,
            bounds.height - topInset - bottomInset};
}

AM_View_Slider::Travel AM_View_Slider::getTravel() const {
    const AM_Rect track = getTrack();
    return vertical ? Travel{track.y, track.height} : Travel{track.x, track.width};
}

// Scales the graphic to fill the track crosswise and keeps its proportions. A handle 20 wide and
// 10 high in a vertical track 24 wide becomes 10 * 24 / 20 = 12 long.
float AM_View_Slider::getHandleSize() const {
    const AM_Graphic* const handle = getGraphic(k_Handle);
    if (!handle)
        return 0;
    const AM_Rect track = getTrack();
    const float across = vertical ? handle->getWidth() : handle->getHeight();
    const float along = vertical ? handle->getHeight() : handle->getWidth();
    const float size = across > 0 ? along * (vertical ? track.width : track.height) / across : 0;
    const float length = getTravel().length;
    return size == length ? length - 1 : size; // the way is never empty
}

AM_Rect AM_View_Slider::getHandleRect() const {
    const AM_Rect track = getTrack();
    if (!getGraphic(k_Handle))
        return track;
    const float size = getHandleSize(), position = normalisedPosition();
    // `y` grows downwards, so position 1 puts the handle at the top.
    if (vertical)
        return {track.x, track.y + (1 - position) * (track.height - size), track.width, size};
    return {track.x + position * (track.width - size), track.y, size, track.height};
}

bool AM_View_Slider::isInHandle(AM_Point point) const {
    return getGraphic(k_Handle) && getHandleRect().contains(point);
}

// Answers the value under a point. The middle of the handle goes from half its size behind the
// start to half its size before the end, and points beyond that give the end values.
float AM_View_Slider::valueFromPoint(AM_Point point) const {
    const Travel travel = getTravel();
    const float place = (vertical ? point.y : point.x) - travel.start;
    const float size = listMode ? 0 : getHandleSize(), way = travel.length - size;
    float part = way > 0 ? std::clamp((place - size / 2) / way, 0.f, 1.f) : 0;
    // Vertical tracks have their maximum at the top, where `y` is smallest, so they are turned
    // round; upside down turns either direction once more.
    if (vertical != upsideDown)
        part = 1 - part;
    if (!listMode)
        return minValue + part * getRange();
    // With values 0 to 3 there are four cells: the middle gives trunc(4 * 0.5) = 2. The very end
    // would give 4, which the limit brings back to 3.
    return std::clamp(std::trunc((getRange() + 1) * part + minValue), minValue, maxValue); // one cell for each value
}

/// A round number of units for each pixel, or of pixels for each unit.
float AM_View_Slider::handleDragScale() const {
    const float range = getRange(), way = getTravel().length - getHandleSize();
    // Written as negations, so that a range that is not a number also ends here.
    if (!(range > 0) || !(way > 0) || range == way || !std::isfinite(range))
        return 1;
    constexpr float steps[] = {1, 2, 2.5f, 5};
    // Tries 1, 2, 2.5, 5, 10, 20 and so on, and takes the first that fits. A range of 1000 on 100
    // pixels gives 10 units for each pixel; a range of 1 on 100 pixels gives 1/200, so the full
    // range takes 200 pixels. The loop ends when the power overflows.
    for (float power = 1; std::isfinite(power); power *= 10)
        for (const float step : steps) {
            const float nice = step * power;
            if (range > way && range <= 1.5f * way * nice)
                return nice;
            if (range < way && nice >= 2 && range * nice >= 1.5f * way)
                return 1 / nice;
        }
    return 1;
}

/// Where a press beside the handle leads.
float AM_View_Slider::getAbsoluteValue(AM_Point point) const {
    const float size = getHandleSize();
    const float margin = 1 + std::floor(size / 2);
    const float length = (vertical ? bounds.height : bounds.width) - 2 - size;
    const float place = vertical ? point.y - bounds.y : point.x - bounds.x;
    float part = length > 0 ? (place - margin) / length : 0;
    if (vertical)
        part = 1 - part;
    const float range = getRange();
    if (listMode && range > 0)
        part = std::floor(part * range + 0.5f) / range;
    return upsideDown ? maxValue - part * range : minValue + part * range;
}

// --- What the user does

bool AM_View_Slider::mouseDown(AM_Point point, int modifiers) {
    if ((modifiers & platform::ModifierSecondary) && getParamInfo(k_ValuePort))
        return showParameterMenu(*this, point);
    // Goes back to the default and begins no drag.
    if (modifiers & platform::ModifierControl) {
        setPortValue(k_ValuePort, curveValue(k_ValuePort, ToControl, defaultValue));
        return false;
    }
    takeHold(k_ValuePort);
    // The drag has to begin from the value the user sees, so this comes before `dragStartValue` is
    // taken.
    if (feedbackIsValue && getParamInfo(k_FeedbackPort))
        setPortValue(k_ValuePort, feedbackValue);

    straightValue = listMode;
    if (!listMode) {
        fineDrag = modifiers & platform::ModifierShift;
        // A vertical slider can be dragged from any place, as if the handle had been hit. A
        // horizontal one pressed beside the handle jumps to the pointer, in whole units if its
        // range is above 3.
        handleGrabbed = vertical || isInHandle(point);
        if (!handleGrabbed && getRange() > 3) {
            AM_STD::debugLog("click ain't in handle, we set a straight value");
            straightValue = true;
        }
    }
    dragStartValue = value;
    pressPoint = point;
    // In these modes the press itself already sets a value, through the same code as a drag.
    if (straightValue || !handleGrabbed)
        mouseDrag(point);
    return true;
}

// The order of the cases matters: whole units go before the fine drag, so Shift has no effect in a
// list or after a press beside the handle with a large range.
void AM_View_Slider::mouseDrag(AM_Point point) {
    const float way = vertical ? pressPoint.y - point.y : point.x - pressPoint.x;
    // Without a handle graphic, up and right raise the value even when the slider is upside down.
    const float distance = upsideDown && getGraphic(k_Handle) ? -way : way; // a handle follows the pointer
    if (straightValue) {
        setPortValue(k_ValuePort, std::floor(valueFromPoint(point) + 0.5f));
    } else if (fineDrag) {
        // A hundredth of a unit for each pixel: 50 pixels change the value by 0.5.
        setPortValue(k_ValuePort, dragStartValue + distance * 0.01f);
    } else if (handleGrabbed) {
        setPortValue(k_ValuePort, dragStartValue + distance * handleDragScale());
    } else if (getRange() * 100 < (vertical ? bounds.height : bounds.width)) {
        setPortValue(k_ValuePort, std::floor(valueFromPoint(point) * 100 + 0.5f) * 0.01f);
    } else if (const float target = getAbsoluteValue(point); target != value) {
        setPortValue(k_ValuePort, target);
    }
}

void AM_View_Slider::mouseUp(AM_Point) {
    if (wantRTZ)
        setPortValue(k_ValuePort, defaultValue);
}

void AM_View_Slider::mouseWheel(int steps, int modifiers) {
    // A drag would overwrite the step, and a slider that springs back has no release here to end
    // the change.
    if (wantRTZ || isPressed())
        return;
    // Small ranges without named values, or Shift, go by hundredths. Only the sign of `steps`
    // counts, not its size.
    const bool isFine = (getRange() <= 1 && valueTexts.isEmpty()) || (modifiers & platform::ModifierShift);
    const bool goesUp = (steps >= 0) != upsideDown;
    const auto whole = isFine ? std::nullopt : getNextWhole(*getViewMan(), value, minValue, maxValue, goesUp);
    // Without a next whole value, one step is added to the present one. The inner maximum keeps
    // the limits in order, as std::clamp requires.
    const float target = whole.value_or(
        std::clamp(value + (isFine ? 0.01f : 1) * (goesUp ? 1 : -1), minValue, std::max(minValue, maxValue)));
    if (target != value)
        setPortValue(k_ValuePort, target);
}

void AM_View_Slider::mouseDoubleClick(AM_Point, int) {
    setPortValue(k_ValuePort, defaultValue);
}

// --- Menus

void AM_View_Slider::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("vertical", vertical);
    menu.addSwitch("upsideDown", upsideDown);
    menu.addSeparator();
    menu.addValueToString(*getPort(k_ValuePort));
}

void AM_View_Slider::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    // The data of this message must be an AM_AttachRequest, since the cast doesn't check it.
    if (message == AM_Message_ListLinkable)
        static_cast<AM_AttachRequest*>(data)->offer(*this);
    else
        AM_ViewControl::receiveMessage(sender, message, number, data);
}

// --- Drawing

void AM_View_Slider::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    // Drawing changes the value itself here, so wheel steps and later drags start from the
    // feedback too. It comes first because the handle and the value graphic are placed by `value`.
    if (feedbackIsValue)
        value = feedbackValue;
    paintGraphic(*this, context, k_BackGraphic, 1);
    if (AM_Graphic* const handle = getGraphic(k_Handle))
        handle->drawDefault(context, getHandleRect(), 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    paintGraphic(*this, context, k_ValueGraphic, normalise(value, minValue, maxValue));

    const AM_Rect inside{bounds.x + 1, bounds.y + 1, bounds.width - 2, bounds.height - 2};
    const AM_ParamInfo* const feedback = getParamInfo(k_FeedbackPort);
    // With feedback connected, the bar shows that in the meter's own range, while the handle goes
    // on showing the value.
    fillWithColour(*this, context, k_Value,
                   feedback ? getValueBar(inside, feedbackValue, feedback->minValue,
                                          feedback->maxValue - feedback->minValue, vertical)
                            : getValueBar(inside, value, minValue, getRange(), vertical));

    // In edit mode the track is outlined once insets make it differ from the bounds. The half
    // pixel puts the thin line in the middle of its pixels.
    if (const AM_Rect track = getTrack();
        isInEditMode() && (track.width != bounds.width || track.height != bounds.height)) {
        context.setColour(0xFF880044u);
        context.drawRect({track.x + 0.5f, track.y + 0.5f, track.width - 1, track.height - 1}, 1);
    }
}

// --- The skin

void AM_View_Slider::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // The rows hold the addresses of these members, so they must not outlive the slider.
    rows.insert(rows.end(), {{"direction", &vertical, true, k_Directions, {.written = SkinLine::Always}},
                             {"order", &upsideDown, false, {"normal", "upsideDown"}},
                             {"leftInset", &leftInset, 0, 16, 0, 1},
                             {"rightInset", &rightInset, 0, 16, 0, 1},
                             {"topInset", &topInset, 0, 16, 0, 1},
                             {"bottomInset", &bottomInset, 0, 16, 0, 1},
                             {"feedbackIsValue", &feedbackIsValue, false},
                             {"wantRTZ", &wantRTZ, false}});
}
