#pragma once

#include "editor/graphics/GuiObject.h"
#include "editor/graphics/Properties.h"

#include <string>
#include <string_view>

class AM_Colour;
class AM_Context;
class GraphicsOwner;
struct AM_Rect;

enum class GraphicKind { Plain, Png, Shape };

/// What a skin hangs on its controls: an image, a strip of images, a shape. Draws itself for a value from 0 to 1.
/// Lives in the view manager's list of graphics; its children are graphics, too.
class AM_Graphic : public AM_GuiObject {
public:
    AM_Graphic(GraphicsOwner* owner, int themeIndex); // "Shape 1", "Shape 2"

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    /// Takes ownership of graphics. Anything else is refused and stays the caller's.
    void addChild(AM_Tree* node) override;
    AM_Graphic* getFirstFrame() const { return static_cast<AM_Graphic*>(getFirstChild()); }
    AM_Graphic* getNextGraphic() const { return static_cast<AM_Graphic*>(getNext()); }
    /// Searches this graphic, its children and the later siblings.
    AM_Graphic* findGraphic(std::string_view name, int themeIndex);
    /// Whether a skin that says this name means it.
    virtual bool isCalled(std::string_view name) const { return name == getName(); }

    /// A control uses it from now on.
    virtual void acquire();
    int getUseCount() const { return useCount; }

    virtual const char* getTypeName() const { return "no type"; }
    GraphicKind getGraphicKind() const { return kind; }
    int getThemeIndex() const { return themeIndex; }
    int getPath() const { return path; } // the image category
    void setPath(int number) { path = number; }
    virtual bool hasAlpha() const { return false; }
    virtual float getWidth() const { return width; } // in GUI units
    virtual float getHeight() const { return height; }
    void setWidth(float units) { width = units; }
    void setHeight(float units) { height = units; }
    bool isScalable() const { return scalable; }
    void setScalable(bool on) { scalable = on; }

    /// Images of this graphic, its children and the later siblings are read anew, in the background: until then they
    /// show what they had. True when there are any.
    bool reload();
    /// A value for all graphics from this one on; strips that are lamps take it.
    void setValue(float value);

    /// The angle is in degrees. Shapes take the colours in place of their first and second one.
    virtual void draw(AM_Context& context, const AM_Rect& rect, float value, float angle = 0, float opacity = 1,
                      AM_Colour* colour = nullptr, AM_Colour* secondColour = nullptr);
    virtual void drawDefault(AM_Context& context, const AM_Rect& rect, float value);

    virtual void writeGraphic(std::string& skin);
    /// False when it has no such property.
    virtual bool readProperty(std::string_view name, int id, std::string_view value);
    virtual void getGenericProperties(PropertyRows&) {}
    /// As it was when it was new, but for its name: skins write only what differs.
    virtual void resetProperties();

protected:
    virtual bool reloadImage() { return false; }
    virtual void takeValue(float) {}
    /// Controls that show the graphic redraw.
    void announceChange();

    static constexpr float defaultSize = 256;

    GraphicKind kind = GraphicKind::Plain;

private:
    int path = 0;
    int themeIndex;
    int useCount = 0;
    float width = defaultSize, height = defaultSize;
    bool scalable = true;
};
