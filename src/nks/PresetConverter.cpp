#include "nks/PresetConverter.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "nks/NKS_Data.h"
#include "storage/MetaBlock.h"

#include <algorithm>

using AM_STD::debugLog;

std::string NKS_PresetConverter::getMetaValue(const char* key, const char* presetText) {
    const auto known = std::find(MetaBlock::keys.begin(), MetaBlock::keys.end(), key);
    if (known == MetaBlock::keys.end())
        return "";
    return std::string(MetaBlock(presetText).texts[known - MetaBlock::keys.begin()]);
}

static NKS_Names splitList(const std::string& text, char delimiter, bool dropEmpty) {
    return AM_STD::stdStringVector_trimWhitespaces(AM_STD::stdString_split(text, delimiter, '\\', true), true,
                                                   dropEmpty);
}

NKS_NamePairs NKS_PresetConverter::parseCategories(const std::string& text) {
    NKS_NamePairs categories;
    for (const std::string& entry : splitList(text, ',', false)) {
        NKS_Names parts = splitList(entry, ':', false);
        if (parts.empty())
            continue;
        parts.resize(2);
        categories.emplace_back(parts[0], parts[1]);
    }
    return categories;
}

/// Turns each CR that isn't part of a pair with an LF into an LF.
static std::string unifyLineEnds(const std::string& text) {
    std::string result = text;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '\r' && text[i + 1] != '\n' && (i == 0 || text[i - 1] != '\n'))
            result[i] = '\n';
    return result;
}

template <class List, class IsKnown> static void cleanUp(List& list, IsKnown isKnown) {
    std::sort(list.begin(), list.end());
    list.erase(std::unique(list.begin(), list.end()), list.end());
    std::erase_if(list, [=](const auto& entry) { return !isKnown(entry); });
}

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
    const std::string author = getMetaValue("Author:", presetText);
    std::string comment = getMetaValue("Description:", presetText);
    if (!comment.empty())
        comment += "\n\n";
    comment = unifyLineEnds(comment + getMetaValue("Usage:", presetText));
    const std::string categoryText = getMetaValue("Categories:", presetText);
    if (categoryText.empty())
        debugLog("ALERT! NKS Preset Without Categories");
    const NKS_NamePairs categories = parseCategories(categoryText);
    const NKS_Names features = splitList(getMetaValue("Features:", presetText), ',', true);
    const NKS_Names characters = splitList(getMetaValue("Character:", presetText), ',', true);

    NKS_NamePairs types;
    NKS_Names modes;
    if (mapping) {
        for (const NKS_NamePair& category : categories)
            for (NKS_NamePair& type : mapping->mapTypes(category, features, characters))
                types.push_back(std::move(type));
        for (const std::string& feature : features)
            for (std::string& mode : mapping->mapModes(feature, categories, characters))
                modes.push_back(std::move(mode));
        cleanUp(types, [](const NKS_NamePair& type) { return isNKSType(type.first, type.second); });
        cleanUp(modes, isNKSMode);
    }
    if (types.empty())
        types.emplace_back("Synth Misc", "");

    if (!isComplete(info))
        return false;
    data->setSoundInfoString(&SoundInfoChunkProperty::NAME, info.name);
    data->setSoundInfoString(&SoundInfoChunkProperty::VENDOR, info.vendor);
    data->setSoundInfoString(&SoundInfoChunkProperty::DEVICE_TYPE, info.deviceType);
    for (const std::string& name : info.bankChain) {
        if (name.empty())
            break;
        data->addBankChainEntry(name);
    }
    if (!author.empty())
        data->setSoundInfoString(&SoundInfoChunkProperty::AUTHOR, author);
    if (!comment.empty())
        data->setSoundInfoString(&SoundInfoChunkProperty::COMMENT, comment);
    for (const auto& [type, subtype] : types) {
        if (subtype.empty())
            data->addType(type);
        else
            data->addTypeWithSubtype(type, subtype);
    }
    for (const std::string& mode : modes)
        data->addMode(mode);
    data->setPluginState(presetText, stateSize);
    return true;
}
