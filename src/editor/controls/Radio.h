#pragma once

#include "editor/core/ViewControl.h"

/// Shows the bits of up to eight integer parameters as rows that can be switched one by one.
class AM_View_Radio final : public AM_ViewControl {
public:
    AM_View_Radio(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void draw(AM_Context& context) override;

private:
    int getNumRows(int port) const;
    int getNumRows() const;
    uint32_t getStates() const; // a bit for each row
};
