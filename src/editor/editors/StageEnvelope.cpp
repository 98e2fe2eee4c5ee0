/*
 * Holds the edits of a looped envelope and the curve of a single segment. n segments have n + 1
 * points, the first of which begins the envelope. Stored numbers can be out of range, so the
 * getters for drawing limit what they return and leave the fields as they are, while the edits
 * index the points with numSegments directly and need isValid to hold. Callers pass a dragged time
 * through limitTime before movePoint, which does not check the order itself.
 */
#include "editor/editors/StageEnvelope.h"

#include "editor/editors/Limits.h"

#include <algorithm>
#include <cmath>

StageEnvelope::StageEnvelope() {
    // One unit apart, so the default 16 segments end at time 16.
    for (int i = 0; i < k_MaxSegments; ++i)
        points[i] = {static_cast<float>(i), 0, 0, -0.3f};
}

int StageEnvelope::getNumDrawnSegments() const {
    // A negative number draws nothing, and too many draw 4, so the points are never read past
    // their end.
    return numSegments > k_MaxSegments ? 4 : std::max(numSegments, 0);
}

int StageEnvelope::getLoopStart() const {
    return std::clamp(loopStart, 0, getNumDrawnSegments());
}

int StageEnvelope::getLoopEnd() const {
    return std::clamp(loopEnd, 0, getNumDrawnSegments());
}

int StageEnvelope::getEditMode() const {
    // The low three bits can hold up to 7; everything above 2 counts as 2.
    return std::min(modeWord & 7, 2);
}

void StageEnvelope::setModeWord(int editMode, int unitSnap, int valueSnap) {
    // Nothing is masked, so each value must fit the bits that its getter reads. Edit mode 1 with
    // snaps 8 and 4 gives 1 + 8 * 256 + 4 * 65536 = 264193.
    modeWord = valueSnap << 16 | unitSnap << 8 | editMode;
}

// --- Points

void StageEnvelope::insertPoint(float time, float level) {
    if (numSegments >= k_MaxSegments)
        return;
    time = limit(time, 0, k_Length);
    // Starting at 1 keeps the first point first. Among equal times the new point goes last.
    int index = 1;
    while (index <= numSegments && !(points[index].time > time))
        ++index;
    std::copy_backward(points + index, points + numSegments + 1, points + numSegments + 2);
    // Takes the curves of the segment that it splits, so both halves have them.
    points[index] = points[index - 1];
    points[index].time = time;
    points[index].level = limit(level, 0, 1);
    ++numSegments;
    // Markers at or behind the new point move along with their points: with index 3 a marker at 4
    // becomes 5 and one at 2 stays.
    loopStart += loopStart >= index;
    loopEnd += loopEnd >= index;
}

void StageEnvelope::removePoint(int index) {
    if (index < 1 || index > numSegments)
        return;
    std::copy(points + index + 1, points + numSegments + 1, points + index);
    --numSegments;
    // If the removed point carried the loop start, the next point takes over; if it carried the
    // loop end, the one before does. For a loop from 4 to 4 that would leave the start behind the
    // end, so the start is limited afterwards.
    loopStart -= loopStart > index;
    loopEnd -= loopEnd >= index;
    loopStart = std::min(loopStart, loopEnd);
}

float StageEnvelope::limitTime(int index, float time, bool pushesLater) const {
    // The envelope always begins at 0.
    if (index == 0)
        return 0;
    time = std::max(time, points[index - 1].time);
    if (index == numSegments)
        return std::min(time, k_Length);
    // When later points are pushed, the next one makes way and is no limit.
    return pushesLater ? time : std::min(time, points[index + 1].time);
}

void StageEnvelope::movePoint(int index, float time, float level, bool pushesLater) {
    // Taken before the loop, which overwrites this point's time.
    const float distance = time - points[index].time;
    if (pushesLater)
        for (int i = index; i <= numSegments; ++i)
            points[i].time = std::min(points[i].time + distance, k_Length);
    else
        points[index].time = time;
    points[index].level = level;
}

void StageEnvelope::setCurve(int segment, float curveA, float curveB) {
    if (segment >= 0 && segment < numSegments) {
        points[segment].curveA = limit(curveA, -1, 1);
        points[segment].curveB = limit(curveB, -1, 1);
    }
}

// --- The loop

void StageEnvelope::moveLoopStart(float time, bool toLeft) {
    const int start = getLoopStart(), end = getLoopEnd();
    // The marker jumps only when the pointer has passed a point. With points at every unit and the
    // start at 4, a pointer at 1.5 finds point 2 going left, and one at 6.5 finds point 6 going
    // right.
    for (int i = 0; toLeft && i < start; ++i)
        if (points[i].time > time) {
            loopStart = i;
            return;
        }
    // Searching back from the loop end keeps the start from passing it.
    for (int i = end; !toLeft && i > start; --i)
        if (points[i].time < time) {
            loopStart = i;
            return;
        }
}

void StageEnvelope::moveLoopEnd(float time, bool toLeft) {
    const int start = getLoopStart(), end = getLoopEnd();
    // Begins at the loop start, so the end can meet it but not pass it.
    for (int i = start; toLeft && i < end; ++i)
        if (points[i].time > time) {
            loopEnd = i;
            return;
        }
    for (int i = numSegments; !toLeft && i > end; --i)
        if (points[i].time < time) {
            loopEnd = i;
            return;
        }
}

// --- The whole envelope

void StageEnvelope::stretch(float factor) {
    for (int i = 0; i <= numSegments; ++i)
        points[i].time *= factor;
}

void StageEnvelope::turnUpsideDown() {
    for (int i = 0; i <= numSegments; ++i)
        points[i].level = 1 - points[i].level;
}

float StageEnvelope::snap(float value, int parts, float maximum) {
    if (parts <= 0)
        return value;
    const float number = static_cast<float>(parts);
    // Rounds to the nearest part: 2.3 with 4 parts gives 9.2 + 0.5, truncated to 9, and so 2.25.
    return limit(std::trunc(number * value + 0.5f) / number, 0, maximum);
}

void StageEnvelope::quantise(int unitSnap, int valueSnap) {
    // Rounding never reverses two times, so the points stay in order, though some can fall
    // together.
    for (int i = 0; i <= numSegments; ++i) {
        points[i].time = snap(points[i].time, unitSnap, k_Length);
        points[i].level = snap(points[i].level, valueSnap, 1);
    }
}

void StageEnvelope::spaceByUnits() {
    for (int i = 0; i <= numSegments; ++i)
        points[i].time = static_cast<float>(i);
}

void StageEnvelope::spaceEvenly() {
    // A single segment has no point between its ends, and none at all would divide by 0.
    if (numSegments < 2)
        return;
    const float distance = points[numSegments].time / static_cast<float>(numSegments);
    for (int i = 0; i <= numSegments; ++i)
        points[i].time = static_cast<float>(i) * distance;
}

// --- Curves

SegmentCurve::SegmentCurve(AM_Vec2 start, AM_Vec2 end, float curveA, float curveB) : start(start) {
    AM_Vec2 first = start + (end - start) * 0.33333f, second = start + (end - start) * 0.66667f;
    const AM_Vec2 above{start.x, end.y}, below{end.x, start.y};
    const auto pull = [&](AM_Vec2 firstTo, AM_Vec2 secondTo, float part) {
        first = first + (firstTo - first) * part;
        second = second + (secondTo - second) * part;
    };
    if (std::fabs(curveA) > std::fabs(curveB))
        curveA >= 0 ? pull(above, below, curveA) : pull(below, above, -curveA);
    else
        curveB >= 0 ? pull(below, below, curveB) : pull(above, above, -curveB);
    // The polynomial form that at() evaluates. a + b + c is end - start, so t = 1 arrives at the
    // end.
    c = (first - start) * 3;
    b = (second - first) * 3 - c;
    a = (end - start) - c - b;
}
