#pragma once

#include "editor/graphics/ControlRef.h"
#include "editor/graphics/Graphic.h"
#include "editor/graphics/VectorMath.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

/// A graphic drawn from a few numbers and colours of the skin.
class AM_Shape : public AM_Graphic {
public:
    static constexpr int maxColours = 16;

    AM_Shape(GraphicsOwner* owner, int themeIndex);

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void writeGraphic(std::string& skin) override;
    bool readProperty(std::string_view name, int id, std::string_view value) override;
    void resetProperties() override;

    virtual int getColourCount() const = 0;
    void setColour(int index, AM_Colour* colour);
    AM_Colour* getColour(int index) const;

    // What the shape editor shows and changes
    virtual int getParameterCount();
    virtual const char* getParameterName(int index);
    /// Moves the parameter by steps and stays inside its limits.
    virtual void adjustParameter(int index, float delta);

    /// The polygon for a value, at most so many points; empty for shapes that have none.
    virtual std::vector<AM_Vec2> getOutline(const AM_Rect& rect, float value, int maxPoints);

    /// 4 corners for a radius below 2, else up to 252 points. It begins at the top of the left edge and goes clockwise;
    /// the 4 corners go the other way round.
    static std::vector<AM_Vec2> buildRoundRectOutline(const AM_Rect& rect, float radius);

protected:
    /// Until `popClip`, for radii that go by the width: what they paint beside a low place would vanish piece by piece.
    static void pushClipOfLowPlace(AM_Context& context, const AM_Rect& place);
    /// Shows a changed parameter in the info display and redraws.
    void showParameter(const char* title, std::string_view text);

private:
    std::array<ControlRef<AM_Colour>, maxColours> colours;
};
