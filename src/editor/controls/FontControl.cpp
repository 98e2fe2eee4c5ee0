/*
 * Gives text controls their font, size, offsets and alignment. The values start from the skin's
 * defaults and can then change through the edit menu or by property. Loading also accepts
 * alternative property names, and saving adds lines for values that a new control would not start
 * with by itself.
 */
#include "editor/controls/FontControl.h"

#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Log.h"

#include <utility>

namespace {

constexpr char section[] = "Font"; // of the skin's defaults

constexpr struct {
    const char* name;
    float size;
} sizes[] = {{"6px", 6},   {"7px", 7},   {"8px", 8},   {"9px", 9},   {"10px", 10},
             {"11px", 11}, {"12px", 12}, {"13px", 13}, {"14px", 14}, {"18px", 18},
             {"22px", 22}, {"28px", 28}, {"36px", 36}, {"48px", 48}, {"72px", 72}};

/// Names that skins also use.
constexpr std::pair<std::string_view, std::string_view> aliases[] = {
    {"labelTextAlignment", "FontAlignment"},   {"displayTextAlignment", "FontAlignment"},
    {"labelTextVAlignment", "FontVAlignment"}, {"displayTextVAlignment", "FontVAlignment"},
    {"displayTextSize", "FontSize"},           {"displayTextVOffset", "FontVOffset"}};

} // namespace

// Holding the shared list keeps the AM_Font objects alive to which font and the menu entries
// point. No font is chosen yet, so font is null.
AM_FontControl::AM_FontControl(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds), fontSize(viewMan->getSkinDefault(section, "FontSize", 9)),
      verticalOffset(viewMan->getSkinDefault(section, "FontVOffset", -2)),
      horizontalOffset(viewMan->getSkinDefault(section, "FontHOffset", 0)),
      alignment(static_cast<int>(viewMan->getSkinDefault(section, "FontAlignment", 1))),
      verticalAlignment(static_cast<int>(viewMan->getSkinDefault(section, "FontVAlignment", 1))),
      fonts(FontList::share(viewMan->getPath(AM_ViewPath_Fonts))) {}

void AM_FontControl::useFont(AM_Context& context) const {
    context.setFont(font ? font->path.c_str() : nullptr);
    context.setFontSize(fontSize);
}

// The rectangle is moved, not shrunk, so with offsets it can reach beyond the bounds.
AM_Rect AM_FontControl::getTextRect() const {
    AM_Rect rect = bounds;
    rect.x += horizontalOffset;
    rect.y += verticalOffset;
    return rect;
}

// --- The menu of edit mode

void AM_FontControl::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    const int fontMenu = menu.addSubMenu("Font");
    for (const AM_Font& each : fonts->getFonts())
        menu.addCheck(
            each.name, &each == font, [this, &each] { setFont(&each); }, fontMenu);
    const int sizeMenu = menu.addSubMenu("Font Size");
    for (const auto& [name, size] : sizes)
        menu.addCheck(
            name, size == fontSize, [this, size = size] { setFontSize(size); }, sizeMenu);
}

// --- Properties

void AM_FontControl::getFontProperties(PropertyRows& rows) {
    rows.insert(rows.end(), {{"FontSize", &fontSize, 7, 100, 9, 1},
                             {"FontVOffset", &verticalOffset, -20, 20, -2, 1},
                             {"FontHOffset", &horizontalOffset, -20, 20, 0, 1},
                             {"FontAlignment", &alignment, 0, 2, 1},
                             {"FontVAlignment", &verticalAlignment, 0, 2, 1}});
}

void AM_FontControl::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    getFontProperties(rows);
    // The font is a pointer into the list, so this row converts to and from its name instead of
    // pointing at a member.
    rows.push_back({"font", [this] { return font ? std::string(font->name) : std::string(); },
                    [this](std::string_view name) { setFont(name.empty() ? nullptr : fonts->find(name)); }});
}

bool AM_FontControl::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == "font") {
        // An empty value takes the first font and counts as success even if the list has none. An
        // unknown name leaves font null and answers false.
        setFont(value.empty() ? fonts->getFirst() : fonts->find(value));
        if (!font)
            AM_STD::debugLog("%s - Font unavailable: %s", getName(), std::string(value).c_str());
        redraw();
        return font || value.empty();
    }
    // The base knows only the names in the rows, so "displayTextSize" goes on to it as "FontSize".
    for (const auto& [alias, meant] : aliases)
        if (name == alias)
            name = meant;
    return AM_ViewControl::setProperty(name, id, value);
}

void AM_FontControl::writeProperties(std::string& skin) {
    AM_ViewControl::writeProperties(skin);
    PropertyWriter writer(skin, PropertyWriter::control, getName());

    // What equals its default was left out; but a new control begins with the skin's, which can differ from it.
    PropertyRows rows;
    getFontProperties(rows);
    // Say the row's default is 9, the skin's is 12 and the control has 9. Without a line here it
    // would come back with 12, so 9 is written. If the skin's default is 9 too, nothing is added.
    for (const AM_ControlPropertyDesc& row : rows)
        if (row.isDefault() && getViewMan()->getSkinDefault(section, row.name, row.defaultValue) != row.defaultValue)
            writer.write(row.name, row.getText());
}
