/*
 * Lays out and paints the preferences table. The geometry functions work from the groups and the
 * length settings: the content height gives the hidden height, which limits scrollOffset and
 * yields the scroll bar's position. draw() walks the groups with a running y, fetches each visible
 * row's value from the storage and passes it to drawEntry(), which also records the value box.
 * getContentHeight() and draw() add up the same distances separately, so a change to the spacing
 * has to be made in both.
 */
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "editor/panels/PreferencesMenu.h"
#include "storage/PreferencesView.h"

#include <algorithm>
#include <cmath>

enum {
    Colour_Background,
    Colour_Border,
    Colour_Text,
    Colour_PaneBackground,
    Colour_PaneBorder,
    Colour_ScrollTrack,
    Colour_ScrollHandle,
    Colour_HeaderText,
    Colour_Header,
    Colour_PropertyName
};
enum { Graphic_ScrollUp, Graphic_ScrollDown, Graphic_Expand };

static constexpr char k_HintLabel[] = "PreferencesMenuInfo";
static constexpr char k_BaseLatency[] = "BaseLatencyBuffer16";
static constexpr char k_BaseLatencyHint[] =
    "* We recommend leaving the 'Base Latency' setting at '16 samples' unless your host supports regular buffer sizes. "
    "Setting 'Base Latency' to 'off' may cause audio distortion.";

// --- The layout

void AM_View_PreferencesMenu::updateLayout() {
    // The defaults give 0 + 200 + 15 + 2 = 217 units. However small the settings, the control
    // keeps at least 100.
    const float width = std::max(scrollbarOffsetX + headerWidth + scrollbarWidth + 2 * getPadding(), 100.f);
    // draw() comes here each time in edit mode, so the bounds are left alone unless the width
    // really differs.
    if (width != bounds.width)
        setBounds({bounds.x, bounds.y, width, bounds.height});
}

// The area for headers and rows, without the scroll bar: one unit is left free above and below.
AM_Rect AM_View_PreferencesMenu::getPane() const {
    return {bounds.x + getPadding(), bounds.y + 1, headerWidth, bounds.height - 2};
}

float AM_View_PreferencesMenu::getContentHeight() const {
    float height = gapYRow;
    for (const Group& group : groups)
        if (!group.entries.empty()) {
            // A collapsed group counts with its header only. At a font size of 10, an only group
            // with two open entries gives 5 + 15 + 5 + 2 * 17 + 2.5 = 61.5 with the default
            // lengths, cut to 61.
            const float rows = group.isExpanded ? static_cast<float>(group.entries.size()) : 0;
            height += headerHeight + gapYRow + rows * (getRowHeight() + gapYRow) + gapYRow / 2;
        }
    return std::trunc(height);
}

float AM_View_PreferencesMenu::getHiddenHeight() const {
    // Content that fits gives 0, which leaves 0 as the only valid scroll offset.
    return std::max(getContentHeight() - getPane().height, 0.f);
}

float AM_View_PreferencesMenu::getScrollBarPosition() const {
    const float hidden = getHiddenHeight();
    // From 0 at the top to 1 at the end: an offset of -25 with 100 units hidden gives 0.25. The
    // test avoids a division by zero when nothing is hidden.
    return hidden > 0 ? std::clamp(-scrollOffset / hidden, 0.f, 1.f) : 0;
}

void AM_View_PreferencesMenu::scrollTo(float offset) {
    scrollOffset = std::min(std::max(offset, -getHiddenHeight()), 0.f);
    redraw();
}

// --- Drawing

/// The label beside the table explains one of the preferences. Other tables leave it to the one that has this.
void AM_View_PreferencesMenu::showHint() {
    AM_ViewControl* const label = getViewMan()->findControl(k_HintLabel);
    // A collapsed group doesn't count, as the row that the hint explains isn't drawn then.
    const bool isMeant = std::any_of(groups.begin(), groups.end(), [](const Group& group) {
        return group.isExpanded && std::any_of(group.entries.begin(), group.entries.end(),
                                               [](const auto& entry) { return entry.key == k_BaseLatency; });
    });
    const char* const text = isMeant ? k_BaseLatencyHint : "";
    // hasHint starts as true, so a table without the preference empties the label once. After that
    // it leaves the label alone, or tables drawn in turn would wipe each other's text.
    if (label && (isMeant || hasHint) && label->getText() != text) // it paints itself anew each time
        label->showText(text);
    hasHint = isMeant;
}

void AM_View_PreferencesMenu::draw(AM_Context& context) {
    if (isInEditMode())
        updateLayout();
    // The content or the pane may have changed in height since the last scrolling, so the offset
    // is limited again before anything is placed by it.
    scrollOffset = std::min(std::max(scrollOffset, -getHiddenHeight()), 0.f);
    // drawEntry() appends to this list, so it must be empty before the first row.
    valueBoxes.clear();
    showHint();

    AM_Rect pane = getPane();
    const AM_Rect back{pane.x - getPadding(), pane.y, pane.width + 2 * getPadding(), pane.height};
    if (const AM_Colour* const colour = getColour(Colour_PaneBackground)) {
        context.setPaintColour(colour);
        context.fillRect(back);
    }
    if (const AM_Colour* const colour = getColour(Colour_PaneBorder)) {
        context.setPaintColour(colour);
        context.drawRect(back, 1);
    }

    context.pushClip();
    // Cuts rows 6 units below the pane's top and 2 units above its bottom, so that half-scrolled
    // ones don't run over the frame.
    context.clipTo({pane.x, pane.y + 6, pane.width, pane.height - 8});
    useFont(context);
    float y = bounds.y + std::trunc(gapYRow + scrollOffset);
    for (Group& group : groups) {
        // This comes before the test for entries, so that a skipped group keeps no button from an
        // earlier drawing.
        group.expandButton = {};
        if (group.entries.empty())
            continue;
        drawHeader(context, group, y);
        y += headerHeight + gapYRow;
        if (group.isExpanded)
            for (AM_PreferenceRecord& entry : group.entries) {
                // The storage can have changed since the last drawing. When it returns null, the
                // entry keeps the value it had.
                if (const char* const value = getViewMan()->getPreferencesStorage().getPreference(
                        entry.group.c_str(), entry.key.c_str(), entry.id))
                    entry.value = value;
                drawEntry(context, entry, std::trunc(y));
                y += getRowHeight() + gapYRow;
            }
        y = std::trunc(y + gapYRow / 2);
    }
    context.popClip();

    const float content = getContentHeight();
    // The bar stands to the right of the pane, so the clip has to be gone by now. Its second
    // argument is the visible share: a pane of 300 units with 600 of content gives 0.5. Content of
    // height 0 counts as fully visible.
    scrollBar.place(
        {bounds.x + scrollbarOffsetX + headerWidth + 2 * getPadding(), bounds.y, scrollbarWidth, bounds.height},
        content > 0 ? pane.height / content : 1);
    const AM_Colour* const handle = getColour(Colour_ScrollHandle);
    scrollBar.paint(context, handle ? handle : getColourOr(*this, Colour_Border, "black"), getScrollBarPosition());
}

void AM_View_PreferencesMenu::drawHeader(AM_Context& context, Group& group, float y) {
    const AM_Rect cell{bounds.x + getPadding(), y, headerWidth, headerHeight};
    const AM_Colour* const text = getColourOr(*this, Colour_HeaderText, "black");
    const AM_Colour* const back = getColourOr(*this, Colour_Header, "white");
    // With a fully transparent header colour the border is left out too.
    const bool isSeen = back && back->getValue().alpha > 0; // a skin can have titles of its own instead
    paintCell(context, cell, {isSeen ? getColourOr(*this, Colour_Border, "black") : nullptr, text, back});
    context.setFontSize(headerFontSize);
    const AM_Rect box{cell.x, cell.y + static_cast<float>(headerTextVOffset), cell.width, cell.height};
    paintCellText(context, group.name, box, headerTextAlignment, true, text);
    // The rows that follow rely on the normal font size, so the header's must not stay set.
    context.setFontSize(fontSize);
    if (underscoreLength > 0) {
        const float x = box.x + (headerTextAlignment == AM_Text_Left ? headerFontSize * 0.5f : 0);
        const float lineY = cell.y + cell.height - 0.5f + underscoreOffsetY;
        context.drawLine({x, lineY}, {x + underscoreLength, lineY}, underscoreWidth);
    }
    if (!showExpandButtons)
        return;
    // The button is centred in a square at the header's right end. A header of 15 units and a
    // factor of 0.6 give a side of 9 and a gap of 3 all round.
    const float side = headerHeight * expandButtonSizeFactor, gap = (headerHeight - side) / 2;
    group.expandButton = {cell.x + cell.width - headerHeight + gap, cell.y + gap, side, side};
    paintCell(context, group.expandButton, {text, nullptr, nullptr});
    if (AM_Graphic* const graphic = getGraphic(Graphic_Expand))
        graphic->drawDefault(context, group.expandButton, group.isExpanded ? 1 : 0);
}

// The entry must be an element of the groups and not a temporary copy, because its address is kept
// in valueBoxes after the drawing.
void AM_View_PreferencesMenu::drawEntry(AM_Context& context, const AM_PreferenceRecord& preference, float y) {
    const float textHeight = fontSize * 1.1f;
    const AM_Rect name{bounds.x + getPadding() + propertyNameOffsetX, y, propertyNameWidth, getRowHeight()};
    if (isInEditMode()) {
        context.setPaintColour(getViewMan()->findColour("red"));
        context.drawRect({name.x + 0.5f, name.y + 0.5f, name.width - 1, name.height - 1}, 0.5f);
    }
    // The asterisk refers to the hint, which starts with one too, so it is left out if the skin
    // has no label for it.
    const bool isExplained = preference.key == k_BaseLatency && getViewMan()->findControl(k_HintLabel);
    paintCellText(context, (isExplained ? "* " : "") + getDisplayName(preference),
                  {name.x, y + verticalOffset, name.width, textHeight}, nameTextAlignment, true,
                  getColourOr(*this, Colour_PropertyName, "white"));

    const AM_Rect cell{name.x + propertyNameWidth + gapXColumn, y, valueWidth, getRowHeight()};
    const CellColours colours{getColourOr(*this, Colour_Border, "black"), getColourOr(*this, Colour_Text, "red"),
                              getColour(Colour_Background)};
    const std::vector<std::string>& choices = preference.uiInfo.choices;
    // A stored value that isn't among the choices, or an empty list of choices, shows the prompt
    // instead of a name.
    const bool isKnown = std::find(choices.begin(), choices.end(), preference.value) != choices.end();
    paintCell(context, cell, colours);
    paintCellText(context, isKnown ? getValueName(preference.key, preference.value) : "-select-",
                  {cell.x, y + verticalOffset, cell.width, textHeight}, valueTextAlignment, true, colours.text);
    paintMenuArrow(context, cell, getGraphic(Graphic_ScrollDown));
    // The box is one unit larger than the cell on each side, then cut to the pane. A row that is
    // scrolled out completely leaves no box behind.
    const AM_Rect box = AM_Rect{cell.x - 1, cell.y - 1, cell.width + 2, cell.height + 2}.intersection(getPane());
    if (!box.isEmpty())
        valueBoxes.push_back({box, &preference});
}
