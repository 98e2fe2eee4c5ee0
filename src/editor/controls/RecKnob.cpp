/*
 * Works as a knob for one parameter and, when pressed with Alt, records values into a row of step
 * parameters. Recording is armed by the press and starts with the next timer tick, which finds the
 * step to write. From then on both ticks and drags lead to a write, and releasing the button ends
 * it. A third port holds a list whose current entry appears in the label. The recorded value is
 * separate from the knob's own, so recording leaves that untouched.
 */
#include "editor/controls/RecKnob.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Label.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "model/ParamInfo.h"

#include <algorithm>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis}, listKinds[] = {AM_Param_Integer},
              meterKinds[] = {AM_Param_Meter};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "Value", valueKinds}, {1, "Menu", listKinds}, {2, "RecParam", valueKinds}, {3, "RecStep", meterKinds}};
enum { k_ValuePort, k_MenuPort, k_RecParam, k_RecStep };
constexpr const char* graphicSlots[] = {"Rec_KnobBackground", "Rec_KnobForeGround"};

constexpr struct {
    int offset;
    const char* name;
} offsets[] = {{1, "Param +1"}, {3, "Param +3"},   {5, "Param +5"},   {7, "Param +7"},
               {9, "Param +9"}, {11, "Param +11"}, {13, "Param +13"}, {15, "Param +15"}};

float chooseSensitivity(const AM_ParamInfo& parameter) {
    const float range = parameter.maxValue - parameter.minValue;
    // Wide ranges are sped up for any parameter, but narrow ones are slowed down only if the
    // parameter asks for fine dragging. A range of 10 gives 0.2 with the flag and 1 without.
    if (range > 130)
        return range > 190 ? 4 : 2;
    if (!parameter.has(AM_ParamFlag_FineDrag))
        return 1;
    return range < 8 ? 0.04f : range < 16 ? 0.2f : range < 75 ? 0.4f : 1;
}

} // namespace

const AM_ControlTypeInfo AM_View_Rec_Knob::typeInfo = {"Rec_Knob", 28, 28, k_LabelBelow,
                                                       createControlOf<AM_View_Rec_Knob>};

AM_View_Rec_Knob::AM_View_Rec_Knob(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Rec_Knob");
    setupControl({.ports = portTable, .graphics = graphicSlots, .wantsTimer = true});
}

void AM_View_Rec_Knob::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == k_ValuePort && parameter) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        defaultValue = parameter->defaultValue;
        dragSensitivity = chooseSensitivity(*parameter);
    } else if (port == k_MenuPort) {
        // Unlike the value port, this one also reacts to a null parameter: the old names must not
        // stay when the list is gone.
        menuTexts = parameter ? nameValues(*this, *parameter) : ValueNames();
        updateLabel();
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_Rec_Knob::setParameterValue(int port, const AM_ParameterValue& newValue) {
    if (port == k_ValuePort)
        value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
    if (port == k_MenuPort) {
        menuValue = newValue.number();
        updateLabel();
    }
}

void AM_View_Rec_Knob::updateLabel() {
    const std::string& text = menuTexts[menuValue];
    AM_View_Label::showIn(*this, menuTexts, text == "none" ? "..." : text);
}

AM_ViewControl* AM_View_Rec_Knob::addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) {
    AM_ViewControl* const added = AM_ViewControl::addControl(std::move(child), layerMask, relative);
    // The child may be a label that comes after the list was connected, and it would otherwise
    // lack its text.
    updateLabel();
    return added;
}

// --- What the user does

bool AM_View_Rec_Knob::mouseDown(AM_Point point, int modifiers) {
    pressPoint = point;
    // Without a list there is nothing to show, and the press ends here.
    if (modifiers & platform::ModifierSecondary)
        return getParamInfo(k_MenuPort) && showList(point);
    if (modifiers & platform::ModifierAlt) {
        // Only armed for now, as the step to write isn't known until the timer has read the meter.
        recordState = k_Armed;
        // Recording starts from 0 and not from the knob's value, so the way dragged gives the
        // recorded value directly.
        dragStartValue = recordedValue = 0;
        fineDrag = false;
        lastWrittenStep = -1; // the first value is written in any case
        redraw();
        return true;
    }
    if (modifiers & platform::ModifierControl) {
        setPortValue(k_ValuePort, defaultValue);
        return false;
    }
    fineDrag = modifiers & platform::ModifierShift;
    takeHold(k_ValuePort);
    dragStartValue = value;
    return true;
}

bool AM_View_Rec_Knob::showList(AM_Point point) {
    ControlMenu menu(*this, point);
    // Both ends are included. Each entry's action copies its number, since the loop variable has
    // moved on by the time one is chosen.
    for (int entry = menuTexts.getMinimum(); entry <= menuTexts.getMaximum(); ++entry)
        menu.addCheck(menuTexts[static_cast<float>(entry)], entry == static_cast<int>(menuValue),
                      [this, entry] { setPortValue(k_MenuPort, static_cast<float>(entry)); });
    return menu.show();
}

void AM_View_Rec_Knob::mouseDrag(AM_Point point) {
    // Measured from the press, with upwards as more. At sensitivity 1, 40 units up add 20, or 0.4
    // with Shift, whose step doesn't depend on the range.
    const float target = dragStartValue + (pressPoint.y - point.y) * (fineDrag ? 0.01f : 0.5f * dragSensitivity);
    if (recordState != k_Off) {
        if (const AM_ParamInfo* const row = getParamInfo(k_RecParam)) {
            // Limited to the range of the recorded row, which may differ from the knob's own.
            recordedValue = std::min(std::max(target, row->minValue), row->maxValue);
            // Does nothing while still armed; the value is kept and the first tick writes it.
            writeRecordedValue();
        }
    } else if (const float limited = std::min(std::max(target, minValue), maxValue); limited != value) {
        setPortValue(k_ValuePort, limited);
    }
}

void AM_View_Rec_Knob::mouseUp(AM_Point) {
    // The redraw takes the picture from the recorded value back to the knob's own.
    recordState = k_Off;
    redraw();
}

void AM_View_Rec_Knob::mouseDoubleClick(AM_Point, int) {
    setPortValue(k_ValuePort, defaultValue);
}

/// The engine plays a step; the next one is recorded.
void AM_View_Rec_Knob::timer() {
    if (recordState == k_Off || !isVisible())
        return;
    recordState = k_Recording;
    if (const AM_ParamInfo* const meter = getParamInfo(k_RecStep)) {
        // With a meter from 0 to 15, step 7 gives 8, and 15 wraps round to 0.
        const float next = getInterface().getParameterValue(meter->ParamID).number() + 1;
        recordStep = static_cast<int>(next > meter->maxValue ? meter->minValue : next);
    }
    // Called on each tick, so a pointer held still goes on filling the steps as they come.
    writeRecordedValue();
}

void AM_View_Rec_Knob::writeRecordedValue() {
    const AM_ParamInfo* const row = getParamInfo(k_RecParam);
    // The timer ticks more often than steps or values need to change, so a pair already written
    // isn't sent again.
    if (recordState != k_Recording || !row || (recordStep == lastWrittenStep && recordedValue == lastWrittenValue))
        return;
    // Noted before the lookup, so a step without a fitting parameter isn't tried again until the
    // step or the value changes.
    lastWrittenStep = recordStep;
    lastWrittenValue = recordedValue;
    // The row's parameter stands for step 0, and the offset is the distance between steps. With ID
    // 200 and offset 3, step 4 is 212.
    const int step = row->ParamID + recParamOffset * recordStep;
    // An ID beyond the module's own parameters may belong to another module, which must not be
    // written to.
    if (const AM_ParamInfo* const parameter = getInterface().getParameterInfo(step, false);
        parameter && parameter->moduleIndex == row->moduleIndex)
        getViewMan()->setParameter(*parameter, recordedValue);
    redraw();
}

// --- Menus, drawing, the skin

void AM_View_Rec_Knob::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    const int subMenu = menu.addSubMenu("Rec Param Offset");
    for (const auto& [offset, name] : offsets)
        menu.addCheck(
            name, offset == recParamOffset, [this, offset = offset] { recParamOffset = offset; }, subMenu);
}

void AM_View_Rec_Knob::draw(AM_Context& context) {
    const AM_ParamInfo* const row = getParamInfo(k_RecParam);
    paintGraphic(*this, context, 0, 1);
    paintGraphic(*this, context, 1,
                 recordState != k_Off && row ? normalise(recordedValue, row->minValue, row->maxValue)
                                             : normalise(value, minValue, maxValue));
}

void AM_View_Rec_Knob::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // The row points at the field itself, so a change made through it counts from the next write
    // on. It must not be used after the control is gone.
    rows.push_back({"recParamOffset", &recParamOffset, 0, 16, 0, 1, nullptr, {.written = SkinLine::Always}});
}
