/*
 * Replaces unusable tempo, metre and position values from the host and carries the rest into the
 * process context. updateTransport must set the bar length before it calls setCurrentQuarter,
 * which divides by it and steps with it. Position and play state stay in the context for the next
 * call to compare with.
 */
#include "circuit/HostTransport.h"

#include "circuit/ProcessContext.h"
#include "foundation/Log.h"

#include <cmath>

void updateTransport(AM_ProcessContext& context, AM_HostTransport transport) {
    const AM_HostTransport standard;
    // Negated so that NaN, which fails every comparison, is caught too.
    if (!(transport.tempo > 0 && std::isfinite(transport.tempo)))
        transport.tempo = standard.tempo;
    // One bad half replaces both: 0/8 becomes 4/4, not 4/8.
    if (transport.numerator <= 0 || transport.denominator <= 0) {
        transport.numerator = standard.numerator;
        transport.denominator = standard.denominator;
    }
    for (double* position : {&transport.quarter, &transport.barStart})
        if (!std::isfinite(*position))
            *position = 0;

    context.tempo = transport.tempo;
    // In quarter notes: 6/8 gives 6 * 4 / 8 = 3.
    context.barLength = static_cast<float>(transport.numerator) * 4.0f / static_cast<float>(transport.denominator);
    setCurrentQuarter(context, transport.quarter, transport.barStart, transport.isPlaying);
}

void setCurrentQuarter(AM_ProcessContext& context, double inQuarter, double barStart, bool isPlaying) {
    context.barStart = barStart;
    if (!(context.barLength > 0))
        context.barLength = 4;
    const bool hasMoved = inQuarter < context.lastQuarter || inQuarter > context.lastQuarter;
    const bool hasStarted = isPlaying && !context.hostPlays;
    context.hostPlays = isPlaying;
    if (!hasStarted && !hasMoved) {
        context.transportRunning = 0;
        // Overrides the host's bar start: position 9.5 with bars of 4 gives 8.
        context.barStart = std::floor(context.songPosition / context.barLength) * context.barLength;
        return;
    }

    context.lastQuarter = context.songPosition = inQuarter;
    context.transportRunning = 1;
    // Bounds the loop, since subtracting from a huge bar start may leave it unchanged.
    constexpr int mostSteps = 100000;
    int steps = 0;
    while (context.barStart > inQuarter) {
        context.barStart -= context.barLength;
        if (++steps > mostSteps) {
            AM_STD::debugLog("setCurrentQuarter - this must be endless");
            AM_STD::debugLog("UpBeatQuarter %f", context.barStart);
            AM_STD::debugLog("inQuarter %f", inQuarter);
            AM_STD::debugLog("QuartersPerBar %f", context.barLength);
            break;
        }
    }
}
