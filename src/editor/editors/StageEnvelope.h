#pragma once

#include "editor/graphics/Rect.h"

#include <cstdint>

/// An envelope of up to 32 curved segments with a loop, as presets and engines hold it: little-endian, 560 bytes.
struct StageEnvelope {
    static constexpr int k_MaxSegments = 32;
    static constexpr float k_Length = 128; // the latest time, in units

    struct Point {
        float time, level;    // level from 0 to 1
        float curveA, curveB; // -1 to 1, of the segment that begins here
    };

    int32_t reserved = 0;
    int32_t numSegments = 16; // a preset can bring any number
    int32_t loopStart = 4, loopEnd = 12;
    int32_t modeWord = 0; // edit mode, then 8 bits each for the snap of times and levels
    int32_t reservedToo[3] = {};
    Point points[k_MaxSegments + 1] = {};

    StageEnvelope();

    bool isValid() const { return numSegments >= 0 && numSegments <= k_MaxSegments; }
    int getNumDrawnSegments() const; // 4 when there are too many
    // Where they are used: within the points
    int getLoopStart() const;
    int getLoopEnd() const;

    int getEditMode() const;
    int getUnitSnap() const { return modeWord >> 8 & 0x7F; }
    int getValueSnap() const { return modeWord >> 16 & 0x7F; }
    void setModeWord(int editMode, int unitSnap, int valueSnap);

    // --- Changes. They want a valid envelope.
    void insertPoint(float time, float level);
    void removePoint(int index); // the first one stays
    /// A point can't pass the one before it. Behind it the others make way or, with `pushesLater`, move along.
    void movePoint(int index, float time, float level, bool pushesLater);
    float limitTime(int index, float time, bool pushesLater) const;
    void stretch(float factor);
    void turnUpsideDown();
    void quantise(int unitSnap, int valueSnap);
    void spaceByUnits();
    void spaceEvenly();
    void setCurve(int segment, float curveA, float curveB);
    void moveLoopStart(float time, bool toLeft); // to the point that the pointer has passed
    void moveLoopEnd(float time, bool toLeft);

    /// To the nearest part of a unit; 0 parts leave it.
    static float snap(float value, int parts, float maximum);
};
static_assert(sizeof(StageEnvelope) == 560);

/// The curve between two points, in whatever units they have.
class SegmentCurve {
public:
    SegmentCurve(AM_Vec2 start, AM_Vec2 end, float curveA, float curveB);
    AM_Vec2 at(float t) const { return ((a * t + b) * t + c) * t + start; }

private:
    AM_Vec2 start, a, b, c;
};
