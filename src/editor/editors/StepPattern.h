#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

/// A place in the graph of a step editor. Both can lie outside it.
struct StepPoint {
    int step = 0;
    float value = 0;
};

/// What a drag with Alt does to the steps.
enum class StepDraw { Erase, Scale, Shift, Warp, Fine };

/// Up to 128 steps between -1 and 1, the selection among them, and all that can be done to them. A gesture or command
/// begins with backUp; while there is a selection only its steps change.
class StepPattern {
public:
    static constexpr int k_MaxSteps = 128;
    using Values = std::array<float, k_MaxSteps>;

    Values values{}, backup{};
    std::array<bool, k_MaxSteps> selected{};
    bool isSelectionActive = false;

    int getCount() const { return count; } // of the visible steps
    void setCount(int newCount);
    /// The number behind a value of a parameter that counts in larger and larger steps.
    static int getMappedCount(int index);
    static constexpr int k_NumMappedCounts = 18;
    bool isVisible(int step) const { return step >= 0 && step < count; }
    bool isSelected(int step) const { return isVisible(step) && selected[static_cast<size_t>(step)]; }

    void backUp() { backup = values; }
    void limitValues();
    void restoreUnselectedSteps();

    // --- Drags
    void set(int step, float value); // ignores steps that aren't visible
    void drawTo(StepPoint from, StepPoint to);
    void drawLine(StepPoint press, StepPoint now);
    void alter(StepDraw mode, StepPoint press, StepPoint now);
    void selectRange(int from, int to, bool select);
    void selectOnly(int step);

    // --- Commands
    void randomise(const std::function<float()>& random); // 0 to 1
    void soften();
    void normalise();
    void makeUnipolar();
    void straighten();
    void reset();
    void reverse();
    void invert();
    void quantise(int steps);
    enum Shape { Ramp, Triangle, Sine, Cosine, Root, Quadric };
    void fill(Shape shape);
    Values getVisible() const; // zeros behind them

    void deselect();
    void invertSelection();
    void shiftSelection(bool left);
    void selectEvery(int distance);

private:
    /// The values that an operation works on: the visible steps as they were, of a selection only its own.
    std::vector<float> prepareWorkbench() const;
    void commitWorkbench(const std::vector<float>& workbench);
    bool isWorkedOn(int step) const { return !isSelectionActive || isSelected(step); }
    void restoreOutside(int first, int last);
    void shift(StepPoint press, StepPoint now);
    void warp(StepPoint press, StepPoint now);
    void stretch(float range, float centre);

    int count = 16;
};
