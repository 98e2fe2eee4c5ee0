#pragma once

#include "editor/core/ViewControl.h"
#include "editor/editors/StepPattern.h"

#include <memory>
#include <random>

/// A graph of up to 128 steps, for sequencers and step modulators. While its "WaveMode" is 0 it shows a moving value
/// instead.
class AM_View_GenericStep final : public AM_ViewControl {
public:
    AM_View_GenericStep(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void sendParameterValue(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int, int) override {}
    void timer() override;
    void draw(AM_Context& context) override;

    AM_Point stepToPoint(int step) const;
    StepPoint pointToStep(AM_Point point) const; // neither is limited
    const StepPattern& getPattern() const { return pattern; }

private:
    /// What all step editors of a window share.
    struct Tools {
        float random() { return static_cast<float>(generator() >> 8) / 16777216.f; } // 0 up to 1
        std::mt19937 generator;
    };
    enum class Drag { Draw, Line, Alter, Select, Deselect };
    enum StepMode { Stairs, Lines, Bars };

    AM_Rect getGraph() const { return {bounds.x + 5, bounds.y + 5, bounds.width - 10, bounds.height - 10}; }
    float getStepWidth() const;
    StepPoint findStep(AM_Point point) const; // the one that the pointer means
    bool isNearMeterStep(StepPoint point) const;
    void sendSteps();
    bool showMenu(AM_Point point);

    void drawStairs(AM_Context& context);
    void drawLines(AM_Context& context);
    void drawBars(AM_Context& context);
    void drawDots(AM_Context& context, bool marksSelection);
    void drawWave(AM_Context& context);
    const AM_Colour* getStepColour(int step, int slot) const;

    const std::shared_ptr<Tools> tools;
    StepPattern pattern;
    bool isCountMapped = false; // "NumSteps" is an index into growing numbers
    int stepMode = Bars;
    bool showsSteps = true;
    int meterStep = -1;

    // The gesture under way
    Drag dragMode = Drag::Draw;
    StepPoint press, last;
    int grabbedStep = -1;
    bool isClickPending = false; // a release on the pressed step drops the selection

    // The moving value, and where it was last
    struct WavePlace {
        float position = 0, value = 0; // a part of the width, a value of its parameter
    } wave;
    std::array<WavePlace, 8> trail{}; // the newest first
};
