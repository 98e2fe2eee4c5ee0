/*
 * Draws samples, a spectrum or curves as a line over a background and a scale. The timer polls the
 * ports; when a new picture is due, renderGraph() computes the trace and draws it into an image
 * that is kept between calls, so that older traces can fade out in it. draw() then lays this image
 * over the background, or draws the lines straight into the view if there is no image yet. The
 * look of the trail comes from a mode stored as a preference, which is read anew for each picture.
 */
#include "editor/controls/DataGraph.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int blockKinds[] = {AM_Param_Data}, meterKinds[] = {AM_Param_Meter}, spectrumKinds[] = {AM_Param_Complex},
              valueKinds[] = {AM_Param_Continuous};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "DataGraph Value", blockKinds},   {1, "Oscilloscope", blockKinds}, {2, "DoUpdate", meterKinds},
    {3, "Plain Spectrum", spectrumKinds}, {4, "Blur", valueKinds},         {5, "Meter Value", meterKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Value", "Value2", "Marks", "Grid"};
// The order matters beyond the table: drawDirectly() counts on from k_Value to find the colours of
// further curves.
enum { k_Background, k_Border, k_Value, k_Value2, k_Marks, k_Grid };
constexpr const char* graphicSlots[] = {"DataGraphBackground", "DataGraphAlphaMask"};
enum { k_BackGraphic, k_MaskGraphic };

constexpr char k_ModeKey[] = "Graph Mode";
constexpr int k_ModeId = 1, k_ModeType = 1;

} // namespace

const AM_ControlTypeInfo AM_View_DataGraph::typeInfo = {"DataGraph", 128, 128, 0, createControlOf<AM_View_DataGraph>};

AM_View_DataGraph::AM_View_DataGraph(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind)
    : AM_FontControl(viewMan, bounds) {
    setNumberedName(kind);
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

AM_View_DataGraph::~AM_View_DataGraph() = default;

// --- What it shows

void AM_View_DataGraph::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // computePoints() reads this port as a whole GraphSpectrum, so a parameter of another size is
    // refused. It goes on as null, which leaves the port disconnected, and findSource() can pass
    // to another source.
    if (port == k_SpectrumPort && parameter && parameter->capacity() != sizeof(GraphSpectrum)) {
        AM_STD::debugLog("AM_View_%s::connectParameterPort %s Param 3 / %s is wrong type", getControlType()->typeName,
                         getName(), parameter->name);
        trace.clear();
        parameter = nullptr;
    }
    AM_FontControl::connectParameterPort(port, parameter);
}

// Asks the interface for the present value each time; a port without a parameter gives an empty
// one.
AM_ParameterValue AM_View_DataGraph::readPort(int port) const {
    const AM_ParamInfo* const parameter = getParamInfo(port);
    return parameter ? getInterface().getParameterValue(parameter->ParamID) : AM_ParameterValue();
}

std::vector<uint8_t> AM_View_DataGraph::readSamples() const {
    const std::optional<GraphSamples> samples = readPort(k_SamplePort).record<GraphSamples>();
    // A value that does not hold a GraphSamples record gives an empty list, not an error.
    return samples ? std::vector<uint8_t>(samples->begin(), samples->end()) : std::vector<uint8_t>();
}

GraphSize AM_View_DataGraph::getSize() const {
    return {bounds.width > 0 ? bounds.width : 0, bounds.height > 0 ? bounds.height : 0};
}

float AM_View_DataGraph::getMinDb() const {
    // The limits come first in max(), so a NaN ends at the lower limit; getRangeDb() and
    // getSplit() use the same order.
    return std::min(std::max(-100.f, minDb), 10.f);
}

float AM_View_DataGraph::getRangeDb() const {
    // At least 6, so getSplit() can divide by it.
    return std::min(std::max(6.f, rangeDb), 120.f);
}

/// Where the meter's level stands in the range.
float AM_View_DataGraph::getSplit() const {
    // With a minimum of -24 and a range of 48, a level of 0 gives 24 / 48 = 0.5. Levels below -24
    // give 0, those above 24 give 1.
    return std::min(std::max(0.f, (meterLevel - getMinDb()) / getRangeDb()), 1.f);
}

/// The port of the source that is shown, -1 without one. It stays until its port is disconnected.
int AM_View_DataGraph::findSource() {
    constexpr int order[] = {k_SamplePort, k_SpectrumPort, k_CurvePort};
    // The search goes on from the last source, not from the start. If the spectrum is shown and
    // samples are connected later, the spectrum stays; once it is disconnected the curves are
    // tried next. Samples get their turn after a search that found nothing has set source back to
    // 0.
    for (; source < static_cast<int>(std::size(order)); ++source)
        if (getParamInfo(order[source]))
            return order[source];
    source = 0;
    return -1;
}

void AM_View_DataGraph::computePoints() {
    // Without a source no case fits and the trace stays as the caller left it, which is why
    // renderGraph() clears it first.
    switch (findSource()) {
    case k_SamplePort:
        traceSamples(trace, readSamples(), getSize());
        break;
    case k_SpectrumPort: {
        const std::optional<GraphSpectrum> spectrum = readPort(k_SpectrumPort).record<GraphSpectrum>();
        analyser.analyse(trace, spectrum ? &*spectrum : nullptr, getSize(), getMinDb(), getRangeDb());
        break;
    }
    case k_CurvePort:
        traceCurves(trace, readPort(k_CurvePort).bytes(), getSplit(), getSize());
        break;
    }
}

void AM_View_DataGraph::timer() {
    if (!isVisible())
        return;
    bool hasChanged = false;
    if (getParamInfo(k_MeterPort)) {
        const float level = std::clamp(readPort(k_MeterPort).number(), -140.f, 40.f);
        // Compared with the level last taken over, so slow drift adds up until it counts. A NaN
        // compares false and leaves the old level.
        hasChanged = std::fabs(level - meterLevel) > 0.00001f;
        meterLevel = hasChanged ? level : meterLevel;
    }
    // A connected update port decides alone. Otherwise the countdown does: set to 1 it passes 0
    // and is due at -1, so every second tick, and in Eco mode, set to 2, every third.
    const bool isDue = getParamInfo(k_UpdatePort) ? readPort(k_UpdatePort).number() != 0 : --renderCountdown < 0;
    if (isDue) {
        renderCountdown = mode == GraphMode_Eco ? 2 : 1;
        renderGraph();
        hasChanged |= findSource() >= 0;
    }
    if (hasChanged)
        redraw();
}

// --- The picture that is kept

void AM_View_DataGraph::prepareImage(std::unique_ptr<AM_Context>& picture, GraphSize size) const {
    const float scale = getViewMan()->getGuiScale();
    const auto toPixels = [&](float side) { return side > 0 ? std::min(side * scale, 8192.f) : 0; };
    const AM_Rect area{0, 0, toPixels(size.width), toPixels(size.height)};
    if (!picture)
        picture = getViewMan()->createOffscreenContext(area);
    picture->setSize(static_cast<int>(area.width), static_cast<int>(area.height));
    picture->setScale(scale);
}

void AM_View_DataGraph::renderGraph() {
    trace.clear();
    computePoints();
    // Nothing to show leaves the last image as it is. If there was none yet, image stays null, and
    // draw() takes the direct way.
    if (trace.count == 0)
        return;
    prepareImage(image, getSize());
    readMode();
    // The old picture fades before the new line is added, so the newest trace has its full
    // strength.
    fadeTrail(*image, mode, getParamInfo(k_SamplePort));
    drawTrace();
    // The mask goes before the border, so that it does not cut the fresh frame away.
    maskImage();
    if (const AM_Colour* const colour = getColour(k_Border)) {
        image->setPaintColour(colour); // it glows with the trace
        image->drawRect({0.5f, 0.5f, bounds.width - 1, bounds.height - 1}, 1);
    }
}

void AM_View_DataGraph::drawTrace() {
    const AM_Vec2* const points = trace.points.data();
    // trace.split is the number of points in the first colour. Without a "Value2" colour the whole
    // line keeps one.
    const int count = trace.count, split = getColour(k_Value2) ? std::min(trace.split, count) : count;
    image->setPaintColour(getColour(k_Value));
    if (split > 0)
        image->drawPolyline(points, split, 1, false);
    if (split < count - 1) {
        // With 100 points and a split of 40, the first part is points 0 to 39 and the second 39 to
        // 99. Starting at 40 would leave a gap between them.
        const int first = std::max(split - 1, 0); // both parts meet there
        image->setPaintColour(getColour(k_Value2));
        image->drawPolyline(points + first, count - first, 1, false);
    }
}

void AM_View_DataGraph::maskImage() {
    AM_Graphic* const graphic = getGraphic(k_MaskGraphic);
    if (!graphic)
        return;
    const int width = image->getWidth(), height = image->getHeight();
    // The mask is kept and drawn again just when the graphic or the size in pixels differs, as
    // this runs for each picture.
    if (!mask || maskGraphic.get() != graphic || mask->getWidth() != width || mask->getHeight() != height) {
        const AM_Rect area{0, 0, static_cast<float>(width), static_cast<float>(height)};
        mask = getViewMan()->createOffscreenContext(area);
        graphic->drawDefault(*mask, area, 1);
        maskGraphic = graphic;
    }
    image->applyMask(*mask, 1, false);
}

void AM_View_DataGraph::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // The graphic can have new content behind the same pointer, which the test in maskImage()
    // would not notice.
    if (message == AM_Message_GraphicChanged)
        mask.reset();
    AM_FontControl::receiveMessage(sender, message, value, data);
}

void AM_View_DataGraph::boundsChanged() {
    AM_FontControl::boundsChanged();
    // Rendered at once, so that the image fits the new bounds without waiting for the timer.
    renderGraph();
}

// --- Drawing

void AM_View_DataGraph::draw(AM_Context& context) {
    if (!image)
        renderGraph();
    drawBackground(context);
    // The image has its own border from renderGraph(), so this one is for the direct way.
    if (!image)
        frameWithColour(*this, context, k_Border);
    useFont(context);
    // The scale comes before the trace and so lies beneath it.
    drawScale(context);
    if (image)
        image->drawContext(context, bounds, 0);
    else
        drawDirectly(context);
}

void AM_View_DataGraph::drawBackground(AM_Context& context) {
    fillWithColour(*this, context, k_Background, bounds);
    AM_Graphic* const graphic = getGraphic(k_BackGraphic);
    // A value of 20 on the blur port gives a radius of 2. Without the port, or with 0 or less, the
    // graphic is painted unblurred.
    const float radius = getParamInfo(k_BlurPort) ? 0.1f * getValue(k_BlurPort) : 0;
    if (!graphic || !(radius > 0))
        return paintGraphic(*this, context, k_BackGraphic, 1);
    // The blur works at the graphic's own size; the result is stretched to the bounds afterwards.
    const GraphSize size{graphic->getWidth(), graphic->getHeight()};
    prepareImage(glow, size);
    // The context is used again by each call, so the last background has to go first.
    glow->clear();
    graphic->drawDefault(*glow, {0, 0, size.width, size.height}, 1);
    glow->blur(radius);
    glow->drawContext(context, bounds, 1);
}

/// Without a picture: what the first source lacks, others may have.
void AM_View_DataGraph::drawDirectly(AM_Context& context) {
    if (!getColour(k_Value))
        return;
    const float width = std::min(std::max(0.5f, lineWidth), 5.f);
    // The trace counts from the control's own corner, the context from the view's.
    const AM_Vec2 corner{bounds.x, bounds.y};
    const AM_Rect inside{0.5f, 0.5f, bounds.width - 1, bounds.height - 1};
    GraphTrace lines;
    const int length = traceCurves(lines, readPort(k_CurvePort).bytes(), getSplit(), getSize());
    // The curves lie one after another in the trace, each with length points. With a length of 64,
    // i = 63 ends the first curve, i = 64 is skipped because it would join the two, and i = 65
    // draws in the second curve's colour. Lines with an end outside the frame are left out.
    for (int i = 1; i < lines.count; ++i) {
        const int slot = k_Value + i / length; // each curve has its own colour, and the next one's behind the split
        const AM_Vec2 from = lines.points[i - 1], to = lines.points[i];
        if (i % length == 0 || !getColour(slot) || !inside.contains(from) || !inside.contains(to))
            continue;
        // From the split on, a curve takes the colour of the next slot, if there is one.
        const AM_Colour* const next = i % length < lines.split ? nullptr : getColour(slot + 1);
        context.setPaintColour(next ? next : getColour(slot));
        context.drawLine(corner + from, corner + to, width);
    }

    lines.clear();
    traceSamples(lines, readSamples(), getSize());
    for (AM_Vec2& point : lines.points)
        point = corner + point;
    context.setPaintColour(getColour(k_Value));
    context.drawPolyline(lines.points.data(), lines.count, width, false);
}

void AM_View_DataGraph::drawScale(AM_Context& context) {
    // The scale needs both a colour for its text and a connected spectrum; the grid's own colour
    // is optional.
    if (!getColour(k_Marks) || !getParamInfo(k_SpectrumPort))
        return;
    const AM_Colour* const lines = getColour(getColour(k_Grid) ? k_Grid : k_Marks);
    drawFrequencies(context, lines);
    drawDecibels(context, lines);
}

static std::string formatFrequency(float hertz) {
    const int thousands = static_cast<int>(hertz * 0.001f);
    if (hertz < 1000)
        return AM_STD::formatText("%d", static_cast<int>(hertz));
    // The decimal is cut, not rounded: for 12590, thousands is 12 and (125900 - 120000) / 1000 is
    // 5, which gives "12.5k".
    return AM_STD::formatText("%d.%dk", thousands, (static_cast<int>(hertz * 10) - thousands * 10000) / 1000);
}

void AM_View_DataGraph::drawFrequencies(AM_Context& context, const AM_Colour* lines) {
    const float baseline = bounds.y + bounds.height - std::trunc(fontSize * 0.5f), top = baseline - fontSize;
    for (const SpectrumAnalyser::Label& label : analyser.getLabels()) {
        // Written this way round, the test also drops a frequency that is NaN.
        if (!(label.frequency > 0 && label.frequency < 20000))
            continue;
        const std::string text = formatFrequency(label.frequency);
        // The text is measured in pixels of the context, the layout here is in unscaled units.
        const float width = context.getTextWidth(text) / context.getScale();
        const float x = bounds.x + static_cast<float>(label.column);
        context.setPaintColour(getColour(k_Marks));
        context.renderText(text, {x - width / 2, top + 2, width, fontSize}, AM_Text_Left, false);
        // Half a unit beside a whole one, so a line of width 1 fills one column: x = 20.3 gives
        // 20.5.
        const float centre = std::floor(x + 0.5f) + 0.5f;
        context.setPaintColour(lines);
        // A control not much higher than its text has no room for lines above the labels.
        if (top > bounds.y)
            context.drawLine({centre, bounds.y}, {centre, top}, 1);
    }
}

void AM_View_DataGraph::drawDecibels(AM_Context& context, const AM_Colour* lines) {
    constexpr int numRows = 8;
    std::string texts[numRows];
    float width = 1;
    for (int row = 0; row < numRows; ++row) {
        // A range of 48 gives steps of 6: +24 in the first row, 0 in the fifth and -18 in the
        // last.
        const float level = getRangeDb() * (0.5f - static_cast<float>(row) / numRows);
        texts[row] = AM_STD::formatText(level > 0 ? "+%d" : "%d", static_cast<int>(level));
        // The widest text sets the width for all, so that they end at the same right edge.
        width = std::max(width, context.getTextWidth(texts[row]) / context.getScale());
    }
    const float distance = std::trunc((bounds.height - std::trunc(fontSize * 0.5f)) / (numRows + 1));
    const float right = bounds.x + bounds.width;
    // Starts above the first row, so that its text is drawn in any case.
    float free = bounds.y - 1; // below the last text
    for (int row = 0; row < numRows; ++row) {
        const float top = std::trunc(bounds.y) + static_cast<float>(row) * distance;
        const float line = top + std::trunc(fontSize * 0.75f);
        context.setPaintColour(lines);
        context.drawLine({bounds.x + 2, line}, {right - 2, line}, 1);
        // Rows closer than the text is high keep their line but lose the text. With rows 6 apart
        // and a font of 10, the texts at 0, 12 and 24 are drawn, those at 6 and 18 left out.
        if (top <= free)
            continue;
        context.setPaintColour(getColour(k_Marks));
        context.renderText(texts[row], {std::trunc(right) - width - 2, top, width, fontSize}, AM_Text_Right, false);
        free = top + fontSize;
    }
}

// --- The mode: a preference that all graphs of the class share

void AM_View_DataGraph::readMode() {
    const char* const stored =
        getViewMan()->getPreferencesStorage().getPreference(getControlType()->typeName, k_ModeKey, k_ModeId);
    // A missing or unknown name leaves the mode as it is. As renderGraph() calls this, a choice
    // made in one graph reaches the others of its class with their next picture.
    if (const std::optional<int> found = stored ? k_GraphModeNames.find(stored) : std::nullopt)
        mode = static_cast<GraphMode>(*found);
}

void AM_View_DataGraph::collectPreferences(std::vector<AM_PreferenceDescription>& list) {
    AM_PreferenceDescription preference{getControlType()->typeName, k_ModeKey, "glow", k_ModeId, k_ModeType, {}};
    // The choices are the same names that readMode() looks up, so a stored choice can be found
    // again.
    for (int i = 0; i < getNumModes(); ++i)
        preference.choices.push_back(k_GraphModeNames[static_cast<float>(i)]);
    list.push_back(std::move(preference));
}

void AM_View_DataGraph::notifyPreferenceChanged(const char* key, const char*) {
    // The new mode need not be taken over here: readMode() fetches it before the next picture.
    AM_STD::debugLog("notifyPreferenceChanged %s, %s", getControlType()->typeName, key);
}

bool AM_View_DataGraph::mouseDown(AM_Point point, int modifiers) {
    if (!(modifiers & platform::ModifierSecondary)) {
        redraw();
        return false;
    }
    // Another graph of the class may have changed the preference, and the check mark should stand
    // at the present mode.
    readMode();
    ControlMenu menu(*this, point);
    for (int i = 0; i < getNumModes(); ++i) {
        const std::string& name = k_GraphModeNames[static_cast<float>(i)];
        menu.addCheck(name, i == mode, [this, i, name] {
            // Both are set: with mode alone, the next readMode() would bring the stored one back.
            mode = static_cast<GraphMode>(i);
            getViewMan()->getPreferencesStorage().setPreference(getControlType()->typeName, k_ModeKey, name.c_str(),
                                                                k_ModeId, k_ModeType, true);
        });
    }
    return menu.show();
}

// --- The skin

void AM_View_DataGraph::getProperties(PropertyRows& rows) {
    AM_FontControl::getProperties(rows);
    // The limits are those that getMinDb(), getRangeDb() and drawDirectly() apply again when they
    // use the values; change them in both places.
    rows.insert(rows.end(), {{"min dB", &minDb, -100, 10, -24, 1},
                             {"range dB", &rangeDb, 6, 120, 48, 1},
                             {"Line Width Normal", &lineWidth, 0.5f, 5, 1, 0.1f},
                             {"Line Width Thick", &thickLineWidth, 0.5f, 5, 1, 0.1f}});
}
