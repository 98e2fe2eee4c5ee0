/*
 * A pad that moves up to four X and four Y parameters with one gesture. mouseDown remembers the
 * point and the values of all connected ports, and mouseDrag works out each new value from these,
 * not from the previous step, so limits and rounding don't add up along the way. Nothing is kept
 * from setParameterValue: what is drawn reads the current values from the interface. The display
 * mode chooses between no drawing of its own, a picture of pan and width, and a feedback graphic
 * with four indicators, and it also changes what a press and a double click do.
 */
#include "editor/controls/MetaXY.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis};
// The order matters: the code reaches a port as axis plus pair, so the four of X have to come
// together before the four of Y.
constexpr AM_ControlPortDescriptor portTable[] = {{0, "MetaX Value1", valueKinds}, {1, "MetaX Value2", valueKinds},
                                                  {2, "MetaX Value3", valueKinds}, {3, "MetaX Value4", valueKinds},
                                                  {4, "MetaY Value1", valueKinds}, {5, "MetaY Value2", valueKinds},
                                                  {6, "MetaY Value3", valueKinds}, {7, "MetaY Value4", valueKinds}};
constexpr const char* colourSlots[] = {"DisplayInfoColour"};
constexpr const char* graphicSlots[] = {"MetaXYBackground", "MetaXYActiveState", "MetaXYGrabFeedback",
                                        "MetaXYIndicator1", "MetaXYIndicator2",  "MetaXYIndicator3",
                                        "MetaXYIndicator4"};
enum { k_Background, k_Active, k_Feedback, k_FirstIndicator };

/// Wide ranges move faster. The rows say above which width.
constexpr struct {
    float width, stepX, stepY;
} steps[] = {{10000, 200, 200}, {6400, 100, 100}, {5000, 100, 20}, {2500, 50, 20}, {1500, 10, 20},
             {640, 10, 10},     {500, 10, 4},     {190, 4, 4},     {130, 2, 2}};

float chooseStep(float width, bool isX) {
    // The first row that is exceeded wins, so the rows must go from wide to narrow. A width of
    // exactly 5000 doesn't exceed its row and gets 50 and 20 from the next one.
    for (const auto& row : steps)
        if (width > row.width)
            return isX ? row.stepX : row.stepY;
    // Up to a width of 130 both axes move alike: 100 gives 1, and 10 gives 0.2.
    return width >= 75 ? 1 : width >= 16 ? 0.4f : width >= 8 ? 0.2f : 0.04f;
}

float getFineStep(float step) {
    // A hundredth, but not below 0.01: a step of 4 becomes 0.04, while 0.2 becomes 0.01 and not
    // 0.002.
    return std::max(step * 0.01f, 0.01f);
}

/// Skins can say anything.
float limit(float value, float minimum, float maximum) {
    // With a minimum above the maximum the result is the maximum, where std::clamp would be
    // undefined.
    return std::min(std::max(minimum, value), maximum);
}

} // namespace

const AM_ControlTypeInfo AM_View_MetaXY::typeInfo = {"MetaXY", 28, 28, k_LabelBelow, createControlOf<AM_View_MetaXY>};

AM_View_MetaXY::AM_View_MetaXY(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("MetaXY");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

// --- Parameters

void AM_View_MetaXY::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // The step belongs to the whole axis, so the parameter that was connected last decides it.
    // Disconnecting a port leaves it as it was.
    if (parameter)
        (port < k_Y ? stepX : stepY) = chooseStep(parameter->maxValue - parameter->minValue, port < k_Y);
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_MetaXY::setParameterValue(int, const AM_ParameterValue&) {
    // The value itself isn't needed, since drawing asks the interface for it. Without a display
    // there is nothing that could look different.
    if (displayMode != k_NoDisplay)
        redraw();
}

/// All parameters of an axis are written like its first one.
void AM_View_MetaXY::showParameterValue(int port, const AM_ParameterValue& value) {
    AM_ValueToStringObject* const converter = getPort(port < k_Y ? k_X : k_Y)->valueToString;
    const AM_ParamInfo* const parameter = getParamInfo(port);
    // Without a converter at the axis' first port the base class writes the value. With one,
    // nothing is written while an update of the interface is pending.
    if (!converter || !parameter)
        AM_ViewControl::showParameterValue(port, value);
    else if (!getViewMan()->isInterfaceUpdatePending())
        showValueText(*this, port, converter->valueToString(getViewMan(), parameter, value.number()));
}

float AM_View_MetaXY::getPortValue(int port) const {
    // The port must have a parameter; callers test that first. The result is on the scale of the
    // control, the one that setPortValue and the limits use.
    return curveValue(port, ToControl, getInterface().getParameterValue(getParamInfo(port)->ParamID).number());
}

void AM_View_MetaXY::readValues() {
    // Ports without a parameter keep an old entry in values, which moveAxis doesn't read.
    for (int port = 0; port < getNumPorts(); ++port)
        if (getParamInfo(port))
            values[port] = getPortValue(port);
}

void AM_View_MetaXY::moveAxis(Axis axis, float distance, bool alternates) {
    for (int pair = 0; pair < k_NumPairs; ++pair) {
        const int port = axis + pair;
        // When alternating, the second and fourth parameter go the other way: 10, 20, 30 and 40
        // moved by 5 become 15, 15, 35 and 35.
        const float direction = alternates && pair % 2 == 1 ? -1 : 1;
        // Starts from the values of the last readValues, so a caller has to have called that, and
        // has to pass the whole distance since then.
        if (getParamInfo(port))
            setPortValue(port, limit(values[port] + distance * direction, getMinValue(port), getMaxValue(port)));
    }
}

void AM_View_MetaXY::resetAxis(Axis axis) {
    for (int port = axis; port < axis + k_NumPairs; ++port)
        if (const AM_ParamInfo* const parameter = getParamInfo(port))
            setPortValue(port, curveValue(port, ToControl, parameter->defaultValue));
}

/// From the greatest width to the smallest and back.
void AM_View_MetaXY::toggleWidth() {
    // One parameter at its maximum is enough to count as wide, and then all go to their minimum.
    // The question is settled before the first write, so the writes can't affect it.
    bool isWide = false;
    for (int port = k_Y; port < k_Y + k_NumPairs; ++port)
        isWide |= getParamInfo(port) && getPortValue(port) == getMaxValue(port);
    for (int port = k_Y; port < k_Y + k_NumPairs; ++port)
        if (getParamInfo(port))
            setPortValue(port, isWide ? getMinValue(port) : getMaxValue(port));
}

// --- What the user does

float AM_View_MetaXY::getFeedbackSize() const {
    const AM_Graphic* const graphic = getGraphic(k_Feedback);
    return graphic ? graphic->getWidth() : 60;
}

bool AM_View_MetaXY::mouseDown(AM_Point point, int modifiers) {
    // In this mode only a press within the circle of the graphic begins a drag, 30 from the centre
    // when the size is 60. Outside of it dragging stays false, and mouseDrag does nothing.
    if (displayMode == k_GrabFeedback && !((point - bounds.getCentre()).length() <= getFeedbackSize() / 2))
        return true;
    dragging = true;
    // Two points from one press: pressPoint stays as the origin of all distances, and dragPoint
    // follows the pointer.
    pressPoint = dragPoint = point;
    readValues();
    // The key counts only without a display; in the other modes alternate keeps its state.
    if (displayMode == k_NoDisplay)
        alternate = modifiers & platform::ModifierAlt;
    fine = modifiers & platform::ModifierShift;
    redraw();
    return true;
}

void AM_View_MetaXY::mouseDrag(AM_Point point) {
    if (!dragging)
        return;
    const AM_Point last = std::exchange(dragPoint, point);
    const auto getDistance = [&](float units, float step, float sensitivity) {
        // Ten units with a step of 4 and a sensitivity of 1 move by 10 * 2 = 20, or by 10 * 0.04 =
        // 0.4 when fine.
        return units * (fine ? getFineStep(step) : 0.5f * step) * sensitivity;
    };
    // An axis is written only when its coordinate has changed since the last call, so a level drag
    // leaves Y alone, but the distance still counts from the press.
    if (point.x != last.x)
        moveAxis(k_X, getDistance(point.x - pressPoint.x, stepX, sensitivityX), alternate);
    // Reversed, because y grows downwards and a drag upwards shall raise the value.
    if (point.y != last.y)
        moveAxis(k_Y, getDistance(pressPoint.y - point.y, stepY, sensitivityY), alternate);
    redraw();
}

void AM_View_MetaXY::mouseUp(AM_Point) {
    dragging = false;
    redraw();
}

void AM_View_MetaXY::mouseWheel(int steps, int modifiers) {
    const float step = modifiers & platform::ModifierShift ? getFineStep(stepY) : stepY;
    // The wheel turns from where the parameters are now, not from where the last press found them.
    // It moves Y only, by whole steps and without the sensitivity.
    readValues();
    moveAxis(k_Y, static_cast<float>(steps) * step, modifiers & platform::ModifierAlt);
    readValues(); // a drag under way goes on from here
    // Goes together with the new values: with the old point, the distance dragged so far would be
    // added a second time.
    pressPoint = dragPoint;
    redraw();
}

void AM_View_MetaXY::mouseDoubleClick(AM_Point, int) {
    resetAxis(k_X);
    if (displayMode == k_PanWidth)
        toggleWidth();
    else
        resetAxis(k_Y);
    redraw();
}

void AM_View_MetaXY::timer() {
    if (displayMode != k_GrabFeedback || dragging || feedbackFade >= 1)
        return;
    // After a drag the feedback comes back from 0 straight to 0.58, then grows by 0.08 a call and
    // reaches 1 with the seventh.
    feedbackFade = std::min(std::max(feedbackFade, 0.5f) + 0.08f, 1.f);
    redraw();
}

// --- Drawing

void AM_View_MetaXY::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    paintGraphic(*this, context, k_Background, 1);
    if (dragging)
        paintGraphic(*this, context, k_Active, 1);
    if (displayMode == k_PanWidth)
        drawPanWidth(context);
    else if (displayMode == k_GrabFeedback)
        drawGrabFeedback(context);
}

/// Where the axis' last parameter stands: 0 to 1, or around 0 when it has two sides.
float AM_View_MetaXY::getLastPosition(Axis axis, float centredScale) const {
    // Searches from the last port of the axis to the first, so the last connected one is shown.
    for (int port = axis + k_NumPairs - 1; port >= axis; --port) {
        if (!getParamInfo(port))
            continue;
        const float minimum = getMinValue(port), maximum = getMaxValue(port), value = getPortValue(port);
        // Equal limits are turned off here too, before they could become the divisor below.
        if (minimum >= 0 || minimum == maximum)
            return normalise(value, minimum, maximum);
        // Between -64 and 64 a value of 32 gives 32 / 128 * 2 = 0.5 with a scale of 2, so pan runs
        // from -1 to 1.
        return value / (maximum - minimum) * centredScale;
    }
    return 0;
}

/// Two lines for the left and right end of what is heard, and the space between them.
void AM_View_MetaXY::drawPanWidth(AM_Context& context) {
    const float pan = getLastPosition(k_X, 2);
    // The width ends at the nearer side. A pan of 0.5 leaves 0.5 of a width of 0.8, which puts
    // left at 0.5 and right at 1.
    const float width = std::min(getLastPosition(k_Y, 0.5f), 1 - std::fabs(pan));
    const float left = (std::max(pan - width, -1.f) + 1) * 0.5f, right = (std::min(pan + width, 1.f) + 1) * 0.5f;

    const float line = displayLineWidth, sides = displayPaddingSides;
    const float top = bounds.y + displayPaddingHigh, bottom = bounds.y + bounds.height - displayPaddingHigh;
    const auto getX = [&](float position) {
        // Half a line is kept free at both ends, so that the line stays within the padding with
        // its whole thickness.
        return limit((bounds.width - 2 * sides) * position + bounds.x + sides, bounds.x + sides + line / 2,
                     bounds.x + bounds.width - sides - line / 2);
    };
    const float leftX = getX(left), rightX = getX(right);
    const AM_Colour* const colour = getColour(0);
    context.setPaintColour(colour);
    context.drawLine({leftX, top}, {leftX, bottom}, line);
    // When the two lines would touch or overlap, one is enough and there is no space to fill.
    if (!(rightX - leftX > line))
        return;
    context.drawLine({rightX, top}, {rightX, bottom}, line);
    if (!colour)
        return;
    // A copy, so the changed alpha doesn't reach the colour of the skin. A gradient is asked for
    // its value at the width of the space, 0 to 1, and keeps its own alpha.
    AM_ColourValue space = colour->isGradient() ? colour->getValueAt(right - left) : colour->getValue();
    if (!colour->isGradient())
        space.alpha = 0.4f;
    context.setColour(space);
    context.fillRect({leftX, top, rightX - leftX, bottom - top});
}

/// How far the axis' parameters are from their middle, -1 to 1: the one that is farthest counts.
float AM_View_MetaXY::getDeviation(Axis axis) const {
    float farthest = 0;
    for (int port = axis; port < axis + k_NumPairs; ++port) {
        if (!getParamInfo(port) || getMinValue(port) == getMaxValue(port))
            continue;
        // A value of 25 between 0 and 100 gives (0.25 - 0.5) * 2 = -0.5. Sizes are compared
        // without the sign, but the sign is kept for the indicators.
        const float deviation = (normalise(getPortValue(port), getMinValue(port), getMaxValue(port)) - 0.5f) * 2;
        if (std::fabs(deviation) > std::fabs(farthest))
            farthest = deviation;
    }
    return farthest;
}

void AM_View_MetaXY::drawGrabFeedback(AM_Context& context) {
    const auto paint = [&](int slot, const AM_Rect& rect, float value, float opacity) {
        // An opacity of 0 or less draws nothing, which is how the indicators with a negative
        // strength stay away.
        if (AM_Graphic* const graphic = opacity > 0 ? getGraphic(slot) : nullptr)
            graphic->draw(context, rect, value, 0, std::min(opacity, 1.f));
    };
    const float size = getFeedbackSize();
    const AM_Point centre = dragging ? dragPoint : bounds.getCentre();
    // The graphic follows the pointer and pales with the way from the press: half at 25, gone at
    // 50.
    const float opacity = dragging ? 1 - 0.02f * std::min((dragPoint - pressPoint).length(), 50.f) : feedbackFade;
    paint(k_Feedback, {centre.x - size / 2, centre.y - size / 2, size, size}, 1, opacity);
    // Makes the timer fade the graphic in again at the centre once the drag has ended.
    if (dragging)
        feedbackFade = 0;

    const float x = getDeviation(k_X), y = getDeviation(k_Y);
    // With x at -0.5 and y at 0.25 the upper left quarter gets 0.75 and the lower left one 0.25,
    // while both on the right are negative and aren't drawn.
    const float strengths[] = {y - x, y + x, -y - x, x - y}; // of the quarters, the upper ones first
    const float width = bounds.width / 2, height = bounds.height / 2;
    for (int i = 0; i < 4; ++i)
        paint(k_FirstIndicator + i,
              {bounds.x + static_cast<float>(i % 2) * width, bounds.y + static_cast<float>(i / 2) * height, width,
               height},
              0, strengths[i]);
}

// --- Menus

void AM_View_MetaXY::buildContextMenu(ControlMenu& menu) {
    constexpr const char* modes[] = {"no display", "pan width", "grab feedback"};
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    const int modeMenu = menu.addSubMenu("Display Mode");
    // The mode is also the index into the names. The action captures it by value, since the loop
    // variable is gone when the user chooses.
    for (int mode = k_NoDisplay; mode <= k_GrabFeedback; ++mode)
        menu.addCheck(
            modes[mode], mode == displayMode, [this, mode] { displayMode = mode; }, modeMenu);
    menu.add("Selection 2 X", [this] { assignSelection(k_X); });
    menu.add("Selection 2 Y", [this] { assignSelection(k_Y); });
    menu.addSeparator();
    // The converters of the first X and the first Y port are offered, because showParameterValue
    // uses these for the whole axis.
    menu.addValueToString(*getPort(k_X), "Value To String X");
    menu.addSeparator();
    menu.addValueToString(*getPort(k_Y), "Value To String Y");
}

/// The axis takes over the parameters of the controls that are selected for editing.
void AM_View_MetaXY::assignSelection(Axis axis) {
    AM_STD::debugLog(axis == k_X ? "assign X from selection\n" : "assign Y from selection\n");
    // The ports have to be free before the controls are asked, since receiveMessage fills only
    // empty ones.
    for (int port = axis; port < axis + k_NumPairs; ++port)
        connectParameterPort(port, nullptr);
    // Set just for the time of sendMessage: the selected controls answer with offers, and
    // receiveMessage needs the axis to place them. At -1 it ignores offers.
    assignedAxis = axis;
    sendMessage(AM_Type_Control, AM_Message_AnswerIfSelected, AM_Message_OfferParameter, this);
    assignedAxis = -1;
}

void AM_View_MetaXY::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    if (message != AM_Message_OfferParameter)
        return AM_ViewControl::receiveMessage(sender, message, number, data);
    // The cast gives null when the sender is no control. The pad's own offer is left out too, as
    // it may be selected itself.
    const auto* const control = dynamic_cast<AM_ViewControl*>(sender);
    const AM_ParamInfo* const parameter =
        control && control != this && control->getNumPorts() > 0 ? control->getParamInfo(0) : nullptr;
    if (!parameter || assignedAxis < 0)
        return;
    // Each offer takes the first free port, so the order of the answers decides the places. When
    // all four are taken, further offers are dropped.
    for (int port = assignedAxis; port < assignedAxis + k_NumPairs; ++port)
        if (!getParamInfo(port))
            return connectParameterPort(port, parameter);
}

// --- The skin

void AM_View_MetaXY::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    constexpr SkinLine always{.written = SkinLine::Always};
    // With a display everything is written, and the sensitivities by two names.
    const SkinLine line{.written = displayMode != k_NoDisplay ? SkinLine::Always : SkinLine::IfChanged};
    // These rows point to the same two fields as the ones before, so setting either name changes
    // the same sensitivity.
    const SkinLine second{.written = displayMode != k_NoDisplay ? SkinLine::Always : SkinLine::Never};
    rows.insert(rows.end(), {{"displayMode", &displayMode, 0, 3, 0},
                             {"displayLineWidth", &displayLineWidth, 0.1f, 5, 1.5f, 0.01f, always},
                             {"displayPaddingSides", &displayPaddingSides, 0, 50, 0, 0.1f, line},
                             {"displayPaddingHigh", &displayPaddingHigh, 0, 50, 0, 0.1f, line},
                             {"sensitivityX", &sensitivityX, 0.1f, 10, 1, 0.1f},
                             {"sensitivityY", &sensitivityY, 0.1f, 10, 1, 0.1f},
                             {"controlSensitivityX", &sensitivityX, 0.1f, 10, 1, 0.1f, second},
                             {"controlSensitivityY", &sensitivityY, 0.1f, 10, 1, 0.1f, second}});
}
