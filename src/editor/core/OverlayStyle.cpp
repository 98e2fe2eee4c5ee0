/*
 * Gives menus and dialogs a common look: colours taken from the skin by name, with fixed ones in
 * their place, and helpers for text and boxes. The colours are copied when a style is constructed,
 * so a later change of skin needs a new one. The text helpers leave their font and size set on the
 * context.
 */
#include "editor/core/OverlayStyle.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"

static AM_ColourValue findColour(const AM_ViewMan& viewMan, const char* name, uint32_t fallback) {
    const AM_Colour* colour = viewMan.findColour(name);
    return colour ? colour->getValue() : AM_ColourValue(fallback);
}

OverlayStyle::OverlayStyle(const AM_ViewMan& viewMan)
    : panel(findColour(viewMan, "defaultBackground", 0x242A31FF)), edge(findColour(viewMan, "wellEdge", 0x3A424BFF)),
      text(findColour(viewMan, "defaultText", 0xECEAE4FF)), faint(findColour(viewMan, "soft", 0xA9B0B9FF)),
      highlight(findColour(viewMan, "valueDim", 0x463C2CFF)), accent(findColour(viewMan, "value", 0xE9BD74FF)),
      well(findColour(viewMan, "well", 0x14171BFF)), button(findColour(viewMan, "off", 0x2B3138FF)),
      veil(findColour(viewMan, "trans black", 0x00000080)) {}

float OverlayStyle::measure(AM_Context* context, std::string_view text) {
    // The guess is half the font size for each byte: 10 bytes give 55.
    if (!context)
        return static_cast<float>(text.size()) * fontSize * 0.5f;
    context->setFont(nullptr);
    context->setFontSize(fontSize);
    // The context's width includes its scale; dividing brings it back to GUI units.
    return context->getTextWidth(text) / context->getScale();
}

void OverlayStyle::drawText(AM_Context& context, std::string_view text, const AM_Rect& bounds, int alignment,
                            const AM_ColourValue& colour) {
    context.setFont(nullptr);
    context.setFontSize(fontSize);
    context.setColour(colour);
    // Text stands on its baseline; two units up, the middle of the small letters is that of the line.
    context.renderText(text, {bounds.x, bounds.y - 2, bounds.width, bounds.height}, alignment, true);
}

void OverlayStyle::drawPanel(AM_Context& context, const AM_Rect& bounds) const {
    drawBox(context, bounds, 6, panel, edge);
}

void OverlayStyle::drawBox(AM_Context& context, const AM_Rect& bounds, float radius, const AM_ColourValue& fill,
                           const AM_ColourValue& edge) {
    context.setColour(fill);
    context.fillRoundRect(bounds, radius);
    context.setColour(edge);
    context.drawRoundRect({bounds.x + 0.5f, bounds.y + 0.5f, bounds.width - 1, bounds.height - 1}, radius - 0.5f, 1);
}
