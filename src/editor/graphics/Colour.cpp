/*
 * Implements the skin's named colours, which become gradients as soon as they have children. A
 * gradient's stops are the colour itself and its children, and getValueAt mixes the two nearest
 * around a place. When a skin is written, a message carries the string to which each colour
 * appends its own entry. Generated names take their number from a counter shared by all colours.
 */
#include "editor/graphics/Colour.h"

#include "editor/graphics/Properties.h"
#include "foundation/Format.h"

#include <atomic>
#include <cstdio>
#include <cstring>

static std::atomic<int> numberOfNames = 0; // of both kinds

static std::string makeName(const char* kind) {
    return std::string(kind) + " " + std::to_string(numberOfNames);
}

AM_Colour::AM_Colour(GraphicsOwner* owner, const char* name) : AM_GuiObject(owner) {
    typeFlags |= AM_Type_Colour;
    if (!name)
        setName(makeName("Colour"));
    else if (std::strcmp(name, "GRADIENT") == 0)
        setName(makeName("Gradient"));
    else
        setName(name);
    // Counted after the name is made, and for explicitly named colours too. A colour without an
    // owner reads the counter but does not advance it.
    if (owner)
        ++numberOfNames;
}

AM_Colour::AM_Colour(GraphicsOwner* owner, const char* name, uint32_t packed) : AM_Colour(owner, name) {
    value = AM_ColourValue(packed);
    // The other constructor has replaced "GRADIENT" by a numbered name; this puts the literal one
    // back. A null name keeps its generated one.
    if (name)
        setName(name); // also "GRADIENT"
}

void AM_Colour::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    if (message == AM_Message_WriteSkin && data && isNotDisposed())
        writeColour(*static_cast<std::string*>(data));
    AM_GuiObject::receiveMessage(sender, message, number, data);
}

void AM_Colour::setRGBA(int red, int green, int blue, int alpha) {
    const auto channel = [](int byte) { return AM_ColourValue::fromByte(static_cast<uint32_t>(byte)); };
    value = {channel(red), channel(green), channel(blue), channel(alpha)};
}

AM_Colour* AM_Colour::getElement(int index) {
    if (index <= 0)
        return index == 0 ? this : nullptr;
    AM_Tree* child = getFirstChild();
    // Index 1 is the first child: for 2 the loop steps on once and stops at the second. Running
    // out of children leaves null.
    while (child && --index > 0)
        child = child->getNext();
    return static_cast<AM_Colour*>(child);
}

AM_ColourValue AM_Colour::getValueAt(float place) const {
    if (!isGradient())
        return value;
    // The nearest stops on both sides.
    const AM_Colour *lower = this, *upper = this;
    float lowerLocation = 0, upperLocation = 1;
    const auto look = [&](const AM_Colour* stop) {
        const float at = stop->location;
        if (at <= place && at > lowerLocation)
            lower = stop, lowerLocation = at;
        if (at >= place && at <= upperLocation)
            upper = stop, upperLocation = at;
    };
    look(this);
    for (const AM_Tree* child = getFirstChild(); child; child = child->getNext())
        look(static_cast<const AM_Colour*>(child));
    // No stop lies at or above the place, so the colour of the last one below goes on. With stops
    // at 0 and 0.6, a place of 0.8 gets the colour of the one at 0.6.
    if (upper->location != upperLocation)
        upper = lower;
    if (lower->location != lowerLocation)
        lower = upper;

    // Exactly on a stop both locations are equal; part is then 1, which avoids dividing by zero
    // and takes the upper colour.
    const float part = upperLocation != lowerLocation ? (place - lowerLocation) / (upperLocation - lowerLocation) : 1;
    const auto mix = [part](float from, float to) { return (to - from) * part + from; };
    const AM_ColourValue &from = lower->value, &to = upper->value;
    return {mix(from.red, to.red), mix(from.green, to.green), mix(from.blue, to.blue), mix(from.alpha, to.alpha)};
}

float AM_Colour::computeHSV() {
    hsv = value.getHSV();
    return hsv.hue;
}

void AM_Colour::writeColour(std::string& skin) const {
    // The quote stays open; the parent or rgba piece that follows closes it.
    skin += isElement ? "\n\nCOL_ELEMENT name='" : "\n\nCOLOUR name='";
    skin += skinValue(getName());
    if (isElement) {
        skin += "' parent='";
        skin += parent ? skinValue(parent->getName()) : "";
    }
    // The reader takes 0 for a missing value.
    skin += AM_STD::formatText("' rgba='%x'", std::max(value.getPacked(), 1u));
    if (isElement || location != 0) // never with a host's decimal comma
        skin += AM_STD::formatText(" location='%.6f'", location);
}
