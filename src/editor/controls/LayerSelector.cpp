/*
 * Draws one cell for each layer of the first attached pane, or for each value of the parameter
 * when no pane is attached, and lets a press choose among them. A press switches the attached
 * panes at once and then writes port 0; a value that arrives through setParameterValue switches
 * them only when the first pane shows another layer. That first pane supplies the count, the names
 * and the current layer for all the others. The preferred layer is kept by name in the preferences
 * and comes back through the same port.
 */
#include "editor/controls/LayerSelector.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {{0, "integer", kinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Text", "BackgroundHilite", "TextHilite"};
enum { k_Background, k_Border, k_Text, k_BackgroundHilite, k_TextHilite };
constexpr const char* graphicSlots[] = {"SelectorBackground", "SelectorForeGround"};

constexpr char preferenceKey[] = "default"; // in a group named like the selector
constexpr int preferenceKind = 1;

} // namespace

const AM_ControlTypeInfo AM_View_LayerSelector::typeInfo = {"LayerSelector", 200, 16, 0,
                                                            createControlOf<AM_View_LayerSelector>};

AM_View_LayerSelector::AM_View_LayerSelector(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds) {
    setNumberedName("LayerSelector");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
    setControlFlags(getControlFlags() | AM_Control_PressInEdit);
}

// --- Layers

int AM_View_LayerSelector::getValueLayer() const {
    // Rounds to the nearest layer, counted from the minimum: with a minimum of 1 a value of 2.6
    // gives floor(2.1) = 2. A value below the minimum gives a negative number, so callers check
    // the range before they use it.
    return static_cast<int>(std::floor(value - minValue + 0.5f));
}

void AM_View_LayerSelector::switchPanes(int layer) {
    for (const ControlRef<AM_ViewControl>& pane : panes)
        if (pane)
            pane->selectLayer(layer);
}

void AM_View_LayerSelector::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (parameter) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        // When both the minimum and the default are -1, that value is no layer but a request for
        // the preferred one. The minimum then becomes 0, so that value 0 is layer 0 and the names
        // made below begin there.
        defaultFromPreferences = minValue == -1 && parameter->defaultValue == -1;
        if (defaultFromPreferences)
            minValue = 0;
        valueNames = ValueNames(minValue, maxValue, [&](float entry) {
            return getInterface().getParameterText(parameter->ParamID, entry);
        });
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_LayerSelector::setParameterValue(int port, const AM_ParameterValue& newValue) {
    value = newValue.number();
    AM_ViewControl::setParameterValue(port, newValue);
    // When the preferred layer is found, it has been set through the port and the old -1 must not
    // be used any further. Otherwise -1 gives layer -1 below, which the range check rejects, and
    // the panes stay as they are.
    if (getParamInfo(0) && defaultFromPreferences && value == -1 && loadDefaultLayer())
        return;
    const AM_ViewControl* const pane = getPrimaryPane();
    // After a press the panes stand on the layer already, and the comparison with the current one
    // keeps them from being switched twice.
    if (const int layer = getValueLayer();
        pane && layer >= 0 && layer < pane->getNumLayers() && layer != pane->getCurrentLayer()) {
        AM_STD::debugLog("%s sets pane to layer %d", getName(), layer);
        switchPanes(layer);
    }
}

bool AM_View_LayerSelector::loadDefaultLayer() {
    const char* const layer = getViewMan()->getPreferencesStorage().getPreference(getName(), preferenceKey, 0);
    if (!layer)
        return false;
    AM_STD::debugLog("AM_View_LayerSelector %s set to %s", getName(), layer);
    // The temporary string lives until the call returns, so the view that setLayerByName takes of
    // it stays valid.
    return setLayerByName(std::string(layer));
}

// Stores the name and not the number, so the choice still finds its layer when the order of the
// layers changes. Without a first pane nothing is stored.
void AM_View_LayerSelector::storeDefaultLayer() {
    if (const AM_ViewControl* const pane = getPrimaryPane())
        getViewMan()->getPreferencesStorage().setPreference(
            getName(), preferenceKey, pane->getLayerName(pane->getCurrentLayer()), 0, preferenceKind, true);
}

// The first layer of that name wins when several share it. Without a first pane the loop doesn't
// run and the result is false.
bool AM_View_LayerSelector::setLayerByName(std::string_view name) {
    const AM_ViewControl* const pane = getPrimaryPane();
    for (int layer = 0; pane && layer < pane->getNumLayers(); ++layer) {
        if (name != pane->getLayerName(layer))
            continue;
        AM_STD::debugLog("%s set by name to %s", getName(), pane->getLayerName(layer));
        // The reverse of getValueLayer: layer 2 with a minimum of 1 is written as 3.
        setPortValue(0, static_cast<float>(layer) + minValue);
        return true;
    }
    return false;
}

void AM_View_LayerSelector::attachPane(AM_ViewControl* pane, int index) {
    // Places 1 to 7 are filled directly, or emptied by a null pane, but only once there is a first
    // pane. Everything else goes through the search below, so that an empty first place is filled
    // before the others: index 3 with no pane attached ends in place 0.
    if (index >= 1 && index < static_cast<int>(panes.size()) && getPrimaryPane()) {
        panes[index] = pane;
        return;
    }
    redraw();
    // Here a null pane detaches all of them, not just one.
    if (!pane) {
        panes = {};
        return;
    }
    if (const auto attached = std::find(panes.begin(), panes.end(), pane); attached != panes.end()) {
        *attached = nullptr;
        return;
    }
    const auto free = std::find_if(panes.begin(), panes.end(), [](const auto& each) { return !each; });
    // With all eight places taken the new pane is ignored.
    if (free == panes.end())
        return;
    *free = pane;
    const AM_ViewControl* const primary = getPrimaryPane();
    // A pane that joins later is brought to the layer of the parameter. The range is that of the
    // first pane, but the comparison is with the new pane's own layer.
    if (const int layer = getValueLayer();
        primary && getParamInfo(0) && layer >= 0 && layer < primary->getNumLayers() && layer != pane->getCurrentLayer())
        pane->selectLayer(layer);
}

void AM_View_LayerSelector::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    // Without the test for a sender, a message that has none would match an empty first place.
    if (message == AM_Message_LayerSwitched && sender && sender == getPrimaryPane())
        redraw();
    else if (message == AM_Message_ViewInitialized &&
             (!data || *static_cast<const int*>(data) == 0 || !getParamInfo(0)) && getPrimaryPane())
        loadDefaultLayer(); // with a parameter only for the first editor: the next ones find the layer there
    AM_ViewControl::receiveMessage(sender, message, number, data);
}

// --- What the user does

bool AM_View_LayerSelector::mouseDown(AM_Point point, int modifiers) {
    // One unit of border on each side doesn't count, so part runs from 0 to 1 across the cells
    // themselves.
    const float length = (vertical ? bounds.height : bounds.width) - 2;
    const float part = length > 0 ? (vertical ? point.y - bounds.y - 1 : point.x - bounds.x - 1) / length : 0;
    // Used when no pane gives the layer: a range of 0 to 3 and a part of 0.6 give trunc(4 * 0.6) =
    // 2. A part of 1 would give 4, which the limits at the end bring back to 3.
    float target = std::trunc((maxValue - minValue + 1) * part + minValue);
    if (const AM_ViewControl* const pane = getPrimaryPane()) {
        if (modifiers & platform::ModifierSecondary) {
            ControlMenu menu(*this, point);
            menu.add("set current as default", [this] { storeDefaultLayer(); });
            return menu.show();
        }
        const int count = pane->getNumLayers();
        const bool skips = skipSelected && count > 1;
        int layer = static_cast<int>(std::floor(part * static_cast<float>(skips ? count - 1 : count)));
        // The cells leave out the current layer, so numbers from there on move up by one. With
        // four layers, layer 1 current and a part of 0.5, floor(0.5 * 3) = 1 becomes layer 2, the
        // middle one of the cells 0, 2 and 3.
        if (skips && layer >= pane->getCurrentLayer())
            ++layer;
        if (layer >= 0 && layer < count) {
            switchPanes(layer);
            target = minValue + static_cast<float>(layer);
        }
    }
    if (getParamInfo(0))
        setPortValue(0, std::min(std::max(target, minValue), maxValue));
    return false;
}

void AM_View_LayerSelector::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    // Index -1 fits no fixed place, so choosing a pane that is attached already detaches it.
    menu.addControls("Attach Pane", AM_Message_ListLayerPanes, nullptr,
                     [this](AM_ViewControl* pane) { attachPane(pane, -1); });
    menu.addSeparator();
    menu.addSwitch("vertical", vertical);
    menu.addSwitch("skip selected", skipSelected);
}

// --- Drawing

void AM_View_LayerSelector::drawCells(AM_Context& context, int count, int current,
                                      const std::function<std::string(int)>& nameOf, bool stacked, bool skips) const {
    const AM_Colour *const border = getColour(k_Border), *const text = getColour(k_Text);
    const auto orElse = [&](int slot, const AM_Colour* other) { return getColour(slot) ? getColour(slot) : other; };
    AM_Rect cell{bounds.x + 1.5f, bounds.y + 1.5f, bounds.width - 3, bounds.height - 3};
    context.setPaintColour(border);
    context.drawRect(cell, 1);
    // Refers to the side of the cell that is divided. The outline above needs the full size and
    // has to be drawn before this shrinks it: a width of 103 gives 100 inside, and five layers
    // with one skipped give cells of 25.
    float& extent = stacked ? cell.height : cell.width;
    extent /= static_cast<float>(std::max(skips ? count - 1 : count, 1));
    for (int i = 0; i < count; i++) {
        const bool isCurrent = i == current;
        // Leaves without moving the cell on, so the next layer closes the gap, as mouseDown
        // expects.
        if (isCurrent && skips)
            continue;
        if (isCurrent) {
            context.setPaintColour(orElse(k_BackgroundHilite, border));
            context.fillRect(cell);
        }
        if (text) {
            context.setPaintColour(isCurrent ? orElse(k_TextHilite, text) : text);
            context.renderText(nameOf(i), {cell.x, cell.y - 2, cell.width, cell.height}, AM_Text_Centre, true);
        }
        context.setPaintColour(border);
        context.drawLine({cell.x, cell.y},
                         stacked ? AM_Vec2{cell.x + cell.width, cell.y} : AM_Vec2{cell.x, cell.y + cell.height}, 1);
        (stacked ? cell.y : cell.x) += extent;
    }
}

void AM_View_LayerSelector::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, k_Background, bounds);
    context.setFontSize(9);
    const AM_ViewControl* const pane = getPrimaryPane();
    // The border colour decides whether there are cells at all. A pane goes before the value
    // names.
    if (getColour(k_Border) && pane) {
        const int count = pane->getNumLayers();
        drawCells(
            context, count, pane->getCurrentLayer(), [&](int layer) { return std::string(pane->getLayerName(layer)); },
            vertical, skipSelected && count > 1);
    } else if (getColour(k_Border) && !valueNames.isEmpty()) {
        // Cells count from 0 while the names are looked up by value, hence the added minimum.
        drawCells(
            context, valueNames.getCount(), getValueLayer(),
            [&](int index) { return valueNames[static_cast<float>(valueNames.getMinimum() + index)]; }, vertical,
            false);
    }

    // The divisor is at least 1, so a single layer gives 0 and not a division by zero. Layer 2 of
    // five gives 2 / 4 = 0.5.
    const auto part = [](float at, float last) { return at / std::max(last, 1.f); };
    float position = 0.5f;
    if (pane)
        position = part(static_cast<float>(pane->getCurrentLayer()), static_cast<float>(pane->getNumLayers() - 1));
    // With a parameter its value replaces the position of the pane.
    if (getParamInfo(0))
        position = part(static_cast<float>(getValueLayer()), std::trunc(maxValue - minValue));
    paintGraphic(*this, context, 1, position);
}

// --- The skin

void AM_View_LayerSelector::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    // The number of the row is the place in panes, and setProperty gets it back as id.
    for (int i = 0; i < std::ssize(panes); ++i)
        rows.push_back({"clientpane", &panes[i], getViewMan(), {.id = i, .isEntry = true}});
    rows.insert(rows.end(), {{"skipselected", &skipSelected, false, {"no", "yes"}, {.id = 1}},
                             {"vertical", &vertical, false, {"no", "yes"}, {.id = 1}},
                             {"throughMidiLearn", &throughMidiLearn, false, {"no", "yes"}},
                             {"throughMidiLearn", &throughMidiLearn, false}});
}

bool AM_View_LayerSelector::setProperty(std::string_view name, int id, std::string_view text) {
    if (name != "clientpane" || id < 0 || id >= std::ssize(panes))
        return AM_ViewControl::setProperty(name, id, text);
    // The pane is looked up by name right now, so it has to exist before this property is set.
    AM_ViewControl* const pane = getViewMan()->findControl(text);
    if (pane)
        attachPane(pane, id);
    else
        AM_STD::debugLog("WOOOPS... %s wants clientpane %s, but it doesn't exist...\n", getName(), std::string(text));
    return pane;
}
