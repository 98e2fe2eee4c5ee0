/*
 * Runs a fixed chain of operations over the image it is given. getProperties exposes the fields
 * that applyFilter reads, and a step whose field is neutral is skipped. The order shapes the
 * result: tone, blur, noise, colour, overlay, and the fade last, so that it covers the overlay
 * too.
 */
#include "editor/skinning/StandardFilter.h"

#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Context.h"

static constexpr const char* k_Colours[] = {"Overlay"};

const AM_ControlTypeInfo AM_View_StandardFilter::typeInfo = {"StandardFilter", 128, 32, 0,
                                                             createControlOf<AM_View_StandardFilter>};

AM_View_StandardFilter::AM_View_StandardFilter(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_View_ImageFilter(viewMan, bounds, "Standard Filter", k_Colours) {}

void AM_View_StandardFilter::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // The third number of each row equals the field's initial value in the header, so change both
    // together.
    rows.insert(rows.end(), {{"alpha", &alpha, 0, 1, 1, 0.01f},
                             {"brightness", &brightness, -1, 1, 0, 0.01f},
                             {"contrast", &contrast, -1, 1, 0, 0.01f},
                             {"gamma", &gamma, 0, 2, 1, 0.01f},
                             {"noise", &noise, 0, 1, 0, 0.01f},
                             {"gauss", &gauss, 1, 10, 1, 0.05f},
                             {"hue", &hue, -1, 1, 0, 0.01f},
                             {"saturation", &saturation, -1, 1, 0, 0.01f},
                             {"value", &value, -1, 1, 0, 0.01f},
                             {"Colour BlendMode", &overlayMode, 0, 10, 4, 1, &k_BlendModeNames}});
}

void AM_View_StandardFilter::applyFilter(AM_Context& image) {
    if (brightness != 0 || contrast != 0)
        image.adjustBrightnessContrast(brightness, contrast);
    if (gamma != 1)
        image.applyGamma(gamma);
    if (gauss > 1)
        image.blur(gauss);
    // Comes after the blur, which would otherwise smooth the grain. At x 20 and y 3 the number
    // passed is 3020.
    if (noise > 0) // each filter has its own, and keeps it
        image.addNoise(noise, 1000 * bounds.y + bounds.x);
    // Hue 0.25 is passed as 90; saturation and value turn from -1..1 into 0..2, with 1 as neutral.
    if (hue != 0 || saturation != 0 || value != 0)
        image.adjustHSV(hue * 360, saturation + 1, value + 1);
    if (const AM_Colour* const overlay = getColour(0)) {
        const int modeBefore = image.getBlendMode();
        // A mode outside the list of names falls back to 0. The earlier mode is put back after the
        // fill.
        image.setBlendMode(overlayMode > 0 && overlayMode < k_BlendModeNames.getCount() ? overlayMode : 0);
        const auto [left, top, right, bottom] = getDrawBounds().getCorners();
        const AM_Vec2 corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
        image.fillPolygonWithColour(corners, 4, overlay);
        image.setBlendMode(modeBefore);
    }
    if (alpha < 1)
        image.fadeAlpha(alpha);
}
