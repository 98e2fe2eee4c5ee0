/*
 * Carries what a preset text says about itself over into an NKS preset. convert() wraps the text
 * in a MetaBlock, gathers author, comment and tags from it, and takes name, vendor, device type
 * and bank chain from the caller's NKS_PresetInfo. The tags are split into lists, go through the
 * mapping and end in cleanUp(), which keeps what isNKSType() and isNKSMode() accept. The results
 * wait in local values until `info` has passed isComplete(); then the setters of NKS_Data run.
 */
#include "nks/PresetConverter.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "nks/NKS_Data.h"
#include "storage/MetaBlock.h"

#include <algorithm>

using AM_STD::debugLog;

std::string NKS_PresetConverter::getMetaValue(const char* key, const char* presetText) {
    return std::string(MetaBlock(presetText).get(key));
}

static NKS_Names splitList(std::string_view text, char delimiter, bool dropEmpty) {
    return AM_STD::stdStringVector_trimWhitespaces(AM_STD::stdString_split(std::string(text), delimiter, '\\', true),
                                                   true, dropEmpty);
}

NKS_NamePairs NKS_PresetConverter::parseCategories(const std::string& text) {
    NKS_NamePairs categories;
    for (const std::string& entry : splitList(text, ',', false)) {
        NKS_Names parts = splitList(entry, ':', false);
        if (parts.empty())
            continue;
        // Makes both indexes below valid: "Pads" becomes {"Pads", ""}, and "A:B:C" loses its third
        // part.
        parts.resize(2);
        categories.emplace_back(parts[0], parts[1]);
    }
    return categories;
}

/// Turns each CR that isn't part of a pair with an LF into an LF.
static std::string unifyLineEnds(const std::string& text) {
    std::string result = text;
    // Looks at `text` and changes `result`, so a CR already replaced isn't taken for the LF of a
    // pair: "\r\r" becomes "\n\n". At the last character, i + 1 reads the terminator that
    // std::string guarantees.
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '\r' && text[i + 1] != '\n' && (i == 0 || text[i - 1] != '\n'))
            result[i] = '\n';
    return result;
}

template <class List, class IsKnown> static void cleanUp(List& list, IsKnown isKnown) {
    // std::unique drops only neighbours that are equal, so the sort has to come first. It also
    // means that tags come out in alphabetical order, not in the mapping's.
    std::sort(list.begin(), list.end());
    list.erase(std::unique(list.begin(), list.end()), list.end());
    std::erase_if(list, [=](const auto& entry) { return !isKnown(entry); });
}

/// What browsers find a preset by.
struct BrowserTags {
    NKS_NamePairs types;
    NKS_Names modes;
};

static BrowserTags translateTags(const MetaBlock& meta, NKS_Mapping* mapping) {
    if (meta.get("Categories:").empty())
        debugLog("ALERT! NKS Preset Without Categories");
    const NKS_NamePairs categories = NKS_PresetConverter::parseCategories(std::string(meta.get("Categories:")));
    const NKS_Names features = splitList(meta.get("Features:"), ',', true);
    const NKS_Names characters = splitList(meta.get("Character:"), ',', true);

    BrowserTags tags;
    if (mapping) {
        for (const NKS_NamePair& category : categories)
            for (NKS_NamePair& type : mapping->mapTypes(category, features, characters))
                tags.types.push_back(std::move(type));
        for (const std::string& feature : features)
            for (std::string& mode : mapping->mapModes(feature, categories, characters))
                tags.modes.push_back(std::move(mode));
        cleanUp(tags.types,
                [](const NKS_NamePair& type) { return NKS_PresetConverter::isNKSType(type.first, type.second); });
        cleanUp(tags.modes, NKS_PresetConverter::isNKSMode);
    }
    // Reached without a mapping, and also when the mapping gave no type or cleanUp() dropped them
    // all.
    if (tags.types.empty())
        tags.types.emplace_back("Synth Misc", "");
    return tags;
}

static std::string getComment(const MetaBlock& meta) {
    std::string comment(meta.get("Description:"));
    if (!comment.empty())
        comment += "\n\n";
    comment += meta.get("Usage:");
    return unifyLineEnds(comment);
}

// The first bank name is required, as SoundInfoChunk::validateState() throws without one. A later
// name may be empty; convert() ends the chain there.
static bool isComplete(const NKS_PresetInfo& info) {
    return !info.name.empty() && !info.vendor.empty() && (info.deviceType == "INST" || info.deviceType == "FX") &&
           !info.bankChain.empty() && info.bankChain.size() <= 3 && !info.bankChain[0].empty();
}

bool NKS_PresetConverter::convert(NKS_Data* data, const NKS_PresetInfo& info, NKS_Mapping* mapping,
                                  const char* presetText, uint32_t stateSize) {
    if (!data) {
        debugLog("NKS_PresetConverter error, NKS_DATA pointer is NULL)");
        return false;
    }
    const MetaBlock meta(presetText);
    const std::string author(meta.get("Author:"));
    const std::string comment = getComment(meta);
    const BrowserTags tags = translateTags(meta, mapping);
    // Has to stay in front of the first setter, since nothing here takes back a partly filled
    // preset.
    if (!isComplete(info))
        return false;

    data->setSoundInfoString(&SoundInfoChunkProperty::NAME, info.name);
    data->setSoundInfoString(&SoundInfoChunkProperty::VENDOR, info.vendor);
    data->setSoundInfoString(&SoundInfoChunkProperty::DEVICE_TYPE, info.deviceType);
    for (const std::string& name : info.bankChain) {
        // Entries are appended, so a name behind a gap would move up a level: {"Product", "",
        // "Sub"} gives just "Product".
        if (name.empty())
            break;
        data->addBankChainEntry(name);
    }
    if (!author.empty())
        data->setSoundInfoString(&SoundInfoChunkProperty::AUTHOR, author);
    if (!comment.empty())
        data->setSoundInfoString(&SoundInfoChunkProperty::COMMENT, comment);
    for (const auto& [type, subtype] : tags.types) {
        if (subtype.empty())
            data->addType(type);
        else
            data->addTypeWithSubtype(type, subtype);
    }
    for (const std::string& mode : tags.modes)
        data->addMode(mode);
    data->setPluginState(presetText, stateSize);
    return true;
}
