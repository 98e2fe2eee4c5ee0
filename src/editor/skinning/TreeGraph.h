#pragma once

#include "editor/core/ViewControl.h"

/// The skin editor's outline: the controls inside one control, a row each, to select, hide, descend into and reorder.
class AM_View_TreeGraph final : public AM_ViewControl {
public:
    AM_View_TreeGraph(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void draw(AM_Context& context) override;

    /// The control in the row at `y` below the header, or null.
    AM_ViewControl* getRowControl(float y);

private:
    enum PaintMode { // what a drag does to further rows
        k_TreeViewPaintMode_Hide,
        k_TreeViewPaintMode_Show,
        k_TreeViewPaintMode_Select,
        k_TreeViewPaintMode_Deselect,
        k_TreeViewPaintMode_Move
    };

    AM_ViewControl* getCurrentNode();
    void enter(AM_ViewControl* node);
    void scrollTo(int row);
    bool scrollAtEdge(AM_Point point); // outside the rows
    AM_ViewControl* getRowAt(AM_Point point) { return getRowControl(point.y - bounds.y - headerHeight); }
    void select(AM_ViewControl& row, bool on);
    void drawRow(AM_Context& context, AM_ViewControl& control, const AM_Rect& row);

    static constexpr float rowHeight = 40, headerHeight = 24; // GUI units

    int scrollRow = 0; // the visible child in the top row
    ControlRef<AM_ViewControl> currentNode, dragSource;
    float dragY = 0;
    PaintMode paintMode = k_TreeViewPaintMode_Hide;
};
