#pragma once

#include "editor/graphics/Shape.h"

// The moving and the fixed parts of a dial. Angles are in degrees, 0 is up and they grow clockwise.

/// "rotate tri": a triangular pointer that turns with the value.
class AM_ShapeRotateTri final : public AM_Shape {
public:
    AM_ShapeRotateTri(GraphicsOwner* owner, int themeIndex) : AM_Shape(owner, themeIndex) {}

    const char* getTypeName() const override { return "rotate tri"; }
    int getColourCount() const override { return 1; }
    void getGenericProperties(PropertyRows& rows) override;
    std::vector<AM_Vec2> getOutline(const AM_Rect& rect, float value, int maxPoints) override;
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

private:
    float minAngle = -150, maxAngle = 150;
    float innerRadius = 50, outerRadius = 70; // percent of half the width
    float arrowAngle = 60;
};

/// "tick ring": the ticks around a dial. A gradient spreads over them.
class AM_ShapeTickRing final : public AM_Shape {
public:
    AM_ShapeTickRing(GraphicsOwner* owner, int themeIndex);

    const char* getTypeName() const override { return "tick ring"; }
    int getColourCount() const override { return 1; }
    void getGenericProperties(PropertyRows& rows) override;
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

    enum TickForm { Bar, Dot };
    /// 4 points for a bar, 5 to 30 for a dot of the outer radius around the inner end, none for any other form.
    static std::vector<AM_Vec2> buildTickPolygon(AM_Vec2 centre, float angle, float outerRadius, float innerRadius,
                                                 float width, int form);

private:
    float minAngle = -150, maxAngle = 150;
    float numTicks = 5, numDivs = 0;          // main ticks, and ticks between two of them
    float innerRadius = 50, outerRadius = 70; // percent of half the width
    float tickWidth = 2;                      // the same
    float divWidth = 1, divLen = 0;           // percent of a main tick's
    float shape = Bar;
};

/// "circ": a ring segment whose angles, radii and colour follow the value. Colours: at 0, in the middle, at 1, needle.
class AM_ShapeCirc final : public AM_Shape {
public:
    AM_ShapeCirc(GraphicsOwner* owner, int themeIndex);

    const char* getTypeName() const override { return "circ"; }
    int getColourCount() const override { return 9; }
    int getParameterCount() override { return 8; }
    const char* getParameterName(int index) override;
    void adjustParameter(int index, float delta) override;
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;
    void writeGraphic(std::string& skin) override;
    bool readProperty(std::string_view name, int id, std::string_view value) override;
    void resetProperties() override;

private:
    /// The segment at one end of the value's range.
    struct Segment {
        float start, arc;               // degrees
        float innerRadius, outerRadius; // parts of the shorter side
    };
    static constexpr Segment atMinimum{-135, 1, 0.4f, 0.4f}, atMaximum{-135, 270, 0.45f, 0.45f};

    void takeDefaultColours();
    float* findMember(std::string_view name, int id);

    Segment segments[2] = {atMinimum, atMaximum};
};
