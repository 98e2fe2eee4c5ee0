/*
 * Turns the path, colour and style of a wire into pixels, straight into a context or as a
 * compressed picture of its own. drawWire leaves out wires that miss the area and then takes one
 * of three ways: an outlined body for natural wires, a plain polyline for line and hair, and a
 * bundle of parallel strands for thick and slim. paintWire fits a scratch context to the bounds of
 * the wire and runs the same drawing in it.
 */
#include "editor/wires/WireDrawing.h"

#include "editor/graphics/Context.h"
#include "editor/graphics/VectorMath.h"

#include <algorithm>
#include <cmath>
#include <numbers>

const ValueNames k_WireWeightNames{"thick", "slim", "line", "hair", "natural"};
const ValueNames k_WireTransparencyNames{"solid", "see thru", "x-ray", "ghosted"};

// The weight is the index, from 0 to 4, so this table, k_WireWeightNames and the WireWeight enum
// have to keep the same order.
float WireStyle::getWidth() const {
    static constexpr float k_Widths[] = {9, 7, 3, 1, 3};
    return k_Widths[weight];
}

float WireStyle::getAlpha() const {
    static constexpr float k_Alphas[] = {1, 0.5f, 0.35f, 0.2f};
    return k_Alphas[transparency];
}

// --- Natural wires

namespace {

/// Lights a wire like a round body.
class WireShader final : public PathShader {
public:
    WireShader(const WireLook& wire, float radius) : wire(wire), radius(radius) {}

    void shade(AM_Vec2 pixelCentre, AM_ColourValue& colour) override {
        static constexpr AM_Vec2 k_Lamp = {500, 1240};
        static constexpr float k_Pi = std::numbers::pi_v<float>;
        // The path and the lamp are in GUI units: at scale 2, pixel 100 becomes 50.
        const AM_Vec2 point = pixelCentre * (1 / wire.scale);
        const AM_Vec2 fromLamp = AM_VectorMath::normalize(point - k_Lamp);
        const AM_Vec2 fromMiddle = getWayFromMiddle(point);
        const float distance = fromMiddle.length();
        // On the middle line there is no direction to divide by; taking that of the light makes
        // facing 1 there.
        const AM_Vec2 normal = distance > 0 ? fromMiddle * (1 / distance) : fromLamp;
        // The mean of two unit vectors has length 1 when they agree, about 0.71 at a right angle
        // and 0 when they are opposite.
        const float facing = ((normal + fromLamp) * 0.5f).length();
        const float depth = 1 - std::min(distance, radius) / radius; // 1 in the middle, 0 at the edge

        const float curve = std::sin(depth * k_Pi / 2);
        // With facing 1 the cosine is 1 at any depth. With facing 0 it falls from 1 in the middle
        // to 0 halfway out and is negative beyond; the maximum has to cut that off, as an even
        // power would turn it into light again.
        const float lit = std::pow(std::max(std::cos((1 - depth) * k_Pi * (1 - facing)), 0.f), 6.f);
        const float gloss = std::pow(lit, 6.f) * facing * facing * facing;

        const WireShading& shading = wire.style.shading;
        const float range = 1 - shading.ambientLightOffset;
        const float light = lit * shading.lightAndShadow + curve * shading.roundness;
        // The offset is the floor, and the light is fitted into the rest. With the default
        // shading, light is at most 0.7, so brightness ends at 0.7 * 0.95 + 0.05 = 0.715.
        const float brightness = std::min(light * range, range) + shading.ambientLightOffset;
        const float highLight = gloss < 0.45f ? 0 : shading.highLight * 0.4f * gloss;
        for (float* const channel : {&colour.red, &colour.green, &colour.blue})
            *channel = std::min(brightness * *channel + highLight, 1.f);
    }

private:
    AM_Vec2 getWayFromMiddle(AM_Vec2 point) const {
        // The start value is one radius long, so a point for which no segment is found counts as
        // edge, with depth 0.
        AM_Vec2 segments[4], shortest = {radius, 0};
        int count = 0;
        // Each segment found takes two neighbouring places, so the array has room for two
        // segments.
        AM_VectorMath::getClosestPathSegmentPoints(point, wire.path.data(), static_cast<int>(wire.path.size()),
                                                   segments, count);
        for (int i = 0; i < count; ++i) {
            AM_Vec2 way;
            AM_VectorMath::getShortestVecFromPointToLine(point, segments[2 * i], segments[2 * i + 1], way);
            if (i == 0 || way.length() < shortest.length())
                shortest = way;
        }
        return shortest;
    }

    const WireLook& wire;
    const float radius;
};

} // namespace

// There is room for two points per path point and six more. The call gets this capacity in count,
// and the outline is then cut to what count says.
static std::vector<AM_Vec2> getOutline(const WirePath& path, float distance) {
    int count = static_cast<int>(path.size()) * 2 + 6;
    std::vector<AM_Vec2> outline(static_cast<size_t>(count));
    AM_VectorMath::outLinePath(path.data(), static_cast<int>(path.size()), distance, outline.data(), count);
    outline.resize(static_cast<size_t>(count));
    return outline;
}

// With the shader, one fill is lit pixel by pixel. Without it, three flat layers stand in for the
// light: a body at 0.4 of the brightness, a narrower one at 0.8 moved by half a unit on both axes,
// and an almost black edge line.
static void drawNaturalWire(AM_Context& context, const WireLook& wire, bool useShader) {
    const float radius = 0.94f * wire.style.getWidth();
    const auto setColour = [&](float brightness, float alpha) {
        context.setColour(wire.colour.red * brightness, wire.colour.green * brightness, wire.colour.blue * brightness,
                          alpha);
    };
    const auto fill = [&](const std::vector<AM_Vec2>& outline, PathShader* shader = nullptr) {
        context.fillPolygon(outline.data(), static_cast<int>(outline.size()), shader);
    };
    const std::vector<AM_Vec2> body = getOutline(wire.path, radius);
    if (useShader) {
        WireShader shader(wire, radius);
        setColour(1, wire.style.getAlpha());
        fill(body, &shader);
        return;
    }
    setColour(0.4f, wire.style.getAlpha());
    fill(body);
    std::vector<AM_Vec2> light = getOutline(wire.path, 0.4f * wire.style.getWidth());
    for (AM_Vec2& point : light)
        point = point - AM_Vec2{0.5f, 0.5f};
    setColour(0.8f, wire.style.getAlpha());
    fill(light);
    std::vector<AM_Vec2> edge = getOutline(wire.path, 0.9f * wire.style.getWidth());
    for (AM_Vec2& point : edge)
        point.x += 0.2f;
    setColour(0.08f, 0.8f * wire.style.getAlpha());
    context.drawPolyline(edge.data(), static_cast<int>(edge.size()), 0.13f * wire.style.getWidth(), true);
}

// --- Tubes and lines

static AM_ColourValue mix(const AM_ColourValue& a, const AM_ColourValue& b, float part) {
    const auto channel = [part](float from, float to) { return from + (to - from) * part; };
    return {channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue), channel(a.alpha, b.alpha)};
}

/// Strands side by side, darker towards the edges.
static void drawTube(AM_Context& context, const WirePath& path, PathRange range, const AM_ColourValue& colour,
                     float edgeAlpha, float width, float lineWidth) {
    // Half of the width, across the wire, at every point.
    std::vector<AM_Vec2> across;
    // The direction at a point is that from its neighbour before to its neighbour after. At the
    // ends of the range the point itself replaces the missing one. Swapping the coordinates and
    // negating one turns the direction by a right angle.
    for (size_t i = range.first; i <= range.last; ++i) {
        const AM_Vec2 before = path[i > range.first ? i - 1 : i], after = path[i < range.last ? i + 1 : i];
        const AM_Vec2 along = AM_VectorMath::normalize(after - before);
        across.push_back(AM_Vec2{along.y, -along.x} * (width / 2));
    }
    const auto forEachStrand = [&](auto draw) {
        // One strand per unit of width, each in the middle of its share: for width 7, place runs
        // from 1/14 to 13/14 and side from -6/7 to 6/7.
        for (float place = 0.5f / width; place < 1; place += 1 / width) {
            const float side = 2 * place - 1; // -1 to 1
            context.setColour(mix(colour, {0, 0, 0, edgeAlpha}, std::fabs(side)));
            draw(place, side);
        }
    };
    forEachStrand([&](float place, float) { // the ends are round, and lie below the wire
        // Only a real end of the path gets circles, not a place where the range was cut. For width
        // 7 their radii run from 0.25 to 3.25.
        if (range.first == 0)
            context.drawCircle(path.front(), place * width / 2, lineWidth);
        if (range.last == path.size() - 1)
            context.drawCircle(path.back(), place * width / 2, lineWidth);
    });
    std::vector<AM_Vec2> strand(across.size());
    forEachStrand([&](float, float side) {
        for (size_t i = 0; i < strand.size(); ++i)
            strand[i] = path[range.first + i] + across[i] * side;
        context.drawPolyline(strand.data(), static_cast<int>(strand.size()), lineWidth, false);
    });
}

void drawWire(const AM_Rect& area, AM_Context& context, const WireLook& wire, bool useShader) {
    const WirePath& path = wire.path;
    const WireStyle& style = wire.style;
    std::optional<PathRange> range = findPathRangeNearRect(area, path);
    if (!range)
        return;
    if (style.weight == Wire_Natural) {
        drawNaturalWire(context, wire, useShader);
        return;
    }
    // A piece of five points or fewer is replaced by the whole path, which brings in both round
    // ends too.
    if (range->last - range->first < 5)
        range = {0, path.size() - 1};

    const bool isSolid = style.transparency == 0;
    AM_ColourValue colour = wire.colour;
    if (!isSolid)
        colour.alpha = style.getAlpha();
    if (style.weight == Wire_Line || style.weight == Wire_Hair) {
        // The root makes a transparent hair stronger: 0.5 becomes about 0.71.
        if (style.weight == Wire_Hair)
            colour.alpha = std::sqrt(colour.alpha);
        context.setColour(colour);
        context.drawPolyline(path.data(), static_cast<int>(path.size()), style.getWidth(), false);
    } else
        drawTube(context, path, *range, colour, style.getAlpha(), style.getWidth(), isSolid ? 2 : 1);
}

WireImage paintWire(const WireLook& wire, bool useShader, AM_Context& scratch) {
    const AM_Rect bounds = getWireBounds(wire.path);
    const auto [left, top, right, bottom] = bounds.getCorners();
    // A plain cast would round towards zero; floor takes -0.5 to pixel -1, so nothing is cut off
    // left of the origin or above it.
    const auto toPixel = [&](float position) { return static_cast<int>(std::floor(position * wire.scale)); };
    WireImage image{0, toPixel(left), toPixel(top), {}};
    // The pixels of both corners belong to the picture: from 10.2 to 20.7 at scale 1 these are 10
    // to 20, a width of 11.
    scratch.setSize(toPixel(right) + 1 - image.x, toPixel(bottom) + 1 - image.y);
    scratch.clear();
    scratch.setScale(wire.scale);
    scratch.setOrigin(static_cast<float>(-image.x), static_cast<float>(-image.y));
    drawWire(bounds, scratch, wire, useShader);
    image.pixels.compressFrom(scratch);
    return image;
}
