#pragma once

struct AM_ProcessContext;

/// What a host tells of its transport for the next block; the defaults stand for a host that tells nothing.
struct AM_HostTransport {
    double tempo = 120;
    int numerator = 4;
    int denominator = 4;
    double quarter = 0;     // position in quarter notes
    double barStart = 0;    // quarter notes
    bool isPlaying = false; // hosts that don't say so are found out by their position
};

/// Brings the context up to date. Values that make no music count as the defaults.
void updateTransport(AM_ProcessContext& context, AM_HostTransport transport);

/// Moves the context to a position and finds its bar. The same position as before means that the transport stands,
/// unless it starts there, and whatever the host says: the engine's own position then runs on.
void setCurrentQuarter(AM_ProcessContext& context, double inQuarter, double barStart, bool isPlaying);
