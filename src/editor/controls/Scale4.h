#pragma once

#include "editor/core/ViewControl.h"

#include <array>

/// Four points of a curve over keys or velocities. `x` and `y` are 0 to 127, in rising order of `x`.
struct ScaleCurve {
    struct Point {
        int x, y;
    };
    static constexpr int k_NumPoints = 4;

    /// As parameters hold it: a word for the inputs, one for the outputs, each with the first point on top.
    static ScaleCurve read(const uint8_t* bytes);
    void write(uint8_t* bytes) const;
    /// Moves a point and lets it change places with those it passes. Answers its new index.
    int move(int index, Point to);

    std::array<Point, k_NumPoints> points;
};

/// Edits how something follows the played key, or the velocity.
class AM_View_Scale4 final : public AM_ViewControl {
public:
    AM_View_Scale4(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    void sendParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseWheel(int, int) override {}
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

private:
    static constexpr size_t k_CurveSize = 8;

    AM_Rect getPlot() const;
    ScaleCurve getCurve() const { return ScaleCurve::read(&curveBlock[forVelocity ? k_CurveSize : 0]); }
    AM_Vec2 getPosition(ScaleCurve::Point point) const;
    void sendBlock();
    void showPoint();

    std::array<uint8_t, 2 * k_CurveSize> curveBlock; // keys, then velocities
    bool forVelocity = false;
    int selectedPoint = -1; // the one being dragged
    AM_Point lastPoint = {}, pointPos = {};
};
