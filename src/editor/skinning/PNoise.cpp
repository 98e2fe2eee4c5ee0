/*
 * Fills an image with wave noise through the painters of Noise.cpp: coloured by a gradient if the
 * control has a colour, in greys otherwise.
 */
#include "editor/skinning/PNoise.h"

#include "editor/graphics/Colour.h"
#include "editor/skinning/Noise.h"

static constexpr const char* k_Colours[] = {"NoiseGradient"};

const AM_ControlTypeInfo AM_View_PNoise::typeInfo = {"PNoise", 128, 32, 0, createControlOf<AM_View_PNoise>};

AM_View_PNoise::AM_View_PNoise(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_View_ImageFilter(viewMan, bounds, "PNoise", k_Colours) {}

void AM_View_PNoise::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // The 9 for Octaves matches the cap in waves(), beyond which more octaves would change
    // nothing.
    rows.insert(rows.end(), {{"Octaves", &octaves, 1, 9, 8},
                             {"Alpha", &alpha, 0, 9, 2, 0.1f},
                             {"Beta", &beta, 0, 9, 2, 0.1f},
                             {"zoomX", &zoomX, 0, 100, 1, 0.1f},
                             {"zoomY", &zoomY, 0, 100, 1, 0.1f},
                             {"ParentBounds", &parentBounds, true}});
}

void AM_View_PNoise::applyFilter(AM_Context& image) {
    // Slot 0 is NoiseGradient, the one entry of k_Colours.
    if (const AM_Colour* const gradient = getColour(0))
        paintSmoothNoiseGradient(image, zoomX, zoomY, alpha, beta, octaves, *gradient);
    else
        paintSmoothNoise(image, zoomX, zoomY, alpha, beta, octaves);
}
