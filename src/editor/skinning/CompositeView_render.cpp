/*
 * Composes the children of the view into one image, layer by layer from index 0 upwards.
 * renderAll() hands each shown layer to renderLayer(), which paints the children into layerImage,
 * runs the effects on it, and draws it onto `composed`. The mask is the one buffer that carries
 * over from layer to layer, so their order decides the result. `scratch` and `relief` are working
 * memory of single effects. renderConePreview() stands apart from this and writes straight into
 * layerImage.
 */
#include "editor/graphics/Colour.h"
#include "editor/graphics/Cone.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/PixelMath.h"
#include "editor/skinning/CompositeNames.h"
#include "editor/skinning/CompositeView.h"
#include "foundation/ScopedValue.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// --- Layers

AM_Rect AM_CompositeView::getImagePlace() const {
    return {bounds.x, bounds.y, static_cast<float>(result->getWidth()), static_cast<float>(result->getHeight())};
}

// One bit for each layer that can contribute to the image; hidden layers and those with no opacity
// are left out.
unsigned AM_CompositeView::getShownLayers() const {
    unsigned shown = 0;
    for (int i = 0; i < numLayers; ++i)
        if (!layers[i].hidden && layers[i].opacity > 0)
            shown |= 1u << i;
    return shown;
}

void AM_CompositeView::renderAll() {
    if (imageValid || isBusy) // busy: a child shows this very image
        return;
    // Besides muting the children, this makes getOffscreenContext() return `composed`, so it must
    // stay set until the last layer is done.
    const ScopedValue ignoresChildren(isBusy, true);
    for (AM_Context* const context : {composed.get(), layerImage.get(), scratch.get(), mask.get()}) {
        // With this origin, children and getImagePlace() can use the GUI's coordinates: what lies
        // at the view's own corner lands on pixel 0, 0.
        context->setOrigin(-bounds.x, -bounds.y);
        context->clear();
    }
    // The mask was cleared once above and isn't cleared here, because later layers use what
    // earlier ones left. A layer that isn't shown leaves it untouched.
    for (int i = 0; i < numLayers; ++i)
        if (getShownLayers() & 1u << i) {
            layerImage->clear();
            scratch->clear();
            renderLayer(i);
        }
    // Views that show each other come to rest when nothing differs any more.
    const size_t numPixels = static_cast<size_t>(result->getWidth()) * static_cast<size_t>(result->getHeight());
    // Swaps only if a pixel differs, and only then raises imageChanged. The old image then lies in
    // `composed`, which the next call clears before use.
    if (!std::equal(result->getPixels(), result->getPixels() + numPixels, composed->getPixels())) {
        std::swap(result, composed);
        imageChanged = true;
    }
    imageValid = true;
}

/// An image and the mask that the layers before have left become one.
void AM_CompositeView::renderLayer(int index) {
    const Layer& layer = layers[index];
    const float opacity = static_cast<float>(std::clamp(layer.opacity, 0, 100)) * 0.01f;
    {
        // Lights and primitives from all shown layers are registered before the first child is
        // drawn. A child can so be shaded by one that comes later in the list or is painted in
        // another layer.
        const AM_Context::ShadingScope scope(*layerImage);
        for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl()) {
            if (!child->isVisible() || !(child->getLayerMask() & getShownLayers()))
                continue;
            if (auto* const light = dynamic_cast<ContextLight*>(child))
                layerImage->registerLight(*light);
            else if (auto* const primitive = dynamic_cast<ContextPrimitive*>(child))
                layerImage->registerPrimitive(*primitive);
        }
        // A child whose mask has several bits is painted once in each of those layers.
        for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
            if (child->getLayerMask() & 1u << index)
                child->drawWithChildren(*layerImage, bounds, true, false);
    }

    const int mode = layer.maskMode;
    // These two modes cut the layer before its effects, so that a shadow or bump follows the cut
    // outline. Masked and Behind cut after the effects and trim what these have produced.
    if (mode == Intersect || mode == CutOut)
        layerImage->applyMask(*mask, opacity, mode == CutOut);
    applyLayerEffects(layer);
    if (mode == NoMask || index == 0) { // the first has no mask to use
        if (opacity < 1)
            layerImage->fadeAlpha(opacity);
    } else if (mode == Masked || mode == Behind) {
        layerImage->applyMask(*mask, opacity, mode == Behind);
    }
    // The other modes leave the mask alone, so several layers in a row can share one. If layer 0
    // has NoMask and layers 1 and 2 are Masked, both are cut to the alpha of layer 0, taken after
    // its effects and fading.
    if (mode == NoMask || mode == MaskOnly)
        mask->copyAlphaFrom(*layerImage);
    if (mode != MaskOnly)
        layerImage->drawContext(*composed, getImagePlace(), layer.blendMode);
}

// --- Effects

static constexpr float mostBlur = 0.95f; // more leaves next to nothing

void AM_CompositeView::applyLayerEffects(const Layer& layer) {
    // Effects run in the order of their slots, each on what the one before has left. Percentages
    // become shares first: a tint with 25 gets 0.25 * 360 = 90 degrees.
    for (const Effect& effect : layer.effects) {
        std::array<float, k_NumParameters> p;
        std::transform(effect.parameters.begin(), effect.parameters.end(), p.begin(),
                       [](int percent) { return static_cast<float>(std::clamp(percent, 0, 100)) * 0.01f; });
        switch (effect.type) {
        case FX_Shadow:
            applyShadow(p);
            break;
        case FX_Blur:
            layerImage->blurIIR(std::min(p[0], mostBlur), p[1]);
            break;
        case FX_Sharpen:
            layerImage->sharpenIIR(p[0]);
            break;
        case FX_Noise:
            layerImage->addNoise(p[0], p[1]);
            break;
        case FX_Tint:
            layerImage->colourize(p[0] * 360, p[1]);
            break;
        case FX_HSV:
            layerImage->adjustHSV(p[0] * 360, p[1] * 2, p[2] * 2);
            break;
        case FX_Bump:
            applyBump(p[0], p[1], p[2]);
            break;
        }
    }
}

/// Lies in the result already when the layer comes upon it.
void AM_CompositeView::applyShadow(const std::array<float, k_NumParameters>& parameters) {
    const auto [size, offsetX, offsetY, alpha] = parameters;
    // An earlier effect of the same layer may have left its shadow here.
    scratch->clear();
    AM_Rect place = getImagePlace();
    // The offset goes right and down by up to 10 pixels; 30 percent moves the shadow by 3.
    place.x += offsetX * 10;
    place.y += offsetY * 10;
    layerImage->drawContext(*scratch, place, 0);
    const int numPixels = scratch->getWidth() * scratch->getHeight();
    for (int i = 0; i < numPixels; ++i)
        scratch->getPixels()[i] = {0, 0, 0, scratch->getPixels()[i].alpha};
    scratch->blurIIR(std::min(size, mostBlur), 0);
    scratch->fadeAlpha(alpha);
    // Removes the shadow where the layer itself has alpha, so it doesn't darken a translucent
    // layer from below.
    scratch->applyMask(*layerImage, 1, true);
    scratch->drawContext(*composed, getImagePlace(), 0);
}

/// Follows the values of each line there and back.
static void smoothLines(std::vector<float>& values, int numLines, int nextLine, int length, int next, float rate) {
    // The way back starts with the value that the way there ended with, which evens out the shift
    // of a single pass. At rate 0.5 the values 0, 8, 0 become 0, 4, 2 and then 1.5, 3, 2. Rate 1
    // changes nothing, and rate 0 makes everything 0.
    for (int line = 0; line < numLines; ++line) {
        float* const first = values.data() + line * nextLine;
        float running = 0;
        const auto follow = [&](int i) { first[i * next] = running += (first[i * next] - running) * rate; };
        for (int i = 0; i < length; ++i)
            follow(i);
        for (int i = length - 1; i >= 0; --i)
            follow(i);
    }
}

/// Lights the layer from the upper left, as a relief whose height is its alpha.
void AM_CompositeView::applyBump(float blur, float curve, float alpha) {
    const int width = layerImage->getWidth(), height = layerImage->getHeight();
    if (!layerImage->getPixels())
        return;
    // The relief is finished before any pixel changes, since neighbours are read from the same
    // image. It is filled row by row, so its index is also that of the pixel.
    relief.clear();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const auto heightAt = [&](int dx, int dy) { return layerImage->getPixel(x + dx, y + dy).alpha; };
            // Compares along the diagonal. An opaque shape on a transparent ground gets 255 at its
            // upper left edge, -255 at its lower right edge and 0 inside, where all alphas are
            // equal.
            const int rise = std::max(heightAt(0, 0) - heightAt(-1, -1), 0);
            const int fall = x >= 1 && y >= 1 ? std::min(heightAt(1, 1) - heightAt(0, 0), 0) : 0;
            relief.push_back(static_cast<float>(rise + fall));
        }
    // First along the rows, then along the columns, where neighbours are `width` values apart.
    smoothLines(relief, height, width, width, 1, 1 - blur);
    smoothLines(relief, width, 1, height, width, 1 - blur);
    const auto [lowest, highest] = std::minmax_element(relief.begin(), relief.end());
    const float largest = std::max(*highest, 0.f), smallest = std::min(*lowest, 0.f);

    std::array<int, 4> light = {255, 255, 128, 255};
    if (const AM_Colour* const colour = getColour(2)) {
        const auto& [red, green, blue, opacity] = colour->getValue();
        light = {static_cast<int>(red * 255 * opacity), static_cast<int>(green * 255 * opacity),
                 static_cast<int>(blue * 255 * opacity), static_cast<int>(opacity * 255)};
    }
    // Multiplies bytes as if 255 were 1. The added 255 makes that exact at the ends: 255 times 128
    // is 32895 >> 8 = 128, and 0 stays 0.
    const auto times = [](int a, int b) { return (a * b + 255) >> 8; };
    const auto getCover = [&](float share) {
        // A higher curve lets weak slopes reach full strength sooner. At full alpha a share of 0.1
        // gives 25 with curve 0, but 204 with curve 1.
        return static_cast<int>(std::tanh((10 * curve + 1) * share) * 255 * alpha);
    };
    for (size_t i = 0; i < relief.size(); ++i) {
        AM_Pixel& pixel = layerImage->getPixels()[i];
        const int covered = pixel.alpha;
        // Slopes below 1/255 of the largest count as flat.
        if (largest > 0 && relief[i] * 255 >= largest) {
            const int cover = getCover(relief[i] / largest);
            const auto lit = [&](int channel, int colour) {
                const int added = times(times(colour, cover), covered);
                // Brightens without passing 255: channel 200 and added 100 give 200 + 100 - 79 =
                // 221. Because `added` was scaled by the old alpha, transparent pixels stay as
                // they are.
                return static_cast<uint8_t>(channel + added - times(added, channel));
            };
            if (times(times(light[3], cover), covered) != 0)
                pixel = {lit(pixel.red, light[0]), lit(pixel.green, light[1]), lit(pixel.blue, light[2]),
                         lit(pixel.alpha, light[3])};
        } else if (relief[i] < 0 && -relief[i] * 255 >= largest) {
            // Both numbers are negative, so the share is positive, and `smallest` can't be 0 here.
            // The shade works like black laid over the pixel and raises its alpha: 128 with a
            // cover of 100 becomes 128 + 100 - 50 = 178.
            const int cover = times(getCover(relief[i] / smallest), covered);
            const auto shaded = [&](int channel) { return static_cast<uint8_t>(times(channel, 255 - cover)); };
            if (cover != 0)
                pixel = {shaded(pixel.red), shaded(pixel.green), shaded(pixel.blue),
                         static_cast<uint8_t>(covered + cover - times(cover, covered))};
        }
    }
}

// --- The cone

/// To the line through both points, seen from above.
static float distanceToLine(const AM_Vec3& point, const AM_Vec3& from, const AM_Vec3& to) {
    const AM_Vec2 edge{to.x - from.x, to.y - from.y};
    const float length = edge.length();
    // Signed by the side on which the point lies. From (0, 0) to (10, 0), the point (3, 4) has
    // distance 4 and (3, -4) has -4. Points that nearly coincide give -1 instead of a division by
    // zero.
    return length < 0.001f ? -1 : (edge.x * (point.y - from.y) - edge.y * (point.x - from.x)) / length;
}

void AM_CompositeView::renderConePreview(float radiusFactor, float heightFactor) {
    const int width = layerImage->getWidth(), height = layerImage->getHeight();
    const float coneHeight = 100 * heightFactor;
    // Factors from 0 to 1 give a radius from 1 to 100, so it never shrinks to nothing, and a
    // height from 0 to 100.
    const cone body({static_cast<float>(width) / 2, static_cast<float>(height) / 2, coneHeight}, 1 + 99 * radiusFactor,
                    coneHeight);
    // Three components of this size make a vector of length 1.
    constexpr float side = 1 / std::numbers::sqrt3_v<float>;
    constexpr AM_Vec3 light = {side, side, -side};
    for (int y = 0; y < height - 1; ++y)
        for (int x = 0; x < width - 1; ++x) {
            const AM_Vec3 point{static_cast<float>(x), static_cast<float>(y), 0};
            const facet* const found = body.findFacet({point.x, point.y});
            if (!found)
                continue;
            AM_Vec3 normal;
            for (int i = 0; i < 3; ++i) {
                const AM_Vec3 &corner = *found->getVertices()[i], &second = *found->getVertices()[(i + 1) % 3],
                              &third = *found->getVertices()[(i + 2) % 3];
                // The share of a corner is the point's distance from the opposite side, divided by
                // the corner's own distance from it: 1 at the corner, 0 on that side and 1/3 in
                // the middle of the facet. Blending the corners' normals this way shades the
                // facets smoothly.
                const float weight =
                    std::fabs(distanceToLine(point, second, third) / distanceToLine(corner, second, third));
                normal = normal + *found->getVertexNormals()[i] * weight;
            }
            const uint8_t grey = toByte(AM_VectorMath::dot(normal, light) * 255);
            layerImage->setPixel(x, y, {grey, grey, grey, 255});
        }
}
