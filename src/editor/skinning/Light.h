#pragma once

#include "editor/core/ViewControl.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/VectorMath.h"

/// A point light for the shaded bodies of its pane. It paints nothing. Its settings count from its centre and grow with
/// their square: 10 is 100 pixels away.
class AM_ViewLight final : public AM_ViewControl, public ContextLight {
public:
    AM_ViewLight(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;
    AM_Rect getDrawBounds() const override;

    void prepareLight() override;
    /// Hard shadows for a size of 1, otherwise soft ones.
    bool illuminate(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point, AM_Vec3& direction,
                    float& attenuation) override;
    bool illuminateHard(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point, AM_Vec3& direction,
                        float& attenuation);
    /// From the four corners of a square.
    bool illuminateArea(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point, AM_Vec3& direction,
                        float& attenuation);

    AM_Vec3 getPositionSetting() const override { return {x, y, z}; }
    float getBrightness() const override { return brightness; }
    float getSpecularExponentScale() const override { return specularExponentScale; }
    float getSpecularity() const override { return specularity; }
    const AM_Colour* getLightColour() const override { return colour.get(); }

private:
    AM_Vec3 getPosition() const;

    float x = 0, y = 0, z = 0;
    float fallOff = 1; // kept for the skin
    float brightness = 1, specularity = 1, softness = 1, size = 1;

    float specularExponentScale = 0.5f; // of softness
    ControlRef<AM_Colour> colour;
};
