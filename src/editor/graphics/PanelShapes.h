#pragma once

#include "editor/graphics/Shape.h"

/// A shape whose numbers are all written into the skin, whether they have changed or not.
class AM_PanelShape : public AM_Shape {
public:
    using AM_Shape::AM_Shape;

    int getParameterCount() override;
    const char* getParameterName(int index) override;
    void adjustParameter(int index, float delta) override;
    void writeGraphic(std::string& skin) override;
    bool readProperty(std::string_view name, int id, std::string_view value) override;
    void resetProperties() override;

protected:
    virtual PropertyRows getMembers() = 0;
};

/// What the rectangles have in common: the border's width and the corners' radius.
class AM_PanelRect : public AM_PanelShape {
public:
    using AM_PanelShape::AM_PanelShape;

protected:
    PropertyRows getMembers() override;
    float getBorder(const AM_Rect& rect) const; // GUI units, at most half the shorter side
    float getRadius(const AM_Rect& rect) const;

private:
    float border = 0.1f; // 25 GUI units
    float radius = 0.1f; // 100 GUI units
};

/// "rounded rect": colours fill and border.
class AM_RoundRect final : public AM_PanelRect {
public:
    AM_RoundRect(GraphicsOwner* owner, int themeIndex);

    const char* getTypeName() const override { return "rounded rect"; }
    int getColourCount() const override { return 2; }
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;
};

/// "lolli rect": a rounded rectangle with a soft shadow. Colours: fill, border, shadow, one that isn't drawn.
class AM_LolliRect final : public AM_PanelRect {
public:
    AM_LolliRect(GraphicsOwner* owner, int themeIndex);

    const char* getTypeName() const override { return "lolli rect"; }
    int getColourCount() const override { return 4; }
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

private:
    PropertyRows getMembers() override;

    float shadowSize = 0; // 10 GUI units
    float shadowAlpha = 1;
};

/// "captioned rect": a rounded rectangle with a band at the top. Colours: body, band, border, and the border's lower
/// right half if it is to differ.
class AM_CaptionRect final : public AM_PanelRect {
public:
    AM_CaptionRect(GraphicsOwner* owner, int themeIndex);

    const char* getTypeName() const override { return "captioned rect"; }
    int getColourCount() const override { return 4; }
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

private:
    PropertyRows getMembers() override;
    void drawRound(AM_Context& context, const AM_Rect& inset, float radius, float border, AM_Colour* body,
                   AM_Colour* band) const;
    void drawSquare(AM_Context& context, const AM_Rect& rect, float border, AM_Colour* body, AM_Colour* band) const;

    float caption = 12; // height of the band in GUI units
};

/// "star shape": a polygon with rounded corners and bowed edges that turns with the value. Colours: fill, outline.
class AM_ShapeStar final : public AM_PanelShape {
public:
    AM_ShapeStar(GraphicsOwner* owner, int themeIndex);

    const char* getTypeName() const override { return "star shape"; }
    int getColourCount() const override { return 2; }
    const char* getParameterName(int index) override;
    std::vector<AM_Vec2> getOutline(const AM_Rect& rect, float value, int maxPoints) override;
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

    /// Radians. A bow of 1 has straight edges.
    static std::vector<AM_Vec2> buildStarOutline(AM_Vec2 centre, float radius, float cornerRadius, float bow,
                                                 float rotation, int edges);

private:
    static constexpr int k_MostPoints = 600;

    PropertyRows getMembers() override;
    std::vector<AM_Vec2> buildOutline(const AM_Rect& rect, float value, bool plain) const;

    float minAngle = 0, maxAngle = 0; // degrees
    float numEdges = 5;
    float cornerRadius = 0; // percent of half the width
    float edgeBow = 0;      // percent
    float outlineWidth = 0; // GUI units
};
