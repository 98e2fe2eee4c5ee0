/*
 * Shows up to sixteen parameters as a bank of faders and lets a drag across them set those it
 * passes. Port 0 carries a step that timer polls to choose the highlighted fader; the fader at
 * index i belongs to port i + 1. The two port methods copy ranges and values into the faders
 * array, from which draw and pointAt work. Drawing, hit testing and dragging share the geometry of
 * getCell, so they stay in step.
 */
#include "editor/controls/FaderBox.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int meterKinds[] = {AM_Param_Meter}, valueKinds[] = {AM_Param_Continuous, AM_Param_XYAxis};
// An entry's place equals its port number, because the constructor hands over the front part of
// this table. It needs k_MaxFaders + 1 entries.
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "Hilite Step", meterKinds}, {1, "Value 1", valueKinds},   {2, "Value 2", valueKinds},
    {3, "Value 3", valueKinds},     {4, "Value 4", valueKinds},   {5, "Value 5", valueKinds},
    {6, "Value 6", valueKinds},     {7, "Value 7", valueKinds},   {8, "Value 8", valueKinds},
    {9, "Value 9", valueKinds},     {10, "Value 10", valueKinds}, {11, "Value 11", valueKinds},
    {12, "Value 12", valueKinds},   {13, "Value 13", valueKinds}, {14, "Value 14", valueKinds},
    {15, "Value 15", valueKinds},   {16, "Value 16", valueKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Value", "Hilite"};
// Indexes into the slot names above, so both must keep the same order.
enum { k_Background, k_Border, k_Value, k_Hilite };
constexpr const char* graphicSlots[] = {"SliderBackground", "SliderValue", "SliderHandle"};
enum { k_BackGraphic, k_ValueGraphic, k_Handle };

} // namespace

const AM_ControlTypeInfo AM_View_FaderBox::typeInfo = {
    "FaderBox16", 161, 103, 0, [](AM_ViewMan* viewMan, const AM_Rect& bounds) -> std::unique_ptr<AM_ViewControl> {
        return std::make_unique<AM_View_FaderBox>(viewMan, bounds);
    }};

AM_View_FaderBox::AM_View_FaderBox(AM_ViewMan* viewMan, const AM_Rect& bounds, int faderCount)
    : AM_ViewControl(viewMan, bounds), faderCount(std::clamp(faderCount, 1, k_MaxFaders)) {
    setNumberedName("FaderBox");
    // this->faderCount is the clamped member, the bare name the parameter as passed. A request for
    // 20 gives 16 faders and 17 ports, counting port 0.
    setupControl({.ports = std::span(portTable).first(this->faderCount + 1),
                  .colours = colourSlots,
                  .graphics = graphicSlots,
                  .wantsTimer = true});
}

void AM_View_FaderBox::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // Without a parameter the fader keeps its former range, 0 to 1 at first.
    if (port >= 1 && port <= faderCount && parameter) {
        faders[port - 1].minimum = parameter->minValue;
        faders[port - 1].maximum = parameter->maxValue;
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_FaderBox::setParameterValue(int port, const AM_ParameterValue& newValue) {
    if (port >= 1 && port <= faderCount)
        faders[port - 1].value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

void AM_View_FaderBox::timer() {
    const AM_ParamInfo* const meter = getParamInfo(0);
    if (!meter)
        return;
    const AM_ParameterValue step = getInterface().getParameterValue(meter->ParamID);
    // Steps wrap at the number of faders: with 16 of them, step 18 lights index 2.
    const int newStep = static_cast<int>(step.number()) % faderCount;
    if (newStep != hiliteStep) {
        hiliteStep = newStep;
        setParameterValue(0, step);
    }
}

AM_Rect AM_View_FaderBox::getCell(int fader) const {
    const float width = bounds.width - 2, height = bounds.height - 2, index = static_cast<float>(fader);
    // With 16 upright faders in a box 162 wide the pitch is 10: cells begin 1.5, 11.5 and so on
    // from the left edge and are 9 wide, which leaves a gap of 1 between them.
    const float pitch = (vertical ? width : height) / static_cast<float>(faderCount);
    if (vertical)
        return {bounds.x + 1.5f + index * pitch, bounds.y + 1, pitch - 1, height};
    return {bounds.x + 1, bounds.y + 1.5f + index * pitch, width, pitch - 1};
}

int AM_View_FaderBox::findFader(AM_Point point) const {
    for (int i = 0; i < faderCount; i++) {
        const AM_Rect cell = getCell(i);
        // Only the axis along the bank counts, so a drag that strays above or below upright faders
        // still finds them. A gap between cells gives -1.
        if (vertical ? point.x >= cell.x && point.x <= cell.x + cell.width
                     : point.y >= cell.y && point.y <= cell.y + cell.height)
            return i;
    }
    return -1;
}

// --- What the user does

bool AM_View_FaderBox::mouseDown(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierSecondary)
        return false;
    if (const int pressed = findFader(point); pressed >= 0)
        takeHold(pressed + 1);
    // Set before the drag, so that its way has no length and only the fader under the pointer is
    // reached.
    lastPoint = point;
    mouseDrag(point);
    return true;
}

void AM_View_FaderBox::mouseDrag(AM_Point point) {
    const AM_Point from = std::exchange(lastPoint, point), way = point - from;
    const int pointed = findFader(point);
    for (int i = 0; i < faderCount; i++) { // a fast pointer comes by faders without a stop on them
        const AM_Point centre = getCell(i).getCentre();
        // The fraction of the way at which the path meets this fader's centre. From x 10 to 50, a
        // centre at 20 gives 0.25, and a y going from 100 to 60 counts as 90 there. Without
        // movement along the axis the division yields infinity or NaN, which fails the test below.
        const float part = vertical ? (centre.x - from.x) / way.x : (centre.y - from.y) / way.y;
        if (i != pointed && part >= 0 && part <= 1)
            pointAt(i, {from.x + part * way.x, from.y + part * way.y});
    }
    if (pointed >= 0)
        pointAt(pointed, point);
}

void AM_View_FaderBox::pointAt(int index, AM_Point point) {
    const AM_Rect cell = getCell(index);
    const Fader& fader = faders[index];
    // y grows downwards, so upright faders are turned round: 25 below the top of a cell 100 high
    // gives 0.75. Beyond the cell the clamp holds the end of the range.
    const float part = vertical ? 1 - (point.y - cell.y) / cell.height : (point.x - cell.x) / cell.width;
    const float target = fader.minimum + std::clamp(part, 0.f, 1.f) * (fader.maximum - fader.minimum);
    if (target != fader.value)
        setPortValue(index + 1, target);
}

void AM_View_FaderBox::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("vertical", vertical);
}

// --- Drawing

void AM_View_FaderBox::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    paintGraphic(*this, context, k_BackGraphic, 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    for (int i = 0; i < faderCount; i++) {
        const Fader& fader = faders[i];
        const AM_Rect cell = getCell(i);
        const float position = normalise(fader.value, fader.minimum, fader.maximum);
        if (AM_Graphic* const strip = getGraphic(k_ValueGraphic))
            strip->drawDefault(context, cell, position);
        // Without a value colour there is neither bar nor highlight; without a highlight colour
        // the lit bar takes the value colour.
        if (getColour(k_Value)) {
            const bool isLit = i == hiliteStep;
            AM_Rect bar = getValueBar({cell.x + 1, cell.y + 1, cell.width - 2, cell.height - 2}, fader.value,
                                      fader.minimum, fader.maximum - fader.minimum, vertical);
            // A bar of height 0 at y 50 becomes a line from 49.5 to 50.5.
            if (isLit && vertical && bar.height < 1) { // a line where the fader stands at zero
                bar.y += bar.height / 2 - 0.5f;
                bar.height = 1;
            }
            fillWithColour(*this, context, isLit && getColour(k_Hilite) ? k_Hilite : k_Value, bar);
        }
        paintHandle(context, getGraphic(k_Handle), cell, vertical, position);
    }
}

// --- The skin

void AM_View_FaderBox::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.push_back({"direction", &vertical, true, k_Directions, {.written = SkinLine::Always}});
}
