/*
 * Keeps the colour slots of a shape, carries them to and from skin text, and offers the shape's
 * float properties for stepwise editing. A slot number is also the id of its "colour" line, so
 * writeGraphic and readProperty have to agree on it. Parameters are addressed by their place in
 * the rows of getGenericProperties, which are built anew for each call. Setting a colour or
 * adjusting a parameter ends in announceChange.
 */
#include "editor/graphics/Shape.h"

#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/GraphicsOwner.h"
#include "editor/graphics/Rect.h"

#include <algorithm>
#include <cmath>
#include <numbers>

AM_Shape::AM_Shape(GraphicsOwner* owner, int themeIndex) : AM_Graphic(owner, themeIndex) {
    typeFlags |= AM_Type_Shape;
    kind = GraphicKind::Shape;
}

void AM_Shape::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // Without the test for null, a message with no data would match the first empty slot.
    if (message == AM_Message_ColourChanged && data)
        for (int i = 0; i < getColourCount(); ++i)
            if (getColour(i) == data) {
                announceChange();
                // One announcement is enough, even if several slots hold the same colour.
                break;
            }
    AM_Graphic::receiveMessage(sender, message, value, data);
}

// --- Colours

void AM_Shape::setColour(int index, AM_Colour* colour) {
    // Ids from skin lines arrive here as they were read, so this check keeps them inside the
    // array. A null colour is allowed and empties the slot.
    if (index < 0 || index >= maxColours)
        return;
    colours[index] = colour;
    announceChange();
}

AM_Colour* AM_Shape::getColour(int index) const {
    return index >= 0 && index < maxColours ? colours[index].get() : nullptr;
}

// --- Skin text

void AM_Shape::writeGraphic(std::string& skin) {
    AM_Graphic::writeGraphic(skin);
    PropertyWriter writer(skin, PropertyWriter::graphic, getName());
    for (int i = 0; i < getColourCount(); ++i)
        if (const AM_Colour* const colour = getColour(i))
            writer.write("colour", colour->getName(), i);
}

bool AM_Shape::readProperty(std::string_view name, int id, std::string_view value) {
    if (name != "colour" || !getViewMan())
        return AM_Graphic::readProperty(name, id, value);
    // A layout can name a colour that not every theme has, behind one to go by without it.
    AM_Colour* const colour = getViewMan()->findColour(value);
    if (colour || value == "none")
        setColour(id, colour);
    // An unknown colour name leaves the slot alone and counts as read if the slot already holds a
    // colour; with an empty slot the result is false.
    return colour || value == "none" || getColour(id);
}

void AM_Shape::resetProperties() {
    AM_Graphic::resetProperties();
    colours = {};
}

// --- Parameters

int AM_Shape::getParameterCount() {
    PropertyRows rows;
    getGenericProperties(rows);
    return static_cast<int>(rows.size());
}

const char* AM_Shape::getParameterName(int index) {
    PropertyRows rows;
    getGenericProperties(rows);
    // The rows die on return and only the pointer to the name is handed out, so names must outlive
    // their rows, as literals do.
    return index >= 0 && index < std::ssize(rows) ? rows[index].name : "none";
}

void AM_Shape::adjustParameter(int index, float delta) {
    PropertyRows rows;
    getGenericProperties(rows);
    // Integers, truths, texts and references are left alone, without an announcement.
    if (index >= 0 && index < std::ssize(rows) && rows[index].kind == AM_ControlPropertyDesc::Float) {
        rows[index].adjust(delta);
        announceChange();
    }
}

void AM_Shape::showParameter(const char* title, std::string_view text) {
    if (getViewMan())
        getViewMan()->showInfo(1, 0, getName(), title, text);
    announceChange();
}

void AM_Shape::pushClipOfLowPlace(AM_Context& context, const AM_Rect& place) {
    // Pushed for high places too, so that the caller can call popClip in either case.
    context.pushClip();
    if (place.height < place.width)
        context.clipTo(place);
}

// --- Outlines

std::vector<AM_Vec2> AM_Shape::getOutline(const AM_Rect&, float, int) {
    return {};
}

std::vector<AM_Vec2> AM_Shape::buildRoundRectOutline(const AM_Rect& rect, float radius) {
    const float left = rect.x, top = rect.y, right = rect.x + rect.width, bottom = rect.y + rect.height;
    // Written this way round, the test also sends a NaN radius to the plain corners.
    if (!(radius >= 2))
        return {{left, top}, {left, bottom}, {right, bottom}, {right, top}};

    // At least 2 points, which keeps the division by count - 1 valid. A radius of 10.7 gives 10
    // points per corner in steps of 10 degrees, 40 in all.
    const int count = static_cast<int>(std::min(radius, 63.f)); // points of a corner
    const float step = std::numbers::pi_v<float> / 2 / static_cast<float>(count - 1);
    std::vector<AM_Vec2> points(4 * count);
    for (int i = 0; i < count; ++i) {
        const float s = radius * std::sin(static_cast<float>(i) * step);
        const float c = radius * std::cos(static_cast<float>(i) * step);
        // The four arcs are top left, top right, bottom right and bottom left. Each one ends where
        // a straight edge begins, so the edges need no points of their own.
        points[i] = {left + radius - c, top + radius - s};
        points[count + i] = {right - radius + s, top + radius - c};
        points[2 * count + i] = {right - radius + c, bottom - radius + s};
        points[3 * count + i] = {left + radius - s, bottom - radius + c};
    }
    return points;
}
