/*
 * Draws a lit sphere, cylinder or box into an offscreen image. preparePrimitive() turns the
 * properties into colours and geometry; render() then sends a ray straight down for the pixels of
 * getOutline(), intersect() finds where it meets the body and which way the surface faces there,
 * and shade() adds up the lights. shade() hands the primitive itself to the lights, and
 * intersect() also answers slanted rays. renderSphere() goes its own way: it casts no rays, takes
 * four samples per pixel and blends its edges.
 */
#include "editor/skinning/Primitive.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/PixelMath.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

using namespace AM_VectorMath;

static constexpr int k_Kinds[] = {AM_Param_Continuous};
static constexpr AM_ControlPortDescriptor k_Ports[] = {{0, "Value", k_Kinds}};
enum { Colour_Diffuse, Colour_Specular, Colour_Ambient };
static constexpr const char* k_Colours[] = {"Diffuse", "Specular", "Ambient", "Reflection"};
static constexpr const char* k_Graphics[] = {"Shape", "ReflectionMap"};

// intersectBox() and intersectCylinder() compare with exactly this direction to take their short
// way for the view, so z must stay a whole -1.
static constexpr AM_Vec3 k_Down = {0, 0, -1}; // how the eye looks
static constexpr AM_ColourValue k_White = {1, 1, 1, 1};

const AM_ControlTypeInfo AM_ViewPrimitive::typeInfo = {"ViewPrimitive", 100, 100, 0, createControlOf<AM_ViewPrimitive>};

AM_ViewPrimitive::AM_ViewPrimitive(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("ViewPrimitive");
    setupControl({.typeFlags = AM_Type_Light, .ports = k_Ports, .colours = k_Colours, .graphics = k_Graphics});
}

void AM_ViewPrimitive::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"specular", &specular, 0, 100, 5, 1},
                             {"specDepth", &specDepth, 0, 1, 0.3f, 0.01f},
                             {"ambient", &ambient, 0, 1, 0.1f, 0.01f},
                             {"diffuse", &diffuse, 0, 1, 0.6f, 0.01f},
                             {"reflection", &reflection, 0, 1, 0.1f, 0.01f},
                             {"baseShape", &baseShape, 0, 3, Cylinder},
                             {"capStyle", &capStyle, 0, 2, Flat},
                             {"radius", &radius, 0.2f, 10, 0.5f, 0.1f},
                             {"bevel", &bevel, 0, 1, 0, 0.01f},
                             {"extrusion", &extrusion, 0, 100, 10, 1},
                             {"extent1", &extent1, 0.1f, 1, 0.5f, 0.01f},
                             {"extent2", &extent2, 0.1f, 1, 0.4f, 0.01f},
                             {"parent bounds", &parentBounds, false},
                             {"anisotropy_density", &anisotropy_density, 0.1f, 4, 0.01f, 0.01f},
                             {"anisotropy_height", &anisotropy_height, 0, 2, 2, 0.01f}});
}

AM_Rect AM_ViewPrimitive::getDrawBounds() const {
    return getParentControl() ? getParentControl()->getBounds() : bounds;
}

// render() calls this by itself just the first time, so a later change of properties, colours or
// bounds shows there after another call.
void AM_ViewPrimitive::preparePrimitive() {
    const auto resolve = [this](int slot, const AM_ColourValue& otherwise) {
        return getColour(slot) ? getColour(slot)->getValue() : otherwise;
    };
    const AM_Colour* const white = getViewMan()->findColour("white");
    // Diffuse comes first because the other two fall back on it.
    diffuseColour = resolve(Colour_Diffuse, white ? white->getValue() : k_White);
    specularColour = resolve(Colour_Specular, diffuseColour);
    ambientColour = resolve(Colour_Ambient, diffuseColour);
    specularExponent = 0.4f * specular * 0.4f * specular;

    const AM_Vec2 middle = bounds.getCentre();
    // Extents are halves: at 100 x 100 the defaults make a box 100 wide and 80 high.
    const float halfWidth = bounds.width * extent1, halfHeight = bounds.height * extent2;
    // On the top face, not halfway up: cylinder and box stand from z = 0 to `extrusion`. For a
    // sphere it is the middle.
    centre = {middle.x, middle.y, extrusion};
    boxMinimum = {middle.x - halfWidth, middle.y - halfHeight, 0};
    boxMaximum = {middle.x + halfWidth, middle.y + halfHeight, extrusion};
    bevelWidth = 0.2f * bounds.width * bevel;
    isPrepared = true;
}

// --- Where a ray meets it

bool AM_ViewPrimitive::intersect(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                                 float& distance, bool) {
    switch (baseShape) {
    case Cylinder:
        return intersectCylinder(origin, direction, normal, hit, distance);
    case Box:
        return intersectBox(origin, direction, normal, hit, distance);
    default:
        return intersectSphere(origin, direction, normal, hit, distance);
    }
}

bool AM_ViewPrimitive::intersectSphere(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                                       float& distance) const {
    // `hit` first takes the point of the ray nearest to the centre, and keeps it if the sphere is
    // missed. `distance` is how far that point lies outside the surface, negative within.
    const float reach = radius * bounds.width;
    const float away = distancePointToLine3D(centre, origin, origin + direction, &hit);
    distance = away - reach;
    if (away > reach)
        return false;
    // Back from the middle of the chord to where the ray enters: with reach 5 and 3 away that is
    // 4. This needs a direction of length 1.
    hit = hit - direction * std::sqrt(reach * reach - away * away);
    normal = normalize(hit - centre);
    return true;
}

AM_Vec3 AM_ViewPrimitive::getCapNormal(const AM_Vec3& middle, const AM_Vec3& point) const {
    const AM_Vec3 way = middle - point;
    const float distance = way.length();
    if (capStyle == Dome) {
        // The dome belongs to a sphere set by `radius`, not by the cylinder's extent2: with the
        // defaults the rim, at 0.4 of the width, has sqrt(0.25 - 0.16) = 0.3 left, a z of 0.6.
        // Further out than `radius` the cap is flat.
        const float reach = radius * bounds.width, rest = reach * reach - distance * distance;
        if (rest >= 0)
            return normalize({way.x, way.y, std::sqrt(rest)});
    } else if (capStyle == Ripples && distance > 0) {
        // In radians: a density of 0.01 repeats the ripple after about 628 pixels. The middle
        // itself has no direction to lean in and gets the flat normal.
        const float turn = distance * anisotropy_density;
        return normalize({way.x / distance * std::sin(turn), way.y / distance * std::sin(turn),
                          (1 + std::cos(turn)) * anisotropy_height});
    }
    return {0, 0, 1};
}

/// Of the top, which falls off towards its edges.
AM_Vec3 AM_ViewPrimitive::getBoxNormal(const AM_Vec3& point) const {
    AM_Vec3 normal = getCapNormal(centre, point);
    const float left = point.x - boxMinimum.x, right = boxMaximum.x - point.x;
    const float top = point.y - boxMinimum.y, bottom = boxMaximum.y - point.y;
    // With bevelWidth 10 and 2.5 from the left edge, z is 0.25 and x -0.75. A width of 0 enters
    // none of these branches for a point inside, so nothing is divided by 0.
    if (left < bevelWidth) {
        normal.z = left / bevelWidth;
        normal.x = normal.z - 1;
    }
    if (right < bevelWidth) {
        normal.z = right / bevelWidth;
        normal.x = 1 - normal.z;
    }
    if (top < bevelWidth) {
        normal.y = top / bevelWidth - 1;
        // Multiplied where the sides above assign, so in a corner both slopes count: 5 from the
        // top as well makes that z 0.125, with y -0.5.
        normal.z *= top / bevelWidth;
    }
    if (bottom < bevelWidth) {
        normal.y = 1 - bottom / bevelWidth;
        normal.z *= bottom / bevelWidth;
    }
    return normal.z == 1 ? normal : normalize(normal);
}

/// Where a segment enters a box. From inside that is where it begins, and the normal stays.
static bool intersectSegment(const AM_Vec3& minimum, const AM_Vec3& maximum, const AM_Vec3& start, const AM_Vec3& end,
                             AM_Vec3& normal, AM_Vec3& hit) {
    static constexpr float AM_Vec3::*axes[] = {&AM_Vec3::z, &AM_Vec3::x, &AM_Vec3::y};
    const auto isWithin = [&](const AM_Vec3& point, float AM_Vec3::*axis) {
        return point.*axis > minimum.*axis && point.*axis < maximum.*axis;
    };
    bool startsInside = true;
    for (float AM_Vec3::*const axis : axes) {
        if ((start.*axis < minimum.*axis && end.*axis < minimum.*axis) ||
            (start.*axis > maximum.*axis && end.*axis > maximum.*axis))
            return false;
        startsInside &= isWithin(start, axis);
    }
    if (startsInside) {
        hit = start;
        return true;
    }
    for (int i = 0; i < 3; ++i) {
        float AM_Vec3::*const axis = axes[i];
        const bool isForwards = end.*axis >= start.*axis;
        const float face = isForwards ? minimum.*axis : maximum.*axis;
        const float before = start.*axis - face, behind = end.*axis - face;
        // Both ends on one side of the plane, or one exactly on it, is no crossing; past this the
        // divisor below isn't 0.
        if (before * behind >= 0 || before == behind)
            continue;
        // From z 1000 to -3000 with the top at 10, this is 990 / 4000 = 0.2475 of the way.
        const AM_Vec3 crossing = start + (end - start) * (-before / (behind - before));
        if (!isWithin(crossing, axes[(i + 1) % 3]) || !isWithin(crossing, axes[(i + 2) % 3]))
            continue;
        // `hit` and `normal` are written for a real entry and left alone on a miss; intersectBox()
        // relies on that for `hit`.
        hit = crossing;
        normal = {};
        normal.*axis = isForwards ? -1.f : 1.f;
        return true;
    }
    return false;
}

bool AM_ViewPrimitive::intersectBox(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                                    float& distance) const {
    // For a box `distance` tells hit from miss by its sign and measures nothing.
    constexpr float farAway = 4000, inside = -100, outside = 100;
    // The view from above: x and y decide, and the normal follows cap and bevel. Slanted rays get
    // the plain normal of the side they enter.
    if (direction.z == -1) {
        if (!(origin.x > boxMinimum.x && origin.x < boxMaximum.x && origin.y > boxMinimum.y && origin.y < boxMaximum.y))
            return false;
        hit = {origin.x, origin.y, extrusion};
        normal = getBoxNormal(hit);
        distance = inside;
        return true;
    }
    const AM_Vec3 end = origin + direction * farAway;
    hit = end; // a box that is missed is nowhere near
    const bool isHit = intersectSegment(boxMinimum, boxMaximum, origin, end, normal, hit);
    distance = isHit ? inside : outside;
    return isHit;
}

/// Where two lines come closest: how far along each that is, and how far apart they are there.
struct Approach {
    float first, second, distance;
};

static Approach getApproach(const AM_Vec3& start1, const AM_Vec3& along1, const AM_Vec3& start2,
                            const AM_Vec3& along2) {
    // Minimises the length of between + along1 * first - along2 * second. For the line from (3, 4,
    // 5) along x against the z axis, d = 3, e = 5 and m = 1, so first is -3, second 5 and the
    // distance 4.
    const AM_Vec3 between = start1 - start2;
    const float a = dot(along1, along1), b = dot(along1, along2), c = dot(along2, along2);
    const float d = dot(along1, between), e = dot(along2, between), m = a * c - b * b;
    // For directions of length 1, m is the squared sine of their angle; under 0.001, about 1.8
    // degrees, they count as parallel. The first point then stays at its start, and the second is
    // found with the larger of b and c as divisor.
    const bool isCrossing = m >= 0.001f;
    const float first = isCrossing ? (b * e - c * d) / m : 0;
    const float second = isCrossing ? (a * e - b * d) / m : c < b ? d / b : e / c;
    return {first, second, (between + along1 * first - along2 * second).length()};
}

// Tries the view from above first, then rays that are nearly level, then those that cross the
// planes of top and base. Just the first case writes `normal`; after the others it is what the
// caller passed in.
bool AM_ViewPrimitive::intersectCylinder(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                                         float& distance) const {
    const float reach = extent2 * bounds.width;
    const bool crossesPlanes = std::fabs(direction.z) >= 0.001f;

    const float toTop = crossesPlanes ? (centre.z - origin.z) / direction.z : 0;
    const AM_Vec3 top = origin + direction * toTop;
    const float fromTop = (centre - top).length();
    if (direction == k_Down && fromTop < reach) {
        hit = top;
        normal = getCapNormal(centre, top);
        distance = fromTop - reach;
        return true;
    }

    constexpr AM_Vec3 up = {0, 0, 1};
    const auto [along, alongAxis, apart] = getApproach(origin, direction, centre, up);
    distance = apart - reach;
    hit = origin + direction * along; // lights compare how far away it is, whatever the ray meets
    if (!crossesPlanes) {
        // alongAxis counts upwards from the top, so the body lies between -height and 0: at
        // extrusion 10, -4 is 6 above the base.
        const float aboveBase = std::fabs(centre.z) + alongAxis;
        if (alongAxis > 0 || aboveBase < 0) {
            distance = std::max(apart, -(alongAxis > 0 ? alongAxis : aboveBase));
            return false;
        }
        if (distance >= 0)
            return false;
        hit = hit - direction * std::sqrt(reach * reach - apart * apart);
        return true;
    }

    // The nearest that the ray comes to the axis between both discs.
    const float toBase = -origin.z / direction.z;
    const AM_Vec3 base = origin + direction * toBase;
    const float fromBase = (AM_Vec3{centre.x, centre.y, 0} - base).length();
    // Upward rays meet the base first, hence min and max. If the ray comes nearest to the axis
    // outside the two planes, the nearer of its two disc crossings decides instead.
    const bool isBetween = along > std::min(toTop, toBase) && along < std::max(toTop, toBase);
    distance = (isBetween ? apart : std::min(fromTop, fromBase)) - reach;
    // Downward rays can enter through the top and upward ones through the base; otherwise `hit`
    // stays the point nearest to the axis.
    if (fromTop < reach && direction.z < 0)
        hit = top;
    else if (fromBase < reach && direction.z > 0)
        hit = base;
    return distance < 0;
}

// --- Painting

static AM_ColourValue scaled(const AM_ColourValue& colour, float factor) {
    return {colour.red * factor, colour.green * factor, colour.blue * factor, 1};
}
static void add(AM_ColourValue& sum, const AM_ColourValue& colour, const AM_ColourValue& light, float factor) {
    sum.red += factor * light.red * colour.red;
    sum.green += factor * light.green * colour.green;
    sum.blue += factor * light.blue * colour.blue;
}

static AM_ColourValue getValueOf(const ContextLight& light) {
    return light.getLightColour() ? light.getLightColour()->getValue() : k_White;
}

AM_ColourValue AM_ViewPrimitive::shade(AM_Context& context, const AM_Vec3& view, const AM_Vec3& point,
                                       const AM_Vec3& normal) const {
    AM_ColourValue colour = scaled(ambientColour, ambient);
    for (int i = 0; i < context.getNumLights(); ++i) {
        ContextLight& light = *context.getLight(i);
        AM_Vec3 direction;
        float attenuation = 0;
        if (!light.illuminate(context, this, point, direction, attenuation))
            continue;
        const AM_ColourValue lightColour = getValueOf(light);
        const float strength = lightColour.alpha * attenuation;
        // Minus, as `direction` runs from the light to the surface: (0, 0, -1) on a normal of (0,
        // 0, 1) faces it fully. A surface turned away gets nothing, rather than losing light.
        const float facing = -dot(direction, normal) * diffuseColour.alpha * diffuse;
        if (facing > 0)
            add(colour, diffuseColour, lightColour, facing * diffuse * strength);
        // The normal is compared with the direction halfway between light and view; the test below
        // keeps a negative base out of pow().
        const float shine = -dot(normalize(direction + view), normal);
        if (shine > 0)
            add(colour, specularColour, lightColour,
                light.getSpecularity() * std::pow(shine, light.getSpecularExponentScale() * specularExponent) *
                    strength * specularColour.alpha);
    }
    return colour;
}

// Has to hold the pixels where intersect() can hit from above, as render() looks at no others. It
// reads what preparePrimitive() has found.
AM_Rect AM_ViewPrimitive::getOutline() const {
    if (baseShape == Box)
        return AM_Rect::fromCorners(boxMinimum.x, boxMinimum.y, boxMaximum.x, boxMaximum.y);
    const float reach = bounds.width * (baseShape == Cylinder ? extent2 : radius);
    return {centre.x - reach, centre.y - reach, 2 * reach, 2 * reach};
}

/// Calls `paint` (x, y) for the pixels of the context that touch the rectangle.
template <class Paint> static void forPixelsIn(const AM_Context& context, const AM_Rect& pixelRect, Paint&& paint) {
    const auto [left, top, right, bottom] = pixelRect.getCorners();
    // The ends are exclusive and leave a pixel to spare. Cutting to the context means that a
    // rectangle outside it paints nothing.
    const int firstX = std::max(toPixelIndex(left), 0), endX = std::min(toPixelIndex(right) + 2, context.getWidth());
    const int firstY = std::max(toPixelIndex(top), 0), endY = std::min(toPixelIndex(bottom) + 2, context.getHeight());
    for (int y = firstY; y < endY; ++y)
        for (int x = firstX; x < endX; ++x)
            paint(x, y);
}

void AM_ViewPrimitive::render(AM_Context& context) {
    if (!context.isOffscreen() || !context.getPixels())
        return;
    if (!isPrepared)
        preparePrimitive();
    constexpr float eyeHeight = 1000;
    // The origin is added to the outline and taken off the eye: at origin 20, pixel 25 looks down
    // at x = 5 of the body.
    const float originX = std::trunc(context.getOrigin().x), originY = std::trunc(context.getOrigin().y);
    AM_Rect outline = getOutline();
    outline.x += originX;
    outline.y += originY;
    forPixelsIn(context, outline, [&](int x, int y) {
        const AM_Vec3 eye = {static_cast<float>(x) - originX, static_cast<float>(y) - originY, eyeHeight};
        AM_Vec3 normal, hit;
        float distance = 0;
        // Replaces the pixel without blending, so the edges are hard.
        if (intersect(eye, k_Down, normal, hit, distance, false))
            context.setPixel(x, y, ColourBytes(shade(context, k_Down, hit, normal)).getOpaquePixel());
    });
}

void AM_ViewPrimitive::renderSphere(AM_Context& context, AM_Vec2 middle, float sphereRadius) {
    if (!context.isOffscreen() || !context.getPixels()) {
        AM_STD::debugLog("but not offscreen...");
        return;
    }
    preparePrimitive();
    struct DistantLight {
        AM_Vec3 direction, halfway;
        AM_ColourValue colour;
        float intensity;
    };
    std::vector<DistantLight> lights;
    for (int i = 0; i < context.getNumLights(); ++i) {
        const ContextLight& light = *context.getLight(i);
        const auto [x, y, z] = light.getPositionSetting();
        // One direction per light serves the whole sphere, taken from its middle. Settings are
        // cubed: 10 puts a light at 1000.
        const AM_Vec3 direction = normalize({x * x * x - middle.x, y * y * y - middle.y, z * z * z});
        const AM_ColourValue colour = getValueOf(light);
        lights.push_back({direction, normalize(direction + k_Down), colour, light.getBrightness() * colour.alpha});
        AM_STD::debugLog("light %d %f %f %f x %f", i, direction.x, direction.y, direction.z, lights.back().intensity);
    }

    const float reach = sphereRadius + 1;
    forPixelsIn(context, {middle.x - reach, middle.y - reach, 2 * reach, 2 * reach}, [&](int x, int y) {
        int numSamples = 0;
        AM_ColourValue diffuseSum = {0, 0, 0, 0};
        float specularSum = 0;
        for (int sample = 0; sample < 4; ++sample) {
            // The low bit of `sample` moves right by half a pixel, the high bit down: sample 3 is
            // at (0.5, 0.5).
            const AM_Vec2 way = middle - AM_Vec2{static_cast<float>(x) + 0.5f * static_cast<float>(sample & 1),
                                                 static_cast<float>(y) + 0.5f * static_cast<float>(sample >> 1)};
            const float rest = sphereRadius * sphereRadius - dot(way, way);
            if (!(rest >= 0))
                continue;
            ++numSamples;
            // Points to the centre of the sphere, away from the eye: in the middle it equals
            // k_Down, the direction that `halfway` is built with.
            const AM_Vec3 normal = normalize({way.x, way.y, -std::sqrt(rest)});
            for (const DistantLight& light : lights) {
                add(diffuseSum, k_White, light.colour, light.intensity * std::max(0.f, dot(normal, light.direction)));
                specularSum +=
                    light.intensity * std::pow(std::clamp(dot(normal, light.halfway), 0.f, 1.f), specularExponent);
            }
        }
        if (numSamples == 0)
            return;
        // The mean of the samples that hit; those that missed lower `cover` instead, 3 of 4 giving
        // 191.25.
        const float share = 1 / static_cast<float>(numSamples);
        AM_ColourValue colour = scaled(ambientColour, ambient);
        add(colour, diffuseColour, diffuseSum, diffuse * share);
        add(colour, specularColour, k_White, specDepth * specularSum * share);
        const float cover = static_cast<float>(numSamples) * 255 / 4;
        const auto toChannel = [cover](float channel) { return toByte(std::min(channel, 1.f) * cover + 0.5f); };
        AM_Pixel pixel = context.getPixel(x, y);
        blendPixel(pixel,
                   {toChannel(colour.red), toChannel(colour.green), toChannel(colour.blue), toByte(cover + 0.5f)});
        context.setPixel(x, y, pixel);
    });
}
