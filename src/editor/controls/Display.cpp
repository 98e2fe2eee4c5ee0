/*
 * Turns a parameter's value into text or a frame of a graphic, and presses, drags and wheel steps
 * into new values. connectParameterPort takes over the range and names of port 0,
 * setParameterValue stores the current value and moves the attached pane to the matching layer,
 * and drawing and input work from those fields. mouseDown chooses between menu, beam, single step
 * and drag, and mouseDrag carries on with its choice. The meter on port 1 is polled by timer
 * instead.
 */
#include "editor/controls/Display.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ValueMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int valueKinds[] = {AM_Param_Integer, AM_Param_Reference}, meterKinds[] = {AM_Param_Meter},
              targetKinds[] = {AM_Param_Continuous};
// The kind connected to port 0 decides between value menu and beam. Port 2 is what
// getBeamTargetParameter reads when a beam from another display ends here.
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "integer", valueKinds}, {1, "meter", meterKinds}, {2, "target", targetKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Text"};
enum { k_Background, k_Border, k_Text };
constexpr const char* graphicSlots[] = {"DisplayBackground", "DisplayValue"};

// Both limits are compared with maximum minus minimum, one less than the number of whole values: 0
// to 49 still opens a menu on a plain press, 0 to 50 drags.
constexpr float widestMenu = 49;       // with more steps a press drags
constexpr float widestSecondMenu = 40; // and the secondary button lists none

float toWhole(float value) {
    return std::floor(value + 0.5f);
}

const std::string* findName(const AM_ValueMenu& menu, float value) {
    for (const AM_ValueMenuEntry& entry : menu.entries)
        if (static_cast<float>(entry.value) == toWhole(value))
            return &entry.name;
    return nullptr;
}

} // namespace

const AM_ControlTypeInfo AM_View_Display::typeInfo = {"Display", 64, 12, k_LabelBelowLeft,
                                                      createControlOf<AM_View_Display>};

AM_View_Display::AM_View_Display(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_FontControl(viewMan, bounds) {
    setNumberedName("Display");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots});
}

// --- Values

int AM_View_Display::getKind() const {
    const AM_ParamInfo* const parameter = getParamInfo(0);
    return parameter ? parameter->kind() : -1;
}

void AM_View_Display::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    // Done for a null parameter as well, so that the names of the parameter before don't outlive
    // it.
    if (port == 0) {
        valueNames = {};
        valueMenu = nullptr;
    }
    if (port == 0 && parameter && parameter->kind() == AM_Param_Integer) {
        minValue = parameter->minValue;
        maxValue = parameter->maxValue;
        defaultValue = parameter->defaultValue;
        if (parameter->has(AM_ParamFlag_ModSourceSelector) && maxValue > 10)
            valueMenu = findValueMenu("ModulationMenu");
        // Still null both when no menu was asked for and when the search found none. The names are
        // the fallback, so menu and names are never set together.
        if (!valueMenu)
            valueNames = nameValues(*this, *parameter);
    } else if (port == 1 && parameter) {
        meterMin = parameter->minValue;
        meterMax = parameter->maxValue;
        meterValue = 0;
        setTimerEnabled(true);
    }
    AM_FontControl::connectParameterPort(port, parameter);
}

void AM_View_Display::switchClientPane(int layer) {
    AM_ViewControl* const pane = clientPane.get();
    // Returns for the layer already shown too, so the message below goes out only after a real
    // change. A value without a layer of its own leaves the pane as it is.
    if (!pane || layer < 0 || layer >= pane->getNumLayers() || layer == pane->getCurrentLayer())
        return;
    pane->selectLayer(layer);
    sendMessage(0, AM_Message_MidiAssignChanged, 0, nullptr);
}

void AM_View_Display::setParameterValue(int port, const AM_ParameterValue& newValue) {
    AM_FontControl::setParameterValue(port, newValue);
    if (port != 0)
        return;
    currentValue = newValue.number();
    // Layers count from 0, so the minimum is taken off: with a minimum of 1 the value 3 gives 2.5,
    // cut to layer 2.
    switchClientPane(static_cast<int>(currentValue - minValue + 0.5f));
}

void AM_View_Display::setPortValue(int port, const AM_ParameterValue& newValue) {
    AM_FontControl::setPortValue(port, newValue);
    const AM_ParamInfo* const parameter = getParamInfo(0);
    if (!parameter)
        return;
    std::string text;
    if (!valueNames.isEmpty())
        text = valueNames[toWhole(currentValue)];
    else if (valueMenu)
        text = getValueText();
    else if (AM_ValueToStringObject* const generic = getViewMan()->getValueToString("generic");
             generic && parameter->kind() == AM_Param_Reference)
        text = generic->valueToString(getViewMan(), parameter, currentValue);
    else
        text = AM_STD::formatText("%d", static_cast<int>(toWhole(currentValue)));
    showValueText(*this, 0, text);
}

std::string AM_View_Display::getValueText() const {
    if (valueMenu) {
        const std::string* const name = findName(*valueMenu, currentValue);
        return name ? *name : "n/a";
    }
    // The fraction is cut counting from the minimum, which goes downwards for negative values too:
    // with a minimum of -2, -0.5 gives trunc(1.5) - 2 = -1.
    if (getKind() != AM_Param_Reference)
        return valueNames[std::trunc(currentValue - minValue) + minValue];
    const AM_ParamInfo* const target = getInterface().getParameterInfo(static_cast<int>(currentValue), false);
    if (currentValue == -1 || !target)
        return "none";
    const AM_ObjectNameRecord* const module = getInterface().getModule(target->moduleIndex);
    return AM_STD::formatText("%s: %s", module ? module->shortId : "", target->name);
}

void AM_View_Display::timer() {
    const AM_ParamInfo* const meter = getParamInfo(1);
    if (!meter || !isVisible())
        return;
    if (const float newValue = getInterface().getParameterValue(meter->ParamID).number(); newValue != meterValue) {
        meterValue = newValue;
        redraw();
    }
}

// --- What the user does

void AM_View_Display::stepToNext() {
    setPortValue(0, currentValue + 1 > maxValue ? minValue : currentValue + 1);
}

bool AM_View_Display::mouseDown(AM_Point point, int modifiers) {
    const AM_ParamInfo* const parameter = getParamInfo(0);
    if (!parameter || parameter->minValue == parameter->maxValue)
        return false;
    const bool isTarget = getKind() == AM_Param_Reference;
    if (modifiers & platform::ModifierSecondary)
        return isTarget ? showTargetMenu(point) : showValueMenu(point, iterate || getRange() < widestSecondMenu, true);
    if (isTarget) {
        beginBeam(point);
    } else if (iterate) {
        stepToNext();
    } else if (getRange() > widestMenu) {
        pointer = point;
        dragMode = true;
    } else {
        return showValueMenu(point, true, false);
    }
    return true;
}

void AM_View_Display::mouseDrag(AM_Point point) {
    if (assigningTarget) {
        dragBeam(point);
    } else if (dragMode) {
        float unitsPerStep = 1;
        if (normedMouseTravel != 0) {
            const float height = getViewMan()->getRootControl()->getBounds().height;
            // A setting of 50 with a height of 800 and a range of 100 gives 0.5 * 800 / 100 = 4
            // units of travel for one step.
            unitsPerStep = static_cast<float>(normedMouseTravel) * 0.01f * height / getRange();
        }
        // With 4 units per step, 10 units of travel make trunc(2.5) = 2 steps, and the 2 units
        // left over stay in pointer for the next call. Travel beyond the limits of the value is
        // used up as well, so turning back takes effect at once.
        if (const float steps = std::trunc((pointer.y - point.y) / unitsPerStep); steps != 0) {
            pointer.y -= steps * unitsPerStep; // small moves add up
            setPortValue(0, std::min(std::max(currentValue + steps, minValue), maxValue));
        }
    } else if (iterate) {
        copyToSibling(point);
    }
}

/// Dragging over displays of the same kind gives them this one's value.
void AM_View_Display::copyToSibling(AM_Point point) {
    AM_ViewControl* const parent = getParentControl();
    AM_ViewControl* const other = parent ? parent->getControlInPoint(point) : nullptr;
    // The type of the other control isn't compared: parent and size have to match here, then range
    // and first letter of the short name below.
    if (!other || other == this || other->getParentControl() != parent || other->getNumPorts() == 0 ||
        other->getBounds().width != bounds.width || other->getBounds().height != bounds.height)
        return;
    const AM_ParamInfo *const theirs = other->getParamInfo(0), *const ours = getParamInfo(0);
    if (theirs && ours && theirs->minValue == ours->minValue && theirs->maxValue == ours->maxValue &&
        theirs->shortName[0] == ours->shortName[0])
        other->setPortValue(0, currentValue);
}

void AM_View_Display::mouseUp(AM_Point) {
    if (assigningTarget)
        endBeam();
}

void AM_View_Display::mouseDoubleClick(AM_Point, int) {
    if (getKind() != AM_Param_Integer)
        return;
    // With iterate the second click steps on like the first. dragMode is still set from the press,
    // as mouseUp leaves it alone, and then the default comes back.
    if (iterate)
        stepToNext();
    else if (dragMode)
        setPortValue(0, toWhole(defaultValue));
}

void AM_View_Display::mouseWheel(int steps, int) {
    const AM_ParamInfo* const parameter = getParamInfo(0);
    // getKind gives -1 without a parameter, so testing it first keeps a null parameter from being
    // dereferenced.
    if (getKind() != AM_Param_Integer || parameter->has(AM_ParamFlag_ListStyle))
        return;
    float target = currentValue + static_cast<float>(std::clamp(steps, -1, 1));
    // The values in a menu may have gaps, so the neighbouring entry decides and not the next
    // number. Without a neighbour nothing changes.
    if (valueMenu) {
        const int current = static_cast<int>(toWhole(currentValue));
        const AM_ValueMenuEntry* const entry =
            steps >= 1 ? getNextMenuEntry(*valueMenu, current) : getPreviousMenuEntry(*valueMenu, current);
        if (!entry)
            return;
        target = static_cast<float>(entry->value);
    }
    target = std::min(std::max(target, minValue), maxValue);
    if (target != currentValue)
        setPortValue(0, target);
}

// --- Drawing

void AM_View_Display::draw(AM_Context& context) {
    if (invisibleDefault && toWhole(currentValue) == defaultValue)
        return;
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border);
    // A connected meter takes this graphic over from the value. Either way the text is left out.
    if (getGraphic(1)) {
        paintGraphic(*this, context, 1,
                     getParamInfo(1) ? normalise(meterValue, meterMin, meterMax)
                                     : normalise(currentValue, minValue, maxValue));
        return;
    }
    if (!getParamInfo(0))
        return;
    useFont(context);
    setTextColour(*this, context, k_Text);
    context.renderText(getValueText(), getTextRect(), alignment, verticalAlignment);
}

// --- The skin

void AM_View_Display::getProperties(PropertyRows& rows) {
    AM_FontControl::getProperties(rows);
    constexpr SwitchWords words = {"no", "yes"};
    constexpr SkinLine switchedOn{.id = 1, .neverClears = true};
    rows.insert(rows.end(), {{"Value Menu upside down", &menuUpsideDown, false},
                             {"Sort Menu alphabetically", &sortMenu, false},
                             {"normedMouseTravel", &normedMouseTravel, 0, 100, 0, 1},
                             {"clientpane", &clientPane, getViewMan(), {.id = 1}},
                             {"iterate", &iterate, false, words, switchedOn},
                             {"invisibleDefault", &invisibleDefault, false, words, switchedOn}});
}

bool AM_View_Display::setProperty(std::string_view name, int id, std::string_view text) {
    const bool isKnown = AM_FontControl::setProperty(name, id, text);
    // The base has to run first, as clientPane is read here the way it leaves it. The value may
    // have arrived before the pane, so the layer is chosen now and not at the next change.
    if (name == "clientpane" && clientPane && getParamInfo(0))
        switchClientPane(static_cast<int>(currentValue - minValue + 0.5f));
    return isKnown;
}
