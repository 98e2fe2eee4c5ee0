#pragma once

#include "editor/graphics/ColourValue.h"
#include "editor/graphics/GuiObject.h"

#include <cstdint>
#include <string>

/// A colour of the skin, found by its name. With children it is a gradient: itself and each child are stops at their
/// locations. For a passing colour AM_ColourValue is enough.
class AM_Colour final : public AM_GuiObject {
public:
    AM_Colour() : AM_Colour(nullptr, "") {} // opaque black, like all new ones
    /// Null becomes "Colour 3" and "GRADIENT" "Gradient 4".
    AM_Colour(GraphicsOwner* owner, const char* name);
    AM_Colour(GraphicsOwner* owner, const char* name, uint32_t packed); // 0xRRGGBBAA

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;

    const AM_ColourValue& getValue() const { return value; }
    void setValue(const AM_ColourValue& newValue) { value = newValue; }
    float getRed() const { return value.red; }
    float getGreen() const { return value.green; }
    float getBlue() const { return value.blue; }
    float getAlpha() const { return value.alpha; }
    void setRGBA(uint32_t packed) { value = AM_ColourValue(packed); }
    void setRGBA(int red, int green, int blue, int alpha); // the low 8 bits of each
    void copyRGBA(const AM_Colour& other) { value = other.value; }

    // --- Gradients
    bool isGradient() const { return firstChild != nullptr; }
    int getElementCount() const { return getNumChildren() + 1; }
    AM_Colour* getElement(int index); // 0 is the colour itself; null beyond the last
    const AM_Colour* getElement(int index) const { return const_cast<AM_Colour*>(this)->getElement(index); }
    bool isColourElement() const { return isElement; } // a stop of its parent
    void setIsElement(bool on) { isElement = on; }
    float getLocation() const { return location; } // 0 to 1
    void setLocation(float newLocation) { location = newLocation; }
    AM_ColourValue getValueAt(float location) const;
    AM_Pixel getPixelAt(float location) const { return getValueAt(location).getPixel(); }
    void setFromColourAt(const AM_Colour& source, float location) { value = source.getValueAt(location); }

    // --- Hue, saturation and value are only what computeHSV or setHSV left
    float computeHSV(); // the hue
    void applyHSV() { value.setHSV(hsv); }
    void shiftHSV(float hueOffset, float saturationFactor, float valueFactor) {
        hsv.shift(hueOffset, saturationFactor, valueFactor);
    }
    const AM_HSV& getHSV() const { return hsv; }
    void setHSV(const AM_HSV& newHSV) { hsv = newHSV; }
    void tintWith(const AM_Colour& tint) { value.tintWith(tint.value); }

    void writeColour(std::string& skin) const;

private:
    AM_ColourValue value = {0, 0, 0, 1};
    AM_HSV hsv;
    float location = 0;
    bool isElement = false;
};
