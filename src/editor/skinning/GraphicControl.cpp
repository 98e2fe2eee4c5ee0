/*
 * Paints one image over a background through two offscreen buffers, and lets the menu and the
 * wheel alter how that is done. draw() starts afresh each time: it fills the background buffer,
 * has drawImage() filter the picture in a buffer of its own and lay it on top, and copies the
 * result to the given context. Input only changes members, which the next draw() reads.
 */
#include "editor/skinning/GraphicControl.h"

#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "editor/skinning/Noise.h"
#include "foundation/Log.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char* colourSlots[] = {"Background"};
constexpr const char* graphicSlots[] = {"GraphicControlBackground", "EditImage"};
// k_Background indexes both lists above, since colour and graphic each have their background at 0.
// The order here must follow the lists.
enum { k_Background, k_EditImage };

const ValueNames scaleAlgorithms{"Nearest Neighbour", "Bilinear",    "Cubic",        "Catrom",
                                 "Mitchell",          "Cubic 2pass", "Catrom 2pass", "Mitchell 2pass"};
constexpr int centred = 21; // AM_Rect::alignTo

} // namespace

const AM_ControlTypeInfo AM_ViewGraphicControl::typeInfo = {"GraphicControl", 128, 128, 0,
                                                            createControlOf<AM_ViewGraphicControl>};

// Each row reaches its float through a member pointer, so a new wheel value needs only a row here.
// The ranges bind the wheel alone. wheelTarget is a position in this table and starts at 0, so the
// first row is what the wheel changes until the menu picks another.
const AM_ViewGraphicControl::WheelTarget AM_ViewGraphicControl::wheelTargets[] = {
    {"scale", &AM_ViewGraphicControl::scale, 0.1f, 5, 0.1f},
    {"blur", &AM_ViewGraphicControl::blur, 1, 5, 0.01f},
    {"contrast", &AM_ViewGraphicControl::contrast, -1, 1, 0.01f},
    {"brightness", &AM_ViewGraphicControl::brightness, -1, 1, 0.01f},
    {"gamma", &AM_ViewGraphicControl::gamma, 0, 3, 0.01f},
    {"perlinAlpha", &AM_ViewGraphicControl::perlinAlpha, 0, 3, 0.01f},
    {"perlinBeta", &AM_ViewGraphicControl::perlinBeta, 0, 3, 0.01f},
    {"perlinN", &AM_ViewGraphicControl::perlinN, 0, 8, 1},
    {"WorleySeed", &AM_ViewGraphicControl::WorleySeed, 1, 2, 0.01f},
    {"WorleyZoom", &AM_ViewGraphicControl::WorleyZoom, 1, 20, 1},
};

AM_ViewGraphicControl::AM_ViewGraphicControl(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds) {
    setNumberedName("GraphicControl");
    setupControl({.colours = colourSlots, .graphics = graphicSlots});
}

// The header only declares AM_Context, and unique_ptr needs the whole type to delete the buffers,
// so the destructor stands here.
AM_ViewGraphicControl::~AM_ViewGraphicControl() = default;

// --- Drawing

void AM_ViewGraphicControl::boundsChanged() {
    // Before the first draw() there is no buffer to resize; draw() then creates it from the bounds
    // of that moment.
    if (backgroundBuffer)
        backgroundBuffer->setSize(static_cast<int>(bounds.width), static_cast<int>(bounds.height));
    redraw();
}

/// Filters a fresh copy of the image and lays it over the background.
void AM_ViewGraphicControl::drawImage(AM_Graphic& image) {
    const AM_Rect size{0, 0, image.getWidth(), image.getHeight()};
    if (!imageBuffer)
        imageBuffer = getViewMan()->createOffscreenContext(size);
    AM_Context& buffer = *imageBuffer;
    buffer.setSize(static_cast<int>(size.width), static_cast<int>(size.height)); // another image may be in the slot
    // The buffer outlives the draw, so the filtered pixels of the last one must go before the
    // image is painted again.
    buffer.clear();
    image.drawDefault(buffer, size, 1);
    // Each filter is skipped at its neutral value. The order shows: the noise comes last, so blur,
    // contrast and gamma leave it alone.
    if (blur > 1)
        buffer.blur(blur);
    if (contrast != 0 || brightness != 0)
        buffer.adjustBrightnessContrast(brightness, contrast);
    if (gamma != 1)
        buffer.applyGamma(gamma);
    if (perlinN >= 1)
        paintSmoothNoise(buffer, 1, 1, perlinAlpha, perlinBeta, static_cast<int>(perlinN));
    // The cast drops the fraction of the seed: 1.5 gives seed 1, and 2 gives seed 2.
    if (WorleySeed > 1)
        paintCellNoise(buffer, static_cast<uint32_t>(WorleySeed), WorleyZoom);

    // Sizes round to the nearest whole pixel: 128 at scale 0.1 is 12.8 and becomes 13. Centring 13
    // in 128 then starts at 57.5, which the floor below moves to 57.
    AM_Rect place{0, 0, std::floor(scale * size.width + 0.5f), std::floor(scale * size.height + 0.5f)};
    place.alignTo({0, 0, bounds.width, bounds.height}, centred);
    place.x = std::floor(place.x);
    place.y = std::floor(place.y);
    // draw() has created this buffer before it calls here. The algorithm is set on the buffer that
    // receives the image.
    backgroundBuffer->setResampleFilter(scaleAlgorithm);
    buffer.drawContext(*backgroundBuffer, place, blendMode);
}

void AM_ViewGraphicControl::draw(AM_Context& context) {
    if (!backgroundBuffer)
        backgroundBuffer = getViewMan()->createOffscreenContext(bounds);
    backgroundBuffer->setBlendMode(1);
    backgroundBuffer->clear();
    // The buffer has its own origin, so everything inside it is placed from 0; the control's
    // position counts only in the last copy to the context.
    const AM_Rect whole{0, 0, bounds.width, bounds.height};
    if (const AM_Colour* const colour = getColour(k_Background)) {
        backgroundBuffer->setPaintColour(colour);
        backgroundBuffer->fillRect(whole);
    }
    if (AM_Graphic* const graphic = getGraphic(k_Background))
        graphic->drawDefault(*backgroundBuffer, whole, 1);
    if (AM_Graphic* const image = getGraphic(k_EditImage))
        drawImage(*image);
    backgroundBuffer->drawContext(context, bounds, 0);
}

// --- What the user does

bool AM_ViewGraphicControl::mouseDown(AM_Point point, int modifiers) {
    redraw();
    if (!(modifiers & platform::ModifierSecondary))
        return false;
    ControlMenu menu(*this, point);
    // The item keeps its own copy of i, because the loop has moved on by the time it is chosen.
    for (int i = 0; i < static_cast<int>(std::size(wheelTargets)); ++i)
        menu.addCheck(wheelTargets[i].name, i == wheelTarget, [this, i] { wheelTarget = i; });
    menu.addChoices("Blendmode", blendMode, k_BlendModeNames);
    menu.addChoices("Scale Algorithm", scaleAlgorithm, scaleAlgorithms);
    return menu.show();
}

void AM_ViewGraphicControl::mouseWheel(int steps, int) {
    const WheelTarget& target = wheelTargets[wheelTarget];
    float& value = this->*target.value;
    // Only the sign of steps counts: 3 moves scale from 1 to 1.1, just as 1 does, and 0 counts as
    // up. At either end the clamp holds the value.
    value = std::clamp(value + (steps >= 0 ? target.step : -target.step), target.minimum, target.maximum);
    AM_STD::debugLog("%s: %f", target.name, value);
    redraw();
}

// --- The skin

void AM_ViewGraphicControl::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    const float last = static_cast<float>(k_BlendModeNames.getMaximum());
    rows.push_back({"blendMode", &blendMode, 0, last, 0, 1, &k_BlendModeNames});
}

bool AM_ViewGraphicControl::setProperty(std::string_view name, int id, std::string_view value) {
    // A blend mode name that is not in the list is refused before the base class sees it, so
    // blendMode keeps its value.
    const bool isUnknownMode = name == "blendMode" && !k_BlendModeNames.find(value);
    return !isUnknownMode && AM_ViewControl::setProperty(name, id, value);
}
