#pragma once

#include "editor/graphics/ColourValue.h"
#include "editor/graphics/Rect.h"

#include <string>
#include <string_view>

class AM_Context;
class AM_ViewMan;

/// How menus and dialogs look: the skin's colours of these names, where it has them.
struct OverlayStyle {
    explicit OverlayStyle(const AM_ViewMan& viewMan);

    AM_ColourValue panel;     // "defaultBackground"
    AM_ColourValue edge;      // "wellEdge"
    AM_ColourValue text;      // "defaultText"
    AM_ColourValue faint;     // "soft": key texts, arrows, explanations
    AM_ColourValue highlight; // "valueDim": behind the entry under the pointer, and selected text
    AM_ColourValue accent;    // "value": on it, and check marks
    AM_ColourValue well;      // "well": behind entered text
    AM_ColourValue button;    // "off"
    AM_ColourValue veil;      // "trans black": over everything behind a question

    static constexpr float fontSize = 11, fieldRadius = 4;

    /// In GUI units. Without a context (there is no window yet) it guesses.
    static float measure(AM_Context* context, std::string_view text);
    static void drawText(AM_Context& context, std::string_view text, const AM_Rect& bounds, int alignment,
                         const AM_ColourValue& colour);
    void drawPanel(AM_Context& context, const AM_Rect& bounds) const;
    /// With round corners and a thin edge.
    static void drawBox(AM_Context& context, const AM_Rect& bounds, float radius, const AM_ColourValue& fill,
                        const AM_ColourValue& edge);
};
