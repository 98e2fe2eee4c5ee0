#pragma once

#include "editor/core/ViewControl.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/VectorMath.h"

/// A body seen from above, painted by casting a ray for each pixel into the image of its pane and lit by the lights
/// there. x and y are pixels, z comes out of the screen.
class AM_ViewPrimitive final : public AM_ViewControl, public ContextPrimitive {
public:
    AM_ViewPrimitive(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;
    std::optional<AM_ParameterValue> getPortParameterData(int) const override { return {}; }
    void mouseWheel(int, int) override {}
    AM_Rect getDrawBounds() const override;
    void draw(AM_Context& context) override { render(context); }

    void render(AM_Context& context);
    /// A sphere with smooth edges, lit from afar.
    void renderSphere(AM_Context& context, AM_Vec2 middle, float sphereRadius);

    void preparePrimitive() override;
    bool intersect(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit, float& distance,
                   bool flag) override;

private:
    enum BaseShape { Sphere, Cylinder, Box };
    enum CapStyle { Dome, Ripples, Flat };

    AM_Vec3 getCapNormal(const AM_Vec3& middle, const AM_Vec3& point) const;
    AM_Vec3 getBoxNormal(const AM_Vec3& point) const;
    bool intersectSphere(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                         float& distance) const;
    bool intersectCylinder(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                           float& distance) const;
    bool intersectBox(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                      float& distance) const;
    AM_ColourValue shade(AM_Context& context, const AM_Vec3& view, const AM_Vec3& point, const AM_Vec3& normal) const;
    AM_Rect getOutline() const; // what of it can be seen from above

    int baseShape = Cylinder, capStyle = Flat;
    float extent1 = 0.5f, extent2 = 0.4f; // of the width: half a box, a cylinder's radius; of the height: half a box
    float specular = 5, specDepth = 0.3f, ambient = 0.1f, diffuse = 0.6f;
    float reflection = 0.1f; // kept for the skin
    float radius = 0.5f;     // of the width: a sphere, a dome
    float bevel = 0, extrusion = 10;
    bool parentBounds = false; // kept for the skin
    float anisotropy_density = 0.01f, anisotropy_height = 2;

    // What preparePrimitive has found
    bool isPrepared = false;
    AM_ColourValue diffuseColour, specularColour, ambientColour;
    float specularExponent = 0;
    AM_Vec3 centre, boxMinimum, boxMaximum;
    float bevelWidth = 0;
};
