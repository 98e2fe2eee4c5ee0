#include "engine/Transport.h"

#include "circuit/ProcessContext.h"
#include "foundation/Log.h"
#include "model/NoteRates.h"

#include <algorithm>
#include <cmath>
#include <iterator>

static constexpr double barTolerance = 0.4; // frames; on half a frame lie bars of songs at 128 beats a minute

void Transport::startBlock(AM_ProcessContext& context, int renderedFrames) {
    constexpr double smallestJump = 0.01; // quarter notes; some hosts round to 1920ths
    const double quartersPerFrame = context.secondsPerFrame * context.tempo / 60;
    const double rendered = context.transportRunning ? renderedFrames * quartersPerFrame : 0;
    const double start = context.songPosition - barTolerance * quartersPerFrame;
    if (!(std::fabs(start + rendered - barsFoundUntil) < smallestJump)) {
        const bool hasBarBegun = std::fabs(barsFoundUntil - lastBar) <= rendered; // in what the host hears next
        barsFoundUntil = hasBarBegun ? start + rendered : start;
    }
    context.songPosition += rendered;
}

void Transport::startSubBlock(AM_ProcessContext& context, int frames) {
    if (context.tempo < 10)
        AM_STD::debugLog("bpm < 10.0 - %f", context.tempo);
    const double seconds = frames * context.secondsPerFrame;
    quarters = seconds * (context.tempo / 60);
    findNewBar(context, quarters / frames);
    if (context.swingAmount > 0) {
        swung = swing(context, seconds);
        return;
    }
    swung = quarters;
    context.swungTempo = context.tempo;
    context.swungPosition = context.songPosition;
    context.offBeat = 1;
    context.swingPhase = context.swingShapedPhase = 0.5;
}

void Transport::endSubBlock(AM_ProcessContext& context) const {
    context.songPosition += quarters;
    context.swungPosition += swung;
}

/// Each sub-block looks on where the last one ended: however inexact a host's positions are, no bar is missed or counts
/// twice. After a jump, a bar that began less than half a frame ago counts.
void Transport::findNewBar(AM_ProcessContext& context, double quartersPerFrame) {
    const double start = context.songPosition - barTolerance * quartersPerFrame;
    const double bars = std::ceil((barsFoundUntil - context.barStart) / context.barLength);
    const double nextBar = context.barStart + bars * context.barLength;
    barsFoundUntil = std::max(barsFoundUntil, start + quarters);
    context.newBar = nextBar < barsFoundUntil;
    if (context.newBar)
        lastBar = nextBar;
    context.barNumber = static_cast<int>(std::llround(nextBar / context.barLength));
}

/// The grid's steps come in pairs; the second one is late. Returns how far the swung position moves, in pairs.
double Transport::swing(AM_ProcessContext& context, double seconds) const {
    const int base = std::clamp(context.swingBase, 0, static_cast<int>(std::size(k_NoteRates)) - 1);
    const double pairsPerQuarter = k_NoteRates[base] / 2;
    double origin = 0;
    if (context.swingSync) {
        const double pairsBeforeOrigin = (context.swingOrigin - context.songPosition) * pairsPerQuarter;
        if (pairsBeforeOrigin > 0) {
            context.swingOrigin -= std::ceil(pairsBeforeOrigin) / pairsPerQuarter;
            context.swungPosition = context.songPosition;
        }
        origin = context.swingOrigin;
    }
    const double position = (context.songPosition - origin + quarters) * pairsPerQuarter;
    const double pair = std::floor(position);
    const double phase = position - pair;
    const double amount = context.swingAmount * 0.01;
    const double shaped = (amount * phase + 1 - amount) * phase;
    context.swingPhase = phase;
    context.swingShapedPhase = shaped;
    context.offBeat = shaped > 0.5;
    context.swungPosition = std::max(context.swungPosition, pair);
    const double advance = pair + shaped - context.swungPosition;
    context.swungTempo = std::max(advance * 60 / (seconds * pairsPerQuarter), 1.0);
    return advance;
}
