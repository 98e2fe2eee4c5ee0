/*
 * Decides which parameter stands in which host slot, and under which name. init makes one entry
 * per automatable parameter with its own name and no slot, so it has to run before load. load lets
 * the lines of an optional text file claim slots first, then fills the remaining slots with the
 * remaining entries in automation order. The lookups then go from slot to entry. There are as many
 * slots as entries, and each link is kept on both sides, in the entry and in entryOfSlot.
 */
#include "parameters/CustomParamTable.h"

#include "circuit/EngineServices.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "model/FindParameter.h"
#include "model/ProcessDescription.h"
#include "storage/FileObject.h"

#include <algorithm>

using AM_STD::debugLog;

namespace {

constexpr int maxLine = 63;
constexpr std::size_t maxDisplayName = 23;
constexpr std::size_t maxShortId = 7;

} // namespace

void CustomParamTable::init(AM_EngineServices& engine) {
    entries.clear();
    for (int i = 0; i < engine.getNumParameters(true); ++i) {
        const AM_ParamInfo* info = engine.getParameterInfo(i, true);
        entries.push_back({info->ParamID, -1, std::string(info->name).substr(0, maxDisplayName)});
    }
    entryOfSlot.assign(entries.size(), -1);
}

void CustomParamTable::load(AM_EngineServices& engine) {
    readFile(engine);
    // The entry index only moves forward and can't run off the end, because every placed entry
    // takes exactly one slot. With three parameters and the third placed in slot 0 by the file,
    // slots 1 and 2 get the first and second.
    int entry = 0;
    for (int slot = 0; slot < getCount(); ++slot) {
        if (entryOfSlot[slot] >= 0)
            continue;
        while (entries[entry].slot >= 0)
            ++entry;
        place(entry, slot);
    }
}

void CustomParamTable::readFile(AM_EngineServices& engine) {
    const AM_ProcessDescription& product = *engine.getPluginDescription();
    AM_Directory folder;
    // A missing folder or file isn't an error: all slots stay free and load fills them in
    // automation order.
    if (folder.setToSpecialFolder(AM_Folder_Support, 0, product.makerName, product.fileBaseName, false))
        return;
    const std::string name = AM_STD::formatText("com.%s.%s.publicparams.txt", product.makerName, product.pluginName);
    if (!folder.exists(name))
        return;
    AM_File file;
    std::string content;
    AM_FileErr error = folder.getFile(name, file, false);
    if (!error)
        error = file.readContent(content);
    if (error) {
        debugLog("Can't load Published: %d", error);
        return;
    }
    debugLog("LOADING CUSTOM PARAMS");
    if (content.empty()) {
        debugLog("published file Size < 1");
        return;
    }
    AM_LineReader reader(content.c_str());
    int previousSlot = -1;
    for (char line[maxLine + 1]; reader.readLine(line);)
        readLine(engine, line, previousSlot);
}

void CustomParamTable::readLine(AM_EngineServices& engine, const char* line, int& previousSlot) {
    int slot = -1;
    std::string ids, displayName;
    if (AM_STD::SScanf(line, "%d:%s\"%s\" ", &slot, &ids, &displayName) < 3)
        return;
    if (slot != previousSlot + 1)
        debugLog("Out Of order: Param %d after %d", slot, previousSlot);
    // Stored before the checks below, so that the order is judged against the line before even if
    // that line is rejected. A gap or a step back is only logged, and the slot is still used.
    previousSlot = slot;
    if (!isInRange(slot))
        return;
    // The first line that claims a slot keeps it.
    if (entryOfSlot[slot] >= 0) {
        debugLog("double assignemnt to Param %d - ignored", slot);
        return;
    }

    // "VCF0:Cutoff" has its colon at 4 and splits into "VCF0" and "Cutoff". A module name of more
    // than 7 characters is refused, while a parameter name is cut after 8.
    const std::size_t colon = ids.find(':');
    if (colon == std::string::npos || colon > maxShortId)
        return;
    const std::string module = ids.substr(0, colon);
    std::string parameter = ids.substr(colon + 1);
    parameter = parameter.substr(0, std::min(parameter.find_first_of(" :"), maxShortId + 1));
    const AM_ParamInfo* info = findParameter(engine, module.c_str(), parameter.c_str());
    if (!info)
        return;
    if (!info->has(AM_ParamFlag_Automatable)) {
        debugLog("non-automatable parameter %s %s can not be assigned automation slot", module, parameter);
        return;
    }
    const auto entry = std::find_if(entries.begin(), entries.end(),
                                    [&](const Entry& candidate) { return candidate.parameter == info->ParamID; });
    // A parameter that stood in two slots would take one away from another parameter.
    if (entry == entries.end() || entry->slot >= 0)
        return;
    place(static_cast<int>(entry - entries.begin()), slot);
    entry->displayName = displayName.substr(0, maxDisplayName);
}

// Both directions have to be written together, as load and the lookups rely on their agreement.
void CustomParamTable::place(int entry, int slot) {
    entries[entry].slot = slot;
    entryOfSlot[slot] = entry;
}

bool CustomParamTable::isInRange(int slot) const {
    return slot >= 0 && slot < getCount();
}

int CustomParamTable::getInternalIDFromPublished(int slot) const {
    if (!isInRange(slot)) {
        debugLog("CustomParamTable::getInternalIDFromPublished out of bounds!");
        return 0;
    }
    return entryOfSlot[slot] < 0 ? -1 : entries[entryOfSlot[slot]].parameter;
}

std::string CustomParamTable::getNameFromPublished(int slot) const {
    if (!isInRange(slot)) {
        debugLog("CustomParamTable::getInternalIDFromPublished out of bounds!");
        return {};
    }
    return entryOfSlot[slot] < 0 ? std::string() : entries[entryOfSlot[slot]].displayName;
}
