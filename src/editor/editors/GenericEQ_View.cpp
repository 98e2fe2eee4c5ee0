/*
 * Draws and edits an equaliser whose number and kinds of bands follow a mode parameter. Port
 * values arrive through setParameterValue and are kept by EqEditor, which turns them into EqBand
 * shapes; the functions here add up the filter curves of these shapes and put a handle on each
 * band. The first draw that finds the mode parameter connected reads the texts of its values and
 * keeps a configuration for those it knows. After that, setParameterValue and timer hand the mode
 * to switchEqMode, which swaps bandTypes and bandCount, and these two decide which bands are
 * drawn.
 */
#include "editor/editors/GenericEQ_View.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/Limits.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int valueKinds[] = {AM_Param_Continuous}, meterKinds[] = {AM_Param_Meter}, modeKinds[] = {AM_Param_Integer};

/// "Freq band1" ... "Q band8", "Output Gain", the same with " M", "EQ Mode"
struct PortTable {
    // The order of the names is the port numbering that EqEditor computes with. Eight bands give 3
    // * 8 + 1 = 25 values at 0 to 24, the modulated ones at 25 to 49 and the mode at 50, which is
    // what getModePort() returns.
    explicit PortTable(int numBands) {
        for (const char* const ending : {"", " M"}) {
            for (const char* const kind : {"Freq", "Gain", "Q"})
                for (int band = 1; band <= numBands; ++band)
                    names.push_back(std::string(kind) + " band" + std::to_string(band) + ending);
            names.push_back(std::string("Output Gain") + ending);
        }
        names.push_back("EQ Mode");
        // The division drops the mode, which stands alone at the end: 51 / 2 = 25.
        const size_t numValues = names.size() / 2;
        // The rows point into the strings, so they can be made only once names has stopped
        // growing: another push_back could move the strings and leave the pointers dangling.
        for (size_t i = 0; i < names.size(); ++i) {
            const std::span<const int> kinds = i < numValues       ? std::span<const int>(valueKinds)
                                               : i < 2 * numValues ? std::span<const int>(meterKinds)
                                                                   : std::span<const int>(modeKinds);
            rows.push_back({static_cast<int>(i), names[i].c_str(), kinds});
        }
    }
    std::vector<std::string> names;
    std::vector<AM_ControlPortDescriptor> rows;
};

constexpr const char* colourSlots[] = {"Background",      "Border",          "Value",           "Meter",
                                       "EQ6_ViewHandle1", "EQ6_ViewHandle2", "EQ6_ViewHandle3", "EQ6_ViewHandle4",
                                       "EQ6_ViewHandle5", "EQ6_ViewHandle6", "EQ6_ViewHandle7", "EQ6_ViewHandle8",
                                       "GainHanlde"};
// These are indices into colourSlots, so both must keep the same order. The bands take 4 to 11,
// which leaves 4 + 8 = 12 for the output gain.
enum { k_Background, k_Border, k_Value, k_Meter, k_FirstBand, k_Gain = k_FirstBand + 8 };
constexpr const char* graphicSlots[] = {"EQ6_ViewBackground"};

constexpr float k_HandleSize = 10, k_GainHandleSize = 20;
constexpr float k_HitFactor = 1.15f; // a handle can be grabbed a little beside it

// Every view of this class is given this same object, so bands copied in one can be pasted in
// another.
SharedClipboard<std::vector<float>> EQ6_ViewScrapbook;

} // namespace

const AM_ControlTypeInfo AM_View_GenericEQ_View::typeInfo = {"GenericEQ_View", k_NaturalSize.x, k_NaturalSize.y,
                                                             k_LabelBelow, createControlOf<AM_View_GenericEQ_View>};

AM_View_GenericEQ_View::AM_View_GenericEQ_View(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : EqEditor(viewMan, bounds, k_NumBands, EQ6_ViewScrapbook) {
    // Built once and kept until the program ends, because the rows point to names that the table
    // owns.
    static const PortTable ports(k_NumBands);
    setNumberedName("EQ_Generic_View");
    setupControl({.ports = ports.rows, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
    for (const AM_ControlPortDescriptor& port : ports.rows)
        AM_STD::debugLog("info %d: %s", port.index, port.name);
    // The first ports are the frequencies, in percent. Index 1 starts at 100, index 2 at 50 and
    // index 7 at about 14.3; index 0 keeps what EqEditor gave it.
    for (int band = 1; band < k_NumBands; ++band)
        portValues[static_cast<size_t>(band)] = 100 / static_cast<float>(band);
    modulatedValues = portValues;
    // Gives the view bands to show until the mode parameter can be read.
    useFilterTypes(getFallbackFilterTypes());
    // A base constructor can't reach this override, so the scale for the first bounds has to be
    // worked out here.
    AM_View_GenericEQ_View::boundsChanged();
}

// The scale is relative to the natural size of 221 x 117: bounds of 442 x 117 give {2, 1}. The two
// directions are independent, so the picture can be stretched.
void AM_View_GenericEQ_View::boundsChanged() {
    // A picture without a size can't be scaled back.
    scale = {limit(bounds.width / k_NaturalSize.x, 0.001f, 1000), limit(bounds.height / k_NaturalSize.y, 0.001f, 1000)};
}

void AM_View_GenericEQ_View::getProperties(PropertyRows& rows) {
    EqEditor::getProperties(rows);
    // The rows point straight at the members. The same ranges are applied again in drawLine and
    // drawValueCurve and have to be changed together with these.
    rows.insert(rows.end(), {{"MeterLineWidth", &meterLineWidth, 0.1f, 10, 1, 0.01f, {.written = SkinLine::Always}},
                             {"FillEQAlpha", &fillEQAlpha, 0, 1, 0.25f, 0.02f}});
}

// --- Values and modes

void AM_View_GenericEQ_View::setParameterValue(int port, const AM_ParameterValue& value) {
    // Goes first so that the value is stored before the mode is looked at. The mode is rounded to
    // the nearest id: 2.6 selects 3.
    EqEditor::setParameterValue(port, value);
    if (port == getModePort())
        switchEqMode(truncate(std::floor(value.number() + 0.5f)));
}

void AM_View_GenericEQ_View::timer() {
    EqEditor::timer();
    // Asks for the mode as well as waiting for it to be set. This costs little, since switchEqMode
    // returns at once while the id stays the same.
    if (const AM_ParamInfo* const mode = getParamInfo(getModePort()))
        switchEqMode(truncate(std::floor(getInterface().getParameterValue(mode->ParamID).number() + 0.5f)));
}

void AM_View_GenericEQ_View::addFilterConfigurationForName(int id, const std::string& name) {
    AM_STD::debugLog("addFilterConfigurationForName is called with id %d and string %s", id, name.c_str());
    // An unknown text adds nothing, and switchEqMode then uses the fallback for that id. The span
    // is stored without copying the types, so what it refers to must outlive this view.
    const std::span<const EQFilterType> types = findFilterTypes(name);
    if (types.empty()) {
        AM_STD::debugLog("Error: no configuration found for mode: %s.", name.c_str());
        return;
    }
    AM_STD::debugLog("adding configuration for id %d, %s", id, name.c_str());
    filterConfigurations.push_back({id, types});
}

// Called from draw until it succeeds: without a mode parameter it returns with the flag unset, and
// the next draw tries again.
void AM_View_GenericEQ_View::initializeFilterConfigurations() {
    const AM_ParamInfo* const mode = getParamInfo(getModePort());
    if (!mode)
        return;
    AM_STD::debugLog("called initializeFilterConfigurations");
    constexpr int mostModes = 1000;
    // Both ends count: a range of 0 to 5 gives 6 ids. The loop below stops after mostModes of
    // them, however wide the range is.
    const int first = truncate(mode->minValue), count = truncate(mode->maxValue - mode->minValue) + 1;
    if (mode->type == AM_Param_Integer)
        for (int id = first; id < first + std::min(count, mostModes); ++id)
            addFilterConfigurationForName(id, getInterface().getParameterText(mode->ParamID, static_cast<float>(id)));
    // Must be set before the call below, because switchEqMode does nothing while it is false. The
    // default mode applies until timer or setParameterValue brings the current one.
    isFilterConfigurationInitialized = true;
    switchEqMode(truncate(std::floor(mode->defaultValue + 0.5f)));
}

// The array has a fixed size, so types must not hold more than k_NumBands entries. Entries beyond
// bandCount keep their old types, but getBandTypes cuts them off.
void AM_View_GenericEQ_View::useFilterTypes(std::span<const EQFilterType> types) {
    std::copy(types.begin(), types.end(), bandTypes.begin());
    bandCount = static_cast<int>(types.size());
}

void AM_View_GenericEQ_View::switchEqMode(int id) {
    if (!isFilterConfigurationInitialized || id == currentModeId)
        return;
    AM_STD::debugLog("searching eq mode for id %d", id);
    // Searches from the back, so of several entries with the same id the latest counts.
    const auto found = std::find_if(filterConfigurations.rbegin(), filterConfigurations.rend(),
                                    [id](const FilterConfiguration& each) { return each.id == id; });
    if (found != filterConfigurations.rend()) {
        AM_STD::debugLog("found eq mode and switched");
        useFilterTypes(found->filterTypes);
    } else {
        AM_STD::debugLog("no matching filter configuration found for mode: %d. will use 6 band as fallback", id);
        useFilterTypes(getFallbackFilterTypes());
    }
    // Remembered for the fallback too; otherwise an unknown id would be searched for and logged
    // again on each tick of the timer.
    currentModeId = id;
    redraw();
}

void AM_View_GenericEQ_View::addModes(ControlMenu& menu) {
    const AM_ParamInfo* const mode = getParamInfo(getModePort());
    constexpr int mostEntries = 100;
    const int count = std::min(truncate(mode->maxValue - mode->minValue) + 1, mostEntries);
    const int first = truncate(mode->minValue);
    // A single mode is no choice and gets no entry. A range of 0 to 3 gives four entries, and each
    // keeps its own copy of value for the time it is chosen.
    for (int value = first; mode->type == AM_Param_Integer && count > 1 && value < first + count; ++value)
        menu.add(getInterface().getParameterText(mode->ParamID, static_cast<float>(value)), [this, value] {
            AM_STD::debugLog("handled perform menue is called. switching eq mode to %d", value);
            chooseMode(value);
        });
}

/// Here the parameters keep their own values.
void AM_View_GenericEQ_View::resetToModulation() {
    // Covers ports 0 to 24 and sends the view's own values once more, leaving the modulated ones
    // out of it.
    for (int port = 0; port <= getOutputPort(); ++port)
        setPortValue(port, portValues[static_cast<size_t>(port)]);
}

// --- Handles

AM_Rect AM_View_GenericEQ_View::getHandleRect(int band) const {
    const EqBand shape = getBand(band, false);
    // The area is 15% larger than the handle and has the same centre, apart from the stop at the
    // right edge: 11.5 instead of 10 at scale 1.
    const float width = k_HitFactor * k_HandleSize * scale.x, height = k_HitFactor * k_HandleSize * scale.y;
    float left = getLeft() + 2 * shape.position - width / 2;
    // Keeps the last band's handle inside the curve. At the natural width its left side stops at
    // 221 - 10 - 10 = 201, and drawHandle limits the centre to match, at 206.
    if (band == bandCount - 1)
        left = std::min(left, bounds.x - k_Margin * scale.x + bounds.width - k_HandleSize * scale.x);
    return {left, bounds.getCentre().y - height / 2 - shape.gain * scale.y, width, height};
}

AM_Rect AM_View_GenericEQ_View::getGainHandleRect() const {
    // The area keeps its 20 x 20 at any scale, so it stays easy to hit in a small picture. It
    // moves up by 2 for each unit of gain, like the triangle in drawGainHandle.
    return {bounds.x + bounds.width - k_GainHandleSize,
            getZeroLine() - k_GainHandleSize / 2 - 2 * getShownOutputGain() * scale.y, k_GainHandleSize,
            k_GainHandleSize};
}

void AM_View_GenericEQ_View::drawHandle(AM_Context& context, int band) {
    const AM_Colour* const colour = getColour(k_FirstBand + band);
    const EqBand shape = getBand(band, false);
    AM_Vec2 centre{getLeft() + 2 * shape.position, getZeroLine() - shape.gain * scale.y};
    if (band == bandCount - 1)
        centre.x = std::min(centre.x, bounds.x - k_Margin * scale.x + bounds.width - 0.5f * k_HandleSize * scale.x);
    // One scale serves both directions, so the handle stays round in a stretched picture.
    const float size = k_HandleSize * scale.y;
    context.setColour(0xFFFFFFFFu);
    context.setPaintColour(colour);
    context.fillArc(centre, 0, 0.5f * size, 0, 360);
    if (!colour)
        return;
    context.setColour(0.85f * colour->getRed(), 0.85f * colour->getGreen(), 0.85f * colour->getBlue(), 0.8f);
    context.fillArc(centre, 0.45f * size, 0.5f * size, 0, 360);
    // Moved up and left by its own radius, the highlight reaches 0.2 * 1.414 + 0.2 = 0.48 of the
    // size from the centre and so stays within the handle's 0.5.
    const float shine = 0.2f * size;
    context.setColour(1, 1, 1, 0.1f);
    context.fillArc(centre - AM_Vec2{shine, shine}, 0, shine, 0, 360);
}

void AM_View_GenericEQ_View::drawGainHandle(AM_Context& context) {
    context.setColour(0xFFFFFFFFu);
    context.setPaintColour(getColour(k_Gain));
    const float right = bounds.x + bounds.width - k_GainHandleSize * scale.x;
    // The tip's offset of 20 * 0.5 + 10 = 20 cancels k_GainHandleSize here, so the tip lies on the
    // zero line, raised by twice the gain.
    const float top = getZeroLine() - (k_GainHandleSize + 2 * getShownOutputGain()) * scale.y;
    AM_Vec2 triangle[] = {{0, 0.5f}, {1, 0}, {1, 1}};
    for (AM_Vec2& corner : triangle)
        corner = {(k_GainHandleSize * corner.x + k_Margin) * scale.x + right,
                  (k_GainHandleSize * corner.y + k_Margin) * scale.y + top};
    context.fillPolygon(triangle, 3);
}

// --- Curves

float AM_View_GenericEQ_View::getBaseline() const {
    return areFilters(getBandTypes()) ? bounds.y + bounds.height - 10 : getZeroLine();
}

// Draws whatever curve holds at the moment. Both the value and the meter line go through it, so
// each has to be drawn before the next begin, and both have the width meterLineWidth.
void AM_View_GenericEQ_View::drawLine(AM_Context& context) {
    const std::span<const AM_Vec2> points = std::as_const(curve).getPoints();
    context.drawPolyline(points.data(), static_cast<int>(points.size()), limit(meterLineWidth, 0.1f, 10), false);
}

/// Each band is filled with its own colour; the line is the sum of all.
void AM_View_GenericEQ_View::drawValueCurve(AM_Context& context) {
    const int numPoints = truncate(EqCurve::k_NumPoints * scale.x);
    const float baseline = getBaseline();
    curve.begin({getLeft(), baseline}, numPoints, scale);
    for (int band = 0; band < bandCount; ++band) {
        // Starts at height 0 so that the points hold this band's share alone, ready to be added to
        // the sum. Both curves need the same numPoints, since the loop below runs through them
        // with one index.
        bandCurve.begin({getLeft(), 0}, numPoints, scale);
        bandCurve.addFilterCurve(bandTypes[static_cast<size_t>(band)], getBand(band, false));
        const std::span<AM_Vec2> sum = curve.getPoints(), part = bandCurve.getPoints();
        for (size_t i = 0; i < sum.size(); ++i) {
            sum[i].y += part[i].y;
            // Moves the share to where it is filled: with the baseline at 58, a share of -12 puts
            // the band's edge at 46.
            part[i].y += baseline;
        }
        const AM_Colour* const colour = getColour(k_FirstBand + band);
        // Comes after the addition, so a band without a colour still counts in the line.
        if (!colour || part.empty())
            continue;
        fillPoints.assign(part.begin(), part.end());
        // Two corners on the baseline, below the last and the first point, close the area.
        fillPoints.push_back({part.back().x, baseline});
        fillPoints.push_back({part.front().x, baseline});
        context.setColour(colour->getRed(), colour->getGreen(), colour->getBlue(), limit(fillEQAlpha, 0, 1));
        context.fillPolygon(fillPoints.data(), static_cast<int>(fillPoints.size()));
    }
    context.setPaintColour(getColour(k_Value));
    drawLine(context);
}

void AM_View_GenericEQ_View::drawMeterCurve(AM_Context& context) {
    // Raises the line by the modulated output gain, 2 for each unit; the value curve leaves the
    // output gain out.
    const float output = areFilters(getBandTypes()) ? 0 : 2 * getOutputGain(true);
    curve.begin({getLeft(), getBaseline() - output}, truncate(EqCurve::k_NumPoints * scale.x), scale);
    for (int band = 0; band < bandCount; ++band)
        curve.addFilterCurve(bandTypes[static_cast<size_t>(band)], getBand(band, true));
    context.setPaintColour(getColour(k_Meter));
    drawLine(context);
}

void AM_View_GenericEQ_View::draw(AM_Context& context) {
    // Done here because the constructor runs before the mode parameter is connected.
    if (!isFilterConfigurationInitialized)
        initializeFilterConfigurations();
    const BoundsClip clip(*this, context);
    drawFrame(context);
    if (getColour(k_Value))
        drawValueCurve(context);
    if (getColour(k_Meter))
        drawMeterCurve(context);
    // The handles come after the curves so that they lie on top.
    for (int band = 0; band < bandCount; ++band)
        drawHandle(context, band);
    drawGainHandle(context);
}
