/*
 * Turns presses, drags, wheel steps and double clicks into values for one port, and draws the
 * value on a sweep of 300 degrees. Each gesture works out a target from the current value and
 * hands it to setPortValue(); the value field itself is written in setParameterValue().
 * mouseDown() has to come before mouseDrag(), since it sets the press point, the start value and
 * the kind of drag. A second port can carry a list of names: while its entry reads "none", the
 * knob is drawn at its default, ignores the wheel and answers a press with the menu.
 */
#include "editor/controls/Knob.h"

#include "editor/controls/Label.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/core/WheelSteps.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis};
constexpr int menuKinds[] = {AM_Param_Integer};
// The order has to match the Port enum in the class: the index here is the port number in every
// call.
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Knob Value", valueKinds}, {1, "Menu", menuKinds}};
// Indices into graphicSlots, so both change together.
enum { k_Background, k_ForeGround, k_Pointer };
constexpr const char* graphicSlots[] = {"KnobBackground", "KnobForeGround", "KnobForePointer"};

constexpr float k_Sweep = 300; // degrees of the ring, and the gap of 60 below
constexpr float k_FineStep = 0.01f;
constexpr int k_SnapEvents = 3;

/// Wide ranges move faster.
float chooseSensitivity(float range) {
    // Sorted from wide to narrow because the first match wins. A range of 200 passes 190 and gives
    // 4; a range of 127 passes none and falls through to 1 below.
    constexpr std::pair<float, float> wide[] = {{4000.f, 40.f}, {1000.f, 10.f}, {190.f, 4.f}, {130.f, 2.f}};
    for (const auto& [above, sensitivity] : wide)
        if (range > above)
            return sensitivity;
    return range < 8 ? 0.04f : range < 16 ? 0.2f : range < 75 ? 0.4f : 1;
}

float roundToHundredths(float value) {
    return std::copysign(std::floor(std::fabs(value) * 100 + 0.5f) * 0.01f, value);
}

} // namespace

const AM_ControlTypeInfo AM_View_Knob::typeInfo = {"Knob", 28, 28, k_LabelBelow, createControlOf<AM_View_Knob>};

AM_View_Knob::AM_View_Knob(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Knob");
    setupControl({.ports = portTable, .graphics = graphicSlots});
}

// --- Parameters

void AM_View_Knob::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // A null parameter skips this branch and leaves the previous range in place.
    if (port == k_ValuePort && parameter) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        defaultValue = parameter->defaultValue;
        dragSensitivity = chooseSensitivity(getRange());
    } else if (port == k_MenuPort) {
        // Cleared before the check, so that disconnecting leaves an empty list and an enabled
        // knob.
        menuTexts = {};
        enabled = true;
        if (parameter)
            menuTexts = nameValues(*this, *parameter);
        updateLabel();
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_Knob::setParameterValue(int port, const AM_ParameterValue& newValue) {
    AM_ViewControl::setParameterValue(port, newValue);
    if (port == k_ValuePort) {
        // The port speaks the parameter's scale; value is kept in the control's linear one, which
        // drags and drawing use.
        value = curveValue(k_ValuePort, ToControl, newValue.number());
    } else if (port == k_MenuPort) {
        menuValue = newValue.number();
        // The text decides, not the index, so "none" may stand anywhere in the list.
        enabled = menuTexts[menuValue] != "none";
        updateLabel();
    }
}

void AM_View_Knob::updateLabel() {
    // A sleeping knob shows dots instead of the word "none".
    AM_View_Label::showIn(*this, menuTexts, enabled ? menuTexts[menuValue] : "...");
}

AM_ViewControl* AM_View_Knob::addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) {
    AM_ViewControl* const added = AM_ViewControl::addControl(std::move(child), layerMask, relative);
    // Comes after the child is in place, because it may be the very label that has to show the
    // entry.
    updateLabel();
    return added;
}

// --- The ring: 0 degrees lie at the lower left, 300 at the lower right

float AM_View_Knob::getRingAngle(AM_Point point) const {
    // With y growing downwards, atan2(dx, dy) measures from straight below. A point right above
    // the centre gives 180, so -210, and after adding 360 it is 150, the middle of the sweep. A
    // point straight below gives 330, the middle of the gap.
    const float dx = std::trunc(point.x) - std::trunc(bounds.x + bounds.width / 2);
    const float dy = std::trunc(point.y) - std::trunc(bounds.y + bounds.height / 2);
    const float angle = -30 - std::atan2(dx, dy) * 180 / std::numbers::pi_v<float>;
    return angle < 0 ? angle + 360 : angle > 360 ? angle - 360 : angle;
}

static bool isInGap(float ringAngle) {
    // Ten degrees next to either end still count as that end, so the dead zone runs from 310 to
    // 350 and not from 300 to 360.
    return ringAngle >= k_Sweep + 10 && ringAngle <= 350;
}

float AM_View_Knob::valueFromPoint(AM_Point point) const {
    float angle = getRingAngle(point);
    // The gap stands for no value, so the current one is returned and the caller sees no change.
    if (isInGap(angle))
        return value;
    // Past 350 the point is just before the start and counts as 0; from 300 to 310 it counts as
    // the end.
    angle = angle > 350 ? 0 : std::min(angle, k_Sweep);
    // Narrow ranges get a finer grid. With 0 to 30 the grid is 0.5: an angle of 101 gives 10.1,
    // which becomes 10. Truncation goes towards zero, so with -50 to 50 an angle of 100 gives
    // -16.67 and then -16.
    const float range = getRange(), grid = range >= 50 ? 1 : range >= 25 ? 0.5f : 0.25f;
    return std::trunc((range * angle / k_Sweep + minValue) / grid) * grid;
}

// Left squared, so callers compare it with a squared radius and need no root. The centre is
// truncated as in getRingAngle(), which keeps both in agreement about the same point.
static float getDistanceSquared(const AM_Rect& bounds, AM_Point point) {
    const float dx = std::trunc(point.x) - std::trunc(bounds.x + bounds.width / 2);
    const float dy = std::trunc(point.y) - std::trunc(bounds.y + bounds.height / 2);
    return dx * dx + dy * dy;
}

AM_ViewControl* AM_View_Knob::getControlInPoint(AM_Point point) {
    AM_ViewControl* const found = AM_ViewControl::getControlInPoint(point);
    if (isInEditMode() || !isVisible() || radialExtent == 0)
        return found;
    // An extent of 1 on a knob 40 wide gives a radius of 40, twice the knob's own 20; -0.5 shrinks
    // it to 10.
    const float radius = (radialExtent + 1) * bounds.width / 2;
    // Tested before the result of the base class is used, so inside the circle the knob wins even
    // over its own children.
    if (getDistanceSquared(bounds, point) < std::trunc(radius * radius))
        return this;
    // Outside the circle the corners of the rectangle no longer belong to the knob, but a child
    // found there keeps the press.
    return found == this ? nullptr : found;
}

// --- What the user does

/// The menu for a parameter: learning, locking. With a list, that comes first.
bool AM_View_Knob::showMenu(AM_Point point, bool withList) {
    ControlMenu menu(*this, point);
    if (!enabled)
        menu.needClick(); // the press may have been meant to turn it
    if (withList) {
        // Both bounds are included. The entry is captured by value, as the loop variable has moved
        // on when the user chooses.
        for (int entry = menuTexts.getMinimum(); entry <= menuTexts.getMaximum(); ++entry)
            menu.addCheck(menuTexts[static_cast<float>(entry)], entry == static_cast<int>(menuValue),
                          [this, entry] { setPortValue(k_MenuPort, static_cast<float>(entry)); });
        menu.addSeparator();
    }
    collectPortParameters(menu);
    addAssignMenu(menu);
    AM_ViewMan* const viewMan = getViewMan();
    // The state is read once for the check mark and again on the click, so the click flips
    // whatever holds at that moment.
    menu.addCheck("Type values, arrow keys move on", viewMan->isKeyControlEnabled(), [viewMan] {
        viewMan->setKeyControlEnabled(!viewMan->isKeyControlEnabled());
        viewMan->invalidate();
    });
    return menu.show();
}

// Returns true only when a drag begins or showMenu() says so; a reset to the default ends here
// with false. The order of the tests matters: menus come first, then the reset, and only then the
// state of a drag is set up.
bool AM_View_Knob::mouseDown(AM_Point point, int modifiers) {
    pressPoint = lastPoint = point;
    radialDrag = false;
    const bool isSecondary = modifiers & platform::ModifierSecondary;
    const bool hasMenu = getParamInfo(k_MenuPort);
    if (isSecondary && !hasMenu)
        return getParamInfo(k_ValuePort) && showMenu(point, false);
    // A sleeping knob opens its list on a plain press too, as choosing another entry is what
    // enables it.
    if (hasMenu && (isSecondary || !enabled))
        return showMenu(point, true);

    if (touchSelect && hasMenu)
        getViewMan()->setHighlightedName(menuTexts[menuValue]);
    if (modifiers & platform::ModifierControl) {
        setPortValue(k_ValuePort, curveValue(k_ValuePort, ToControl, defaultValue));
        return false;
    }

    takeHold(k_ValuePort);
    // Set afresh for each press, before the ring and customScale below may switch it on as well.
    fineDrag = modifiers & platform::ModifierShift;
    const float radius = bounds.width / 2;
    // Only presses outside the knob's own circle count as presses on the ring; inside it an
    // ordinary vertical drag begins.
    if (radialExtent != 0 && getDistanceSquared(bounds, point) > std::trunc(radius * radius)) {
        if (isInGap(getRingAngle(point))) {
            // There is no value to jump to in the gap, so the press starts a fine vertical drag
            // instead.
            fineDrag = true;
        } else {
            // The press itself already chooses a value. With Shift held, fineDrag stays on and
            // mouseDrag() then goes on vertically instead of following the ring.
            setPortValue(k_ValuePort, valueFromPoint(point));
            radialDrag = true;
        }
    }
    // A customScale of exactly k_FineStep makes every drag a fine one, without Shift.
    fineDrag |= customScale == k_FineStep;
    // Taken last, because a press on the ring may have moved the value just before.
    dragStartValue = value;
    return true;
}

/// Where a drag by so many units upwards leads.
float AM_View_Knob::getDragTarget(float distance) const {
    // All ways count from dragStartValue and not from the last event, so rounding does not add up
    // during a drag. Fine drags win over customScale, and that wins over normedMouseTravel.
    const float range = getRange();
    // Only sensitivities above 9, which belong to ranges above 1000, move by whole units here; the
    // others move by hundredths.
    if (fineDrag)
        return dragStartValue + distance * (dragSensitivity <= 9 ? k_FineStep : 1);
    if (customScale != 0) {
        // The change is cut to the grid, not the value. With a range of 100 and a customScale of
        // 0.25, ten units upwards give 2.5, so the value moves by 2.
        const float grid = range < 11 ? 0.1f : range < 25 ? 0.2f : range < 50 ? 0.5f : 1;
        return dragStartValue + std::trunc(distance * customScale / grid) * grid;
    }
    if (normedMouseTravel != 0) {
        // With 50 percent and an editor 600 high, 300 units cover the whole range, so 30 units
        // move a range of 100 by 10.
        const float height = getViewMan()->getRootControl()->getBounds().height;
        return dragStartValue + range * distance / (static_cast<float>(normedMouseTravel) * 0.01f * height);
    }
    return dragStartValue + distance * 0.5f * dragSensitivity;
}

/// From the value towards the target in whole steps.
float AM_View_Knob::moveBySteps(float target) const {
    // The caller has to make sure that there is a step, since it is a divisor here.
    const float step = getStep();
    // Counts steps from the current value, so an offset survives: with a step of 5, 22 goes to 27
    // for a target of 28, and stays for a target of 26.
    float moved = value + std::trunc((target - value) / step) * step;
    if (step >= 6) { // wide steps may overshoot, and come back by whole ones
        // Coming back by whole steps keeps the offset. With a step of 12 and a maximum of 60,
        // going from 55 towards 80 gives 79, and two steps back end at 55.
        if (moved < minValue)
            moved += std::ceil((minValue - moved) / step) * step;
        if (moved > maxValue)
            moved -= std::ceil((moved - maxValue) / step) * step;
    }
    return moved;
}

bool AM_View_Knob::isOnSnapPoint() const {
    // True on whole multiples of customSnap, compared exactly; the first test also keeps a zero
    // out of the division.
    return customSnap != 0 && value / customSnap == std::floor(value / customSnap);
}

void AM_View_Knob::mouseDrag(AM_Point point) {
    lastPoint = point;
    const float step = getStep();
    if (radialDrag && !fineDrag) {
        float target = valueFromPoint(point);
        // Moves by the difference in step counts, which keeps an offset: with a step of 5, a value
        // of 22 and a target of 38, that is 7 - 4 = 3 steps, so 37.
        if (step != 0)
            target = value + step * (std::floor(target / step) - std::floor(value / step));
        if (target != value)
            setPortValue(k_ValuePort, target);
        return;
    }

    // On a snap point three events are swallowed; the fourth moves on, from the full distance
    // since the press.
    if (!fineDrag && isOnSnapPoint() && snapHold > 0) {
        --snapHold;
        return;
    }
    // Screen y grows downwards, so an upward drag gives a positive distance.
    float target = getDragTarget(pressPoint.y - point.y);
    // Steps of 6 and more are left to moveBySteps(), which returns into the range by whole steps
    // instead of stopping at its end.
    const bool staysInRange = step < 6 || fineDrag;
    const bool isClamped = staysInRange && target != toRange(target);
    if (isClamped)
        target = toRange(target);
    if (target != value) {
        target = roundToHundredths(target);
        // A clamped target skips the steps, so the end can be reached even if no step falls on it:
        // with 0 to 127 and a step of 5, a drag past the end gives 127 and not 125.
        if (step != 0 && !fineDrag && !isClamped)
            target = moveBySteps(target);
        setPortValue(k_ValuePort, target);
    }
    if (isOnSnapPoint())
        snapHold = k_SnapEvents;
}

void AM_View_Knob::mouseWheel(int steps, int modifiers) {
    if (!enabled)
        return;
    if (isPressed()) {
        // Moving the press point and replaying the last position adds the wheel to the drag, 0.2
        // units for each step, so the next drag event does not undo it.
        pressPoint.y += static_cast<float>(steps) * 0.2f;
        mouseDrag(lastPoint);
        return;
    }
    const float direction = steps > 0 ? 1 : -1;
    if (modifiers & platform::ModifierShift) {
        if (const float target = toRange(value + direction * k_FineStep); target != value)
            setPortValue(k_ValuePort, target);
    } else if (getStep() != 0) {
        // A step that would leave the range is dropped, not clamped: with a maximum of 100 and a
        // step of 5, the wheel does nothing at 98.
        if (const float target = value + direction * getStep(); target == toRange(target))
            setPortValue(k_ValuePort, target);
    } else if (const auto whole = getNextWhole(*getViewMan(), value, minValue, maxValue, steps > 0)) {
        if (*whole != value)
            setPortValue(k_ValuePort, *whole);
    } else { // a short drag
        // customScale is put aside so that it neither sets the speed nor turns this into a fine
        // drag. Without normedMouseTravel, two units for each wheel step then move the value by
        // one dragSensitivity.
        const float savedScale = std::exchange(customScale, 0.f);
        // The centre has no distance from itself, so mouseDown() cannot take this for a press on
        // the ring.
        const AM_Point centre = {std::trunc(bounds.x + bounds.width / 2), std::trunc(bounds.y + bounds.height / 2)};
        mouseDown(centre, 0);
        // Otherwise a knob resting on a snap point would swallow this single event.
        snapHold = 0;
        mouseDrag({centre.x, centre.y - 2 * static_cast<float>(steps)});
        customScale = savedScale;
    }
}

void AM_View_Knob::mouseDoubleClick(AM_Point, int) {
    float target = defaultValue;
    if (const float period = getPeriod(); period != 0) { // the nearest value that looks like the default
        // With a default of 0 and a period of 360, a value of 370 goes to 360, not all the way
        // back to 0.
        target += std::floor((value - target) / period + 0.5f) * period;
        // The nearest one may lie outside the range; whole periods bring it back without changing
        // how it looks.
        if (target < minValue)
            target += std::ceil((minValue - target) / period) * period;
        if (target > maxValue)
            target -= std::ceil((target - maxValue) / period) * period;
    }
    setPortValue(k_ValuePort, curveValue(k_ValuePort, ToControl, target));
}

// --- Menus

void AM_View_Knob::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("touchSelect", touchSelect);
    // These entries read the value when clicked: set the knob to the number wanted, then store it
    // as a property.
    menu.add("Value To CustomScale", [this] { customScale = value; });
    menu.add("Value To CustomSnap", [this] { customSnap = value; });
    // One field serves as step or period, so both entries write it together with the flag. The
    // entries below copy this lambda, as it is local and ends before they are clicked.
    const auto setStep = [this](bool isPeriod) {
        quantizeStep = value;
        useModulo = isPeriod;
    };
    menu.add("Value To Quantise", [setStep] { setStep(false); });
    menu.add("Value To Modulo", [setStep] { setStep(true); });
    menu.add("Value To PointerRadius", [this] { pointerRadius = value; });
    menu.add("Value To PointerSize", [this] { pointerSize = value; });
    menu.addSeparator();
    menu.addValueToString(*getPort(k_ValuePort));
}

void AM_View_Knob::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    if (message == AM_Message_ListLinkable)
        static_cast<AM_AttachRequest*>(data)->offer(*this);
    else
        AM_ViewControl::receiveMessage(sender, message, number, data);
}

// --- Drawing

/// Where the value stands, 0 to 1.
float AM_View_Knob::getPosition() const {
    const float step = getStep(), period = getPeriod();
    // A range of zero would be a divisor below.
    float range = getRange() == 0 ? 1 : getRange();
    // Stretches one period over the whole sweep: with 0 to 120 and a period of 12, a value of 6
    // counts as 60 and stands in the middle.
    const float shown = period != 0 ? value * range / period : value;
    float position = (shown - minValue) / range;
    if (const float steps = std::trunc(range / std::max(step, 1e-9f)); step != 0 && steps >= 2) {
        if (minValue <= 0) {
            // Spreads the steps so that the first and the last reach the ends. With 0 to 100 and a
            // step of 25 there are four: up to 25 gives 0, 50 gives 1/3, 75 gives 2/3 and 100
            // gives 1.
            position = shown <= minValue + step ? 0 : (std::ceil((shown - minValue) / step) - 1) / (steps - 1);
        } else {
            const float whole = std::trunc(range);
            float high = std::trunc((range + maxValue) / step + 0.5f) * step - whole;
            float low = std::trunc((range + minValue) / step + 0.5f) * step - whole;
            high -= high > maxValue ? step : 0;
            low += low < minValue ? step : 0;
            range = high != low ? high - low : range;
        }
    }
    // Drops whole turns and leaves a position above 0 and up to 1: 2.25 becomes 0.25, while a full
    // turn stays at 1.
    if (period != 0 && getParamInfo(k_ValuePort))
        position -= std::ceil(position) - 1;
    // The ends are set outright, whatever steps or turns made of them; if both are equal, 0 wins.
    if (value == maxValue)
        position = 1;
    if (value == minValue)
        position = 0;
    return enabled ? position : (defaultValue - minValue) / range;
}

void AM_View_Knob::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    const float position = getPosition();
    // Puts the context's blend mode back after each graphic, so one slot cannot affect the next.
    // Slots without a graphic are passed over.
    const auto drawBlended = [&](int slot, int blendMode, const AM_Rect& rect, float at) {
        AM_Graphic* const graphic = getGraphic(slot);
        if (!graphic)
            return;
        const int saved = context.getBlendMode();
        context.setBlendMode(blendMode);
        graphic->drawDefault(context, rect, at);
        context.setBlendMode(saved);
    };
    drawBlended(k_Background, 0, bounds, backgroundNeedsValue ? position : 1);
    drawBlended(k_ForeGround, foreGroundBlend, bounds, position);
    // Such a pointer gets the position and the full bounds, and its graphic has to show the
    // movement itself.
    if (!pointerNeedsRotation) {
        drawBlended(k_Pointer, pointerBlend, bounds, position);
        return;
    }
    // Measured from straight up: 0.5 gives no turn, 0 and 1 give 150 degrees to the left and
    // right.
    const float angle = (position - 0.5f) * k_Sweep / 180 * std::numbers::pi_v<float>;
    // The size is a percentage of the width, the radius one of half the width: on a knob 40 wide,
    // a size of 10 gives 4 and a radius of 50 gives 10.
    const float size = bounds.width * pointerSize * 0.01f, radius = bounds.width * pointerRadius * 0.005f;
    const float x = bounds.x + bounds.width * 0.5f + std::sin(angle) * radius;
    const float y = bounds.y + bounds.height * 0.5f - std::cos(angle) * radius;
    drawBlended(k_Pointer, pointerBlend, {x - size / 2, y - size / 2, size, size}, 1);
}

/// A bare ring around another knob has no gap where the mark could stand.
void AM_View_Knob::drawLockMarker(AM_Context& context) {
    const bool isRing = radialExtent < 0 && !getGraphic(k_Background) && !getGraphic(k_Pointer);
    if (!isRing)
        AM_ViewControl::drawLockMarker(context);
}

// --- The skin

void AM_View_Knob::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // setProperty() finds the row "quantize step" by its name, so the two have to change together.
    // The last two rows are two names for one field.
    rows.insert(rows.end(), {{"foreGroundBlend", &foreGroundBlend, 0, 10, 0, 1, &k_BlendModeNames},
                             {"pointerBlend", &pointerBlend, 0, 10, 0, 0.01f, &k_BlendModeNames},
                             {"pointerNeedsRotation", &pointerNeedsRotation, true},
                             {"backgroundNeedsValue", &backgroundNeedsValue, false},
                             {"touchSelect", &touchSelect, true, {.others = true}},
                             {"pointerSize", &pointerSize, 0, 100, 10, 1},
                             {"pointerRadius", &pointerRadius, 0, 100, 50, 1},
                             {"customScale", &customScale, 0, 10, 0, 0.01f},
                             {"customSnap", &customSnap, 0, 10, 0, 0.01f},
                             {"radialExtent", &radialExtent, -0.5f, 3, 0, 0.01f},
                             {"quantize step", &quantizeStep, 0, 20, 0, 0.1f},
                             {"use modulo", &useModulo, false},
                             {"normedMouseTravel", &normedMouseTravel, 0, 100, 0},
                             {"mouseTravelInPercentageOfUISize", &normedMouseTravel, 0, 100, 0}});
}

/// The names that old skins have for the step.
bool AM_View_Knob::setProperty(std::string_view name, int id, std::string_view text) {
    const bool isModulo = name == "modulo";
    if (!isModulo && name != "quantize")
        return AM_ViewControl::setProperty(name, id, text);
    AM_ViewControl::setProperty("quantize step", id, text);
    // Has to follow the call above, which fills in quantizeStep. A modulo of zero switches the
    // period off, and "quantize" always does.
    useModulo = isModulo && quantizeStep != 0;
    AM_STD::debugLog("%s %s->quantise_mod %f", getName(), isModulo ? "modulo" : "quantise", quantizeStep);
    return true;
}
