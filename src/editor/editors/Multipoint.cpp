/*
 * Connects the wave editor to its four parameter ports and to the strip of thumbnails. Incoming
 * values fill the wave set, choose its mode or move the wave position, and clientView is told what
 * changed; edits made through the strip alter the wave set and go out as one whole block.
 * isSending marks an outgoing block so that its own echo is not read back in. The last functions
 * convert between screen points and wave places, with levels growing downwards.
 */
#include "editor/editors/Multipoint.h"

#include "editor/core/ViewMan.h"
#include "editor/editors/DataBlock.h"
#include "editor/editors/Limits.h"
#include "editor/editors/MultiOrder.h"
#include "foundation/ScopedValue.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int pointKinds[] = {0x204}, sampleKinds[] = {0x404}, positionKinds[] = {AM_Param_Continuous},
              modeKinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "Curve", pointKinds}, {1, "Wavetables", sampleKinds}, {2, "Select", positionKinds}, {3, "Mode", modeKinds}};
// Indexes portTable, so both must keep the same order.
enum { k_Curve, k_Wavetables, k_Select, k_Mode };
// The order must match the colour enum in Multipoint_draw.cpp, which addresses these slots by
// number.
constexpr const char* colourSlots[] = {"Background", "Border", "Dot", "Line", "Text", "SelectDot", "MorphCurve"};
constexpr const char* graphicSlots[] = {"Background"};

} // namespace

const AM_ControlTypeInfo AM_View_Multipoint::typeInfo = {"MultiPoint", 200, 100, 0,
                                                         createControlOf<AM_View_Multipoint>};

AM_View_Multipoint::AM_View_Multipoint(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Multipoint");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

// --- Parameters

void AM_View_Multipoint::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (canHoldBlock(getName(), parameter, port == k_Curve ? sizeof waves.points : sizeof waves.samples))
        AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_Multipoint::setParameterValue(int port, const AM_ParameterValue& value) {
    if (port == k_Mode) {
        // The 0.1 absorbs rounding errors: 0.95 still counts as mode 1. Values 2 and 3 both mean
        // samples, and anything not listed falls back to periodic.
        const int number = truncate(value.number() + 0.1f);
        const WaveMode mode = number == 1                  ? WaveMode_ToBottom
                              : number == 2 || number == 3 ? WaveMode_Samples
                                                           : WaveMode_Periodic;
        if (mode != waves.mode) {
            waves.mode = mode;
            tellAllChanged();
            redraw();
        }
        return;
    }
    AM_ViewControl::setParameterValue(port, value);
    const AM_ParamInfo* const parameter = getPort(port) ? getParamInfo(port) : nullptr;
    if (port == k_Select && parameter) {
        // Counted from the parameter's minimum, so the first wave is 0 whatever the range. The
        // fraction is kept for drawing the blend between two waves.
        wavePosition = limit(value.number() - parameter->minValue, 0, 1e6f);
        followPosition();
    }
    // While a block is being sent, the data here is already up to date and the returning copy is
    // ignored. The select port is handled above this check and stays live.
    if (isSending || (port != k_Curve && port != k_Wavetables))
        return;
    if (!parameter || !value.isComplex()) {
        AM_STD::debugLog("AM_View_Multipoint::setParameterValue ( int inNumPort, void* inValue ) value NULL\n");
        return;
    }
    if (port == k_Curve) {
        readBlock(waves.points, value);
        // The number of points comes from outside with the block, so it is limited before anything
        // uses it as an index.
        waves.limitNumPoints();
    } else {
        if (parameter->capacity() != sizeof waves.samples)
            AM_STD::debugLog("oops... Wavevalues size is %d\n", parameter->capacity());
        readBlock(waves.samples, value);
    }
    tellAllChanged();
}

void AM_View_Multipoint::followPosition() {
    const int wave = truncate(std::floor(wavePosition + 0.5f));
    // Rounds to the nearest wave, so 2.5 selects wave 3. While isHeld is set the current wave
    // stays put, so that a gesture does not switch waves halfway.
    if (isHeld || wave == waves.current)
        return;
    waves.current = std::min(wave, k_NumWaves - 1);
    if (clientView)
        clientView->currentWaveChanged(waves.current);
}

void AM_View_Multipoint::sendPoints() {
    // The flag is set for the duration of setPortValue and restored when the scope ends.
    const ScopedValue sending(isSending, true);
    setPortValue(k_Curve, makeBlock(waves.points, getParamInfo(k_Curve)));
}

void AM_View_Multipoint::sendSamples() {
    const ScopedValue sending(isSending, true);
    setPortValue(k_Wavetables, makeBlock(waves.samples, getParamInfo(k_Wavetables)));
}

void AM_View_Multipoint::tellChanged() {
    if (clientView)
        clientView->waveChanged(waves.current);
}

void AM_View_Multipoint::tellAllChanged() {
    for (int wave = 0; clientView && wave < k_NumWaves; ++wave)
        clientView->waveChanged(wave);
}

// --- For the client view

void AM_View_Multipoint::setClientView(AM_View_MultiOrder* view) {
    clientView = view;
    if (view)
        view->currentWaveChanged(waves.current);
}

void AM_View_Multipoint::selectWave(int wave) {
    waves.current = std::clamp(wave, 0, k_NumWaves - 1);
    // waves.current is set before this call, so if the value comes back through setParameterValue,
    // followPosition finds nothing to change.
    if (const AM_ParamInfo* const position = getParamInfo(k_Select))
        setPortValue(k_Select, static_cast<float>(waves.current) + position->minValue);
    redraw();
}

void AM_View_Multipoint::moveWave(int from, int to) {
    waves.moveWave(from, to);
    // As the echo is suppressed during sending, clientView gets no waveChanged from here. The same
    // holds for copying and interpolating.
    sendWaves();
}

void AM_View_Multipoint::copyWave(int from, int to) {
    if (from == to)
        return;
    waves.copyWave(from, to);
    sendWaves();
}

void AM_View_Multipoint::interpolateWaves(int a, int b) {
    // Neighbours have nothing between them to fill; waves 3 and 5 are the closest useful pair.
    if (std::abs(a - b) < 2)
        return;
    waves.interpolateWaves(a, b);
    sendWaves();
}

// --- Places

AM_Point AM_View_Multipoint::toScreen(float position, float level) const {
    const AM_Rect inner = getInner();
    // Level -1 lies on the top edge and 1 on the bottom edge. With an inner height of 90, level 0
    // is 45 pixels down. toPlace is the inverse.
    return {inner.x + position * inner.width, (level + 1) * inner.height * 0.5f + inner.y};
}

AM_Vec2 AM_View_Multipoint::toPlace(AM_Point point) const {
    const AM_Rect inner = getInner();
    // The lower limit of 1 avoids a division by zero when the view is no larger than its margins.
    return {(point.x - inner.x) / std::max(inner.width, 1.f),
            (point.y - inner.y) / std::max(inner.height, 1.f) * 2 - 1};
}

AM_Point AM_View_Multipoint::getHandle(int index) const {
    const size_t wave = static_cast<size_t>(waves.current), point = static_cast<size_t>(index);
    // The closing handle stands at the right edge and repeats the first point's level, so that the
    // wave ends where it begins.
    if (index == waves.points.numPoints)
        return toScreen(1, waves.points.levels[wave][0]);
    return toScreen(waves.points.positions[wave][point], waves.points.levels[wave][point]);
}
