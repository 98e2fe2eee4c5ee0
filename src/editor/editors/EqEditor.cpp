/*
 * Holds the values of an equaliser view and turns mouse movements into changes of its ports. Set
 * and modulated values lie in two arrays of the same layout: positions, gains, widths and the
 * output gain. A press selects a handle, drags change the ports behind it until the release, and a
 * secondary press beside the handles opens the menu. Derived classes supply the handle rectangles
 * and the mode entries.
 */
#include "editor/editors/EqEditor.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/Limits.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <utility>

EqEditor::EqEditor(AM_ViewMan* viewMan, const AM_Rect& bounds, int maxBands, Scrapbook& scrapbook)
    : AM_ViewControl(viewMan, bounds), maxBands(maxBands), portValues(static_cast<size_t>(3 * maxBands + 1)),
      modulatedValues(portValues.size()), scrapbook(scrapbook) {}

// --- Values

std::optional<AM_ParameterValue> EqEditor::getPortParameterData(int port) const {
    if (port < 0 || port > getOutputPort())
        return {};
    return portValues[static_cast<size_t>(port)];
}

void EqEditor::setParameterValue(int port, const AM_ParameterValue& value) {
    // With four bands, port 13 becomes 0 and port 25 becomes 12. Port 26, the mode, gives 13, fits
    // neither array and only goes on to the base class.
    const int modulated = port - getOutputPort() - 1;
    if (port >= 0 && port <= getOutputPort())
        portValues[static_cast<size_t>(port)] = value.number();
    else if (modulated >= 0 && modulated <= getOutputPort())
        modulatedValues[static_cast<size_t>(modulated)] = value.number();
    AM_ViewControl::setParameterValue(port, value);
}

void EqEditor::timer() {
    for (int i = 0; i <= getOutputPort(); ++i) {
        const int port = getOutputPort() + 1 + i;
        const AM_ParamInfo* const parameter = getParamInfo(port);
        if (!parameter)
            continue;
        const AM_ParameterValue value = getInterface().getParameterValue(parameter->ParamID);
        // Unchanged values are left alone, so the timer passes on only what modulation has moved.
        if (value.number() != modulatedValues[static_cast<size_t>(i)])
            setParameterValue(port, value);
    }
}

EqBand EqEditor::getBand(int band, bool isModulated) const {
    // The values of a band lie maxBands apart. Nothing checks the index here, so band must be
    // below maxBands.
    const float* const values = (isModulated ? modulatedValues : portValues).data() + band;
    return {values[0] * scale.x, values[maxBands] * 2, values[2 * maxBands]};
}

float EqEditor::getShownOutputGain() const {
    const float gain = getOutputGain(false);
    // Gains beyond 24 all show at 28, so the handle jumps clear of the normal range: 24 stays 24,
    // while 25 and 36 both give 28.
    return gain > 24 ? 28 : gain < -24 ? -28 : gain;
}

// --- The mouse

bool EqEditor::mouseDown(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierAlt) {
        resetToModulation();
        return false;
    }
    secondaryPress = modifiers & platform::ModifierSecondary;
    lastPoint = point;
    const auto isHit = [&](const AM_Rect& handle) { return !handle.isEmpty() && handle.contains(point); };
    // Where handles overlap, the lowest band wins. The loop variable is the member itself, so
    // returning leaves the hit band selected.
    for (selectedHandle = 0; selectedHandle < getNumBands(); ++selectedHandle)
        if (isHit(getHandleRect(selectedHandle)))
            return true;
    // maxBands stands for the output gain and -1 for no handle.
    selectedHandle = isHit(getGainHandleRect()) ? maxBands : -1;
    return selectedHandle >= 0 || !secondaryPress || showMenu(point);
}

void EqEditor::resetToModulation() {
    // A copy, so the loop keeps its values even if setting a port changes the modulated ones.
    const std::vector<float> values = modulatedValues;
    for (int port = 0; port <= getOutputPort(); ++port)
        if (getParamInfo(getOutputPort() + 1 + port)) // otherwise nobody knows what modulation does
            setPortValue(port, values[static_cast<size_t>(port)]);
}

void EqEditor::drag(int port, float value, float minimum, float maximum) {
    if (const AM_ParamInfo* const parameter = getParamInfo(port))
        value = limit(value, parameter->minValue, parameter->maxValue);
    setPortValue(port, limit(value, minimum, maximum));
}

void EqEditor::mouseDrag(AM_Point point) {
    if (selectedHandle < 0)
        return;
    const bool isGain = selectedHandle == maxBands;
    // lastPoint has to move on with each call, or the relative changes below would count the same
    // way twice.
    const AM_Vec2 way = point - std::exchange(lastPoint, point);
    if (!isGain && !secondaryPress) {
        if (way.x != 0)
            drag(selectedHandle, (point.x - getLeft()) * 0.5f / scale.x, 0, 100);
        if (way.y != 0)
            drag(maxBands + selectedHandle, 24 - (point.y - (bounds.y + k_Margin * scale.y)) * 0.5f / scale.y, -24, 24);
        return;
    }
    if (way.y == 0)
        return;
    // Width and output gain change relative to their value, upwards being more: at scale 1, 10
    // units up add 10 to a width and 5 to the output gain.
    const int port = isGain ? getOutputPort() : 2 * maxBands + selectedHandle;
    const float value = portValues[static_cast<size_t>(port)];
    if (isGain)
        drag(port, value - way.y * 0.5f / scale.y, -36, 36);
    else
        drag(port, value - way.y, 0, 100);
}

void EqEditor::mouseUp(AM_Point) {
    selectedHandle = -1;
}

// --- Menus

bool EqEditor::showMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    menu.add("copy", [this] { scrapbook.store(portValues); });
    menu.add("paste", [this] {
        // Pasting before anything was copied sets all these ports to 0.
        const std::vector<float> values = scrapbook.load().value_or(std::vector<float>(portValues.size()));
        for (int port = 0; port <= getOutputPort(); ++port)
            setPortValue(port, values[static_cast<size_t>(port)]);
    });
    menu.addSeparator();
    menu.add("clear", [this] {
        // Skips ports without a parameter and those whose type isn't below AM_Param_Meter.
        for (int port = 0; port <= getOutputPort(); ++port)
            if (const AM_ParamInfo* const parameter = getParamInfo(port); parameter && parameter->type < AM_Param_Meter)
                setPortValue(port, parameter->defaultValue);
    });
    if (getParamInfo(getModePort())) {
        menu.addSeparator();
        addModes(menu);
    }
    return menu.show();
}

// --- Drawing

void EqEditor::drawFrame(AM_Context& context) {
    // These are positions in the colour list that the derived class hands to setupControl, so its
    // list must begin with these two.
    enum { k_Background, k_Border };
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
}
