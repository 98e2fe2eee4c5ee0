#pragma once

#include "editor/core/ViewControl.h"

#include <memory>

/// Changes how its pane paints the children that follow it. It has no size of its own: it stands for the whole pane.
class AM_View_Surface final : public AM_ViewControl {
public:
    enum Compositing { SwitchBlendMode, OffscreenBuffer, LiveDrawing };

    AM_View_Surface(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_View_Surface() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;

    AM_Rect getDrawBounds() const override;
    void draw(AM_Context& context) override;
    AM_Context* getOffscreenContext() override { return offscreen.get(); }
    void boundsChanged() override;
    void addOffScreenContext();
    AM_Context* beginBuffer(); // empty; null without a pane

    int getCompositing() const { return compositing; }
    int getBlendMode() const { return blendMode; }
    bool isBufferValid() const { return keepOffscreenCached && bufferValid; }
    void setBufferValid(bool valid) { bufferValid = valid; }

private:
    std::unique_ptr<AM_Context> offscreen;
    int compositing = SwitchBlendMode;
    int blendMode = 0;
    bool keepOffscreenCached = true;
    bool bufferValid = false;
};
