/*
 * Holds what graphics share: their place in a tree, a use count, a size and the way their
 * properties go to and from a skin. Siblings are walked in a loop and children by recursion, so a
 * search or reload that starts at the first graphic of a list covers the whole list. The rows from
 * getGenericProperties let writeGraphic, readProperty and resetProperties handle the numbers of
 * derived classes.
 */
#include "editor/graphics/Graphic.h"

#include "editor/graphics/GraphicsOwner.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

#include <atomic>

namespace {

std::atomic<int> nextNumber = 0; // of default names

} // namespace

AM_Graphic::AM_Graphic(GraphicsOwner* owner, int themeIndex) : AM_GuiObject(owner), themeIndex(themeIndex) {
    typeFlags |= AM_Type_Graphic;
    AM_GuiObject::setName(AM_STD::formatText("Shape %d", nextNumber++));
}

void AM_Graphic::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // `data` is the skin text to append to; a disposed graphic adds nothing, but the message still
    // goes on to the base class.
    if (message == AM_Message_WriteSkin && data && isNotDisposed())
        writeGraphic(*static_cast<std::string*>(data));
    AM_GuiObject::receiveMessage(sender, message, value, data);
}

void AM_Graphic::addChild(AM_Tree* node) {
    // getFirstFrame and getNextGraphic cast without a check, so a child of another type must not
    // get in.
    if (dynamic_cast<AM_Graphic*>(node))
        AM_GuiObject::addChild(node);
    else
        AM_STD::debugLog("TROUBLE in AM_Graphic::add! you can only add AM_Graphics "
                         "as children of AM_Graphic.. right? "
                         "call will be ignored");
}

AM_Graphic* AM_Graphic::findGraphic(std::string_view name, int themeIndex) {
    for (AM_Graphic* graphic = this; graphic; graphic = graphic->getNextGraphic()) {
        if (graphic->themeIndex == themeIndex && graphic->isCalled(name))
            return graphic;
        // Frames are searched before later siblings, even when their parent belongs to another
        // theme.
        if (auto* const frames = graphic->getFirstFrame())
            if (auto* const found = frames->findGraphic(name, themeIndex))
                return found;
    }
    return nullptr;
}

void AM_Graphic::acquire() {
    // Only the first use reaches the frames: a strip acquired three times adds one to each.
    if (++useCount == 1)
        for (AM_Graphic* frame = getFirstFrame(); frame; frame = frame->getNextGraphic())
            frame->acquire();
}

bool AM_Graphic::reload() {
    bool any = false;
    for (AM_Graphic* graphic = this; graphic; graphic = graphic->getNextGraphic()) {
        // The right side of |= runs even when `any` is already true; with || the later images
        // would be left out.
        any |= graphic->reloadImage();
        if (auto* const frames = graphic->getFirstFrame())
            any |= frames->reload();
    }
    return any;
}

void AM_Graphic::setValue(float value) {
    // Unlike reload, this does not go down to the children.
    for (AM_Graphic* graphic = this; graphic; graphic = graphic->getNextGraphic())
        graphic->takeValue(value);
}

void AM_Graphic::draw(AM_Context&, const AM_Rect&, float, float, float, AM_Colour*, AM_Colour*) {}

void AM_Graphic::drawDefault(AM_Context& context, const AM_Rect& rect, float value) {
    draw(context, rect, value);
}

void AM_Graphic::announceChange() {
    // Controls know a strip, not its frames.
    for (AM_Tree* graphic = this; graphic; graphic = graphic->getParent())
        sendMessage(AM_Type_Control, AM_Message_GraphicChanged, 0, graphic);
}

void AM_Graphic::writeGraphic(std::string& skin) {
    skin += AM_STD::formatText("\n\nGRAPHIC name='%s' path='%d' type='%s'", skinValue(getName()), path, getTypeName());
    PropertyWriter writer(skin, PropertyWriter::graphic, getName());
    writer.write("width", getWidth());
    writer.write("height", getHeight());
    writer.write("scalable", scalable ? "yes" : "no");

    PropertyRows rows;
    getGenericProperties(rows);
    for (size_t i = 0; i < rows.size(); ++i)
        AM_STD::debugLog("%d %s Property %s", static_cast<int>(i), getName(), rows[i].name);
    writer.write(rows);
}

bool AM_Graphic::readProperty(std::string_view name, int, std::string_view value) {
    const bool isSize = name == "width" || name == "height";
    if (isSize) {
        float units;
        AM_STD::scanFloat(std::string(value).c_str(), &units);
        // A size of 0 or less is ignored, yet the property counts as known.
        if (units > 0)
            (name == "width" ? width : height) = units;
    } else if (name == "scalable") {
        scalable = value == "yes";
    }
    PropertyRows rows;
    getGenericProperties(rows);
    // The :: picks the free function, which the method of the same name would otherwise hide.
    return ::readProperty(rows, name, value) || isSize || name == "scalable";
}

void AM_Graphic::resetProperties() {
    width = height = defaultSize;
    scalable = true;
    PropertyRows rows;
    getGenericProperties(rows);
    for (const auto& row : rows)
        row.reset();
}
