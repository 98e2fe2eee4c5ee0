/*
 * Keeps the receiving plug of a wire in step with its parameter, the source's plug, the wire it
 * follows and its colour. A new value of the first port goes from setParameterValue to showValue,
 * which looks up the source's plug by name and updates the path. A plug that is not found is
 * looked up once more when the skin is complete. Source and colour can also be set as the
 * properties "WireUp!" and "WireColor", and that way the boss hears of them. Style and colour
 * counter are shared by all wires of the editor through the desk.
 */
#include "editor/wires/WireIn.h"

#include "editor/controls/Painting.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewMan.h"
#include "editor/wires/WireDesk.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>
#include <utility>

const AM_ControlTypeInfo AM_View_WireIn::typeInfo = {"Wire In", 24, 24, 0, createControlOf<AM_View_WireIn>};

static constexpr int k_SourceKinds[] = {AM_Param_Integer}, k_TextKinds[] = {AM_Param_Text};
static constexpr AM_ControlPortDescriptor k_Ports[] = {
    {0, "Wire Param", k_SourceKinds}, {1, "WireSeqText", k_TextKinds}, {2, "WireColourText", k_TextKinds}};
static constexpr const char* k_Colours[] = {"Ring", "Inner", "Outer", "Wire"};
static constexpr const char* k_Graphics[] = {"WirePlug"};
static constexpr int k_FirstColour = 1;

static constexpr char k_Group[] = "Wire In", k_Weight[] = "WireWeight", k_Transparency[] = "WireTransparency";

AM_View_WireIn::AM_View_WireIn(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds), desk(viewMan->share<WireDesk>()) {
    setupControl({.ports = k_Ports, .colours = k_Colours, .graphics = k_Graphics});
    setNumberedName("WireIn");
    setColourIndex(k_FirstColour);
}

// --- The source

void AM_View_WireIn::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == Port_Source) {
        // Names and menu go first, so a port that loses its parameter or gets one that is no
        // integer is left without sources, and wireUp then does nothing.
        sourceNames = {};
        sourceMenu = nullptr;
        if (parameter && parameter->type == AM_Param_Integer) {
            if (parameter->has(AM_ParamFlag_ModSourceSelector) && parameter->maxValue > 10)
                sourceMenu = findValueMenu("ModulationMenu");
            sourceNames = nameValues(*this, *parameter);
        }
    } else if (port == Port_Sequence && parameter)
        setTimerEnabled(true);
    else if (port == Port_Colours && parameter) {
        AM_STD::debugLog("wireColourMap initialized");
        colourMap.clear();
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

std::vector<std::string> AM_View_WireIn::getSourceNames() const {
    std::vector<std::string> names;
    // With a source menu the loop doesn't run, and the list stays empty.
    for (int step = sourceNames.getMinimum(); !sourceMenu && step <= sourceNames.getMaximum(); ++step)
        names.push_back(sourceNames[static_cast<float>(step)]);
    return names;
}

void AM_View_WireIn::setParameterValue(int port, const AM_ParameterValue& newValue) {
    AM_ViewControl::setParameterValue(port, newValue);
    // Adding a half before the cast rounds to the nearest step: 2.9999 gives 3, not 2.
    if (port == Port_Source)
        showValue(static_cast<int>(newValue.number() + 0.5f));
    else if (port == Port_Sequence) {
        sequenceText = newValue.text();
        if (sequenceText.empty())
            AM_STD::debugLog("empty wire sequence set");
        // While a drag is being stored, only orphans are removed; otherwise the flag puts off the
        // new sequence. The colours below set the same flag, and never clear one that is already
        // set.
        if (isStoringDrag())
            removeOrphanWires();
        else
            resequencePending = true;
    } else if (port == Port_Colours && !newValue.text().empty()) {
        colourMap.deserialize(newValue.text());
        resequencePending |= !isStoringDrag();
    }
}

void AM_View_WireIn::showValue(int newValue) {
    // Who follows a wire of another source doesn't any more, and who is back at it does again.
    if (boss && newValue != value && !desk->wireDragInProgress)
        boss->resequencePending = true;
    // The value has to be set before findSource and getProxy, which both read it, and the path
    // comes last, when source and proxy are settled.
    value = newValue;
    // A value without a plug is remembered, and viewInitialized tries it again. Value 0 means not
    // connected, so there is nothing to look for.
    sourceLookupPending = !findSource() && value != 0;
    if (source) {
        setColourIndex(colourIndex);
        getViewMan()->addToControlOrder(this);
        // Only a wire that runs straight from the source's plug gives the plug its colour; one
        // that follows another input leaves it alone.
        if (!getProxy())
            source->setWireColour(getColour(k_WireColourSlot));
    } else {
        getViewMan()->removeFromControlOrder(this);
        if (value == 0) // a source without a plug in this skin keeps its chain
            setProxy(nullptr);
    }
    updateWirePath();
    updateWiresFrom(*this);
}

bool AM_View_WireIn::findSource() {
    source = value == 0 ? nullptr : getViewMan()->findControl(getPlugName(sourceNames[static_cast<float>(value)]));
    return static_cast<bool>(source);
}

/// Whom a wire follows: the instrument need not keep it.
class AM_View_WireIn::ProxyUndo final : public AM_UndoObject {
public:
    // The constructor reads the old proxy, so the step has to be made before the proxy changes.
    explicit ProxyUndo(AM_View_WireIn& wire) : AM_UndoObject("wire"), wire(&wire), before(wire.proxy) {}

    // Answers whether there is anything to undo: not when the wire is gone or follows the same one
    // as before. Clearing proxyUndo lets the next gesture begin a step of its own.
    bool end() override {
        if (!wire)
            return false;
        wire->proxyUndo = nullptr;
        after = wire->proxy;
        return !(after == before);
    }
    void undo() override { apply(before); }
    void redo() override { apply(after); }

private:
    void apply(const ControlRef<AM_View_WireIn>& proxy) const {
        if (wire) {
            // The field is set directly, since setProxy could record another step.
            wire->proxy = proxy;
            wire->updateWirePath();
        }
    }

    ControlRef<AM_View_WireIn> wire, before, after;
};

/// Wires never follow each other in a ring: whatever is passed on along them would have no end.
void AM_View_WireIn::setProxy(AM_View_WireIn* wire) {
    // Goes along the chain from the new proxy. If B follows A and A is to follow B, the walk from
    // B arrives at A, and A is left without a proxy. Otherwise it ends at null and the new proxy
    // is taken. It reads the bare field and not getProxy(), because a proxy that is ignored while
    // the values differ counts again once they agree.
    const AM_View_WireIn* leader = wire;
    while (leader && leader != this)
        leader = leader->proxy.get();
    // One step serves the whole gesture: later changes find proxyUndo set, so undo goes back to
    // the proxy from before the first of them.
    if (getViewMan()->getGesture().isOpen() && !proxyUndo) {
        auto step = std::make_unique<ProxyUndo>(*this);
        proxyUndo = step.get();
        getViewMan()->addUndoObject(std::move(step));
    }
    proxy = leader ? nullptr : wire;
}

/// The plug that the wire is drawn from.
AM_ViewControl* AM_View_WireIn::getStart() const {
    if (AM_View_WireIn* const followed = getProxy())
        return followed;
    return source.get();
}

void AM_View_WireIn::disconnect() {
    source = nullptr;
    setProxy(nullptr);
    setPortValue(Port_Source, 0.0f);
    // The empty text makes setWireColour report the removal to the boss.
    setProperty("WireColor", 0, {});
}

void AM_View_WireIn::connectTo(const AM_View_WireOut& plug, int colour) {
    // A wire that already follows another input of this same plug keeps its proxy.
    if (!getProxy() || proxy->source.get() != &plug)
        setProxy(nullptr); // it would take the wire back
    setProperty("WireUp!", 0, plug.getName());
    setProperty("WireColor", 0, std::to_string(colour));
}

// --- Properties

bool AM_View_WireIn::setProperty(std::string_view name, int id, std::string_view text) {
    const bool isKnown = AM_ViewControl::setProperty(name, id, text);
    if (name == "colours" && id == k_WireColourSlot && getColour(id)) {
        // Colours are compared by pointer, so this finds only a slot that holds one of the six
        // wire colours themselves. With any other colour the flag stays as it was, and
        // viewInitialized may hand out the next number.
        for (int i = 0; i < k_NumWireColours; ++i)
            if (getColour(id) == pickWireColour(*getViewMan(), i)) {
                colourIndex = i;
                hasSkinColour = true;
            }
    } else if (name == "WireUp!")
        wireUp(text);
    else if (name == "WireColor")
        setWireColour(text);
    else
        return isKnown;
    return true;
}

/// Selects the source with this plug.
void AM_View_WireIn::wireUp(std::string_view plugName) {
    if (sourceNames.isEmpty())
        return;
    // The first value with this plug name is taken. A name that no value has changes nothing, but
    // the boss is told in both cases.
    for (int step = sourceNames.getMinimum(); step <= sourceNames.getMaximum(); ++step)
        if (getPlugName(sourceNames[static_cast<float>(step)]) == plugName) {
            setPortValue(Port_Source, static_cast<float>(step));
            break;
        }
    if (boss)
        boss->notifyBossAboutWireConnection(*this);
}

/// Without a number the wire has none any more.
void AM_View_WireIn::setWireColour(std::string_view number) {
    if (number.empty()) {
        if (boss)
            boss->notifyBossAboutWireColourRemoval(*this);
        else
            AM_STD::debugLog("ALERT! %s inValue is NULL for %s", getName(), "WireColor");
        return;
    }
    int index = 0;
    AM_STD::scanInt(std::string(number).c_str(), &index);
    setColourIndex(index);
    // Without a boss the wire only looks for one. With a boss it reports its colour only once it
    // has been given its place.
    if (!boss)
        findBoss();
    else if (sequenced)
        boss->notifyBossAboutWireColourChange(*this);
}

void AM_View_WireIn::setColourIndex(int number) {
    // The second modulo is for negative numbers: -1 gives (-1 + 6) % 6 = 5, and 7 gives 1.
    colourIndex = (number % k_NumWireColours + k_NumWireColours) % k_NumWireColours;
    setColour(pickWireColour(*getViewMan(), colourIndex), k_WireColourSlot);
    invalidateWire();
}

void AM_View_WireIn::pickNextWireColour() {
    setColourIndex(++desk->wireColourCounter);
    if (!source)
        return;
    source->setWireColour(getColour(k_WireColourSlot));
    // Sent as a property, so that the boss hears of it; colourIndex is already within 0 to 5 here,
    // unlike the counter.
    setProperty("WireColor", 0, std::to_string(colourIndex));
}

void AM_View_WireIn::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    WireShading& shading = desk->style.shading;
    // The rows point into the shared desk, so a change reaches the natural wires of the whole
    // editor. The values 0.05, 0.35 and 0.18 are those that WireShading starts with.
    rows.insert(rows.end(), {{"AmbientLightOffset", &shading.ambientLightOffset, 0, 1, 0.05f, 0.01f},
                             {"Roundness", &shading.roundness, 0, 1, 0.35f, 0.01f},
                             {"LightNShadow", &shading.lightAndShadow, 0, 1, 0.35f, 0.01f},
                             {"HighLight", &shading.highLight, 0, 1, 0.18f, 0.01f}});
}

// --- Preferences

static std::vector<std::string> getChoices(const ValueNames& names) {
    std::vector<std::string> choices;
    for (int i = 0; i < names.getCount(); ++i)
        choices.push_back(names[static_cast<float>(i)]);
    return choices;
}

void AM_View_WireIn::collectPreferences(std::vector<AM_PreferenceDescription>& list) {
    // "slim" and "see thru" are what a new WireStyle has, index 1 in both lists of names.
    list.push_back({k_Group, k_Weight, "slim", 1, 1, getChoices(k_WireWeightNames)});
    list.push_back({k_Group, k_Transparency, "see thru", 1, 1, getChoices(k_WireTransparencyNames)});
}

bool AM_View_WireIn::listensToPreference(const char* key) {
    return std::string_view(key) == k_Weight || std::string_view(key) == k_Transparency;
}

void AM_View_WireIn::notifyPreferenceChanged(const char*, const char*) {
    readWireStyle();
}

void AM_View_WireIn::readWireStyle() {
    const auto read = [&](const char* key, const ValueNames& names, int& choice) {
        const char* const stored = getViewMan()->getPreferencesStorage().getPreference(k_Group, key, 1);
        // A stored text that is none of the names leaves the present choice as it is.
        choice = names.find(stored ? stored : "").value_or(choice);
    };
    read(k_Weight, k_WireWeightNames, desk->style.weight);
    read(k_Transparency, k_WireTransparencyNames, desk->style.transparency);
    invalidateWire();
}

// --- Messages

void AM_View_WireIn::receiveMessage(AM_Object* sender, int message, int number, void* data) {
    AM_ViewControl::receiveMessage(sender, message, number, data);
    switch (message) {
    case AM_Message_ViewInitialized:
        viewInitialized();
        break;
    case AM_Message_CountWires:
        // All wires add to the same counter in data: with k_AllWires each one does, otherwise only
        // those whose source is the sender.
        if (number == k_AllWires || (source && source.get() == sender))
            ++*static_cast<int*>(data);
        break;
    case AM_Message_FindWireBoss: {
        auto& found = *static_cast<AM_View_WireIn**>(data);
        // The answers share the pointer in data, so it has to be null at first, and the first wire
        // that keeps something stays the boss.
        if (!keepsSequence() && !keepsColours())
            break;
        if (found)
            AM_STD::debugLog("ALERT: Multiple Wirebosses!");
        else
            found = this;
        break;
    }
    case AM_Message_RegisterWire:
        if (auto* const newBoss = dynamic_cast<AM_View_WireIn*>(sender))
            registerWire(*newBoss, *static_cast<std::vector<WireEntry>*>(data));
        break;
    case AM_Message_WireSourceMoved:
        if (source && source.get() == sender)
            sourceMoved(static_cast<const char*>(data));
        break;
    case AM_Message_WireProxyMoved:
        if (auto* const from = dynamic_cast<AM_View_WireIn*>(sender))
            proxyMoved(*from, static_cast<AM_View_WireIn*>(data));
        break;
    case AM_Message_WirePrefsChanged:
        readWireStyle();
        break;
    }
}

/// The skin is complete: every plug is there.
void AM_View_WireIn::viewInitialized() {
    if (keepsSequence())
        buildWireTable();
    const bool isStored = boss && boss->colourMap.hasKey(wireId); // the boss has seen to it
    // The shared counter moves on only for a wire that has a colour neither from the skin nor from
    // the boss. The flag is cleared in any case.
    if (!std::exchange(hasSkinColour, false) && !isStored)
        setColourIndex(++desk->wireColourCounter);
    readWireStyle();
    // The flag is cleared before the second try because showValue sets it again if the plug is
    // still missing. The inner exchange reads that answer and clears it, so no further try is left
    // waiting.
    if (std::exchange(sourceLookupPending, false)) {
        showValue(value);
        if (std::exchange(sourceLookupPending, false))
            AM_STD::debugLog("oopsie, still no Wiresource: %s - %s", getName(),
                             getPlugName(sourceNames[static_cast<float>(value)]));
    }
    reSequenceWires();
}

void AM_View_WireIn::sourceMoved(const char* plugName) {
    // No name means that the source has no new place, so the wire is taken off.
    if (!plugName) {
        disconnect();
        return;
    }
    wireUp(plugName);
    if (source)
        source->setWireColour(getColour(k_WireColourSlot));
}

/// The end of `from` has moved to another input, or nowhere: who follows it goes along.
void AM_View_WireIn::proxyMoved(AM_View_WireIn& from, AM_View_WireIn* to) {
    // When it is told that its proxy has got another source, it still has the old one.
    if (to == &from ? proxy.get() == &from : getProxy() == &from) {
        // An input that is not connected ends this wire just as no input does.
        if (!to || to->value == 0) {
            disconnect();
            return;
        }
        AM_STD::debugLog("from %s", from.getName());
        setProxy(to);
        AM_STD::debugLog("to %s", to->getName());
        if (to->source)
            wireUp(to->source->getName());
    } else if (to == this) {
        // The end was put on this input, so it takes over whom `from` follows. If that is nobody,
        // this wire runs straight from the source's plug.
        setProxy(from.getProxy());
        updateWirePath();
    }
}
