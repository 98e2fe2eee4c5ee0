#pragma once

#include "editor/core/Menu.h"
#include "editor/core/Overlay.h"
#include "editor/core/OverlayStyle.h"

class AM_ViewMan;

/// An open popup menu with its open sub-menus.
class MenuView final : public Overlay {
public:
    MenuView(AM_ViewMan& viewMan, PopupMenu menu, AM_Point pointer);

    AM_Rect getBounds() const override;
    void draw(AM_Context& context) override;
    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseMove(AM_Point point, bool isButtonHeld) override;
    void mouseUp(AM_Point point) override;
    bool mouseWheel(AM_Point point, float steps) override;
    void keyDown(const platform::KeyPress& press) override;
    void tick() override;
    bool isDone() const override { return done; }
    void cancel() override;

    const PopupMenu& getMenu() const { return menu; }
    void choose(int entry); // by its number in the menu

private:
    /// One menu of the open path: the main menu, its open sub-menu, and so on.
    struct Column {
        int menu;
        AM_Rect bounds;
        std::vector<int> entries; // indexes of the menu's items
        std::vector<float> tops;  // where each begins below the first one
        int highlighted = -1;     // position in entries
        float scroll = 0, contentHeight = 0;
        float margin = 0; // above the first and below the last entry that shows
    };

    const AM_MenuItem& item(const Column& column, int position) const { return menu.items[column.entries[position]]; }
    Column makeColumn(int menuNumber) const;
    void place(Column& column, float x, float y, float otherX);
    void openSubMenu(bool highlightsFirst);
    void closeColumns(size_t count); // all but the first `count`
    int findColumn(AM_Point point) const;
    int findEntry(const Column& column, AM_Point point) const;
    AM_Rect getEntryBounds(const Column& column, int position) const;
    static bool isWhole(const Column& column, const AM_Rect& entry);
    static float getHiddenHeight(const Column& column);
    void highlight(Column& column, int position);
    void scrollBy(Column& column, float distance);
    void step(int direction);
    void chooseHighlighted();
    void redraw() const;
    void drawEntry(AM_Context& context, const Column& column, int position) const;
    void drawScrollArrow(AM_Context& context, const AM_Rect& zone, int direction) const;

    AM_ViewMan& viewMan;
    const OverlayStyle style;
    PopupMenu menu;
    std::vector<Column> columns;
    AM_Point start;          // where the pointer was when it opened
    bool hasMoved = false;   // since then
    bool wasPressed = false; // in the menu itself, so a release chooses at once
    int restTicks = 0;       // since an entry was highlighted
    int switchCountdown = 0; // ticks until the entry under the pointer replaces the open sub-menu
    bool done = false;
};
