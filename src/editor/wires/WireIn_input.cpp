/*
 * Handles the mouse and the menus of an input. mouseDown() decides what a press means: a menu, a
 * new wire, moving the end of an existing one, or, with Shift, handing the drag to the source
 * plug. It leaves that decision in pressed, endDragged, pressedPlug and the shared desk, where
 * mouseDrag() and mouseUp() find it. mouseUp() connects, moves, cuts or recolours the wire and
 * then tells the boss.
 */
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

// --- Dragging

bool AM_View_WireIn::mouseDown(AM_Point point, int modifiers) {
    // Cleared before the early returns, so that a press that opens just a menu leaves no old drag
    // behind.
    desk->newWireFromInput = endDragged = false;
    pressTime = std::chrono::steady_clock::now();
    // The menu code below uses the parameter without a check of its own and relies on this one.
    if (!getParamInfo(Port_Source))
        return false;
    if (modifiers & platform::ModifierSecondary) {
        ControlMenu menu(*this, point);
        addSourceMenuItems(menu);
        const auto addChoices = [&](const char* key, const ValueNames& names, int chosen) {
            menu.addSeparator();
            for (int i = 0; i < names.getCount(); ++i) {
                const std::string& name = names[static_cast<float>(i)];
                // key and name are copied, because the entry runs after the loop has moved on.
                menu.addCheck(name, i == chosen, [this, key, name] {
                    getViewMan()->getPreferencesStorage().setPreference(typeInfo.typeName, key, name.c_str(), 1, 1,
                                                                        true);
                    // Has to follow the storing of the preference, which it reads back; then the
                    // other controls are told.
                    readWireStyle();
                    sendMessage(0, AM_Message_WirePrefsChanged, 0, nullptr);
                });
            }
        };
        addChoices("WireWeight", k_WireWeightNames, desk->style.weight);
        addChoices("WireTransparency", k_WireTransparencyNames, desk->style.transparency);
        menu.addSeparator();
        collectPortParameters(menu);
        return menu.show();
    }
    desk->wireDragInProgress = pressed = true;
    pressedPlug = nullptr;
    if (source && (modifiers & platform::ModifierShift)) {
        AM_STD::debugLog("cloning Wire form source");
        pickNextWireColour();
        // From here on mouseDrag() and mouseUp() pass everything on to the plug.
        pressedPlug = source;
        return source->mouseDown(point, modifiers);
    }
    if (source) {
        source->setWireColour(getColour(k_WireColourSlot));
        startPoint = getStart()->getBounds().getCentre();
        // Makes updateWirePath() use startPoint and endPoint in place of the centres of the
        // controls.
        endDragged = true;
    } else {
        desk->newWireFromInput = true;
        pickNextWireColour();
        startPoint = bounds.getCentre();
        // finishNewWire() takes it out again if the wire finds no source.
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
    // Reset first, so that the calls of updateWirePath() below lay the wire between its controls
    // again.
    pressed = endDragged = false;
    // The plug ends the drag in its own mouseUp(), including wireDragInProgress, hence the early
    // return.
    if (const auto plug = std::exchange(pressedPlug, nullptr)) {
        plug->mouseUp(point);
        return;
    }
    if (std::exchange(desk->newWireFromInput, false))
        finishNewWire(point);
    else if (source && !bounds.contains(point))
        dropOn(dynamic_cast<AM_View_WireIn*>(getViewMan()->getRootControl()->getControlInPoint(point)));
    else if (source) {
        // A wire that follows another keeps its colour on a click, since it takes that of its
        // leader.
        const bool isClick = std::chrono::steady_clock::now() - pressTime < k_ClickTime && !getProxy();
        const int before = colourIndex;
        // The next colour can be the one the wire has already, so picking is repeated until it
        // differs, at most k_NumWireColours times.
        for (int i = 0; isClick && i < k_NumWireColours && colourIndex == before; ++i)
            pickNextWireColour();
        updateWirePath();
    }
    // Comes before wireDragInProgress is cleared: the boss stores its texts here, and
    // isStoringDrag() knows by that flag that they stem from a drag.
    if (boss)
        boss->notifyBossAboutWireConnection(*this);
    desk->wireDragInProgress = false;
}

/// Another input gets the wire with all that follows it; without one it is cut.
void AM_View_WireIn::dropOn(AM_View_WireIn* target) {
    // An input that already has this source gains nothing, so the drop counts as one beside any
    // input and the wire is cut.
    if (target && target->source == source) {
        AM_STD::debugLog("circular, eh?");
        target = nullptr;
    }
    // The new connection and the message to the followers need this wire still connected, so
    // disconnect() comes last. Without a target the followers receive null.
    if (target)
        target->connectTo(*source, colourIndex);
    sendMessage(0, AM_Message_WireProxyMoved, 0, target);
    disconnect();
}

void AM_View_WireIn::finishNewWire(AM_Point point) {
    // A plug is connected directly. An input lends its source and colour and becomes the proxy;
    // one without a source, such as this wire itself, changes nothing.
    AM_ViewControl* const target = getViewMan()->getRootControl()->getControlInPoint(point);
    if (const auto* const plug = dynamic_cast<AM_View_WireOut*>(target))
        connectTo(*plug, colourIndex);
    else if (auto* const wire = dynamic_cast<AM_View_WireIn*>(target); wire && wire->source) {
        connectTo(*wire->source, wire->colourIndex);
        // Follows connectTo(), because a wire and its proxy must share a source.
        setProxy(wire);
        updateWirePath();
    }
    if (!source) {
        getViewMan()->removeFromControlOrder(this);
        updateWirePath();
    }
}

void AM_View_WireIn::mouseDoubleClick(AM_Point point, int modifiers) {
    if (getParamInfo(Port_Source) && source)
        disconnect();
    else
        AM_ViewControl::mouseDoubleClick(point, modifiers);
}

// --- Menus

void AM_View_WireIn::addSourceMenuItems(ControlMenu& menu) {
    // Without a sourceMenu, a range from 0 to 20 is listed, as 20 < 21, but one from 0 to 21
    // isn't.
    static constexpr float k_MaxSources = 21; // more of them need a menu of their own
    // Lets the context menu of an output plug list the same sources.
    desk->lastSourceMenuWire = this;
    const AM_ParamInfo& parameter = *getParamInfo(Port_Source);
    const auto add = [&](const std::string& name, int choice) {
        // The entry compares with the value at the time it is chosen, so picking the present
        // source sets nothing.
        menu.addCheck(name, choice == value, [this, choice] {
            if (choice != value)
                setPortValue(Port_Source, static_cast<float>(choice));
        });
    };
    if (sourceMenu) {
        // "-" stands for a separator, and "default" for the parameter's default value, whatever
        // value the entry has.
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
        menu.add("Create WireSource clones", [this] { createWireSources(); });
}

/// Makes a plug, like that of this wire, for every source without one.
void AM_View_WireIn::createWireSources() {
    for (const std::string& name : getSourceNames()) {
        // Compares the shortened names, so of two sources that differ only beyond the cut, the
        // second gets no plug.
        if (!source || getViewMan()->findControl(getPlugName(name)))
            continue;
        if (AM_ViewControl* const clone = source->cloneControl(false, nullptr, 0, 0)) {
            clone->setName(getPlugName(name));
            clone->setLabelText(name);
        }
    }
}
