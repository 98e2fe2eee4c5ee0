/*
 * Polls the engine on a timer and asks for a repaint when what it shows has changed. timer() reads
 * level blocks through pollLevels() and the single value through pollValue(); these keep the last
 * state in levels, divisor and currentValue, and draw() paints from that state without reading the
 * engine. currentValue can also arrive through setParameterValue(), so draw() clamps it to the
 * range that connectParameterPort() took from the parameter. A running light compares the value
 * with its own step and range, and with moduleUpdate a new value is a signal to resend the
 * module's parameters.
 */
#include "editor/controls/Meter.h"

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
#include <cstring>

namespace {

constexpr int meterKinds[] = {AM_Param_Meter}, blockKinds[] = {AM_Param_Data};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "Meter Value", meterKinds}, {1, "MultiMeter", blockKinds}, {2, "SurroundVU", blockKinds}};
// The order must match portTable, since these serve as port numbers.
enum { k_ValuePort, k_MultiPort, k_SurroundPort };
constexpr const char* colourSlots[] = {"Background", "Border", "Value",  "Value2", "Value3",
                                       "Value4",     "Value5", "Value6", "Value7", "Value8"};
// Eight levels use the slots from k_Value on, so channel 7 takes slot 9, the last one.
enum { k_Background, k_Border, k_Value }; // Value to Value8 are also the channels' colours
constexpr const char* graphicSlots[] = {"MeterBackground", "MeterValue", "MeterHandle"};
enum { k_BackGraphic, k_ValueGraphic, k_Handle };

// Taken out of the scale as a mark, which leaves 254 as the highest level a byte can carry.
constexpr uint8_t hiddenLevel = 255;
constexpr float defaultDivisor = 254;
constexpr float visibleChange = 0.01f;
constexpr uint32_t notResent = AM_ParamFlag_Hidden | AM_ParamFlag_NotSaved | AM_ParamFlag_NotResent;

constexpr SwitchWords k_Words = {"No", "Yes"};
constexpr SkinLine k_SwitchedOn{.neverClears = true};

} // namespace

const AM_ControlTypeInfo AM_View_Meter::typeInfo = {"Meter", 103, 16, 0, createControlOf<AM_View_Meter>};

AM_View_Meter::AM_View_Meter(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Meter");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

void AM_View_Meter::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // Without a parameter the old range stays, so the clamping in draw() still has limits.
    if (port == k_ValuePort && parameter) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_Meter::setParameterValue(int port, const AM_ParameterValue& newValue) {
    // Stored unclamped; draw() brings it into range.
    if (port == k_ValuePort)
        currentValue = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
}

// --- Looking at the engine

void AM_View_Meter::timer() {
    if (!isVisible())
        return;
    // Both ports share one countdown, and pollLevels() sets it anew according to what it found.
    // With one port connected, 0 means a read on the next tick and 4 a read on the fifth.
    for (const int port : {k_MultiPort, k_SurroundPort})
        if (getParamInfo(port) && --pollCountdown < 0)
            pollLevels(port);
    if (getParamInfo(k_ValuePort))
        pollValue();
}

void AM_View_Meter::pollLevels(int port) {
    const std::string block = getInterface().getParameterValue(getParamInfo(port)->ParamID).bytes();
    // Starts from the current state because the surround block brings only levels: the divisor
    // then stays as it was and compares equal below.
    AM_MultiMeterRecord record{levels, divisor};
    const size_t size = port == k_MultiPort ? sizeof(record) : sizeof(record.levels);
    // A block that is too short must not reach the memcpy, which would read past its end. The
    // levels shown stay as they are.
    if (block.size() < size) {
        AM_STD::debugLog("AM_MultiMeterRecord* mr = (AM_MultiMeterRecord*) is NULL");
        pollCountdown = 100; // it won't come soon
        return;
    }
    std::memcpy(&record, block.data(), size);
    if (record.levels == levels && record.divisor == divisor) {
        pollCountdown = 4;
        return;
    }
    levels = record.levels;
    divisor = record.divisor;
    // Levels that move are likely to move again, so the next tick reads them.
    pollCountdown = 0;
    redraw();
}

void AM_View_Meter::pollValue() {
    const float newValue = getInterface().getParameterValue(getParamInfo(k_ValuePort)->ParamID).number();
    if (newValue == currentValue)
        return;
    if (runningLight) {
        // A lamp looks different only when it goes on or off, or when it dims while lit. Other
        // changes are just remembered, which spares a repaint of each lamp in a row for every step
        // of the value.
        const bool wasLit = isLit(currentValue), lit = isLit(newValue);
        currentValue = newValue;
        if (wasLit != lit || (lit && dimming))
            setParameterValue(k_ValuePort, newValue);
        return;
    }
    // Any change counts here, however small, and the value is kept unclamped so that the same
    // signal isn't answered again on the next tick.
    if (moduleUpdate) {
        currentValue = newValue;
        resendModule();
        return;
    }
    // With a maximum of 1, a value that goes from 1.2 to 1.3 gives 1 both times and causes no
    // repaint.
    const float shown = std::min(std::max(newValue, minValue), maxValue); // as it will be drawn
    // currentValue stays put while changes are too small, so a slow drift adds up against the last
    // value shown and is drawn once it exceeds the threshold.
    bool isVisibleChange = std::fabs(shown - currentValue) > visibleChange;
    // With a strip of frames the frame decides instead of the threshold. Of 11 frames, position
    // 0.44 gives 4.4 + 0.5, frame 4, and 0.46 gives frame 5: a repaint. From 0.46 to 0.54 the
    // frame stays 5 and nothing is drawn.
    if (const AM_Graphic* const strip = getGraphic(k_ValueGraphic); strip && strip->getFirstChild()) {
        const auto last = static_cast<float>(strip->getNumChildren() - 1);
        const auto frameOf = [&](float value) {
            return static_cast<int>(last * normalise(value, minValue, maxValue) + 0.5f);
        };
        isVisibleChange = frameOf(shown) != frameOf(currentValue);
    }
    if (isVisibleChange) {
        currentValue = shown;
        redraw();
    }
}

/// The value tells that the module has changed its parameters.
void AM_View_Meter::resendModule() const {
    AM_View_Interface& interface = getInterface();
    const AM_ParamInfo& own = *getParamInfo(k_ValuePort);
    // The module's parameters have consecutive IDs, so the walk begins at its first one and ends
    // at the first of another module. A meter with ID 37 and index 5 starts at 32.
    for (int i = own.ParamID - own.indexInModule; i < interface.getNumParameters(false); i++) {
        const AM_ParamInfo* const parameter = interface.getParameterInfo(i, false);
        if (!parameter || parameter->moduleIndex != own.moduleIndex)
            return;
        // Meters are left out, this one among them, since their values come from the engine.
        if (parameter->kind() != AM_Param_Meter && !parameter->has(notResent))
            interface.extern_setParameter(i, interface.getParameterValue(i));
    }
}

// --- Drawing

void AM_View_Meter::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    // Also keeps the position within the graphic's frames and the bar within the bounds.
    currentValue = std::min(std::max(currentValue, minValue), maxValue);
    paintGraphic(*this, context, k_BackGraphic, 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    if (getParamInfo(k_ValuePort))
        drawValue(context);
    if (getParamInfo(k_MultiPort))
        drawChannels(context);
    if (getParamInfo(k_SurroundPort))
        drawSurround(context);
}

void AM_View_Meter::drawValue(AM_Context& context) {
    float position = std::min(normalise(currentValue, minValue, maxValue), 1.f);
    if (AM_Graphic* const strip = getGraphic(k_ValueGraphic)) {
        // A lamp uses just the two ends of the strip, dark at 0 and lit at 1, so dimming has no
        // effect with a graphic.
        strip->drawDefault(context, bounds, !runningLight ? position : isLit(currentValue) ? 1 : 0);
        if (runningLight)
            return;
    } else if (runningLight) {
        if (!isLit(currentValue))
            return;
        // Brightest at the start of the range and fading towards its end: with step 3 and range 2,
        // the value 4 gives 1 - 1 / 2 = 0.5. The range can't be zero here, because isLit() would
        // have been false.
        position = dimming ? 1 - (currentValue - runningStep) / runningRange : 1;
    }

    // One unit in from each edge, so that the bar doesn't cover the border painted before it.
    const AM_Rect inside{bounds.x + 1, bounds.y + 1, bounds.width - 2, bounds.height - 2};
    const AM_Colour* const colour = getColour(k_Value);
    if (runningLight && colour) {
        // A copy, so that dimming doesn't change the skin's colour itself.
        AM_ColourValue light = colour->getValue();
        light.alpha *= position;
        context.setColour(light);
        context.fillRect(inside);
    } else {
        // A symmetrical range such as -12 to 12 grows its bar from zero in either direction, other
        // ranges from the minimum.
        const float rest = minValue == -maxValue ? 0 : minValue;
        fillWithColour(*this, context, k_Value,
                       getValueBar(inside, currentValue, minValue, maxValue - minValue, vertical, rest));
    }
    paintHandle(context, getGraphic(k_Handle), bounds, vertical, position);
}

/// A line for each channel at its level.
void AM_View_Meter::drawChannels(AM_Context& context) {
    // A divisor of zero, as before the first block, would divide by zero below. With 254, a level
    // of 127 is 0.5 and lies halfway along the meter.
    const float full = divisor >= 1 ? static_cast<float>(divisor) : defaultDivisor;
    for (int i = 0; i < static_cast<int>(levels.size()); i++) {
        if (levels[i] == hiddenLevel)
            continue;
        const float level = std::min(static_cast<float>(levels[i]) / full, 1.f);
        fillWithColour(*this, context, k_Value + i,
                       vertical ? AM_Rect{bounds.x, bounds.y + (1 - level) * (bounds.height - 1), bounds.width, 1}
                                : AM_Rect{bounds.x + level * (bounds.width - 1), bounds.y, 1, bounds.height});
    }
}

/// A column for each channel: its upper level above its lower one.
void AM_View_Meter::drawSurround(AM_Context& context) {
    AM_Graphic* const graphic = getGraphic(k_ValueGraphic);
    if (!graphic)
        return;
    // Adding 7 before the division rounds whole widths up to full columns: 17 units give 24 / 8 =
    // 3. The eight columns may then reach past the bounds, where the clip of draw() cuts them.
    AM_Rect cell{bounds.x, bounds.y, std::trunc((bounds.width + 7) * 0.125f), std::trunc(bounds.height * 0.5f)};
    for (const uint8_t level : levels) {
        // Each byte holds two levels of 0 to 15. For 0xA5 the upper cell shows 10 / 15 and the
        // lower one 5 / 15.
        graphic->drawDefault(context, cell, static_cast<float>(level >> 4) / 15);
        AM_Rect lower = cell;
        lower.y += cell.height;
        graphic->drawDefault(context, lower, static_cast<float>(level & 15) / 15);
        cell.x += cell.width;
    }
}

// --- Menus and the skin

void AM_View_Meter::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addSwitch("vertical", vertical);
    menu.addSwitch("ModuleUpdate", moduleUpdate);
    menu.addSwitch("Dimming", dimming);
    menu.addSwitch("RunningLight", runningLight);
}

/// The clone of a lamp is the next lamp.
void AM_View_Meter::copyPropertiesTo(AM_ViewControl& clone) {
    auto& next = static_cast<AM_View_Meter&>(clone);
    next.moduleUpdate = false; // one is enough for a module
    if (!runningLight)
        return;
    if (const AM_ParamInfo* const parameter = getParamInfo(k_ValuePort))
        next.connectParameterPort(k_ValuePort, parameter);
    // The clone begins where this lamp ends: step 3 with range 1 gives 4. isLit() excludes the
    // upper end, so the value 4 lights the clone and not this lamp.
    next.runningStep = runningStep + runningRange;
}

void AM_View_Meter::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // Step and range mean something only to a lamp, so other meters leave them out of the skin.
    const SkinLine ofLamp{.written = runningLight ? SkinLine::Always : SkinLine::Never};
    rows.insert(rows.end(), {{"direction", &vertical, false, k_Directions, {.written = SkinLine::Always}},
                             {"ModuleUpdate", &moduleUpdate, false, k_Words, k_SwitchedOn},
                             {"Dimming", &dimming, false, k_Words, k_SwitchedOn},
                             {"RunningLight", &runningLight, false, k_Words, k_SwitchedOn},
                             {"runningStep", &runningStep, 0, 100, 0, 1, ofLamp},
                             {"runningRange", &runningRange, 0, 100, 1, 1, ofLamp}});
}
