#pragma once

#include "editor/core/ViewControl.h"

/// Marks a spot that a web page about the editor explains. A press on any of them writes such a page to the log.
class AM_View_Hotspot final : public AM_ViewControl {
public:
    AM_View_Hotspot(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    bool mouseDown(AM_Point point, int modifiers) override;
    void draw(AM_Context& context) override;

private:
    void writePart(int part) const;
};
