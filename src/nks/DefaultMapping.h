#pragma once

#include "nks/PresetConverter.h"

struct NKS_MappingTables;

/// The built-in mapping. It knows a wide vocabulary of categories and features and uses of it what the product's own
/// definitions accept (see AM_PresetCategories), under any of their spellings.
class NKS_DefaultMapping final : public NKS_Mapping {
public:
    /// The first mapping of a name decides for all later ones, whatever definitions they bring. Null is an empty one.
    NKS_DefaultMapping(const std::string& name, const char* categories, const char* features, const char* characters);

    NKS_NamePairs mapTypes(const NKS_NamePair& category, const NKS_Names& features,
                           const NKS_Names& characters) override;
    NKS_Names mapModes(const std::string& feature, const NKS_NamePairs& categories,
                       const NKS_Names& characters) override;

private:
    const NKS_MappingTables* tables;
};
