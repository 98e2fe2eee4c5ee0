#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class NKS_Data;

using NKS_Names = std::vector<std::string>;
using NKS_NamePair = std::pair<std::string, std::string>; // a category or type, and what stands below it or ""
using NKS_NamePairs = std::vector<NKS_NamePair>;

/// What a preset's text doesn't say of it.
struct NKS_PresetInfo {
    std::string name;
    std::string vendor;
    std::string deviceType; // "INST" or "FX"
    NKS_Names bankChain;    // up to 3 names
};

/// Translates a maker's own words for sounds into those of NKS browsers. Answers that browsers don't know are dropped.
class NKS_Mapping {
public:
    virtual NKS_NamePairs mapTypes(const NKS_NamePair& category, const NKS_Names& features,
                                   const NKS_Names& characters) = 0;
    virtual NKS_Names mapModes(const std::string& feature, const NKS_NamePairs& categories,
                               const NKS_Names& characters) = 0;

protected:
    ~NKS_Mapping() = default;
};

/// Fills an NKS preset from a preset text and the meta block at its head.
class NKS_PresetConverter {
public:
    /// The first `stateSize` bytes of the text become the plug-in's state. Without a mapping the preset gets one
    /// general type. False when `info` isn't complete; the data is then untouched.
    static bool convert(NKS_Data* data, const NKS_PresetInfo& info, NKS_Mapping* mapping, const char* presetText,
                        uint32_t stateSize);

    // What NKS browsers know, exactly as they write it.
    static bool isNKSMode(const std::string& mode);
    static bool isNKSType(const std::string& type, const std::string& subtype);

    /// The text between the quotes behind a key such as "Author:"; its escapes stay as they are.
    static std::string getMetaValue(const char* key, const char* presetText);
    /// "Pads:Strings, Basses" as pairs.
    static NKS_NamePairs parseCategories(const std::string& text);
};
