#pragma once

#include "editor/core/ViewControl.h"

/// "root", the control around a skin. It also holds what the skin editor works with: the grid, and the values of its
/// transform and array tools.
class AM_RootView : public AM_ViewControl {
public:
    AM_RootView(AM_ViewMan* viewMan, const AM_Rect& bounds);

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void buildContextMenu(ControlMenu& menu) override; // the editor's main menu
    void listenerValueChanged(int, const AM_ParameterValue&) override { redraw(); }
    void drawEditOverlay(AM_Context& context) override;
    void drawLockMarker(AM_Context& context) override; // the grid

    /// How far the point is from the lines of the grid that it is close to. False when it isn't close to any.
    bool snapToGrid(AM_Point point, AM_Point& offset) const;
    int getCloneMode() const { return cloneMode; }

    int gridSize = 20; // GUI units
    int showGrid = 0;  // and snap to it
    int cloneMode = 0;
    int cloneArrayCount = 8;
    int transformX = 0, transformY = 0;
    int transformWidth = 100, transformHeight = 100; // percent

private:
    void bindFields();
    void pressKey(const char* key); // as AM_Message_KeyText has it
};
