#pragma once

#include "editor/graphics/Rect.h"

#include <cstdint>

class AM_Colour;
class AM_Context;

// Patterns for surfaces. Painting them replaces the colour of every pixel and keeps its alpha: they show where
// something has been drawn.

/// Waves summed over octaves (at most 9): each one is `alpha` times lower and `beta` times finer than the one before.
double perlinNoise2D(double x, double y, double alpha, double beta, int octaves);
/// Cells: how far the nearest of the points strewn over the plane is away, squared, 0 to 1.
float cellNoise(AM_Vec2 point, uint32_t seed);

void paintSmoothNoise(AM_Context& context, double zoomX, double zoomY, double alpha, double beta, int octaves);
void paintSmoothNoiseGradient(AM_Context& context, double zoomX, double zoomY, double alpha, double beta, int octaves,
                              const AM_Colour& gradient);
void paintCellNoise(AM_Context& context, uint32_t seed, float zoom);
