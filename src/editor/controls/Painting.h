#pragma once

#include "editor/graphics/Rect.h"

#include <string_view>

class AM_Context;
class AM_ViewControl;

// What many controls paint, and tell, in the same way. Slots that hold nothing paint nothing.

void paintGraphic(AM_ViewControl& control, AM_Context& context, int slot, float value);
void fillWithColour(AM_ViewControl& control, AM_Context& context, int slot, const AM_Rect& rect);
void frameWithColour(AM_ViewControl& control, AM_Context& context, int slot); // a line around the bounds
/// The colour for text, black when the slot is empty.
void setTextColour(AM_ViewControl& control, AM_Context& context, int slot);

/// The bar between zero and a value in an area that stands for the range.
AM_Rect getValueBar(const AM_Rect& area, float value, float minimum, float range, bool vertical);

/// Shows a value in the info display, with the parameter of the port and its module.
void showValueText(AM_ViewControl& control, int port, std::string_view text);
