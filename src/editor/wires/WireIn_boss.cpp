/*
 * Keeps all wires in step with two text parameters, one saying which wire follows which, the other
 * holding their colours. One wire acts as the boss for the rest: findBoss() connects the ports,
 * fills wireTable with an id for each wire and then applies the texts. Later the wires report
 * changes to the boss, which writes the texts anew, and timer() applies them again when
 * resequencePending is set. isStoring marks the boss's own writes. The table has to be built
 * before a text is read or written, since both go by its ids.
 */
#include "bridge/ViewInterface.h"
#include "editor/core/ViewMan.h"
#include "editor/wires/WireDesk.h"
#include "editor/wires/WireIn.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <utility>

static constexpr size_t k_MaxSequence = 9999; // letters: a longer text isn't applied

// --- Who is the boss

/// Asks the others. When there is none but the instrument keeps the texts, this wire becomes the boss.
void AM_View_WireIn::findBoss() {
    AM_STD::debugLog("no wire boss found!!!");
    // Stays null unless a receiver of the message writes to it.
    AM_View_WireIn* found = nullptr;
    sendMessage(0, AM_Message_FindWireBoss, 0, &found);
    if (found) {
        AM_STD::debugLog("ALERT! Wireboss was not propagated!");
        boss = found;
        return;
    }
    AM_STD::debugLog("nope, none here");
    AM_View_Interface& viewInterface = getInterface();
    const auto find = [&](std::string_view name) -> const AM_ParamInfo* {
        for (int i = 0; i < viewInterface.getNumParameters(false); ++i)
            if (const AM_ParamInfo* const parameter = viewInterface.getParameterInfo(i, false);
                parameter && name == parameter->name)
                return parameter;
        return nullptr;
    };
    const AM_ParamInfo* const sequence = find("WireSequence");
    const AM_ParamInfo* const colours = find("WireColorMap");
    // Both parameters are needed: without either, no table is built and boss stays as it was.
    if (!sequence || !colours) {
        AM_STD::debugLog("can't find wire parameters...");
        return;
    }
    connectParameterPort(Port_Sequence, sequence);
    connectParameterPort(Port_Colours, colours);
    // Has to precede reSequenceWires(), which finds the wires by the ids given out here; with an
    // empty table it would apply nothing.
    buildWireTable();
    reSequenceWires();
    AM_STD::debugLog("You, %s Wireboss is %s", getName(), boss->getName());
}

void AM_View_WireIn::buildWireTable() {
    // Starts at one for this wire, which is also registered by a direct call below, ahead of the
    // others.
    int count = 1;
    sendMessage(0, AM_Message_CountWires, k_AllWires, &count);
    wireTable.clear();
    wireTable.reserve(static_cast<size_t>(count));
    receiveMessage(this, AM_Message_RegisterWire, count, &wireTable);
    sendMessage(0, AM_Message_RegisterWire, count, &wireTable);
}

// Unsigned arithmetic, so a long text simply wraps around. "ab" gives 97 * 37 + 98 = 3687. The
// cast to signed char makes bytes above 127 count the same on platforms where char is unsigned;
// the ids in stored texts depend on that.
static uint32_t addToHash(uint32_t hash, const char* text) {
    for (; *text; ++text)
        hash = hash * 37 + static_cast<uint32_t>(static_cast<signed char>(*text));
    return hash;
}

// Writes the hash as three digits to base 62, the lowest first. "a" with an empty module hashes to
// 97, which is 35 + 1 * 62 and gives "z10"; the next attempt, 98, gives "A10". Stored texts hold
// these ids, so another formula would no longer match them.
std::string AM_View_WireIn::makeWireId(const char* parameter, const char* module, uint32_t attempt) {
    static constexpr char k_Digits[] = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    const uint32_t hash = addToHash(addToHash(0, parameter), module) + attempt;
    return {k_Digits[hash % 62], k_Digits[hash / 62 % 62], k_Digits[hash / 62 / 62 % 62]};
}

void AM_View_WireIn::registerWire(AM_View_WireIn& newBoss, std::vector<WireEntry>& table) {
    boss = &newBoss;
    const AM_ParamInfo* const parameter = getParamInfo(Port_Source);
    const AM_ObjectNameRecord* const module = parameter ? getInterface().getModule(parameter->moduleIndex) : nullptr;
    // Reads wireId by reference, so each round of the loop below tests the id just made.
    const auto isTaken = [&](const WireEntry& entry) { return entry.id == wireId; };
    // Wires with equal names get different ids by counting up, so the order of registration
    // decides who gets which. Two wires without a parameter become "000" and "100".
    uint32_t attempt = 0;
    do
        wireId = makeWireId(parameter ? parameter->name : "", module ? module->shortId : "", attempt++);
    while (std::any_of(table.begin(), table.end(), isTaken));
    table.push_back({wireId, this});
}

// Null when the id is unknown, and also when the entry is there but its wire is gone.
AM_View_WireIn* AM_View_WireIn::findWireById(std::string_view id) const {
    const auto entry = std::find_if(wireTable.begin(), wireTable.end(), [&](auto& each) { return each.id == id; });
    return entry == wireTable.end() ? nullptr : entry->wire.get();
}

void AM_View_WireIn::timer() {
    if (resequencePending)
        reSequenceWires();
    resequencePending = false; // also what that has brought about itself
    // An image belongs to the wire that still holds its job number. If the wire has changed its
    // look since, drawCached() has reset or replaced that number, so the outdated image finds no
    // owner and is dropped.
    for (WireImage& image : desk->updater.takeImages())
        for (const WireEntry& entry : wireTable)
            if (entry.wire && entry.wire->cacheNumber == image.number) {
                entry.wire->cache = std::move(image);
                entry.wire->invalidateWire();
                break;
            }
}

// --- What the wires tell the boss

void AM_View_WireIn::notifyBossAboutWireConnection(AM_View_WireIn& wire) {
    // The followers hear of the change first, so that the text stored afterwards shows what they
    // have made of it.
    for (const WireEntry& entry : wireTable)
        if (entry.wire && entry.wire.get() != &wire && entry.wire->proxy == &wire)
            entry.wire->receiveMessage(&wire, AM_Message_WireProxyMoved, 0, &wire);
    storeSequence();
}

/// Who follows the wire takes its colour.
void AM_View_WireIn::notifyBossAboutWireColourChange(AM_View_WireIn& wire) {
    if (!keepsColours())
        return;
    // Matches the wire itself and those whose proxy it is directly, not the followers of
    // followers.
    for (const WireEntry& entry : wireTable)
        if (entry.wire && (entry.wire.get() == &wire || entry.wire->proxy == &wire)) {
            entry.wire->setColourIndex(wire.colourIndex);
            colourMap.set(entry.id, std::to_string(wire.colourIndex));
        }
    storeColours();
}

void AM_View_WireIn::notifyBossAboutWireColourRemoval(AM_View_WireIn& wire) {
    AM_STD::debugLog("AM_View_WireIn::notifyBossAboutWireColourRemoval");
    if (!keepsColours())
        return;
    // The entry is missing until reSequenceWires() or, for a wire with a proxy, storeSequence()
    // puts one in again.
    colourMap.remove(wire.wireId);
    storeColours();
}

// --- The texts

/// Whether a text comes back that a drag in this editor has written.
bool AM_View_WireIn::isStoringDrag() const {
    return isStoring && desk->wireDragInProgress;
}

/// "Alo>b3X:" says that the first wire follows the second. What the parameter can't hold is left out.
void AM_View_WireIn::storeSequence() {
    // A wire without a table would otherwise overwrite the stored text with an empty one.
    if (wireTable.empty() || !keepsSequence())
        return;
    const size_t capacity = static_cast<size_t>(getParamInfo(Port_Sequence)->capacity());
    std::string text;
    for (const WireEntry& entry : wireTable) {
        if (!entry.wire || !entry.wire->proxy)
            continue;
        const std::string item = entry.id + ">" + entry.wire->proxy->wireId + ":";
        // An item goes in whole or not at all, and the text stays shorter than the capacity. At 8
        // letters an item, a capacity of 32 takes three, as 24 + 8 isn't below 32.
        if (text.size() + item.size() < capacity)
            text += item;
        if (keepsColours())
            colourMap.set(entry.id, std::to_string(entry.wire->colourIndex));
    }
    AM_STD::debugLog("%s", text);
    // Goes before the sequence, so that whoever reacts to the new sequence finds the matching
    // colours already stored.
    storeColours();
    const ScopedValue storing(isStoring, true);
    setPortValue(Port_Sequence, AM_ParameterValue(std::string_view(text)));
}

void AM_View_WireIn::storeColours() {
    if (!keepsColours())
        return;
    const size_t capacity = static_cast<size_t>(getParamInfo(Port_Colours)->capacity());
    std::string text = colourMap.serialize();
    // Cuts from the back at colons until the text is shorter than the capacity: with 6, "aa:bb:cc"
    // becomes "aa:bb". Text without a colon is emptied, so the loop ends.
    while (!text.empty() && text.size() >= capacity) {
        const size_t lastItem = text.rfind(':');
        text.resize(lastItem == std::string::npos ? 0 : lastItem);
    }
    const ScopedValue storing(isStoring, true);
    // An unchanged text isn't written, which spares a needless parameter change.
    if (getPortParameterData(Port_Colours)->text() != text)
        setPortValue(Port_Colours, AM_ParameterValue(std::string_view(text)));
}

/// Gives every wire the colour and the proxy that the texts say.
void AM_View_WireIn::reSequenceWires() {
    if (!keepsSequence())
        return;
    AM_STD::debugLog("RESEQUENCE!");
    // All wires are reset before the first item is applied, so a link that the text no longer
    // names is gone.
    for (const WireEntry& entry : wireTable) {
        if (!entry.wire)
            continue;
        // A missing or unreadable number leaves the wire its present colour.
        if (int index = 0; AM_STD::scanInt(colourMap.get(entry.id).c_str(), &index))
            entry.wire->setColourIndex(index);
        // Lets needsCacheUpdate() ask for the better picture; it is set even if the text turns out
        // too long below.
        entry.wire->sequenced = true;
        entry.wire->proxy = nullptr;
        entry.wire->updateWirePath();
    }
    if (sequenceText.size() > k_MaxSequence) {
        AM_STD::debugLog("AM_View_WireIn::reSequenceWires exceeds max length of 10kB");
        return;
    }
    // The items are views into sequenceText, which must not change while the loop runs.
    const std::string_view text = sequenceText;
    // In "Alo>b3X:" the sign is at 3 and the end at 7, so the next item starts at 8. A rest
    // without a closing colon is ignored.
    for (size_t start = 0, end; (end = text.find(':', start)) != text.npos; start = end + 1) {
        const std::string_view item = text.substr(start, end - start);
        const size_t sign = item.find('>');
        if (sign == item.npos)
            continue;
        AM_View_WireIn* const wire = findWireById(item.substr(0, sign));
        AM_View_WireIn* const leader = findWireById(item.substr(sign + 1));
        // Following makes sense only between wires of the same source, and value 0 stands for
        // none. Items that name unknown wires or differing sources are passed over.
        if (wire && leader && wire->value != 0 && wire->value == leader->value) {
            wire->setProxy(leader);
            wire->updateWirePath();
        }
    }
    if (!keepsColours())
        return;
    for (const WireEntry& entry : wireTable)
        if (entry.wire && !colourMap.hasKey(entry.id))
            colourMap.set(entry.id, std::to_string(entry.wire->colourIndex));
    storeColours();
}

/// Disconnects the wires whose chain has lost its source.
void AM_View_WireIn::removeOrphanWires() {
    // Collected first, so that no chain is walked while wires are being disconnected.
    std::vector<ControlRef<AM_View_WireIn>> orphans;
    for (const WireEntry& entry : wireTable) {
        const AM_View_WireIn* first = entry.wire.get();
        // Goes to the head of the chain. Proxies must not form a circle, or this wouldn't end.
        while (first && first->proxy)
            first = first->proxy.get();
        // If C follows B and B follows A, and A has value 0, then B and C are orphans; A itself is
        // merely unconnected.
        if (first && first != entry.wire.get() && first->value == 0)
            orphans.push_back(entry.wire);
    }
    if (!orphans.empty())
        AM_STD::debugLog("orphan wires:\n");
    for (const ControlRef<AM_View_WireIn>& wire : orphans) {
        AM_STD::debugLog("will remove orphan wire: %s\n", wire->wireId);
        wire->disconnect();
    }
}
