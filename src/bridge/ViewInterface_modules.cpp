// Which modules the editor shows, and the modulation matrix.

#include "bridge/EditorClient.h"
#include "bridge/ViewInterface.h"
#include "circuit/ModUsage.h"
#include "foundation/Log.h"
#include "model/Object.h"
#include "model/ParamInfo.h"

#include <bit>

using AM_STD::formatText;

// Keeps a shown flag for each module and writes the slots of the modulation matrix.
// buildValueTexts has to run before updateModuleUsage, which turns changed usage bits into module
// names through valueTexts, sets their flags and tells the controls. Likewise countModSources has
// to run before getModMatrixText, whose search for a free slot covers numMatrixRows slots. Matrix
// changes go through view_setParameter, so engine and editor both get them.
AM_ObjectNameRecord* AM_View_Interface::setConnectionFlag(int index, bool shown) {
    if (index < 0 || index >= static_cast<int>(shownModules.size()))
        return nullptr;
    shownModules[index] = shown;
    return getModule(index);
}

AM_ObjectNameRecord* AM_View_Interface::setConnectionFlag(const char* name, bool shown) {
    const AM_ObjectNameRecord* const module = findModule(name);
    return module ? setConnectionFlag(module->objectIndex, shown) : nullptr;
}

bool AM_View_Interface::hasConnectionFlag(int index) const {
    return index >= 0 && index < static_cast<int>(shownModules.size()) && shownModules[index];
}

bool AM_View_Interface::isParameterHidden(const AM_ParamInfo* parameter) const {
    return parameter && ((parameter->type == AM_Param_Integer && parameter->has(AM_ParamFlag_ModSourceSelector)) ||
                         parameter->has(AM_ParamFlag_ModulatorActivity) || parameter->ParamID == modUsageParams[0] ||
                         parameter->ParamID == modUsageParams[1]);
}

/// The names of all modulation sources, as the selectors of sources show them.
void AM_View_Interface::buildValueTexts() {
    // The search runs to the end, so the last matching selector counts. Texts are stored by value:
    // a maxValue of 10 gives 11 texts, and without a selector the list stays empty and
    // updateModuleUsage switches nothing.
    const AM_ParamInfo* selector = nullptr;
    for (int i = 0; i < getNumParameters(); ++i)
        if (const AM_ParamInfo* const info = getParameterInfo(i, false);
            info && info->type == AM_Param_Integer && info->has(AM_ParamFlag_ModSourceSelector))
            selector = info;
    valueTexts.clear();
    for (int value = 0; selector && value <= selector->maxValue; ++value)
        valueTexts.push_back(getParameterText(selector->ParamID, static_cast<float>(value)));
}

void AM_View_Interface::updateModuleUsage(bool force) {
    if (!viewMan || shownModules.empty())
        return;
    for (int word = 0; word < 2; ++word) {
        // The number's bits are flags.
        const uint32_t usage =
            modUsageParams[word] > 0 ? std::bit_cast<uint32_t>(getParameterValue(modUsageParams[word]).number()) : 0;
        // Only bits that differ from the last call are handled. From 0101 to 0110 the difference
        // is 0011: bit 0 goes off, bit 1 goes on, bit 2 is left alone. With force all bits are
        // sent again.
        const uint32_t changed = force ? ~0u : usage ^ lastModUsage[word];
        lastModUsage[word] = usage;
        for (int bit = 0; bit < k_ModUsageBits; ++bit) {
            // Text 0 has no bit, hence the 1: bit 0 of the first word belongs to text 1, and the
            // second word goes on after the last bit of the first.
            const size_t text = word * k_ModUsageBits + bit + 1;
            if (text >= valueTexts.size() || !(changed >> bit & 1))
                continue;
            const bool shown = usage >> bit & 1;
            std::string name = valueTexts[text];
            setConnectionFlag(name.c_str(), shown);
            viewMan->sendToObjects(AM_Type_Control, AM_Message_ModuleSwitched, shown, name.data());
        }
    }
}

// The modulation matrix: for each source some slots with a target and how far it goes up and down.

void AM_View_Interface::countModSources() {
    numModSources = 0;
    for (int i = 0; i < getNumParameters(); ++i)
        if (const AM_ParamInfo* const info = getParameterInfo(i, false); info && info->type == AM_Param_XYAxis)
            ++numModSources;
    constexpr int most = 16;
    numMatrixRows = 0;
    // Probes the slots of the first source, MT11, MT12 and so on, up to the first gap.
    // numMatrixRows is thus the number of slots per source.
    while (numModSources > 0 && numMatrixRows < most && findMatrixParameter("MT%d%d", 0, numMatrixRows))
        ++numMatrixRows;
}

const AM_ParamInfo* AM_View_Interface::findMatrixParameter(const char* format, int row, int slot) {
    // Callers count from 0, the names from 1: row 0 and slot 2 give MT13.
    return findParameter("PCore", formatText(format, row + 1, slot + 1).c_str());
}

int AM_View_Interface::resetModSourceCursor() {
    modSourceCursor = 0;
    return numModSources;
}

std::string AM_View_Interface::nextModSourceName() {
    const int count = getNumParameters();
    // The cursor moves before it looks, so after a reset parameter 0 comes last. With sources at 2
    // and 4 of five parameters, calls return 2, 4, then 2 again. One full round finds a sole
    // source again, and with no parameters the modulo is never reached.
    for (int i = 0; i < count; ++i) {
        modSourceCursor = (modSourceCursor + 1) % count;
        if (const AM_ParamInfo* const info = getParameterInfo(modSourceCursor, false);
            info && info->type == AM_Param_XYAxis)
            return info->name;
    }
    return "NoMeta";
}

int AM_View_Interface::getModMatrixTarget(int row, int slot) {
    const AM_ParamInfo* const target = findMatrixParameter("MT%d%d", row, slot);
    return target ? static_cast<int>(getParameterValue(target->ParamID).number()) : -1;
}

void AM_View_Interface::getModMatrixText(int row, int target, int slot) {
    constexpr int unassigned = 0xFFFF; // as menus send it
    if (target > 0 && target < unassigned && slot == -1) {
        // Going downwards leaves slot at the lowest free one. With targets 7, -1, -1, choosing 9
        // fills slot 1, while choosing 7 again clears slot 0. The break is needed because target
        // is now -1 and would match the next free slot. If all slots are taken, slot stays -1 and
        // nothing is set.
        for (int i = numMatrixRows - 1; i >= 0; --i) {
            const int present = getModMatrixTarget(row, i);
            if (present == target) {
                slot = i;
                target = -1;
                break;
            }
            if (present == -1)
                slot = i;
        }
    }
    if (target == unassigned)
        target = -1;
    const AM_ParamInfo* const assignment = slot >= 0 ? findMatrixParameter("MT%d%d", row, slot) : nullptr;
    if (!assignment)
        return;
    view_setParameter(assignment->ParamID, static_cast<float>(target));

    const AM_ParamInfo* const info = getParameterInfo(target, false);
    if (viewMan) {
        const AM_ObjectNameRecord* const module = getModule(assignment->moduleIndex);
        viewMan->showInfo(0, 1, module ? module->longName : "", assignment->name,
                          info ? formatText("%s -> %s", assignment->name, info->name)
                               : formatText("%s unassigned", assignment->name));
    }
    // The limits reach from the present value to the ends of the target. A target from 0 to 10
    // standing at 4 gets 6 up and -4 down, each within -10 to 10. Without a target they become 100
    // and -100.
    const float minimum = info ? info->minValue : -100;
    const float maximum = info ? info->maxValue : 100;
    const float present = info ? getParameterValue(target).number() : 0;
    setMatrixLimit("ML%d%d", row, slot, maximum - minimum, maximum - present);
    setMatrixLimit("MR%d%d", row, slot, maximum - minimum, minimum - present);
}

void AM_View_Interface::setMatrixLimit(const char* format, int row, int slot, float range, float value) {
    const AM_ParamInfo* const limit = findMatrixParameter(format, row, slot);
    if (!limit)
        return;
    // The range goes first, since view_setParameter limits the value to whatever range the
    // parameter has at that moment.
    setParameterRange("PCore", limit->shortName, -range, range, 0);
    view_setParameter(limit->ParamID, value);
}
