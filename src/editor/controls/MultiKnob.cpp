/*
 * Combines three values in one knob, the main one in the middle and an auxiliary one at each side,
 * each with an optional list of choices. A press first picks the section, which is the port of its
 * value; the list sits at the port after it. mouseDown() then opens a menu, restores the default
 * or starts a drag, and the wheel goes through the same drag code. portData holds the range, value
 * and texts of each port, filled by connectParameterPort() and setParameterValue(), and both
 * dragging and drawing read it.
 */
#include "editor/controls/MultiKnob.h"

#include "editor/controls/Label.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis}, listKinds[] = {AM_Param_Integer};
// Values have the even ports and their lists the odd ones after them. The tests for odd ports and
// the use of section + 1 depend on this order.
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Value", valueKinds}, {1, "Menu", listKinds},
                                                  {2, "Aux1", valueKinds},  {3, "Menu1", listKinds},
                                                  {4, "Aux2", valueKinds},  {5, "Menu2", listKinds}};
constexpr const char* colourSlots[] = {"positive", "negative", "label"};
enum { k_Positive, k_Negative, k_Label };
constexpr const char* graphicSlots[] = {"MultiKnobBackground", "MultiKnobForeGround", "MultiKnobForeGround1",
                                        "MultiKnobForeGround2"};

constexpr float labelHeight = 12; // units at the bottom, where presses choose from the lists

// Keeps the drag distance for a full range usable. mouseDrag() moves half of this per unit: a
// range of 200 gives 2 per unit, so 100 units cover it, and a range of 1 gives 0.02, so 50 units
// do. The tests run from the outside inwards, so their order matters.
float chooseSensitivity(float range) {
    return range > 190 ? 4 : range > 130 ? 2 : range < 8 ? 0.04f : range < 16 ? 0.2f : range < 75 ? 0.4f : 1;
}

} // namespace

const AM_ControlTypeInfo AM_View_MultiKnob::typeInfo = {"MultiKnob", 96, 96, 0, createControlOf<AM_View_MultiKnob>};

AM_View_MultiKnob::AM_View_MultiKnob(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("MultiKnob");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

void AM_View_MultiKnob::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // The port is checked before it becomes an index into portData.
    if (parameter && port >= 0 && port < getNumPorts()) {
        Port& data = portData[port];
        data.minimum = parameter->minValue;
        data.maximum = parameter->maxValue;
        data.defaultValue = parameter->defaultValue;
        if (port % 2 == 1)
            data.texts = nameValues(*this, *parameter);
        // The main value alone sets the sensitivity, and drags of the side values use it too.
        if (port == k_Value)
            dragSensitivity = chooseSensitivity(data.maximum - data.minimum);
    } else if (port == k_Menu) {
        // The old names must go with the parameter, or the label would keep showing a choice that
        // no longer exists.
        portData[port].texts = {};
        updateLabel();
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_MultiKnob::setParameterValue(int port, const AM_ParameterValue& newValue) {
    if (port >= 0 && port < getNumPorts())
        portData[port].value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
    // Comes after the value is stored, because the label's text is looked up by it.
    if (port == k_Menu)
        updateLabel();
}

// The main list has no text of its own in draw(); its current choice appears in a label among the
// child controls.
void AM_View_MultiKnob::updateLabel() {
    const Port& list = portData[k_Menu];
    AM_View_Label::showIn(*this, list.texts, list.texts[list.value]);
}

AM_ViewControl* AM_View_MultiKnob::addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask,
                                              bool relative) {
    AM_ViewControl* const added = AM_ViewControl::addControl(std::move(child), layerMask, relative);
    // The new child may be the label, which would otherwise stay without its text until the next
    // change of the list.
    updateLabel();
    return added;
}

// --- What the user does

/// The sides take a quarter each, in the line below the knob half of it.
AM_View_MultiKnob::Section AM_View_MultiKnob::getSection(AM_Point point, bool isSecondary) const {
    // With a width of 100, the knob gives x below 25 to the left side and above 75 to the right.
    // In the line below, both limits meet at 50, and only that exact point is left to the main
    // value.
    const float side = isSecondary ? 0.5f : 0.25f;
    if (point.x < bounds.x + bounds.width * side)
        return k_Aux1;
    return point.x > bounds.x + bounds.width * (1 - side) ? k_Aux2 : k_Value;
}

bool AM_View_MultiKnob::showMenu(AM_Point point) {
    // A section with neither a list nor a value has nothing to offer, so no menu opens.
    const bool hasList = getParamInfo(section + 1);
    if (!hasList && !getParamInfo(section))
        return false;
    ControlMenu menu(*this, point);
    const Port& list = portData[section + 1];
    for (int i = 0; hasList && i < list.texts.getCount(); i++) {
        // Texts are counted from zero but values from the list's minimum: with a minimum of 1, the
        // third entry sets 3.
        const int value = list.texts.getMinimum() + i;
        // The port is copied into the action rather than read from section later, since another
        // press or the wheel can change section.
        menu.addCheck(list.texts[static_cast<float>(value)], value == static_cast<int>(list.value),
                      [this, port = section + 1, value] { setPortValue(port, static_cast<float>(value)); });
    }
    menu.addSeparator();
    menu.add("MidiLearn", [this, port = section] {
        if (const AM_ParamInfo* const parameter = getParamInfo(port))
            getViewMan()->startMidiLearn(parameter->ParamID);
    });
    if (!hasList)
        menu.add("MidiUnLearn", [this, port = section] {
            if (const AM_ParamInfo* const parameter = getParamInfo(port))
                getViewMan()->unlearnMidi(parameter->ParamID);
        });
    return menu.show();
}

bool AM_View_MultiKnob::mouseDown(AM_Point point, int modifiers) {
    const bool isInLabels = point.y > bounds.y + bounds.height - labelHeight;
    const bool isSecondary = isInLabels || (modifiers & platform::ModifierSecondary);
    // The position decides the split, not the button: a secondary press on the knob itself still
    // finds the sides in the outer quarters.
    section = getSection(point, isInLabels);
    if (isSecondary)
        return showMenu(point);
    // Tested after the menu, so a secondary press with Control held opens the menu and resets
    // nothing.
    if (modifiers & platform::ModifierControl) {
        setPortValue(section, portData[section].defaultValue);
        return false;
    }
    beginDrag(point, modifiers & platform::ModifierShift);
    return true;
}

/// Of the section's value.
void AM_View_MultiKnob::beginDrag(AM_Point point, bool isFine) {
    pressPoint = lastPoint = point;
    fineDrag = isFine;
    takeHold(section);
    // mouseDrag() measures from this value and the press point, not from the previous move, so
    // rounding errors don't add up.
    dragStartValue = portData[section].value;
}

void AM_View_MultiKnob::mouseDrag(AM_Point point) {
    lastPoint = point;
    const Port& data = portData[section];
    // Upwards raises the value, as y grows downwards. A fine drag moves 0.01 per unit whatever the
    // range, which is also the step of the rounding below.
    float target = dragStartValue + (pressPoint.y - point.y) * (fineDrag ? 0.01f : 0.5f * dragSensitivity);
    target = std::min(std::max(target, data.minimum), data.maximum);
    if (target != data.value)
        setPortValue(section, std::copysign(std::trunc(std::fabs(target) * 100 + 0.5f) * 0.01f, target));
}

void AM_View_MultiKnob::mouseWheel(int steps, int) {
    if (isPressed()) {
        // Shifting the press point keeps the wheel's share when the pointer moves on. A step
        // counts as 0.2 units of drag.
        pressPoint.y += static_cast<float>(steps) * 0.2f;
        mouseDrag(lastPoint);
        return;
    }
    section = k_Value;
    // Without a press the wheel plays a short drag from the origin. One step is 2 units, which at
    // half the sensitivity per unit moves the value by exactly the sensitivity: 1 for a range of
    // 100.
    beginDrag({}, false);
    mouseDrag({0, -2 * static_cast<float>(steps)});
}

// Resets the main value wherever the click falls, unlike a press with Control, which resets the
// section under the pointer.
void AM_View_MultiKnob::mouseDoubleClick(AM_Point, int) {
    setPortValue(k_Value, portData[k_Value].defaultValue);
}

void AM_View_MultiKnob::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("touchSelect", touchSelect);
}

// --- Drawing

/// A part of the ring at one side, longer the further the value is from zero.
void AM_View_MultiKnob::drawSide(AM_Context& context, const Port& side, bool isRight) const {
    const bool isPositive = side.value > 0;
    const float range = isPositive ? side.maximum : std::fabs(side.minimum);
    // A value of zero counts as not positive, so with a range of 0 to 10 the divisor is the
    // minimum, 0. The test avoids 0 / 0.
    const float part = range != 0 ? side.value / range : 0;
    if (part == 0)
        return;
    context.setPaintColour(getColour(isPositive ? k_Positive : k_Negative));
    // Positive values fill from one end of the side's quarter and negative ones from the other. On
    // the right, half the maximum gives 44 to 90 degrees and half the minimum 90 to 136. The fixed
    // end reaches one degree beyond the quarter.
    const float from = isRight ? (isPositive ? 44 : 135 + part * 90) : (isPositive ? -136 : part * 90 - 45);
    const float to = isRight ? (isPositive ? 45 + part * 90 : 136) : (isPositive ? part * 90 - 135 : -44);
    context.fillArc(bounds.getCentre(), 0.375f * bounds.width, 0.4375f * bounds.width, from, to);
}

void AM_View_MultiKnob::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    paintGraphic(*this, context, 0, 1);
    const float quarter = bounds.width / 4;
    const Port& main = portData[k_Value];
    if (AM_Graphic* const graphic = getGraphic(1))
        graphic->drawDefault(context,
                             {bounds.x + quarter, bounds.y + quarter, bounds.width / 2, bounds.height - 2 * quarter},
                             normalise(main.value, main.minimum, main.maximum));
    // The sides need both colours, since either sign may have to be drawn.
    if (getColour(k_Positive) && getColour(k_Negative)) {
        drawSide(context, portData[k_Aux1], false);
        drawSide(context, portData[k_Aux2], true);
    }
    context.setFontSize(textSize);
    setTextColour(*this, context, k_Label);
    AM_Rect line{bounds.x, bounds.y + bounds.height - 15, bounds.width / 2, labelHeight};
    for (const int port : {k_Aux1 + 1, k_Aux2 + 1}) {
        if (const Port& list = portData[port]; !list.texts.isEmpty())
            context.renderText(list.texts[list.value], line, textAlignment, textVAlignment);
        // Moves on even when the left list is empty, so that the right text stays in its own half.
        line.x += bounds.width / 2;
    }
}

// --- The skin

void AM_View_MultiKnob::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    constexpr SkinLine always{.written = SkinLine::Always};
    // The rows refer to the knob's own fields; draw() uses the alignments and the size at its next
    // run.
    rows.insert(rows.end(), {{"touchSelect", &touchSelect, true, {.others = true}},
                             {"TextAlignment", &textAlignment, 0, 2, 1, 1, nullptr, always},
                             {"TextVAlignment", &textVAlignment, 0, 2, 1, 1, nullptr, always},
                             {"TextSize", &textSize, 0, 100, 9, 1, always},
                             {"TextVOffset", &textVOffset, -20, 20, -2, 1, always}});
}
