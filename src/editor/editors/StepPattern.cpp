/*
 * Changes a row of steps by drags and by commands. Much of it computes from backup instead of
 * values, so repeated events of one drag don't pile up and steps that the drag has left can
 * return; backUp must therefore come first. Selections are handled in two ways: some operations
 * change everything and then call restoreUnselectedSteps, others gather the steps concerned in a
 * workbench, change them side by side and put them back. Steps behind count are hidden but keep
 * their values.
 */
#include "editor/editors/StepPattern.h"

#include "editor/editors/Limits.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr int k_MappedCounts[StepPattern::k_NumMappedCounts] = {2,  3,  4,  5,  6,  7,  8,  9,  10,
                                                                       11, 12, 16, 24, 32, 48, 64, 96, 128};

int StepPattern::getMappedCount(int index) {
    // The index is limited, so index 11 gives 16 and anything above 17 gives 128.
    return k_MappedCounts[std::clamp(index, 0, k_NumMappedCounts - 1)];
}

void StepPattern::setCount(int newCount) {
    // Never 0, since fill and warp divide by it.
    count = std::clamp(newCount, 1, k_MaxSteps);
}

void StepPattern::limitValues() {
    for (float& value : values)
        value = limit(value, -1, 1);
}

void StepPattern::restoreUnselectedSteps() {
    // Without an active selection the loop ends at once and every change stays. Hidden steps are
    // restored too.
    for (size_t i = 0; isSelectionActive && i < values.size(); ++i)
        if (!selected[i])
            values[i] = backup[i];
}

std::vector<float> StepPattern::prepareWorkbench() const {
    std::vector<float> workbench;
    // Steps 2, 5 and 9 of a selection become three neighbours here, so shifting or reversing works
    // among them and leaves the gaps alone.
    for (int i = 0; i < count; ++i)
        if (isWorkedOn(i))
            workbench.push_back(backup[static_cast<size_t>(i)]);
    return workbench;
}

void StepPattern::commitWorkbench(const std::vector<float>& workbench) {
    // Walks the steps in the same order as prepareWorkbench, so count and selection must not
    // change between the two.
    auto next = workbench.begin();
    for (int i = 0; i < count && next != workbench.end(); ++i)
        if (isWorkedOn(i))
            values[static_cast<size_t>(i)] = *next++;
}

// --- Drags

void StepPattern::set(int step, float value) {
    if (isVisible(step))
        values[static_cast<size_t>(step)] = value;
}

void StepPattern::drawTo(StepPoint from, StepPoint to) {
    // A single step has no slope; dividing by the distance of 0 is avoided.
    if (from.step == to.step)
        return set(to.step, limit(to.value, -1, 1));
    const float slope = (to.value - from.value) / static_cast<float>(to.step - from.step);
    // The places can lie far outside the graph. The slope still comes from the real ones, so the
    // visible part of the line is right: from step 2 at 0 to step 6 at 1, step 3 gets 0.25.
    const int first = std::max(std::min(from.step, to.step), 0), last = std::min(std::max(from.step, to.step), count);
    for (int i = first; i <= last; ++i)
        set(i, limit(from.value + slope * static_cast<float>(i - from.step), -1, 1));
}

void StepPattern::restoreOutside(int first, int last) {
    for (int i = 0; i < k_MaxSteps; ++i)
        if (i < first || i > last)
            values[static_cast<size_t>(i)] = backup[static_cast<size_t>(i)];
}

void StepPattern::drawLine(StepPoint press, StepPoint now) {
    // When the pointer comes back towards the press, the steps it no longer covers get their old
    // values again.
    restoreOutside(std::min(press.step, now.step), std::max(press.step, now.step));
    drawTo(press, now);
}

/// Whole ones, and all of them: 0.05f * 100 is a little less than 5.
static float toHundredths(float value) {
    return std::trunc(std::round(value * 10000) / 100);
}

void StepPattern::alter(StepDraw mode, StepPoint press, StepPoint now) {
    const int first = std::min(press.step, now.step), last = std::max(press.step, now.step);
    const float distance = now.value - press.value;
    restoreOutside(first, last);
    switch (mode) {
    case StepDraw::Erase:
        for (int i = std::max(first, 0); i <= std::min(last, count - 1); ++i)
            set(i, 0);
        break;
    case StepDraw::Scale:
        // Multiplies the backup, so the result depends only on the whole distance: 0.5 turns 0.4
        // into 0.6 however many events came before.
        for (int i = 0; i < count; ++i)
            set(i, backup[static_cast<size_t>(i)] * (1 + distance));
        break;
    case StepDraw::Shift:
        shift(press, now);
        break;
    case StepDraw::Warp:
        warp(press, now);
        break;
    case StepDraw::Fine:
        // Moves in whole hundredths: a distance of 3.7 adds 3 of them, and 0.25 becomes 0.28.
        for (int i = 0; i < count; ++i)
            set(i, (toHundredths(backup[static_cast<size_t>(i)]) + std::trunc(distance)) * 0.01f);
        break;
    }
}

/// Back into -1 to 1 by whole turns.
static float wrap(float value) {
    // 1.5 becomes -0.5, while 1 and -1 themselves stay.
    if (value > 1)
        return value - 2 * std::ceil((value - 1) / 2);
    return value < -1 ? value + 2 * std::ceil((-1 - value) / 2) : value;
}

void StepPattern::shift(StepPoint press, StepPoint now) {
    std::vector<float> workbench = prepareWorkbench();
    if (workbench.empty())
        return;
    const int size = static_cast<int>(workbench.size());
    // The remainder of a negative number is negative in C++, so size is added and the remainder
    // taken again. Dragging one step to the right among 16 gives 15, and rotating by that brings
    // the last value to the front.
    const int offset = ((press.step - now.step) % size + size) % size;
    std::rotate(workbench.begin(), workbench.begin() + offset, workbench.end());
    for (float& value : workbench)
        value = wrap(value + now.value - press.value);
    commitWorkbench(workbench);
}

/// Bends the pattern in time and its values towards one end, so that the pressed place follows the pointer.
void StepPattern::warp(StepPoint press, StepPoint now) {
    const std::vector<float> old = prepareWorkbench();
    // One value has no length to bend, and last would be 0 and divide.
    if (old.size() < 2)
        return;
    // Keeps the logarithms finite and the divisor away from log(1), which is 0.
    const auto inside = [](double part) { return std::min(std::max(0.0001, part), 0.9999); };
    const auto getExponent = [&](double to, double from) { return std::log(inside(to)) / std::log(inside(from)); };
    // The exponent that takes the pressed value to the pointer's, both mapped to 0 to 1. From 0 to
    // 0.5 this is log(0.75) / log(0.5), about 0.415.
    const double amplitude = getExponent((now.value + 1.0) / 2, (press.value + 1.0) / 2);
    // Goes the other way round, because each new step looks up where its value was. Dragging from
    // step 8 to 4 of 16 gives 0.5, so the place at a quarter reads the old one at half.
    const double phase = getExponent(double(press.step) / count, double(now.step) / count);
    const double last = static_cast<double>(old.size() - 1);
    std::vector<float> workbench(old.size());
    for (size_t i = 0; i < old.size(); ++i) {
        const double x = std::clamp(std::pow(static_cast<double>(i) / last, phase) * last, 0.0, last);
        const size_t before = static_cast<size_t>(x), after = std::min(before + 1, old.size() - 1);
        // Between two old steps the value is interpolated.
        const double value = old[before] + (old[after] - old[before]) * (x - static_cast<double>(before));
        // A negative base with a broken exponent would give NaN, hence the limit at 0.
        workbench[i] = static_cast<float>(std::pow(std::max((value + 1) / 2, 0.0), amplitude) * 2 - 1);
    }
    commitWorkbench(workbench);
}

void StepPattern::selectRange(int from, int to, bool select) {
    // The ends can come in either order and lie outside; only visible steps are marked.
    for (int i = std::max(std::min(from, to), 0); i <= std::min(std::max(from, to), count - 1); ++i)
        selected[static_cast<size_t>(i)] = select;
}

void StepPattern::selectOnly(int step) {
    // Clears hidden steps too. If the step isn't visible, the selection is active but empty, and
    // then no visible step is worked on.
    selected = {};
    selectRange(step, step, true);
    isSelectionActive = true;
}

// --- Commands

void StepPattern::randomise(const std::function<float()>& random) {
    for (float& value : values)
        value = limit(value + random() - 0.5f, -1, 1);
    restoreUnselectedSteps();
}

void StepPattern::soften() {
    // Reads the backup, so a step that is already softened doesn't flow into the next. The weights
    // add up to 1: a lone 1 among zeros becomes 0.2, 0.6, 0.2. The first and last of all steps
    // have only one neighbour and stay.
    for (size_t i = 1; i + 1 < values.size(); ++i)
        values[i] = 0.2f * backup[i - 1] + 0.6f * backup[i] + 0.2f * backup[i + 1];
    restoreUnselectedSteps();
}

/// Gives the range of the values a new size and centre.
void StepPattern::stretch(float range, float centre) {
    // Begins with the ends swapped, so the first value that is looked at replaces both.
    float lowest = 1, highest = -1;
    for (int i = 0; i < count; ++i)
        if (isWorkedOn(i)) {
            lowest = std::min(lowest, values[static_cast<size_t>(i)]);
            highest = std::max(highest, values[static_cast<size_t>(i)]);
        }
    // Equal values have no range to divide by and stay as they are. The scale comes from the
    // selected steps but is applied to all visible ones; the others are restored below.
    for (int i = 0; lowest != highest && i < count; ++i) {
        float& value = values[static_cast<size_t>(i)];
        value = (value - (highest + lowest) / 2) * range / (highest - lowest) + centre;
    }
    restoreUnselectedSteps();
}

void StepPattern::normalise() {
    // Values from 0 to 0.5 come to fill -1 to 1.
    stretch(2, 0);
}

void StepPattern::makeUnipolar() {
    stretch(1, 0.5f);
}

void StepPattern::straighten() {
    std::vector<float> workbench = prepareWorkbench();
    if (workbench.size() < 2)
        return;
    // The slope counts selected steps and not their places: with 2, 3 and 9 selected, step 3 gets
    // the middle between the outer values.
    const float first = workbench.front(),
                slope = (workbench.back() - first) / static_cast<float>(workbench.size() - 1);
    for (size_t i = 0; i < workbench.size(); ++i)
        workbench[i] = first + static_cast<float>(i) * slope;
    commitWorkbench(workbench);
}

void StepPattern::reset() {
    values = {};
    restoreUnselectedSteps();
}

void StepPattern::reverse() {
    std::vector<float> workbench = prepareWorkbench();
    std::reverse(workbench.begin(), workbench.end());
    commitWorkbench(workbench);
}

void StepPattern::invert() {
    for (float& value : values)
        value = -value;
    restoreUnselectedSteps();
}

void StepPattern::quantise(int steps) {
    const float number = static_cast<float>(steps);
    // Adding 1 makes the values positive, so truncating after + 0.5 rounds to the nearest. With 4
    // steps 0.3 becomes 5.7, then 5, and so 0.25. steps must be above 0.
    for (float& value : values)
        value = std::trunc((value + 1) * number + 0.5f) * (1 / number) - 1;
}

// Takes x from 0 to 1. Apart from the sine, which begins at 0, the shapes begin at -1.
static float getShapeValue(StepPattern::Shape shape, float x) {
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    switch (shape) {
    case StepPattern::Ramp:
        return 2 * x - 1;
    case StepPattern::Triangle:
        return 1 - 2 * std::fabs(1 - 2 * x);
    case StepPattern::Sine:
        return std::sin(turn * x);
    case StepPattern::Cosine:
        return -std::cos(turn * x);
    case StepPattern::Root:
        return 2 * std::sqrt(x) - 1;
    case StepPattern::Quadric:
        return 2 * x * x - 1;
    }
    return 0;
}

void StepPattern::fill(Shape shape) {
    const bool reachesEnd = shape == Ramp || shape == Root || shape == Quadric; // the others begin anew there
    // With 16 steps a ramp divides by 15, so step 15 reaches 1, while a sine divides by 16 and has
    // its top at step 4. The limit of 1 is for a single step.
    const float length = static_cast<float>(std::max(reachesEnd ? count - 1 : count, 1));
    // Hidden steps repeat the visible ones, which are already written as their indices are lower:
    // with 16 steps, step 20 equals step 4.
    for (int i = 0; i < k_MaxSteps; ++i)
        values[static_cast<size_t>(i)] = isVisible(i) ? getShapeValue(shape, static_cast<float>(i) / length)
                                                      : values[static_cast<size_t>(i % count)];
    restoreUnselectedSteps();
}

StepPattern::Values StepPattern::getVisible() const {
    Values visible{};
    std::copy_n(values.begin(), count, visible.begin());
    return visible;
}

// --- The selection

void StepPattern::deselect() {
    selectRange(0, count - 1, false);
    // With this off, isWorkedOn accepts every step again.
    isSelectionActive = false;
}

void StepPattern::invertSelection() {
    for (int i = 0; i < count; ++i)
        selected[static_cast<size_t>(i)] = !selected[static_cast<size_t>(i)];
}

void StepPattern::shiftSelection(bool left) {
    const auto end = selected.begin() + count;
    // Moves the marks by one and carries the one that falls out to the other end. Only visible
    // marks take part.
    std::rotate(selected.begin(), left ? selected.begin() + 1 : end - 1, end);
}

void StepPattern::selectEvery(int distance) {
    // Counts from step 0, so a distance of 4 marks 0, 4, 8 and so on. It must not be 0.
    for (int i = 0; i < count; ++i)
        selected[static_cast<size_t>(i)] = i % distance == 0;
    isSelectionActive = true;
}
