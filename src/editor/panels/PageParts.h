#pragma once

#include "editor/graphics/Rect.h"

#include <string_view>

class AM_Colour;
class AM_Context;
class AM_Graphic;
class AM_ViewControl;
class AM_ViewMan;

// What the MIDI and the preferences page have in common.

/// Hides a control of the skin; true when it showed.
bool hideControl(AM_ViewMan& viewMan, std::string_view name);
/// The colour of a slot, or one of the editor's own when the skin leaves it open.
const AM_Colour* getColourOr(const AM_ViewControl& control, int slot, const char* builtIn);

// --- Tables. A colour or graphic that is null paints nothing.

struct CellColours {
    const AM_Colour* frame;
    const AM_Colour* text;
    const AM_Colour* background;
};

/// A box with a frame of one unit and round corners.
void paintCell(AM_Context& context, const AM_Rect& cell, const CellColours& colours);
/// What says that a press on the cell opens a menu.
void paintMenuArrow(AM_Context& context, const AM_Rect& cell, AM_Graphic* arrow, bool asleep = false);
/// A text in the colour of the cell; at the left it keeps a distance from the edge.
void paintCellText(AM_Context& context, std::string_view text, AM_Rect box, int alignment, bool centredVertically,
                   const AM_Colour* colour);

/// A scroll bar with a place for single steps at each end. Only its handle shows, and only when something is hidden.
/// `position` is the place of what shows, 0 to 1.
class TableScrollBar {
public:
    enum Part { Up, Down, Handle, Track };

    /// `shown` is the part of everything that shows.
    void place(const AM_Rect& newBounds, float shown);
    void paint(AM_Context& context, const AM_Colour* colour, float position) const;

    float getWay() const { return getHandleArea().height - handleHeight; } // of the handle
    Part findPart(AM_Point point, float position) const;
    /// Begins a drag; beside the handle it keeps the distance of the last one.
    void grab(AM_Point point, float position);
    /// Where a drag has moved it, not beyond 0 and 1. Nothing changes while the pointer is beyond the track.
    float getDraggedPosition(AM_Point point, float position) const;

private:
    AM_Rect getTrack() const;      // with the boxes' distance
    AM_Rect getHandleArea() const; // inside it
    float getHandleTop(float position) const;

    AM_Rect bounds;
    float handleHeight = 0;
    bool isNeeded = false;
    float grabOffset = 0; // from the handle's top to the pointer
};
