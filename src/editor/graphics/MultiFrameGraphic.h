#pragma once

#include "editor/graphics/Graphic.h"

/// A strip of frames, sorted by the bytes of their names, of which the value picks one. A name with "_rot270" turns and
/// blends the two frames beside the value; one with "_LED" blends the frames by a value of the whole editor.
class AM_MultiFrameGraphic final : public AM_Graphic {
public:
    AM_MultiFrameGraphic(GraphicsOwner* owner, int themeIndex) : AM_Graphic(owner, themeIndex) {}

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void addChild(AM_Tree* frame) override;
    void setName(std::string_view text) override;
    void acquire() override; // takes the size of the first frame
    const char* getTypeName() const override { return "multi"; }
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

    int getNumFrames() const { return frameCount; }
    int findFrameIndex(std::string_view name) const; // -1 when there is none
    /// Beyond the last frame the last one's.
    std::string getFrameName(int index) const;

private:
    void takeValue(float value) override;
    void insertFrameSorted(AM_Graphic* frame);
    AM_Graphic* getFrame(float index) const; // null when there is none

    int frameCount = 0;
    float rotationRange = 0; // degrees, 0: the frames don't turn
    float ledValue = 0;
    bool isLED = false;
};
