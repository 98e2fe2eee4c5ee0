#pragma once

#include "editor/graphics/ColourValue.h"
#include "editor/graphics/CompressedImage.h"
#include "editor/graphics/Properties.h"
#include "editor/wires/WirePath.h"

class AM_Context;

enum WireWeight { Wire_Thick, Wire_Slim, Wire_Line, Wire_Hair, Wire_Natural };

// What the user can choose, as the preferences call it.
extern const ValueNames k_WireWeightNames, k_WireTransparencyNames;

/// The light on a natural wire. Skins can change it.
struct WireShading {
    float ambientLightOffset = 0.05f; // the darkest spot
    float roundness = 0.35f;
    float lightAndShadow = 0.35f;
    float highLight = 0.18f;

    bool operator==(const WireShading&) const = default;
};

/// How the wires of an editor look.
struct WireStyle {
    int weight = Wire_Slim;
    int transparency = 1;
    WireShading shading;

    float getWidth() const;
    float getAlpha() const;
    bool operator==(const WireStyle&) const = default;
};

/// Everything that the picture of a wire depends on.
struct WireLook {
    WirePath path;
    AM_ColourValue colour;
    WireStyle style;
    float scale = 1; // pixels of a GUI unit

    bool operator==(const WireLook&) const = default;
};

/// As far as it passes the area. Natural wires can be lit pixel by pixel, which is slow.
void drawWire(const AM_Rect& area, AM_Context& context, const WireLook& wire, bool useShader = false);

/// A wire on its own. Its corner is in pixels, from the editor's origin.
struct WireImage {
    int number = 0; // of the job that it comes from
    int x = 0, y = 0;
    AM_ViewCompressedImageData pixels;
};
WireImage paintWire(const WireLook& wire, bool useShader, AM_Context& scratch);
