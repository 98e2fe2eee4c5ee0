#pragma once

#include "editor/graphics/Colour.h"
#include "editor/graphics/ColourValue.h"
#include "editor/graphics/ControlRef.h"
#include "editor/graphics/Rect.h"
#include "foundation/Memory.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class AM_Context;
class PolygonFill;
class Rasteriser;
class SizedFont;
class TextEngine;
struct AM_Vec3;
struct ColourBytes;
struct Image;
struct ImageMap;

/// Colours a fill pixel by pixel. The colour comes as it is for the pixel's row.
class PathShader {
public:
    virtual void shade(AM_Vec2 pixelCentre, AM_ColourValue& colour) = 0;

protected:
    ~PathShader() = default;
};

/// A body that throws shadows in a shaded picture. Lengths are in pixels, z points at the viewer.
class ContextPrimitive {
public:
    virtual void preparePrimitive() = 0;
    /// Where a ray meets it. Without a hit the point, normal and distance can have changed, too.
    virtual bool intersect(const AM_Vec3& origin, const AM_Vec3& direction, AM_Vec3& normal, AM_Vec3& hit,
                           float& distance, bool flag) = 0;

protected:
    ~ContextPrimitive() = default;
};

/// A light of a shaded picture.
class ContextLight {
public:
    virtual void prepareLight() = 0;
    /// False in the shadow. Otherwise the unit vector from the light to the point, and how much of the light arrives.
    virtual bool illuminate(AM_Context& context, const ContextPrimitive* shaded, const AM_Vec3& point,
                            AM_Vec3& direction, float& attenuation) = 0;
    virtual AM_Vec3 getPositionSetting() const = 0; // as the skin has it
    virtual float getBrightness() const = 0;
    virtual float getSpecularExponentScale() const = 0;
    virtual float getSpecularity() const = 0;
    virtual const AM_Colour* getLightColour() const = 0;

protected:
    ~ContextLight() = default;
};

/// What alignment of renderText and drawTextWrapped means.
enum AM_TextAlignment { AM_Text_Left, AM_Text_Centre, AM_Text_Right };

/// Whole pixels; right and bottom don't belong to it.
struct PixelBox {
    int left = 0, top = 0, right = 0, bottom = 0;

    bool isEmpty() const { return left >= right || top >= bottom; }
    PixelBox intersection(const PixelBox& other) const;
};

/// The surface that everything paints on. A point of it is a GUI unit times the scale plus the origin, the same for
/// every operation. Without pixels, as when there is no memory for them, nothing is drawn.
///
/// Contexts of different threads don't meet, as long as only one thread draws text.
class AM_Context {
public:
    AM_Context();                      // the editor's own
    AM_Context(int width, int height); // an offscreen one
    ~AM_Context();
    AM_Context(const AM_Context&) = delete;
    AM_Context& operator=(const AM_Context&) = delete;

    bool isOffscreen() const { return offscreen; }

    // --- The surface
    /// Clears the pixels, unless it has this size already. Each side is limited to 8192. Clips to the whole surface.
    void setSize(int width, int height);
    void setScale(float scale) { this->scale = scale; } // pixels of a GUI unit
    void setScale(float scale, float pixelWidth, float pixelHeight);
    float getScale() const { return scale; }
    void setOrigin(float x, float y); // in pixels
    AM_Vec2 getOrigin() const { return {originX, originY}; }

    int getWidth() const { return width; }
    int getHeight() const { return height; }
    AM_Pixel* getPixels() { return pixels.get(); } // rows from the top, nothing between them; null without pixels
    const AM_Pixel* getPixels() const { return pixels.get(); }
    const uint8_t* getBytes() const { return reinterpret_cast<const uint8_t*>(pixels.get()); }
    int getBytesPerRow() const { return width * static_cast<int>(sizeof(AM_Pixel)); }
    AM_Pixel getPixel(int x, int y) const { return isInside(x, y) ? pixels[index(x, y)] : AM_Pixel{}; }
    AM_Pixel getPixelClamped(int x, int y) const;
    void setPixel(int x, int y, AM_Pixel pixel) {
        if (isInside(x, y))
            pixels[index(x, y)] = pixel;
    }
    void clear();

    // --- The clip. All drawing stays inside, but for fillPath and the operations on the whole image.
    void beginPaint(); // the whole surface again, nothing pushed
    void clipTo(const AM_Rect& rect);
    void pushClip() { clipStack.push_back(clip); }
    int popClip();                                 // answers how many are still pushed
    bool isClippedAway(const AM_Rect& rect) const; // nothing of it can be seen

    // --- The paint colour. A gradient runs down the polygons and lines that are drawn; all else takes its beginning.
    void setColour(const AM_ColourValue& colour);
    void setColour(float red, float green, float blue, float alpha) { setColour({red, green, blue, alpha}); }
    void setColour(uint32_t packed) { setColour(AM_ColourValue(packed)); } // 0xRRGGBBAA
    void setColourFrom(const AM_Colour* colour, float location);           // null changes nothing
    void setPaintColour(const AM_Colour* colour);                          // the same; it must live while it is used
    const AM_ColourValue& getColour() const { return colour; }
    void setTintColour(const AM_Colour* tint) { tintColour = tint; } // null: none
    AM_ColourValue getTintedColour(const AM_Colour& colour) const;

    // --- Shapes
    void fillRect(const AM_Rect& rect); // whole pixels
    void drawRect(const AM_Rect& rect, float lineWidth);
    void frameRect(const AM_Rect& rect); // one pixel wide
    void fillRoundRect(const AM_Rect& rect, float radius);
    void drawRoundRect(const AM_Rect& rect, float radius, float lineWidth);
    void drawLine(AM_Vec2 from, AM_Vec2 to, float lineWidth);
    /// Degrees from straight up, clockwise. A full circle without an inner radius is a disc of whole pixels.
    void fillArc(AM_Vec2 centre, float innerRadius, float outerRadius, float startAngle, float endAngle);
    void drawCircle(AM_Vec2 centre, float radius, float lineWidth);
    void drawPolyline(const AM_Vec2* points, int count, float lineWidth, bool closed);
    /// Outlines are separated by k_PathSeparator. Inside is where the winding isn't 0.
    void fillPolygon(const AM_Vec2* points, int count, PathShader* shader = nullptr);
    /// One outline on the whole surface, whatever the clip.
    void fillPath(const AM_Vec2* points, int count, PathShader* shader = nullptr);
    // Skins set colours for these two that must not be seen.
    void fillPolygonWithColour(const AM_Vec2*, int /* count */, const AM_Colour*) {}
    void drawPolylineWithColour(const AM_Vec2*, int /* count */, float /* width */, bool /* closed */,
                                const AM_Colour*) {}

    // --- Images. Null draws nothing, and the log says so.
    /// Degrees, counter-clockwise, around the rectangle's centre and only inside it.
    void drawGraphicRotated(const Image* image, const AM_Rect& rect, float angle, float opacity);
    void drawGraphicScaled(const Image* image, const AM_Rect& rect);
    void drawGraphicUnscaled(const Image* image, const AM_Rect& rect);
    /// Pixel for pixel at the rectangle's corner, replacing what was there.
    void copyGraphicPixels(const Image* image, const AM_Rect& rect);

    // --- Into another context
    void setBlendMode(int mode); // of what is drawn onto this one; 0 changes nothing
    int getBlendMode() const { return blendMode; }
    void setResampleFilter(int filter) { resampleFilter = filter; } // the same
    /// Mode 0 is that of the destination. The rectangle is in GUI units.
    void drawContext(AM_Context& destination, const AM_Rect& rect, int mode) const;
    void blendContext(AM_Context& destination, const AM_Rect& pixelRect, int mode) const;
    /// Lays pixels of a row over this context, from this pixel on.
    void blendPixels(int x, int y, const AM_Pixel* source, int count);
    /// Smooth, by the destination's resample filter: 0 none, 2 B-spline, 4 Mitchell, others Catmull-Rom.
    void blendContextWeighted(AM_Context& destination, const AM_Rect& pixelRect, int mode) const;

    // --- Text
    static void setFontFolder(std::string_view path); // where the font for texts without one of their own lies
    void setFont(const char* path);                   // of its file; null: that one
    void setFontSize(float size);                     // in GUI units, for the next texts of all contexts
    float getScaledFontSize() const;
    static void setTextOversampling(bool on);  // smooth letters, in the next texts of all contexts
    float getTextWidth(std::string_view text); // in pixels
    std::string fitText(std::string_view text, float maximumWidth);
    float getTextOverrun() const; // GUI units that a text may be wider than its place
    void renderText(std::string_view text, const AM_Rect& rect, int alignment, bool centredVertically);
    /// Breaks lines at blanks and line ends. Answers the height of the lines.
    float drawTextWrapped(std::string_view text, const AM_Rect& rect, int alignment, float lineHeight);

    // --- The whole image
    void fadeAlpha(float factor);
    void applyMask(const AM_Context& mask, float strength, bool invert);
    void copyAlphaFrom(const AM_Context& mask);
    void toGrey();
    void alphaFromFirstChannel();
    void blurIIRDirectional(float right, float left, float down, float up);
    /// The strength runs from the first to the second value along each line.
    void blurIIRGraded(float rightStart, float leftStart, float downStart, float upStart, float rightEnd, float leftEnd,
                       float downEnd, float upEnd);
    void blurIIR(float strength, float direction); // below 1/3 both axes, below 2/3 vertical, else horizontal
    void blur(float radius);
    void sharpenIIR(float strength);
    void adjustBrightnessContrast(float brightness, float contrast);
    void applyGamma(float gamma);
    void addNoise(float amount, float seed);
    void addGrain(float amount);
    void colourize(float hue, float saturation);
    void adjustHSV(float hueShift, float saturationFactor, float valueFactor);

    // --- What shaded pictures are made of
    static constexpr int maxLights = 32, maxPrimitives = 256;
    void registerLight(ContextLight& light); // prepares it; ignored beyond the limit
    int getNumLights() const { return static_cast<int>(lights.size()); }
    ContextLight* getLight(int index) const { return lights[index]; }
    void clearLights() { lights.clear(); }
    void registerPrimitive(ContextPrimitive& primitive);
    int getNumPrimitives() const { return static_cast<int>(primitives.size()); }
    ContextPrimitive* getPrimitive(int index) const { return primitives[index]; }
    void clearPrimitives() { primitives.clear(); }
    /// Empties both lists at the end of a drawing, however that is left.
    class ShadingScope {
    public:
        explicit ShadingScope(AM_Context& context) : context(context) {}
        ~ShadingScope() {
            context.clearLights();
            context.clearPrimitives();
        }
        ShadingScope(const ShadingScope&) = delete;
        ShadingScope& operator=(const ShadingScope&) = delete;

    private:
        AM_Context& context;
    };

private:
    /// Random numbers from 1 to 2; equal seeds give equal ones.
    struct Noise {
        uint32_t first = 0, second = 0;
        float next();
    };

    bool isInside(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }
    size_t index(int x, int y) const {
        return static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x);
    }
    PixelBox getSurface() const { return {0, 0, width, height}; }
    AM_Vec2 toPixels(AM_Vec2 point) const { return {point.x * scale + originX, point.y * scale + originY}; }
    AM_Rect toPixels(const AM_Rect& rect) const;
    static PixelBox getTouchedPixels(const AM_Rect& pixelRect);
    size_t getNumPixels() const { return static_cast<size_t>(width) * static_cast<size_t>(height); }

    Rasteriser& getRasteriser();
    PolygonFill& getPolygonFill();
    void fill(const AM_Vec2* points, int count, PathShader* shader, const PixelBox& limits);
    void fillRow(int y, int left, int right, const ColourBytes& bytes);
    void drawImage(const Image& image, const AM_Rect& area, const ImageMap& map, bool isTurned, int opacity);
    SizedFont* findFont();
    template <class Sample>
    void blit(AM_Context& destination, const AM_Rect& pixelRect, int mode, Sample&& sample) const;
    template <class Change> void changeColours(Change&& change);
    void smearRows(float start, float end, bool backwards);
    void smearColumns(float start, float end, bool backwards);

    AM_STD::TrackedArray<AM_Pixel> pixels;
    size_t capacity = 0; // of `pixels`
    int width = 0, height = 0;
    const bool offscreen;
    float scale = 1;
    float originX = 0, originY = 0;
    PixelBox clip;
    std::vector<PixelBox> clipStack;

    AM_ColourValue colour = {0, 0, 0, 1};
    ControlRef<const AM_Colour> gradient; // the paint colour, when it is one
    const AM_Colour* tintColour = nullptr;
    int blendMode = 1;
    int resampleFilter = 0;

    std::string font;
    float fontSize = 9;
    std::shared_ptr<TextEngine> textEngine;

    Noise grain;

    std::vector<ContextLight*> lights;
    std::vector<ContextPrimitive*> primitives;

    // Made when they are needed, and kept, so that drawing allocates nothing.
    std::unique_ptr<Rasteriser> rasteriser;
    std::unique_ptr<PolygonFill> polygonFill;
};
