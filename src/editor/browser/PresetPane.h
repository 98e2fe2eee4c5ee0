#pragma once

#include "editor/core/ViewControl.h"

/// The base of the preset browser's two panes: one list of presets in rows of text, and the bar that scrolls it.
class PresetPane : public AM_ViewControl {
public:
    /// Whose presets it shows: a module's name, or empty for the instrument's own.
    void setListName(std::string_view name);
    const char* getListName() const { return listName.empty() ? nullptr : listName.c_str(); }

    void copyPropertiesTo(AM_ViewControl& clone) override;
    void getProperties(PropertyRows& rows) override;

protected:
    static constexpr float k_RowHeight = 16, k_ScrollBarWidth = 16;
    static constexpr int k_LabelBytes = 62;

    /// The first colour slots of both panes, and their first graphic.
    enum {
        Colour_Background,
        Colour_Text,
        Colour_HiliteBack,
        Colour_HiliteText,
        Colour_ScrollBorder,
        Colour_ScrollBar
    };

    PresetPane(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind, std::span<const char* const> colourSlots,
               std::span<const char* const> graphicSlots);

    int getNumFittingRows() const;
    float getRowWidth(bool scrolls) const; // beside the scroll bar, if there is one
    void paintHighlight(AM_Context& context, const AM_Rect& row, const AM_Colour* colour) const;
    void paintFrame(AM_Context& context, const AM_Rect& row) const; // what a menu or a drop is for
    void paintBackground(AM_Context& context);
    void paintLabel(AM_Context& context, std::string_view text, const AM_Rect& row, float indent) const;

    // The scroll bar. It is there when more rows or columns exist than fit, and measured when it is painted.
    void removeScrollBar();
    void paintScrollBar(AM_Context& context, const AM_Rect& track, bool horizontal, int numFitting, int numRows);
    bool grabThumb(AM_Point point); // true: it is under the point, and moves take it along
    void dragThumb(float& start, float position, int lastPosition);

    std::string listName;
    int scrollPosition = 0; // the first row or column that shows
    AM_Rect trackRect, thumbRect;
    float unitsPerStep = 0; // of the thumb; 0 without a scroll bar
    bool thumbDragging = false;
    AM_Point dragStart = {};
    float labelOffset = -2; // of the first row

private:
    std::string labelText; // kept for the skin
    int labelAlignment = 0, labelVerticalAlignment = 1;
    float labelSize = 11;
};
