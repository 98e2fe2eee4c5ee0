/*
 * Connects up to four envelopes to their parameters and converts between envelope units and the
 * screen. Ports 0 to 3 bring envelopes as blocks; ports 4 to 7 are play positions, which the timer
 * polls. Only the current envelope is edited: its mode word fills editMode and the snaps, and
 * storeModeWord writes them back and sends the whole block. toScreen, toTime and toLevel share one
 * graph, and setViewRange fits its time range to whole pixels per unit.
 */
#include "editor/editors/MultiStage.h"

#include "bridge/ViewInterface.h"
#include "editor/core/Overlay.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/DataBlock.h"
#include "editor/graphics/Graphic.h"
#include "foundation/ScopedValue.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string_view>

namespace {

constexpr int envelopeKinds[] = {0x504}, meterKinds[] = {AM_Param_Meter};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "MSEG1", envelopeKinds}, {1, "MSEG2", envelopeKinds}, {2, "MSEG3", envelopeKinds}, {3, "MSEG4", envelopeKinds},
    {4, "Phase1", meterKinds},   {5, "Phase2", meterKinds},   {6, "Phase3", meterKinds},   {7, "Phase4", meterKinds}};
// The play position of envelope n is on port k_FirstPhase + n.
constexpr int k_FirstPhase = 4;
constexpr const char* colourSlots[] = {"Background", "Border",    "Dot",        "Line",       "Text",
                                       "SelectDot",  "Grid",      "SelectLoop", "LoopRegion", "ShadeEnv",
                                       "LoopPoint",  "PhaseLine", "OffLine"};
constexpr const char* graphicSlots[] = {"Background", "EnvDrag0", "EnvDrag1", "EnvDrag2", "MultiEnv"};

} // namespace

const AM_ControlTypeInfo AM_View_MultiStage::typeInfo = {"MultiStage", 200, 100, k_LabelBelow,
                                                         createControlOf<AM_View_MultiStage>};

AM_View_MultiStage::AM_View_MultiStage(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("MultiStage");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
}

void AM_View_MultiStage::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.push_back({"layerOffset", &layerOffset, 0, 28, 0});
}

// --- Envelopes and their parameters

void AM_View_MultiStage::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port < k_FirstPhase && !canHoldBlock(getName(), parameter, sizeof(StageEnvelope)))
        return;
    bool isFirst = parameter && port >= 0 && port < k_FirstPhase;
    // The lowest connected envelope is shown first: 2 becomes current while 0 and 1 are empty, and
    // gives way when 0 is connected later.
    for (int before = 0; isFirst && before < port; ++before)
        isFirst = !getParamInfo(before);
    if (isFirst)
        current = port;
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_MultiStage::setParameterValue(int port, const AM_ParameterValue& value) {
    if (port < 0 || port >= k_FirstPhase)
        return; // the timer reads the play positions
    AM_ViewControl::setParameterValue(port, value);
    StageEnvelope& envelope = envelopes[static_cast<size_t>(port)];
    const AM_ParamInfo* const parameter = getParamInfo(port);
    // What comes back while sendEnvelope sends is already in the envelope, so it is not read
    // again.
    if (isSending)
        return;
    if (parameter && value.isComplex()) {
        readBlock(envelope, value);
        // Reads the current envelope, whichever port the value came for.
        readModeWord();
    } else
        AM_STD::debugLog("AM_View_MultiStage::setParameterValue ( int inNumPort, void* inValue ) value NULL\n");
}

void AM_View_MultiStage::sendEnvelope() {
    const ScopedValue sending(isSending, true);
    setPortValue(current, makeBlock(getEnvelope(), getParamInfo(current)));
}

void AM_View_MultiStage::readModeWord() {
    editMode = getEnvelope().getEditMode();
    unitSnap = getEnvelope().getUnitSnap();
    valueSnap = getEnvelope().getValueSnap();
}

void AM_View_MultiStage::storeModeWord() {
    edited().setModeWord(editMode, unitSnap, valueSnap);
    sendEnvelope();
}

void AM_View_MultiStage::chooseEnvelope(int index) {
    // An index out of range or without a parameter leaves the choice as it is; changeVisibility
    // relies on this.
    if (index < 0 || index >= k_NumEnvelopes || !getParamInfo(index))
        return;
    current = index;
    readModeWord();
}

/// On each layer of a pane it shows another envelope.
void AM_View_MultiStage::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    AM_ViewControl::changeVisibility(shows, layers, withSiblings);
    // The lowest layer bit decides: layers 32 means layer 5, and with an offset of 4 envelope 1 is
    // chosen. When hidden, any offset makes the index negative and nothing changes.
    chooseEnvelope((shows ? std::countr_zero(layers) : 0) - std::clamp(layerOffset, 0, 32));
}

void AM_View_MultiStage::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_ModuleSwitched && data)
        for (int i = 0; i < k_NumEnvelopes; ++i) {
            bool& isOn = isActive[static_cast<size_t>(i)];
            // data is the module's name as text, so the names in portTable must match those of the
            // modules.
            if (static_cast<const char*>(data) == std::string_view(portTable[i].name) && getParamInfo(i) &&
                isOn != (value != 0)) {
                isOn = value != 0;
                redraw();
            }
        }
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_View_MultiStage::timer() {
    if (selectedPoint >= 0 && dragTarget == Drag::None && !getViewMan()->getOverlays().getMenu()) {
        selectedPoint = -1; // its menu has closed
        redraw();
    }
    const AM_ParamInfo* const phase = getParamInfo(k_FirstPhase + current);
    if (!isVisible() || pointerMode == 0 || !phase)
        return;
    const float value = getInterface().getParameterValue(phase->ParamID).number();
    // Measured from the position last drawn: in coarse mode 0.5 to 0.58 is too little, 0.5 to 0.61
    // redraws.
    if (std::fabs(value - lastPhase) > (pointerMode == 1 ? 0.1f : 0.02f)) {
        lastPhase = value;
        redraw();
    }
}

// --- The view

AM_Point AM_View_MultiStage::toScreen(float time, float level) const {
    const AM_Rect graph = getGraph();
    // Level 0 is at the bottom, 1 at the top. With 16 units from 0 over 190 pixels, time 4 lies
    // 47.5 pixels from the left.
    return {(time - viewStart) / viewLength * graph.width + graph.x, graph.y + graph.height - graph.height * level};
}

float AM_View_MultiStage::toTime(float x) const {
    const AM_Rect graph = getGraph();
    return (x - graph.x) / std::max(graph.width, 1.f) * viewLength + viewStart;
}

float AM_View_MultiStage::toLevel(float y) const {
    const AM_Rect graph = getGraph();
    return (graph.height - (y - graph.y)) / std::max(graph.height, 1.f);
}

/// Every unit gets a whole number of pixels.
void AM_View_MultiStage::setViewRange(float length, float start) {
    const AM_Rect graph = getGraph();
    const float width = std::max(graph.width, 1.f), unit = width / length;
    // 190 pixels for 16 units are 11.875 each, rounded to 12, so 15.83 units are shown. A unit
    // gets at least one pixel: 500 units asked for over 190 pixels become 190. length must not be
    // 0.
    viewLength = length * unit / std::max(std::trunc(unit + 0.5f), 1.f);
    viewStart = start + (std::trunc(graph.x) - graph.x) / width * viewLength;
}

AM_Rect AM_View_MultiStage::getModeButton(int mode) const {
    // Slot 0 is the background, so mode 0 has graphic 1.
    const AM_Graphic* const graphic = getGraphic(1 + mode);
    if (!graphic)
        return {};
    const float width = graphic->getWidth(), height = graphic->getHeight();
    return {bounds.x + 10 + static_cast<float>(mode) * width, bounds.y + bounds.height - height - 3, width, height};
}
