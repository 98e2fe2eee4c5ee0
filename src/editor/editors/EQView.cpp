/*
 * Draws the equaliser views with four and six bands and sets up their ports, colours, graphics and
 * mode menus. The mode that arrives through the mode port selects a list of filter types;
 * drawCurve goes through that list and adds the shape of each band to one row of points. This
 * happens once with the modulated values and once with the set ones. The handle rectangles
 * calculated here are also what the mouse code of EqEditor tests against, so what is drawn and
 * what can be grabbed have to be changed together.
 */
#include "editor/editors/EQView.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/Limits.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous}, meterKinds[] = {AM_Param_Meter}, modeKinds[] = {AM_Param_Integer};
// EqEditor calculates port numbers from the number of bands, so the order is fixed: all
// frequencies, all gains, all widths, the output gain, then the same row again for the modulated
// values, and the mode last. With four bands the gain of band 2 is port 4 + 2 = 6, its modulated
// twin is 13 + 6 = 19.
constexpr AM_ControlPortDescriptor fourBandPorts[] = {
    {0, "Freq LowShelf", valueKinds}, {1, "Freq Mid1", valueKinds},        {2, "Freq Mid2", valueKinds},
    {3, "Freq HiShelf", valueKinds},  {4, "Gain LowShelf", valueKinds},    {5, "Gain Mid1", valueKinds},
    {6, "Gain Mid2", valueKinds},     {7, "Gain HiShelf", valueKinds},     {8, "S/Q Low", valueKinds},
    {9, "Q Mid1", valueKinds},        {10, "Q Mid2", valueKinds},          {11, "S/Q High", valueKinds},
    {12, "Output Gain", valueKinds},  {13, "Freq LowShelf M", meterKinds}, {14, "Freq Mid1 M", meterKinds},
    {15, "Freq Mid2 M", meterKinds},  {16, "Freq HiShelf M", meterKinds},  {17, "Gain LowShelf M", meterKinds},
    {18, "Gain Mid1 M", meterKinds},  {19, "Gain Mid2 M", meterKinds},     {20, "Gain HiShelf M", meterKinds},
    {21, "S/Q Low M", meterKinds},    {22, "Q Mid1 M", meterKinds},        {23, "Q Mid2 M", meterKinds},
    {24, "S/Q High M", meterKinds},   {25, "Output Gain M", meterKinds},   {26, "EQ Mode", modeKinds}};
// The same order with six bands: gains start at 6, widths at 12, the output gain is 18 and the
// modulated row starts at 19.
constexpr AM_ControlPortDescriptor sixBandPorts[] = {
    {0, "Freq LowShelf", valueKinds},   {1, "Freq Mid1", valueKinds},        {2, "Freq Mid2", valueKinds},
    {3, "Freq Mid3", valueKinds},       {4, "Freq Mid4", valueKinds},        {5, "Freq HiShelf", valueKinds},
    {6, "Gain LowShelf", valueKinds},   {7, "Gain Mid1", valueKinds},        {8, "Gain Mid2", valueKinds},
    {9, "Gain Mid3", valueKinds},       {10, "Gain Mid4", valueKinds},       {11, "Gain HiShelf", valueKinds},
    {12, "S/Q Low", valueKinds},        {13, "Q Mid1", valueKinds},          {14, "Q Mid2", valueKinds},
    {15, "Q Mid3", valueKinds},         {16, "Q Mid4", valueKinds},          {17, "S/Q High", valueKinds},
    {18, "Output Gain", valueKinds},    {19, "Freq LowShelf M", meterKinds}, {20, "Freq Mid1 M", meterKinds},
    {21, "Freq Mid2 M", meterKinds},    {22, "Freq Mid3 M", meterKinds},     {23, "Freq Mid4 M", meterKinds},
    {24, "Freq HiShelf M", meterKinds}, {25, "Gain LowShelf M", meterKinds}, {26, "Gain Mid1 M", meterKinds},
    {27, "Gain Mid2 M", meterKinds},    {28, "Gain Mid3 M", meterKinds},     {29, "Gain Mid4 M", meterKinds},
    {30, "Gain HiShelf M", meterKinds}, {31, "S/Q Low M", meterKinds},       {32, "Q Mid1 M", meterKinds},
    {33, "Q Mid2 M", meterKinds},       {34, "Q Mid3 M", meterKinds},        {35, "Q Mid4 M", meterKinds},
    {36, "S/Q High M", meterKinds},     {37, "Output Gain M", meterKinds},   {38, "EQ Mode", modeKinds}};

constexpr const char* colourSlots[] = {"Background", "Border", "Value", "Meter"};
// Indices into colourSlots, so both must keep the same order.
enum { k_Background, k_Border, k_Value, k_Meter };
// The background comes first, then one handle for each band, then the handle of the output gain.
// Its index is therefore k_FirstHandle + maxBands, here 1 + 4 = 5.
constexpr const char* fourBandGraphics[] = {"EQViewBackground", "EQViewHandle1", "EQViewHandle2",
                                            "EQViewHandle3",    "EQViewHandle4", "EQViewGainHandle"};
constexpr const char* sixBandGraphics[] = {"EQ6_ViewBackground", "EQ6_ViewHandle1",   "EQ6_ViewHandle2",
                                           "EQ6_ViewHandle3",    "EQ6_ViewHandle4",   "EQ6_ViewHandle5",
                                           "EQ6_ViewHandle6",    "EQ6_ViewGainHandle"};
constexpr int k_FirstHandle = 1; // among the graphics

// These are the numbers that the mode parameter holds, and they also index the names in addModes.
enum EqMode { k_Shelves, k_AllPeaks, k_AllFilters, k_BandPasses, k_PannedBandPasses };

/// What the bands do in each mode. Only the first mode of six bands has that many.
std::span<const EQFilterType> getFilterTypes(int mode, int numBands) {
    switch (mode) {
    case k_AllPeaks:
        return findFilterTypes("4 Peaks");
    case k_AllFilters:
        return findFilterTypes("LP-BP-BP-HP");
    case k_BandPasses:
    case k_PannedBandPasses:
        return findFilterTypes("4 Bandpasses");
    }
    // Unknown modes end here as well and get the four bands. The result never has more entries
    // than there are bands, which drawCurve relies on when it counts bands along the list.
    return findFilterTypes(mode == k_Shelves && numBands == 6 ? "LS-P-P-P-P-HS" : "LS-Peak-Peak-HS");
}

} // namespace

void FixedEqView::setParameterValue(int port, const AM_ParameterValue& value) {
    if (port == getModePort())
        eqMode = truncate(std::floor(value.number() + 0.5f));
    EqEditor::setParameterValue(port, value);
}

// --- Drawing

void FixedEqView::drawCurve(AM_Context& context, bool isModulated) {
    const std::span<const EQFilterType> types = getFilterTypes(eqMode, maxBands);
    const bool isFilter = areFilters(types);
    // Doubled because getBand doubles the gains of the bands, too: a gain of 6 is drawn 12 units
    // high. Only the modulated curve includes the output gain.
    const float output = isModulated ? 2 * getOutputGain(true) : 0;
    // Shelves and peaks start from the zero line, which the output gain shifts as a whole. Filters
    // start 10 units above the bottom edge, and that line must stay put, or the parts they block
    // would rise as well.
    curve.begin({getLeft(), isFilter ? bounds.y + bounds.height - 10 : getZeroLine() - output});
    int band = 0;
    for (const EQFilterType type : types) {
        EqBand shape = getBand(band++, isModulated);
        // For filters the output gain goes into each band instead, as the height of a pass band
        // follows from its gain.
        shape.gain += isFilter ? output : 0;
        curve.addFilterCurve(type, shape);
    }
    const std::span<const AM_Vec2> points = std::as_const(curve).getPoints();
    context.drawPolyline(points.data(), static_cast<int>(points.size()), 1, false);
}

void FixedEqView::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    drawFrame(context);
    // The modulated curve is drawn first, so the curve of the set values lies on top. A missing
    // colour leaves out its curve.
    for (const int slot : {k_Meter, k_Value})
        if (const AM_Colour* const colour = getColour(slot)) {
            context.setPaintColour(colour);
            drawCurve(context, slot == k_Meter);
        }
    for (int band = 0; band < maxBands; ++band)
        if (AM_Graphic* const handle = getGraphic(k_FirstHandle + band)) {
            const EqBand shape = getBand(band, false);
            const float width = handle->getWidth(), height = handle->getHeight();
            // The points of the curve lie 2 units apart, so position 40 is 80 units from the left
            // edge. The handle is centred there, and y grows downwards, hence the minus before the
            // gain.
            handle->drawDefault(
                context,
                {getLeft() + 2 * shape.position - width / 2, getZeroLine() - shape.gain - height / 2, width, height},
                1);
        }
    if (AM_Graphic* const handle = getGraphic(k_FirstHandle + maxBands))
        handle->drawDefault(context, getGainHandleRect(), 1);
}

AM_Rect FixedEqView::getHandleRect(int band) const {
    const AM_Graphic* const handle = getGraphic(k_FirstHandle + band);
    // Without a graphic the rectangle is empty, and mouseDown doesn't count an empty one as hit.
    if (!handle)
        return {};
    const EqBand shape = getBand(band, false);
    const float width = handle->getWidth(), height = handle->getHeight();
    return {getLeft() + 2 * shape.position - width / 2, bounds.getCentre().y - height / 2 - shape.gain, width, height};
}

AM_Rect FixedEqView::getGainHandleRect() const {
    const AM_Graphic* const handle = getGraphic(k_FirstHandle + maxBands);
    if (!handle)
        return {};
    const float width = handle->getWidth(), height = handle->getHeight();
    // Sits at the right edge and moves 2 units for each unit of gain: a shown gain of 12 puts its
    // centre 24 units above the zero line.
    return {bounds.x + bounds.width - width, getZeroLine() - height / 2 - 2 * getShownOutputGain(), width, height};
}

// --- Four bands

const AM_ControlTypeInfo AM_View_EQView::typeInfo = {"EQView", k_NaturalSize.x, k_NaturalSize.y, k_LabelBelow,
                                                     createControlOf<AM_View_EQView>};

// One for each number of bands, because paste reads one value for each port: 13 with four bands,
// 19 with six. They are static as the views keep only a reference.
static SharedClipboard<std::vector<float>> fourBandScrapbook, sixBandScrapbook;

AM_View_EQView::AM_View_EQView(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : FixedEqView(viewMan, bounds, 4, fourBandScrapbook) {
    setNumberedName("EQView");
    setupControl({.ports = fourBandPorts, .colours = colourSlots, .graphics = fourBandGraphics, .wantsTimer = true});
    // Fills ports 0 to 3, the frequencies. Gains, widths and output gain stay at 0.
    constexpr float frequencies[] = {20, 40, 60, 80};
    std::copy(std::begin(frequencies), std::end(frequencies), portValues.begin());
    modulatedValues = portValues;
}

void AM_View_EQView::addModes(ControlMenu& menu) {
    constexpr const char* names[] = {"EQ", "Peaks", "Filter LP-BP-BP-HP", "Bandpasses"};
    // Ends at the last mode that has a name in the array. The panned mode follows separately, as
    // it is offered only if the maximum of the mode parameter reaches 4.
    for (int mode = k_Shelves; mode <= k_BandPasses; ++mode)
        menu.addCheck(names[mode], mode == eqMode, [this, mode] { chooseMode(mode); });
    if (truncate(getMaxValue(getModePort())) >= k_PannedBandPasses)
        menu.add("panned BPs", [this] { chooseMode(k_PannedBandPasses); });
}

// --- Six bands

const AM_ControlTypeInfo AM_View_EQ6_View::typeInfo = {"EQ6_View", k_NaturalSize.x, k_NaturalSize.y, k_LabelBelow,
                                                       createControlOf<AM_View_EQ6_View>};

AM_View_EQ6_View::AM_View_EQ6_View(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : FixedEqView(viewMan, bounds, 6, sixBandScrapbook) {
    setNumberedName("EQ6_View");
    setupControl({.ports = sixBandPorts, .colours = colourSlots, .graphics = sixBandGraphics, .wantsTimer = true});
    // Only the frequencies get starting values. The timer replaces the modulated ones wherever
    // their ports have a parameter.
    constexpr float frequencies[] = {0, 20, 40, 60, 80, 100}, modulated[] = {20, 40, 60, 80, 20, 40};
    std::copy(std::begin(frequencies), std::end(frequencies), portValues.begin());
    std::copy(std::begin(modulated), std::end(modulated), modulatedValues.begin());
}

void AM_View_EQ6_View::addModes(ControlMenu& menu) {
    // The only mode whose list of filter types has six entries, one for each band.
    menu.add("EQ", [this] { chooseMode(k_Shelves); });
}
