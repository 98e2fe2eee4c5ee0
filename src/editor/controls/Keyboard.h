#pragma once

#include "editor/controls/PlayedKeys.h"

/// A keyboard of 61 keys as wide as the control, drawn with lines or images. A key sounds until the next press.
class AM_View_Keyboard final : public PlayedKeys {
public:
    AM_View_Keyboard(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void boundsChanged() override;

private:
    void updateLayout();
    bool isMeterNote(int note) const;
    void drawOutlines(AM_Context& context) const;
    void drawHeldKeys(AM_Context& context) const;

    float whiteKeyWidth = 0, octaveWidth = 0;
    float blackKeyHeight = 0;
    std::array<float, 12> keyOffset{}; // where each key's part of the upper half begins within an octave
};
