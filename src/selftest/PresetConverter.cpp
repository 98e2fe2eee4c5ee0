/*
 * Runs the preset converter on two texts with a metadata comment and checks both what it asks of
 * the mapping and what it stores. One mock plays the mapping and the data, so the calls in either
 * direction end up in the same object. Expected entries are struck off as they arrive: an
 * unexpected or repeated one fails at once, and a missing one is found at the end of runConvert.
 */
#include "nks/PresetConverter.h"

#include "nks/NKS_Data.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>

namespace {

// Takes the list by value, so the caller's order stays as it is. Sorting both sides makes the
// comparisons independent of the order in which the converter collects names.
template <class List> List getSorted(List list) {
    std::sort(list.begin(), list.end());
    return list;
}

/// Removes the first equal entry; false when there is none.
template <class List> bool strikeOff(List& list, const typename List::value_type& value) {
    const auto entry = std::find(list.begin(), list.end(), value);
    if (entry == list.end())
        return false;
    // One entry goes per call, so a value that is delivered twice must be expected twice.
    list.erase(entry);
    return true;
}

/// Stands in for the mapping and for the data, and compares what reaches it with what it expects.
class NKS_PresetConverter_Mock : public NKS_PresetConverter, public NKS_Mapping, public NKS_Data {
public:
    // The in lists are what the mapping returns to the converter, the out lists are what must then
    // reach the data. Categories and features are kept twice: once to be struck off and once
    // sorted, as a complete copy to compare with.
    NKS_PresetConverter_Mock(const char* input, NKS_PresetInfo info, NKS_Names inModeList, NKS_Names outModeList,
                             NKS_NamePairs inTypeList, NKS_NamePairs outTypeList, NKS_NamePairs categories,
                             NKS_Names features, NKS_Names characters, std::string author, std::string comment)
        : inInput(input), inInfo(info), inModeList(inModeList), inTypeList(inTypeList), outModeList(outModeList),
          outTypeList(outTypeList), outCategoryList(categories), outFeatureList(features),
          outCategoryComp(getSorted(categories)), outFeatureComp(getSorted(features)),
          outCharacterComp(getSorted(characters)), Author(author), Comment(comment) {}

    void runConvert() {
        // The mock passes itself twice, once for each role.
        convert(this, inInfo, this, inInput.c_str(), inInput.length());
        // What is left over in these lists was expected but never arrived.
        BOOST_CHECK_EQUAL(outModeList.size(), 0u);
        BOOST_CHECK_EQUAL(outTypeList.size(), 0u);
        BOOST_CHECK_EQUAL(outCategoryList.size(), 0u);
        BOOST_CHECK_EQUAL(outFeatureList.size(), 0u);
    }

    void setSoundInfoString(const MsgPackKeyValuePairDefinition* definition, std::string value) override {
        // The definitions are told apart by their address, not by their name. One that is not
        // listed here passes without a check.
        if (definition == &SoundInfoChunkProperty::AUTHOR)
            BOOST_CHECK_EQUAL(value, Author);
        else if (definition == &SoundInfoChunkProperty::NAME)
            BOOST_CHECK_EQUAL(value, inInfo.name);
        else if (definition == &SoundInfoChunkProperty::COMMENT)
            BOOST_CHECK_EQUAL(value, Comment);
        else if (definition == &SoundInfoChunkProperty::VENDOR)
            BOOST_CHECK_EQUAL(value, inInfo.vendor);
        else if (definition == &SoundInfoChunkProperty::DEVICE_TYPE)
            BOOST_CHECK_EQUAL(value, "INST");
    }
    void addBankChainEntry(std::string name) override { receivedBankChain.push_back(name); }
    void addMode(std::string name) override {
        if (!strikeOff(outModeList, name))
            BOOST_CHECK(false);
    }
    // A type without a subtype is expected as a pair with an empty second name.
    void addType(std::string type) override { addTypeWithSubtype(type, ""); }
    void addTypeWithSubtype(std::string type, std::string subtype) override {
        if (!strikeOff(outTypeList, {type, subtype}))
            BOOST_CHECK(false);
    }
    void setPluginState(const void* inData, uint32_t) override {
        // The state must be the complete input text, metadata comment included. It is compared as
        // a C string, so the data has to end with a zero.
        BOOST_CHECK_EQUAL(static_cast<const char*>(inData), inInput);
    }

    // Expects one call for each category, together with the full lists of features and characters.
    // Each call returns the same types, so for the four categories of input1 the converter
    // receives Digital Bass four times and must add it once, because the second addition would
    // find nothing to strike off.
    NKS_NamePairs mapTypes(const NKS_NamePair& category, const NKS_Names& features,
                           const NKS_Names& characters) override {
        BOOST_CHECK(getSorted(features) == outFeatureComp);
        BOOST_CHECK(getSorted(characters) == outCharacterComp);
        const bool found = strikeOff(outCategoryList, category);
        BOOST_CHECK(found);
        return inTypeList;
    }
    // The counterpart for features, called once for each of them with all categories and
    // characters. Three features bring Monophonic three times, and again it may be added only
    // once.
    NKS_Names mapModes(const std::string& feature, const NKS_NamePairs& categories,
                       const NKS_Names& characters) override {
        BOOST_CHECK(getSorted(categories) == outCategoryComp);
        BOOST_CHECK(getSorted(characters) == outCharacterComp);
        const bool found = strikeOff(outFeatureList, feature);
        BOOST_CHECK(found);
        return inModeList;
    }

private:
    std::string inInput;
    NKS_PresetInfo inInfo;
    NKS_Names inModeList;
    NKS_NamePairs inTypeList;
    NKS_Names outModeList;
    NKS_NamePairs outTypeList;
    // Shrinks with each call of mapTypes, unlike outCategoryComp, which stays complete.
    NKS_NamePairs outCategoryList;
    NKS_Names outFeatureList;
    NKS_NamePairs outCategoryComp;
    NKS_Names outFeatureComp;
    NKS_Names outCharacterComp;
    std::string Author;
    std::string Comment;
    NKS_Names receivedBankChain;
};

// Has neither a description nor a usage, so the expected comment is empty. One category name
// contains an ampersand and a blank, which must not split it.
constexpr const char* input1 = R"(/*@meta

Author:
'Plimo Zantrok'

Categories:
'Bass:Analogue, Keys:Mallets, Drums & Percussive:Toms, Drums & Percussive:Percussion'

Features:
'Mono, Effects, Sustained'

Character:
'Aggressive, Defined & Sparse, Clean, Narrow'

*/
)";

// Some lines end with a blank.
constexpr const char* input2 = R"(/*@meta

Author:'  Plimo Zantrok   '

This should be ignored

Description:
'The Description'

Usage:
'The Usage'

Categories:
'Pads:Strings, 
Pads : Vocals,
Pad\'s : neeeh'

Features:  ' 
Slow Release, 
Sustained, 
testing espace\' <--here,

'

Character:
'Static, Constant, Soft, Rich & Phat'

*/

#AM=Sevra
#Vers=10001
#Endian=little
#nm=24
#ms=none
#ms=ModWhl
#ms=PitchW
#ms=Breath
#ms=Xpress
#ms=Gate
#ms=Velocity
#ms=Pressure )";

} // namespace

BOOST_AUTO_TEST_CASE(NKS_PresetConverter_convert) {
    const NKS_PresetInfo info = {"TestProject", "ORVI", "INST", {"Factory"}};
    NKS_PresetConverter_Mock mock(
        input1, info, {"Monophonic"}, {"Monophonic"}, {{"Bass", "Digital Bass"}}, {{"Bass", "Digital Bass"}},
        {{"Bass", "Analogue"},
         {"Keys", "Mallets"},
         {"Drums & Percussive", "Toms"},
         {"Drums & Percussive", "Percussion"}},
        {"Mono", "Effects", "Sustained"}, {"Aggressive", "Defined & Sparse", "Clean", "Narrow"}, "Plimo Zantrok", "");
    mock.runConvert();

    // The mapping now also returns a mode and a type that the converter must leave out, as the
    // shorter out lists show, while Bass with an empty subtype is kept. The author keeps the
    // blanks inside the quotes, but list entries lose theirs. An escaped quote does not end a
    // list, and its backslash stays in the name. The comma before the closing quote of the
    // features adds no entry. Description and usage are joined by an empty line. The lines after
    // the comment add no modes.
    mock = NKS_PresetConverter_Mock(
        input2, info, {"Monophonic", "DoesNotExist"}, {"Monophonic"},
        {{"Bass", "Digital Bass"}, {"Naah", "DoesNotExist"}, {"Bass", ""}}, {{"Bass", "Digital Bass"}, {"Bass", ""}},
        {{"Pads", "Strings"}, {"Pads", "Vocals"}, {"Pad\\'s", "neeeh"}},
        {"Slow Release", "Sustained", "testing espace\\' <--here"}, {"Static", "Constant", "Soft", "Rich & Phat"},
        "  Plimo Zantrok   ", "The Description\n\nThe Usage");
    mock.runConvert();
}
