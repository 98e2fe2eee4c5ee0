/*
 * Runs an open popup as a list of columns: the main menu, then the open sub-menus from parent to
 * child. Keys work on the last column, the pointer on the one it is over; both lead to highlight,
 * openSubMenu and choose. tick does what takes time: it swaps an open sub-menu for another entry
 * and scrolls long lists. choose closes the menu before it passes the entry on. The list of
 * columns is never empty, since closing leaves the main menu in it, and getBounds and redraw rely
 * on that.
 */
#include "editor/core/MenuView.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Unicode.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float k_EntryHeight = 18, k_SeparatorHeight = 7;
constexpr float k_Padding = 4;     // above the first and below the last entry
constexpr float k_MarkWidth = 18;  // left of the texts, for check marks
constexpr float k_ArrowWidth = 18; // right of them, for the arrows of sub-menus
constexpr float k_HeadingIndent = 8;
constexpr float k_ArrowZone = 12; // at the ends of a menu that scrolls
constexpr float k_MinWidth = 80, k_MaxWidth = 400;
constexpr float k_ClickDistance = 4; // what a hand moves between a press and its release
constexpr int k_SwitchTicks = 8;     // 200 ms: the way to a sub-menu leads over other entries
constexpr int k_ScrollTicks = 3;     // 75 ms an entry, while the pointer stays at an end
constexpr int k_RestTicks = 6;       // 150 ms: who wants an entry stops there, who meant to turn a value has let go

float heightOf(const AM_MenuItem& item) {
    return item.isSeparator() ? k_SeparatorHeight : k_EntryHeight;
}

/// The first letter in lower case, so far as it is one of ASCII.
std::string firstLetter(std::string_view text) {
    // Adds the bytes that continue the first character, so a letter of several bytes is compared
    // whole. Empty text gives an empty letter, which keyDown doesn't search for.
    std::string letter(text.substr(0, 1));
    for (size_t i = 1; i < text.size() && AM_STD::isInsideCharacter(text[i]); i++)
        letter += text[i];
    if (letter.size() == 1 && letter[0] >= 'A' && letter[0] <= 'Z')
        letter[0] += 'a' - 'A';
    return letter;
}

} // namespace

MenuView::MenuView(AM_ViewMan& viewMan, PopupMenu newMenu, AM_Point pointer)
    : viewMan(viewMan), style(viewMan), menu(std::move(newMenu)), start(pointer) {
    // Into the list before it is placed: place may scroll to a checked entry, and the redraw after
    // that reads columns[0].
    columns.push_back(makeColumn(0));
    place(columns[0], pointer.x, pointer.y, pointer.x);
    redraw();
}

// Collects the items of one menu and measures them; the position comes from place. Two entries, a
// separator and an entry get the tops 0, 18, 36 and 43, a content of 61 and, with the padding, a
// height of 69.
MenuView::Column MenuView::makeColumn(int menuNumber) const {
    Column column{menuNumber, {}, {}, {}};
    float textWidth = 0, shortcutWidth = 0;
    for (size_t i = 1; i < menu.items.size(); i++) {
        const AM_MenuItem& entry = menu.items[i];
        if (entry.menu != menuNumber)
            continue;
        column.entries.push_back(static_cast<int>(i));
        column.tops.push_back(column.contentHeight);
        column.contentHeight += heightOf(entry);
        textWidth = std::max(textWidth, OverlayStyle::measure(viewMan.getContext(), entry.text));
        if (!entry.shortcut.empty())
            shortcutWidth = std::max(shortcutWidth, 12 + OverlayStyle::measure(viewMan.getContext(), entry.shortcut));
    }
    // A separator at the end separates nothing.
    if (!column.entries.empty() && item(column, static_cast<int>(column.entries.size()) - 1).isSeparator()) {
        column.entries.pop_back();
        column.contentHeight -= k_SeparatorHeight;
    }
    // A text of 30 without a shortcut would need 30 + 18 + 18 = 66 and gets the minimum of 80.
    column.bounds.width =
        std::clamp(std::ceil(textWidth + shortcutWidth) + k_MarkWidth + k_ArrowWidth, k_MinWidth, k_MaxWidth);
    column.margin = k_Padding;
    column.bounds.height = column.contentHeight + 2 * column.margin;
    return column;
}

/// Puts the column's corner there, or where it still fits into the editor. `otherX` is its right edge when it has no
/// room to the right.
void MenuView::place(Column& column, float x, float y, float otherX) {
    const AM_Rect editor = viewMan.getBounds();
    AM_Rect& bounds = column.bounds;
    // Too tall, so it scrolls: the arrows get their zones and whole entries fill the rest. 22
    // entries need 404; in an editor of 300, 15 of them fit between the zones, which makes 15 * 18
    // + 24 = 294.
    if (bounds.height > editor.height) {
        column.margin = k_ArrowZone;
        bounds.height = std::floor((editor.height - 2 * k_ArrowZone) / k_EntryHeight) * k_EntryHeight + 2 * k_ArrowZone;
    }
    if (x + bounds.width > editor.x + editor.width)
        x = otherX - bounds.width;
    // The left and upper edges are applied last, so they win when the column is larger than the
    // editor.
    bounds.x = std::floor(std::max(editor.x, std::min(x, editor.x + editor.width - bounds.width)));
    bounds.y = std::floor(std::max(editor.y, std::min(y, editor.y + editor.height - bounds.height)));

    // What is chosen now is seen at once, also in a long list.
    for (int i = 0; i < static_cast<int>(column.entries.size()); i++)
        if (item(column, i).isChecked()) {
            // Aims at the middle of the column. Only the first checked entry counts.
            if (const AM_Rect entry = getEntryBounds(column, i); !isWhole(column, entry))
                scrollBy(column, entry.y + entry.height / 2 - (bounds.y + bounds.height / 2));
            break;
        }
}

AM_Rect MenuView::getBounds() const {
    AM_Rect all = columns[0].bounds;
    for (const Column& column : columns)
        all.unite(column.bounds);
    return all;
}

void MenuView::redraw() const {
    const AM_Rect bounds = getBounds();
    viewMan.addDirtyRect(&bounds);
}

void MenuView::cancel() {
    if (done)
        return;
    // While the menu still has its bounds, so that the place it covered is drawn anew.
    redraw();
    // Set before the callback, so a cancel from within it returns at once and `closed` runs only
    // once.
    done = true;
    if (menu.closed && menu.owner)
        menu.closed();
}

// --- Where things are

AM_Rect MenuView::getEntryBounds(const Column& column, int position) const {
    // Scrolling moves entries up: in a column at y 100 with margin 4, the entry with top 36 is at
    // 140, and at 122 after a scroll of 18.
    const float y = column.bounds.y + column.margin - column.scroll + column.tops[position];
    return {column.bounds.x, y, column.bounds.width, heightOf(item(column, position))};
}

/// Whether it lies between the menu's ends. Others aren't there for the user.
bool MenuView::isWhole(const Column& column, const AM_Rect& entry) {
    const AM_Rect& bounds = column.bounds;
    return entry.y >= bounds.y + column.margin && entry.y + entry.height <= bounds.y + bounds.height - column.margin;
}

float MenuView::getHiddenHeight(const Column& column) {
    // For the 22 entries in a height of 294 that is 396 + 24 - 294 = 126, or seven entries. It is
    // 0 when everything fits.
    return std::max(0.f, column.contentHeight + 2 * column.margin - column.bounds.height);
}

int MenuView::findColumn(AM_Point point) const {
    // From the last column back, as sub-menus overlap their parents and are drawn over them.
    for (int i = static_cast<int>(columns.size()) - 1; i >= 0; i--)
        if (columns[i].bounds.contains(point))
            return i;
    return -1;
}

// Gives -1 also for separators, headings and entries that are cut off at an end, so none of these
// is highlighted or chosen by the pointer.
int MenuView::findEntry(const Column& column, AM_Point point) const {
    for (int i = 0; i < static_cast<int>(column.entries.size()); i++) {
        const AM_Rect bounds = getEntryBounds(column, i);
        if (point.y >= bounds.y && point.y < bounds.y + bounds.height)
            return isWhole(column, bounds) && item(column, i).canBeChosen() ? i : -1;
    }
    return -1;
}

/// So far that an entry begins at the upper end.
void MenuView::scrollBy(Column& column, float distance) {
    // Rounds up to the next top: with tops 0, 18 and 36, a distance of 20 from 0 leads to 36.
    // Where separators make the hidden height fall between two tops, this goes slightly past it,
    // so that the last entry still shows whole.
    const float least = std::clamp(column.scroll + distance, 0.f, getHiddenHeight(column));
    const auto top = std::lower_bound(column.tops.begin(), column.tops.end(), least);
    if (top == column.tops.end() || *top == column.scroll)
        return;
    column.scroll = *top;
    redraw();
}

// --- Highlight and sub-menus

void MenuView::highlight(Column& column, int position) {
    if (column.highlighted == position)
        return;
    column.highlighted = position;
    // Counts from a change of entry only: moving about within the same one doesn't start the rest
    // again, which mouseUp asks for.
    restTicks = 0;
    if (position >= 0) {
        const AM_Rect entry = getEntryBounds(column, position);
        const AM_Rect& bounds = column.bounds;
        // Scrolls only as far as needed: an entry above the visible part comes to the upper end,
        // one below it to the lower end. The pointer finds only whole entries, so this serves the
        // keys.
        if (entry.y < bounds.y + column.margin)
            scrollBy(column, entry.y - bounds.y - column.margin);
        else if (!isWhole(column, entry))
            scrollBy(column, entry.y + entry.height - (bounds.y + bounds.height - column.margin));
    }
    redraw();
}

void MenuView::closeColumns(size_t count) {
    switchCountdown = 0;
    if (columns.size() <= count)
        return;
    // Before the columns go, as their bounds are part of what must be drawn anew.
    redraw();
    // This only ever shrinks the list, so the second argument is never copied into it.
    columns.resize(count, columns[0]);
}

/// That of the highlighted entry in the last column.
void MenuView::openSubMenu(bool highlightsFirst) {
    // Refers into `columns`, and push_back below may move them: it mustn't be used after that.
    const Column& parent = columns.back();
    if (parent.highlighted < 0 || !item(parent, parent.highlighted).isSubMenu())
        return;
    // The command of a sub-menu's entry is the number that addSubMenu gave out, which its items
    // carry as `menu`.
    Column column = makeColumn(item(parent, parent.highlighted).command);
    if (column.entries.empty())
        return;
    const AM_Rect entry = getEntryBounds(parent, parent.highlighted);
    // Raised by the padding, so that its first entry is level with the one that opens it. It
    // overlaps the parent by 2 on either side, which leaves no gap for the pointer to cross.
    place(column, entry.x + entry.width - 2, entry.y - k_Padding, entry.x + 2);
    columns.push_back(std::move(column));
    // After push_back, because step works on the last column.
    if (highlightsFirst)
        step(1);
    redraw();
}

void MenuView::chooseHighlighted() {
    const Column& column = columns.back();
    if (column.highlighted < 0)
        return;
    if (item(column, column.highlighted).isSubMenu()) {
        openSubMenu(true);
        return;
    }
    choose(column.entries[column.highlighted]);
}

// Takes an index into the menu's items, not a position in a column. cancel calls `closed` and
// leaves the items as they are, so the entry can still be read below.
void MenuView::choose(int chosen) {
    cancel();
    // A button can still be held: its gesture ends before that of the choice begins.
    viewMan.getGesture().endAll();
    const GestureScope gesture(viewMan.getGesture(), "Change Parameter", menu.owner.get());
    viewMan.dispatchMenuCommand(menu.owner.get(), menu.code, menu.items[chosen]);
}

// --- Pointer

bool MenuView::mouseDown(AM_Point point, int) {
    const int index = findColumn(point);
    if (index < 0) {
        cancel();
        return true;
    }
    wasPressed = true;
    // Highlights what is under the press, even if no move came before it.
    mouseMove(point, true);
    return true;
}

void MenuView::mouseMove(AM_Point point, bool) {
    // Stays set once the pointer has been more than 4 away on either axis, even when it comes
    // back.
    if (std::abs(point.x - start.x) > k_ClickDistance || std::abs(point.y - start.y) > k_ClickDistance)
        hasMoved = true;
    const int index = findColumn(point);
    if (index < 0)
        return;
    Column& column = columns[index];
    const int position = findEntry(column, point);
    if (index + 1 < static_cast<int>(columns.size())) {
        // Its sub-menu is open. Another entry takes over only when the pointer stays there.
        if (position < 0 || position == column.highlighted) {
            switchCountdown = 0;
        } else if (switchCountdown == 0) {
            switchCountdown = k_SwitchTicks;
        }
        return;
    }
    switchCountdown = 0;
    if (position == column.highlighted)
        return;
    // A position of -1 takes the highlight away, and openSubMenu then does nothing.
    highlight(column, position);
    openSubMenu(false);
}

void MenuView::mouseUp(AM_Point point) {
    const int index = findColumn(point);
    const int position = index < 0 ? -1 : findEntry(columns[index], point);
    if (position < 0)
        return;
    // Without a press in the menu, this release belongs to the press that opened it. It chooses
    // only after a real move and a rest of 6 ticks on the entry, and not at all if the menu needs
    // a click.
    const bool hasRested = position == columns[index].highlighted && restTicks >= k_RestTicks;
    if (!wasPressed && (menu.needsClick || !hasMoved || !hasRested))
        return;
    if (index + 1 < static_cast<int>(columns.size())) {
        if (position == columns[index].highlighted)
            return; // its sub-menu is open already
        // chooseHighlighted works on the last column, so this one has to become the last first.
        closeColumns(index + 1);
    }
    highlight(columns[index], position);
    chooseHighlighted();
}

bool MenuView::mouseWheel(AM_Point point, float steps) {
    const int index = findColumn(point);
    if (index >= 0) {
        // An open sub-menu stands beside its entry, which is about to scroll away. One step of the
        // wheel moves three entries, 54; the move afterwards highlights what has come under the
        // pointer.
        closeColumns(index + 1);
        scrollBy(columns[index], -steps * 3 * k_EntryHeight);
        mouseMove(point, false);
    }
    return true;
}

void MenuView::tick() {
    ++restTicks;
    const AM_Point pointer = viewMan.getOverlays().getPointer();
    const int index = findColumn(pointer);
    if (index < 0)
        return;
    // Runs only while the pointer is over a column. With the sub-menus gone this column is the
    // last, so mouseMove highlights the entry and opens its sub-menu at once.
    if (switchCountdown > 0 && --switchCountdown == 0) {
        closeColumns(index + 1);
        mouseMove(pointer, false);
        return;
    }
    // At the ends of a long list the pointer scrolls on.
    Column& column = columns[index];
    if (index + 1 == static_cast<int>(columns.size()) && getHiddenHeight(column) > 0 &&
        restTicks % k_ScrollTicks == 0) {
        if (pointer.y < column.bounds.y + column.margin)
            scrollBy(column, -k_EntryHeight);
        else if (pointer.y >= column.bounds.y + column.bounds.height - column.margin)
            scrollBy(column, k_EntryHeight);
    }
}

// --- Keys

void MenuView::step(int direction) {
    Column& column = columns.back();
    const int count = static_cast<int>(column.entries.size());
    // With nothing highlighted, going up starts from 0 so that it wraps to the last: of 5 entries,
    // (0 - 1 + 5) % 5 = 4. From -1 it would be 3. Going down, -1 leads to 0 by itself.
    int position = column.highlighted < 0 && direction < 0 ? 0 : column.highlighted;
    for (int i = 0; i < count; i++) {
        position = (position + direction + count) % count;
        if (item(column, position).canBeChosen())
            break;
    }
    highlight(column, position);
}

void MenuView::keyDown(const platform::KeyPress& press) {
    switch (press.key) {
    case platform::KeyEscape:
        // Closes one level at a time; in the main menu it closes everything, unlike the left
        // arrow.
        if (columns.size() > 1)
            closeColumns(columns.size() - 1);
        else
            cancel();
        return;
    case platform::KeyUp:
        return step(-1);
    case platform::KeyDown:
        return step(1);
    case platform::KeyHome:
        // Set directly, without highlight, as this is only where step starts from: -1 leads down
        // to the first entry, and 0 below leads up around to the last.
        columns.back().highlighted = -1;
        return step(1);
    case platform::KeyEnd:
        columns.back().highlighted = 0;
        return step(-1);
    case platform::KeyPageUp:
    case platform::KeyPageDown: {
        // At a height of 294 that is 16 - 1 = 15, as many entries as show between the arrows.
        const int count = static_cast<int>(columns.back().bounds.height / k_EntryHeight) - 1;
        const int direction = press.key == platform::KeyPageUp ? -1 : 1;
        const int last = direction < 0 ? 0 : static_cast<int>(columns.back().entries.size()) - 1;
        // Ends once the highlight is at the end of the list, because step would go round from
        // there.
        for (int i = 0; i < count && columns.back().highlighted != last; i++)
            step(direction);
        return;
    }
    case platform::KeyLeft:
        if (columns.size() > 1)
            closeColumns(columns.size() - 1);
        return;
    case platform::KeyRight:
        return openSubMenu(true);
    case platform::KeyReturn:
    case platform::KeySpace:
        return chooseHighlighted();
    }

    const std::string letter = firstLetter(press.text);
    Column& column = columns.back();
    const int count = static_cast<int>(column.entries.size());
    for (int i = 1; i <= count && !letter.empty(); i++) {
        // Begins after the highlighted entry and comes to that one last: of 5 with 3 highlighted,
        // the order is 4, 0, 1, 2, 3. The same letter again thus goes on to the next match. It
        // only highlights; choosing takes another key.
        const int position = (std::max(column.highlighted, -1) + i + count) % count;
        if (item(column, position).canBeChosen() && firstLetter(item(column, position).text) == letter)
            return highlight(column, position);
    }
}

// --- Drawing

void MenuView::draw(AM_Context& context) {
    for (const Column& column : columns) {
        const AM_Rect& bounds = column.bounds;
        context.pushClip();
        context.clipTo(bounds);
        style.drawPanel(context, bounds);
        // One less on all sides, so that entries don't paint over the panel's edge.
        context.clipTo({bounds.x + 1, bounds.y + 1, bounds.width - 2, bounds.height - 2});
        for (int i = 0; i < static_cast<int>(column.entries.size()); i++)
            drawEntry(context, column, i);

        if (column.scroll > 0)
            drawScrollArrow(context, {bounds.x + 1, bounds.y + 1, bounds.width - 2, k_ArrowZone}, -1);
        if (column.scroll < getHiddenHeight(column))
            drawScrollArrow(
                context, {bounds.x + 1, bounds.y + bounds.height - k_ArrowZone - 1, bounds.width - 2, k_ArrowZone}, 1);
        context.popClip();
    }
}

void MenuView::drawEntry(AM_Context& context, const Column& column, int position) const {
    const AM_Rect entry = getEntryBounds(column, position);
    if (!isWhole(column, entry))
        return;
    const AM_MenuItem& shown = item(column, position);
    if (shown.isSeparator()) {
        const float scale = context.getScale(); // whole pixels: all are equally thick
        context.setColour(style.edge);
        // At a scale of 1.5, y + 3 = 13 is 19.5 pixels and goes to 20, and the line is 2 pixels
        // thick. Below a scale of 0.5 the thickness would round to 0, hence the minimum of one
        // pixel.
        context.fillRect({entry.x + 6, std::round((entry.y + 3) * scale) / scale, entry.width - 12,
                          std::max(std::round(scale), 1.f) / scale});
        return;
    }
    if (shown.isHeading()) {
        const AM_Rect text = {entry.x + k_HeadingIndent, entry.y, entry.width - 2 * k_HeadingIndent, entry.height};
        OverlayStyle::drawText(context, shown.text, text, 0, style.faint);
        OverlayStyle::drawText(context, shown.shortcut, text, 2, style.faint);
        return;
    }
    const bool isHighlighted = position == column.highlighted;
    if (isHighlighted) {
        context.setColour(style.highlight);
        context.fillRoundRect({entry.x + 3, entry.y, entry.width - 6, entry.height}, 3);
    }
    const AM_ColourValue& colour = isHighlighted ? style.accent : style.text;
    // Reaches 12 into the space for arrows. A text of 70 with a shortcut of 30 makes a column of
    // 148 and a field of 124 here, so 24 remain between the two.
    const AM_Rect text = {entry.x + k_MarkWidth, entry.y, entry.width - k_MarkWidth - k_ArrowWidth + 12, entry.height};
    OverlayStyle::drawText(context, shown.text, text, 0, colour);
    if (!shown.shortcut.empty())
        OverlayStyle::drawText(context, shown.shortcut, text, 2, style.faint);

    const float middle = entry.y + entry.height / 2;
    if (shown.isChecked()) {
        const AM_Vec2 mark[] = {{entry.x + 6, middle}, {entry.x + 8.5f, middle + 3}, {entry.x + 13, middle - 3.5f}};
        context.setColour(style.accent);
        context.drawPolyline(mark, 3, 1.5f, false);
    }
    if (shown.isSubMenu()) {
        const float right = entry.x + entry.width - 7;
        const AM_Vec2 arrow[] = {{right - 4, middle - 3.5f}, {right, middle}, {right - 4, middle + 3.5f}};
        context.setColour(isHighlighted ? style.accent : style.faint);
        context.fillPolygon(arrow, 3);
    }
}

void MenuView::drawScrollArrow(AM_Context& context, const AM_Rect& zone, int direction) const {
    // The sign of `tip` turns the triangle: with -1 the point is 2.5 above the middle and the base
    // as far below.
    const float x = zone.x + zone.width / 2, y = zone.y + zone.height / 2, tip = 2.5f * static_cast<float>(direction);
    const AM_Vec2 arrow[] = {{x - 4, y - tip}, {x + 4, y - tip}, {x, y + tip}};
    context.setColour(style.faint);
    context.fillPolygon(arrow, 3);
}
