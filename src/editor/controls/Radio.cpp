/*
 * Turns the set bits of its parameters' maximum values into rows, stacked from the first port to
 * the last, and flips one bit for each click. Rows are numbered through all ports, so drawing and
 * clicking both have to walk the ports in the same order to agree on which bit a row means.
 * Nothing is stored here: the row count and the states are worked out anew from the ports whenever
 * they are needed.
 */
#include "editor/controls/Radio.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int kinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "Radio 1", kinds}, {1, "Radio 2", kinds}, {2, "Radio 3", kinds},
                                                  {3, "Radio 4", kinds}, {4, "Radio 5", kinds}, {5, "Radio 6", kinds},
                                                  {6, "Radio 7", kinds}, {7, "Radio 8", kinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Text", "BackgroundHilite", "TextHilite"};
enum { k_Background, k_Border, k_Text, k_BackgroundHilite, k_TextHilite };
constexpr const char* graphicSlots[] = {"RadioBackground", "RadioForeGround"};

constexpr int maximumRows = 32;
constexpr float textSize = 9, textOffset = -2;

uint32_t toBits(float value) {
    // 4294967040 is the largest float below 2^32, and converting anything greater would be
    // undefined. Zero, negative values and NaN give no bits.
    return value > 0 ? static_cast<uint32_t>(std::min(value, 4294967040.f)) : 0;
}

} // namespace

const AM_ControlTypeInfo AM_View_Radio::typeInfo = {"Radio/Buttongroup", 48, 48, 0, createControlOf<AM_View_Radio>};

AM_View_Radio::AM_View_Radio(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("Radio");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

int AM_View_Radio::getNumRows(int port) const {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    // Only set bits make rows: a maximum of 5 (binary 101) gives two. A port without a parameter
    // gives none.
    return parameter ? std::popcount(toBits(parameter->maxValue)) : 0;
}

int AM_View_Radio::getNumRows() const {
    int rows = 0;
    for (int port = 0; port < getNumPorts(); port++)
        rows += getNumRows(port);
    // The states have to fit into 32 bits, one for each row.
    return std::min(rows, maximumRows);
}

/// The bit that is number `row` among those set in the maximum.
static uint32_t findBit(uint32_t maximum, int row) {
    // Each pass clears the lowest set bit, and the line after the loop isolates the lowest one
    // left. For maximum 13 (1101) and row 1, 13 becomes 12 and the result is 4.
    for (; row > 0; row--)
        maximum &= maximum - 1;
    return maximum & (~maximum + 1);
}

/// A bit for each row.
uint32_t AM_View_Radio::getStates() const {
    uint32_t states = 0;
    int row = 0;
    // The row runs on across ports. If port 0 has a maximum of 5 and port 1 one of 3, row 2 is the
    // lowest bit of port 1.
    for (int port = 0; port < getNumPorts(); port++)
        for (int i = 0; i < getNumRows(port) && row < maximumRows; i++, row++)
            if (toBits(getValue(port)) & findBit(toBits(getMaxValue(port)), i))
                states |= 1u << row;
    return states;
}

bool AM_View_Radio::mouseDown(AM_Point point, int modifiers) {
    const int count = getNumRows();
    // With four rows in a height of 48, a click 30 below the top gives 2.5, hence row 2. A height
    // under 1 counts as 1 to avoid dividing by zero.
    int row = static_cast<int>((point.y - bounds.y) * static_cast<float>(count) / std::max(bounds.height, 1.f));
    if (row < 0 || row >= count)
        return false;
    int port = 0;
    // Ends in time because the row is below the sum of all ports. The port found has at least one
    // row and therefore a parameter, which the dereference below relies on.
    while (row >= getNumRows(port))
        row -= getNumRows(port++);
    if (modifiers & platform::ModifierSecondary)
        return showParameterMenu(*this, point);
    const AM_ParamInfo& parameter = *getParamInfo(port);
    const uint32_t all = toBits(parameter.maxValue);
    // Bits outside the maximum have no row and are dropped before the value is written back.
    const uint32_t value = toBits(getInterface().getParameterValue(parameter.ParamID).number()) & all;
    // The exclusive or flips just the clicked bit: with maximum 7, a click on row 1 turns 5 into
    // 7, and the next one turns it back.
    setPortValue(port, static_cast<float>(value ^ findBit(all, row)));
    return false;
}

void AM_View_Radio::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    const int count = getNumRows();
    const uint32_t states = getStates();
    // Shifted in 64 bits, since 32 rows would overflow a 32-bit shift. It is 0 without rows, hence
    // the check before the division.
    const double all = static_cast<double>((uint64_t{1} << count) - 1);
    paintGraphic(*this, context, 0, 1);
    paintGraphic(*this, context, 1, count > 0 ? static_cast<float>(states / all) : 0);

    const float height = count > 0 ? bounds.height / static_cast<float>(count) : 0;
    const auto getRow = [&](int row) {
        return AM_Rect{bounds.x, bounds.y + static_cast<float>(row) * height, bounds.width, height};
    };
    const auto isOn = [&](int row) { return (states >> row & 1) != 0; };
    // Without a highlight colour the rows can't differ, so one fill covers them all.
    if (getColour(k_BackgroundHilite) && count > 0) {
        for (int row = 0; row < count; row++)
            fillWithColour(*this, context, isOn(row) ? k_BackgroundHilite : k_Background, getRow(row));
    } else {
        fillWithColour(*this, context, k_Background, bounds);
    }

    frameWithColour(*this, context, k_Border);
    for (int row = 1; getColour(k_Border) && row < count; row++) {
        // Uses the frame's half-unit inset and reduced height, so the lines divide the frame
        // evenly.
        const float y = bounds.y + 0.5f + static_cast<float>(row) * (bounds.height - 1) / static_cast<float>(count);
        context.drawLine({bounds.x + 1, y}, {bounds.x + bounds.width - 1, y}, 1);
    }

    if (!getColour(k_Text))
        return;
    context.setFontSize(textSize);
    for (int row = 0; row < count; row++) {
        AM_Rect band = getRow(row);
        band.y += textOffset;
        // Without a highlight colour, rows that are on keep the normal text colour instead of
        // falling back to black.
        setTextColour(*this, context, isOn(row) && getColour(k_TextHilite) ? k_TextHilite : k_Text);
        context.renderText(isOn(row) ? "On" : "Off", band, AM_Text_Centre, true);
    }
}
