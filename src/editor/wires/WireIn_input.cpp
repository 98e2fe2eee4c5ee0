#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/wires/WireDesk.h"
#include "editor/wires/WireIn.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <utility>

using namespace std::chrono_literals;

static constexpr auto k_ClickTime = 250ms; // a longer press keeps the colour

// Commands of the menus: a kind of its own with the value as index, and indexes
static constexpr int k_SourceCommand = 23;
static constexpr int k_CreateSourcesCommand = 1, k_WeightCommand = 50, k_TransparencyCommand = 60;

// --- Dragging

bool AM_View_WireIn::mouseDown(AM_Point point, int modifiers) {
    desk->newWireFromInput = endDragged = false;
    pressTime = std::chrono::steady_clock::now();
    if (!getParamInfo(Port_Source))
        return false;
    if (modifiers & platform::ModifierSecondary) {
        ControlMenu menu(*this, point);
        addSourceMenuItems(menu);
        const auto addChoices = [&](const ValueNames& names, int chosen, int firstIndex) {
            menu.addSeparator();
            for (int i = 0; i < names.getCount(); ++i)
                menu.addCheck(names[static_cast<float>(i)], firstIndex + i, i == chosen);
        };
        addChoices(k_WireWeightNames, desk->style.weight, k_WeightCommand);
        addChoices(k_WireTransparencyNames, desk->style.transparency, k_TransparencyCommand);
        menu.addSeparator();
        collectPortParameters(menu);
        return menu.show();
    }
    desk->wireDragInProgress = pressed = true;
    pressedPlug = nullptr;
    if (source && (modifiers & platform::ModifierShift)) {
        AM_STD::debugLog("cloning Wire form source");
        pickNextWireColour();
        pressedPlug = source;
        return source->mouseDown(point, modifiers);
    }
    if (source) {
        source->setWireColour(getColour(k_WireColourSlot));
        startPoint = getStart()->getBounds().getCentre();
        endDragged = true;
    } else {
        desk->newWireFromInput = true;
        proxy = nullptr;
        pickNextWireColour();
        startPoint = bounds.getCentre();
        getViewMan()->addToControlOrder(this);
    }
    endPoint = point;
    return true;
}

void AM_View_WireIn::mouseDrag(AM_Point point) {
    if (pressedPlug) {
        pressedPlug->mouseDrag(point);
        return;
    }
    endPoint = point;
    updateWirePath();
}

void AM_View_WireIn::mouseUp(AM_Point point) {
    pressed = endDragged = false;
    if (const auto plug = std::exchange(pressedPlug, nullptr)) {
        plug->mouseUp(point);
        return;
    }
    if (std::exchange(desk->newWireFromInput, false))
        finishNewWire(point);
    else if (source && !bounds.contains(point))
        dropOn(dynamic_cast<AM_View_WireIn*>(getViewMan()->getRootControl()->getControlInPoint(point)));
    else if (source) {
        const bool isClick = std::chrono::steady_clock::now() - pressTime < k_ClickTime && !proxy;
        const int before = colourIndex;
        for (int i = 0; isClick && i < k_NumWireColours && colourIndex == before; ++i)
            pickNextWireColour();
        updateWirePath();
    }
    if (boss)
        boss->notifyBossAboutWireConnection(*this);
    desk->wireDragInProgress = false;
}

/// Another input gets the wire with all that follows it; without one it is cut.
void AM_View_WireIn::dropOn(AM_View_WireIn* target) {
    if (target && target->source == source) {
        AM_STD::debugLog("circular, eh?");
        target = nullptr;
    }
    if (target)
        target->connectTo(*source, colourIndex);
    sendMessage(0, AM_Message_WireProxyMoved, 0, target);
    disconnect();
}

void AM_View_WireIn::finishNewWire(AM_Point point) {
    AM_ViewControl* const target = getViewMan()->getRootControl()->getControlInPoint(point);
    if (const auto* const plug = dynamic_cast<AM_View_WireOut*>(target))
        connectTo(*plug, colourIndex);
    else if (auto* const wire = dynamic_cast<AM_View_WireIn*>(target); wire && wire->source) {
        setProxy(wire);
        connectTo(*wire->source, wire->colourIndex);
    }
    if (!source) {
        getViewMan()->removeFromControlOrder(this);
        updateWirePath();
    }
}

void AM_View_WireIn::mouseDoubleClick(AM_Point, int) {
    if (getParamInfo(Port_Source) && source)
        disconnect();
}

// --- Menus

void AM_View_WireIn::addSourceMenuItems(ControlMenu& menu) {
    static constexpr float k_MaxSources = 21; // more of them need a menu of their own
    desk->lastSourceMenuWire = this;
    const AM_ParamInfo& parameter = *getParamInfo(Port_Source);
    const int minimum = static_cast<int>(parameter.minValue);
    const auto add = [&](const std::string& name, int choice) {
        menu.addCheck(name, choice - minimum, choice == value, 0, k_SourceCommand);
    };
    if (sourceMenu) {
        for (const AM_ValueMenuEntry& entry : sourceMenu->entries)
            if (entry.name == "-")
                menu.addSeparator();
            else
                add(entry.name, entry.name == "default" ? static_cast<int>(parameter.defaultValue) : entry.value);
    } else if (parameter.maxValue - parameter.minValue < k_MaxSources)
        for (int step = sourceNames.getMinimum(); step <= sourceNames.getMaximum(); ++step)
            add(sourceNames[static_cast<float>(step)], step);
}

void AM_View_WireIn::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    if (source)
        menu.add("Create WireSource clones", k_CreateSourcesCommand);
}

bool AM_View_WireIn::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    const int kind = ControlMenu::getKind(*item), index = ControlMenu::getIndex(*item);
    const bool isOwn = kind == ControlMenu::own;
    if (code == k_EditMenu && isOwn && index == k_CreateSourcesCommand)
        createWireSources();
    if (code != k_PlayMenu)
        return AM_ViewControl::handleMenuCommand(point, code, chosen, item);

    if (kind == k_SourceCommand) {
        const AM_ParamInfo* const parameter = getParamInfo(Port_Source);
        const int newValue = index + (parameter ? static_cast<int>(parameter->minValue) : 0);
        if (newValue != value)
            setPortValue(Port_Source, static_cast<float>(newValue));
        return true;
    }
    const auto choose = [&](const char* key, const ValueNames& names, int firstIndex) {
        const std::string& name = names[static_cast<float>(index - firstIndex)];
        if (!isOwn || name.empty())
            return false;
        getViewMan()->getPreferencesStorage().setPreference(typeInfo.typeName, key, name.c_str(), 1, 1, true);
        readWireStyle();
        sendMessage(0, AM_Message_WirePrefsChanged, index, nullptr);
        return true;
    };
    return choose("WireWeight", k_WireWeightNames, k_WeightCommand) ||
           choose("WireTransparency", k_WireTransparencyNames, k_TransparencyCommand) || isOwn ||
           AM_ViewControl::handleMenuCommand(point, code, chosen, item);
}

/// Makes a plug, like that of this wire, for every source without one.
void AM_View_WireIn::createWireSources() {
    for (const std::string& name : getSourceNames()) {
        if (!source || getViewMan()->findControl(getPlugName(name)))
            continue;
        if (AM_ViewControl* const clone = source->cloneControl(false, nullptr, 0, 0)) {
            clone->setName(getPlugName(name));
            clone->setLabelText(name);
        }
    }
}
