#pragma once

#include "editor/controls/PlayedKeys.h"

/// A keyboard made of images: the keys at rest, and each key pressed. They say how many keys there are.
class AM_View_KeyboardV2 final : public PlayedKeys {
public:
    AM_View_KeyboardV2(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    void setGraphic(AM_Graphic* graphic, int slot) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void boundsChanged() override;

    void getProperties(PropertyRows& rows) override;
    void settingsChanged() override { updateLayout(); }

    int noteAtPoint(AM_Point point) const; // -1 where no key is
    float velocityAtPoint(int note, float y) const;

private:
    void updateLayout();
    void drawKey(AM_Context& context, int note, AM_Graphic& pressed, float left, float width) const;

    float graphicScale = 1;
    int whiteKeys = 36, numKeys = 61;
    float whiteKeyWidth = 0, blackKeyWidth = 0, octaveWidth = 0; // 0 until there are images
    float blackKeyHeight = 0;
    std::array<float, 12> keyOffset{}; // left edges within an octave

    // Centres of the black keys, in octaves
    float cs_pos_norm = 0.13f, ds_pos_norm = 0.3f, fs_pos_norm = 0.55f, gs_pos_norm = 0.71f, as_pos_norm = 0.87f;
    bool releasesNotes = false; // with the mouse button
    std::array<float, k_NumNotes> keyVelocity{};
    float velocityEffectOnAlpha = 0;
};
