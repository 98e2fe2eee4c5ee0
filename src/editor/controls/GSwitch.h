#pragma once

#include "editor/core/ViewControl.h"

/// Opens the menu of the editor's looks: skin, size, antialiasing, gamma.
class AM_View_GSwitch final : public AM_ViewControl {
public:
    AM_View_GSwitch(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseWheel(int, int) override {}
    void draw(AM_Context& context) override;
};
