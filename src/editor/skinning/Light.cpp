/*
 * Works out how much of one light reaches a point on a body, and from which direction.
 * prepareLight() has to run before shading, since it sets the colour and the specular scale that
 * the getters hand out. illuminate() then answers for each point, either with a hard test that
 * ends at the first body in the way or with a soft one that weighs how closely bodies pass the
 * ray. Rays and directions lead from the light to the point.
 */
#include "editor/skinning/Light.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/VectorMath.h"

#include <algorithm>
#include <cmath>

using namespace AM_VectorMath;

static constexpr const char* k_Colours[] = {"Light"};

const AM_ControlTypeInfo AM_ViewLight::typeInfo = {"ViewLight", 32, 32, 0, createControlOf<AM_ViewLight>};

AM_ViewLight::AM_ViewLight(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("ViewLight");
    setupControl({.typeFlags = AM_Type_Light, .colours = k_Colours});
}

void AM_ViewLight::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"x", &x, -100, 100, 0, 1},
                             {"y", &y, -100, 100, 0, 1},
                             {"z", &z, -100, 100, 0, 1},
                             {"brightness", &brightness, 0, 100, 1, 0.01f},
                             {"fallOff", &fallOff, 0, 1, 1, 0.01f},
                             {"specularity", &specularity, 0, 1, 1, 0.01f},
                             {"softness", &softness, 0, 10, 1, 0.01f},
                             {"size", &size, 1, 100, 1, 0.01f}});
}

AM_Rect AM_ViewLight::getDrawBounds() const {
    return getParentControl() ? getParentControl()->getBounds() : bounds;
}

void AM_ViewLight::prepareLight() {
    colour = getColour(0) ? getColour(0) : getViewMan()->findColour("white");
    // Each step of softness halves the scale: 0 gives 1, 1 gives 0.5, 3 gives 0.125.
    specularExponentScale = std::exp2(-softness);
}

AM_Vec3 AM_ViewLight::getPosition() const {
    const AM_Vec2 centre = bounds.getCentre();
    // Multiplying by the absolute value squares the setting but keeps its sign: -5 becomes -25. z
    // counts from 0, as the bounds have no depth.
    return {centre.x + x * std::fabs(x), centre.y + y * std::fabs(y), z * std::fabs(z)};
}

static float squaredDistance(const AM_Vec3& a, const AM_Vec3& b) {
    return dot(b - a, b - a);
}

/// Bodies behind the light meet the ray's line, too.
static bool liesBetween(const AM_Vec3& hit, const AM_Vec3& light, const AM_Vec3& point) {
    // The first test drops hits on the far side of the light, the second those beyond the point.
    // Squared lengths compare alike and spare the root.
    return dot(hit - light, point - light) > 0 && squaredDistance(light, hit) < squaredDistance(light, point);
}

/// Whether another body lies between the light and the point.
static bool isInShadow(const AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& light,
                       const AM_Vec3& point) {
    const AM_Vec3 ray = normalize(point - light);
    for (int i = 0; i < context.getNumPrimitives(); ++i) {
        ContextPrimitive* const body = context.getPrimitive(i);
        AM_Vec3 normal, hit;
        float distance = 0;
        // The shaded body must not shadow itself. intersect() has to come before liesBetween(),
        // which reads the hit it fills in.
        if (body != shaded && body->intersect(light, ray, normal, hit, distance, false) &&
            liesBetween(hit, light, point))
            return true;
    }
    return false;
}

bool AM_ViewLight::illuminate(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point,
                              AM_Vec3& direction, float& attenuation) {
    if (!(size > 1)) // also what is no number
        return illuminateHard(context, shaded, point, direction, attenuation);
    const AM_Vec3 light = getPosition();
    const float way = squaredDistance(light, point);
    direction = normalize(point - light);
    // How far the nearest body stays away from the ray, below 0 inside the body, and how far from the light that is.
    float gap = 1000, gapWay = way;
    for (int i = 0; i < context.getNumPrimitives(); ++i) {
        ContextPrimitive* const body = context.getPrimitive(i);
        if (body == shaded)
            continue;
        AM_Vec3 normal, hit;
        float distance = 0;
        // The result is ignored on purpose: a body that the ray misses still dims the light by how
        // closely it passes.
        body->intersect(light, direction, normal, hit, distance, false);
        if (distance < gap && liesBetween(hit, light, point)) {
            gap = distance;
            gapWay = squaredDistance(light, hit);
        }
    }
    // With size 2, a body halfway to the point and 0.5 off the ray gives 0.5 / 4 * 4 = 0.5, so
    // 0.75 of the brightness. A gap of 0 gives half, -1 gives none. gapWay cannot be 0, as
    // liesBetween() rejects a hit at the light itself.
    const float share = std::clamp(gap / (size * size) * (way / gapWay), -1.f, 1.f);
    attenuation = brightness * 0.5f * (share + 1);
    return attenuation != 0;
}

bool AM_ViewLight::illuminateHard(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point,
                                  AM_Vec3& direction, float& attenuation) {
    const AM_Vec3 light = getPosition();
    // Direction and attenuation are filled in even when the point is in shadow, so the caller must
    // go by the result.
    direction = normalize(point - light);
    attenuation = brightness;
    return !isInShadow(context, shaded, light, point);
}

bool AM_ViewLight::illuminateArea(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point,
                                  AM_Vec3& direction, float& attenuation) {
    static constexpr AM_Vec3 corners[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    AM_Vec3 sum;
    int numReaching = 0;
    for (const AM_Vec3& corner : corners) {
        // The corners lie size squared from the centre in x and y, at the same depth: size 3 makes
        // a square with sides of 18.
        const AM_Vec3 light = getPosition() + corner * (size * size);
        if (isInShadow(context, shaded, light, point))
            continue;
        sum = sum + normalize(point - light);
        ++numReaching;
    }
    direction = normalize(sum);
    // Each corner that reaches the point adds a quarter: three of four give 0.75 of the
    // brightness. The direction averages those corners alone.
    attenuation = 0.25f * brightness * static_cast<float>(numReaching);
    return numReaching > 0;
}
