#pragma once

#include "editor/graphics/Properties.h"
#include "editor/graphics/Rect.h"

#include <string_view>

class AM_Context;
class AM_Graphic;
class AM_ViewControl;
struct AM_ParamInfo;

// What many controls paint, and tell, in the same way. Slots that hold nothing paint nothing.

/// While it lives, a control paints only inside its bounds: what sticks out would vanish piece by piece.
class BoundsClip {
public:
    BoundsClip(const AM_ViewControl& control, AM_Context& context);
    ~BoundsClip();
    BoundsClip(const BoundsClip&) = delete;
    BoundsClip& operator=(const BoundsClip&) = delete;

private:
    AM_Context& context;
};

inline constexpr SwitchWords k_Directions = {"horizontal", "vertical"};

void paintGraphic(AM_ViewControl& control, AM_Context& context, int slot, float value);
/// A graphic as wide as the way it runs along, at the value's place, 0 to 1.
void paintHandle(AM_Context& context, AM_Graphic* handle, AM_Rect way, bool vertical, float position);
void fillWithColour(AM_ViewControl& control, AM_Context& context, int slot, const AM_Rect& rect);
/// A line around the bounds.
void frameWithColour(AM_ViewControl& control, AM_Context& context, int slot, float lineWidth = 1);
/// The colour for text, black when the slot is empty.
void setTextColour(AM_ViewControl& control, AM_Context& context, int slot);

/// The bar from zero to a value in an area that stands for the range; from the range's nearer end when that doesn't
/// hold zero.
AM_Rect getValueBar(const AM_Rect& area, float value, float minimum, float range, bool vertical, float zero = 0);

/// What a parameter's whole values are called.
ValueNames nameValues(const AM_ViewControl& control, const AM_ParamInfo& parameter);
/// Shows a value in the info display, with the parameter of the port and its module.
void showValueText(AM_ViewControl& control, int port, std::string_view text);
