#pragma once

#include "editor/graphics/ColourValue.h"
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
};

/// A cable with light and shadow: everything that its picture depends on.
struct NaturalWire {
    WirePath path;
    AM_ColourValue colour;
    float width = 0;
    float alpha = 0;
    WireShading shading;
    float scale = 0; // pixels of a GUI unit

    bool operator==(const NaturalWire&) const = default;
};

/// Lit pixel by pixel, which is slow, or with three fills.
void drawNaturalWire(AM_Context& context, const NaturalWire& wire, bool useShader);

/// Any other wire, as far as it passes the area.
void drawWire(const AM_Rect& area, AM_Context& context, const WirePath& path, const AM_ColourValue& colour,
              const WireStyle& style);
