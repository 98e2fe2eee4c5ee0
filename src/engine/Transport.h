#pragma once

struct AM_ProcessContext;

/// Keeps the song's position, its bars and its swing in the process context, sub-block by sub-block.
class Transport {
public:
    /// The host's position is that of its block, of which so many frames have been rendered before.
    void startBlock(AM_ProcessContext& context, int renderedFrames);
    void startSubBlock(AM_ProcessContext& context, int frames);
    void endSubBlock(AM_ProcessContext& context) const;

private:
    void findNewBar(AM_ProcessContext& context, double quartersPerFrame);
    double swing(AM_ProcessContext& context, double seconds) const;

    double quarters = 0, swung = 0; // how far the sub-block moves the song's position, and the swung one
    double barsFoundUntil = 0;      // quarter notes
    double lastBar = -1;            // the same
};
