/*
 * Keeps frames as children sorted by name and draws the one, or the blended two, that a value
 * selects. setName reads from the name's suffixes how to draw, addChild keeps count and order, and
 * draw turns the value into a position between 0 and the last index. getFrame answers null outside
 * the strip, which draw relies on when it asks for the frame after the last.
 */
#include "editor/graphics/MultiFrameGraphic.h"

#include "editor/graphics/Rect.h"
#include "foundation/Format.h"

#include <algorithm>
#include <cmath>
#include <cstring>

void AM_MultiFrameGraphic::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // A request to write the skin goes on only while the strip is in use.
    if (message != AM_Message_WriteSkin || getUseCount() > 0)
        AM_Graphic::receiveMessage(sender, message, value, data);
}

void AM_MultiFrameGraphic::addChild(AM_Tree* frame) {
    AM_Graphic::addChild(frame);
    if (!frame || frame->getParent() != this)
        return;
    ++frameCount;
    insertFrameSorted(static_cast<AM_Graphic*>(frame));
}

void AM_MultiFrameGraphic::insertFrameSorted(AM_Graphic* frame) {
    // Equal names keep the order in which they were added. Bytes are compared, not numbers: "a_10"
    // comes before "a_2".
    for (AM_Graphic* other = getFirstFrame(); other; other = other->getNextGraphic())
        if (other != frame && std::strcmp(other->getName(), frame->getName()) > 0)
            return frame->moveBefore(other);
}

void AM_MultiFrameGraphic::setName(std::string_view text) {
    AM_Graphic::setName(text);
    const std::string name = getName();
    const size_t rotation = name.find("_rot");
    if (rotation != std::string::npos) {
        int degrees = 0;
        AM_STD::scanInt(name.c_str() + rotation + std::strlen("_rot"), &degrees);
        if (degrees != 0)
            rotationRange = static_cast<float>(degrees);
    }
    // The search begins at "_rot" if there is one, so "_LED" counts only behind it, as in
    // "x_rot270_LED".
    if (name.find("_LED", rotation == std::string::npos ? 0 : rotation) != std::string::npos)
        isLED = true;
}

void AM_MultiFrameGraphic::acquire() {
    AM_Graphic::acquire();
    if (const AM_Graphic* const frame = getFirstFrame()) {
        setWidth(frame->getWidth());
        setHeight(frame->getHeight());
    }
}

void AM_MultiFrameGraphic::takeValue(float value) {
    if (!isLED || value == ledValue)
        return;
    ledValue = value;
    announceChange();
}

int AM_MultiFrameGraphic::findFrameIndex(std::string_view name) const {
    int index = 0;
    for (const AM_Graphic* frame = getFirstFrame(); frame; frame = frame->getNextGraphic(), ++index)
        if (name == frame->getName())
            return index;
    return -1;
}

std::string AM_MultiFrameGraphic::getFrameName(int index) const {
    // The inner max keeps the upper limit at 0 for an empty strip, as clamp needs limits in order;
    // the name is empty then.
    const AM_Graphic* const frame = getFrame(static_cast<float>(std::clamp(index, 0, std::max(frameCount - 1, 0))));
    return frame ? frame->getName() : "";
}

AM_Graphic* AM_MultiFrameGraphic::getFrame(float index) const {
    // Written as a negation so that NaN is refused, too; converting it to int would be undefined.
    if (!(index >= 0 && index < static_cast<float>(frameCount)))
        return nullptr;
    AM_Graphic* frame = getFirstFrame();
    for (int i = static_cast<int>(index); i > 0 && frame; --i)
        frame = frame->getNextGraphic();
    return frame;
}

void AM_MultiFrameGraphic::draw(AM_Context& context, const AM_Rect& rect, float value, float, float, AM_Colour*,
                                AM_Colour*) {
    const float last = static_cast<float>(std::max(frameCount, 1) - 1);
    if (isLED) {
        // With 5 frames and a ledValue of 0.6 the position is 2.4: frame 2 is drawn with value as
        // its opacity, frame 3 over it with 0.4 of that.
        const float position = last * ledValue, index = std::floor(position);
        if (AM_Graphic* const frame = getFrame(index))
            frame->draw(context, rect, 1, 0, value);
        if (AM_Graphic* const frame = getFrame(index + 1))
            frame->draw(context, rect, 1, 0, (position - index) * value);
    } else if (last > 0 && rotationRange != 0 && value != 0 && value != 1) {
        // With 5 frames, a range of 270 and a value of 0.35 the position is 1.4 and the step 67.5:
        // frame 1 turns by -27 degrees, frame 2 by 40.5 and covers it with an opacity of 0.4.
        const float position = last * value, index = std::floor(position), fraction = position - index;
        const float step = rotationRange / last; // degrees between two frames
        if (AM_Graphic* const frame = getFrame(index))
            frame->draw(context, rect, value, -step * fraction);
        if (AM_Graphic* const frame = getFrame(index + 1))
            frame->draw(context, rect, value, step * (1 - fraction), fraction);
    } else if (AM_Graphic* const frame = getFrame(std::trunc(last * value + 0.5f))) {
        frame->drawDefault(context, rect, value);
    }
}
