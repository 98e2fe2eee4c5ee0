/*
 * Checks the step from a preset's text and a few given facts to NKS data: which quoted values are
 * found behind @meta, which incomplete facts are refused, and how categories and features turn
 * into types and modes. The local convert supplies complete facts by default, so a case can vary
 * one thing at a time. The last case first asks the default mapping directly and then passes it to
 * a conversion.
 */
#include "nks/DefaultMapping.h"
#include "nks/NKS_Data.h"

#include <boost/test/unit_test.hpp>

#include <cstring>

namespace {

bool convert(NKS_Data& data, const char* text, NKS_PresetInfo info = {"Lead", "Maker", "INST", {"Bank"}},
             NKS_Mapping* mapping = nullptr) {
    return NKS_PresetConverter::convert(&data, info, mapping, text, std::strlen(text));
}

} // namespace

BOOST_AUTO_TEST_CASE(meta_values) {
    // An empty value means that no comment is set; the conversion succeeds nevertheless. In the
    // last line a lone carriage return becomes a line feed, but one beside a line feed stays as it
    // is.
    const struct {
        const char *text, *value;
    } cases[] = {
        {"Usage: 'before'", ""},
        {"@meta Usage: 'x'", "x"},
        {"@meta Usage:\r\n\t\xc2\xa0'x'", "x"}, // also behind a no-break space
        {"@meta Usage: x 'y'", ""},
        {"@meta Usage: 'open", ""},
        {"@meta Usage: 'open\\'", ""},
        {"@meta Usage: ", ""},
        {"@meta Author:'Usage:\\'no\\'' Usage:'x'", "x"}, // a key in another text is none
        {"/*@meta Author:'x' */ <? print(\"Usage:'no'\") ?>", ""},
        {"@meta Usage:'a\rb\r\rc\r\nd\n\re\r'", "a\nb\n\nc\r\nd\n\re\n"},
    };
    for (const auto& c : cases) {
        NKS_Data data;
        BOOST_REQUIRE(convert(data, c.text));
        const MsgPackKeyValuePair* comment = data.soundInfo.findProperty(&SoundInfoChunkProperty::COMMENT);
        BOOST_TEST((comment ? comment->stringValue : "") == c.value);
        // Without categories in the text and without a mapping, the type falls back to Synth Misc.
        BOOST_TEST(data.toString().starts_with("bankChain: 0 Bank\ntypes: Synth Misc\n"));
        BOOST_TEST(data.pluginState == c.text);
    }
}

BOOST_AUTO_TEST_CASE(incomplete_information_is_refused) {
    // One to three banks are accepted and the first must have a name, while a gap in the middle is
    // allowed.
    const struct {
        NKS_PresetInfo info;
        bool isAccepted;
    } cases[] = {
        {{"", "Maker", "INST", {"Bank"}}, false},        {{"Lead", "", "INST", {"Bank"}}, false},
        {{"Lead", "Maker", "inst", {"Bank"}}, false},    {{"Lead", "Maker", "FX", {}}, false},
        {{"Lead", "Maker", "FX", {"", "Bank"}}, false},  {{"Lead", "Maker", "FX", {"a", "b", "c", "d"}}, false},
        {{"Lead", "Maker", "FX", {"a", "", "c"}}, true},
    };
    for (const auto& c : cases) {
        NKS_Data data;
        BOOST_TEST(convert(data, "@meta", c.info) == c.isAccepted);
        // The bool counts as 0 or 1 here: one bank chain after success, none after a refusal,
        // which must not leave half-filled data behind.
        BOOST_TEST(data.soundInfo.getBankChain()->size() == c.isAccepted);
        BOOST_TEST(data.pluginState == (c.isAccepted ? "@meta" : ""));
    }
    // cases[6] is the accepted one, so the null data alone causes the refusal.
    BOOST_TEST(!NKS_PresetConverter::convert(nullptr, cases[6].info, nullptr, "", 0));
}

BOOST_AUTO_TEST_CASE(default_mapping_follows_the_definitions) {
    const char* categories = "Basses/Bass:Analogue|Leads:Synth";
    const char* features = "Mono/Single|Sustained|Effects";
    NKS_DefaultMapping mapping("mapping test", categories, features, nullptr);
    NKS_DefaultMapping second("mapping test", nullptr, nullptr, nullptr); // shares the tables of the first
    // The tables go by the name in the first argument: another name without definitions finds
    // nothing.
    NKS_DefaultMapping empty("empty mapping test", nullptr, nullptr, nullptr);
    const NKS_NamePair soft = {"Synth Lead", "Soft Lead"}, classic = {"Synth Misc", "Classic Synth"};
    const NKS_NamePair mono = {"Synth Lead", "Classic Mono Lead"}, poly = {"Synth Lead", "Classic Poly Lead"};
    // Bass stands behind the slash in Basses/Bass, so the second spelling has to be found too.
    BOOST_TEST((second.mapTypes({"Bass", "Analogue"}, {}, {}) == NKS_NamePairs{{"Bass", "Analog Bass"}}));
    BOOST_TEST((mapping.mapTypes({"Leads", "Synth"}, {"Mono"}, {}) == NKS_NamePairs{classic, soft, mono}));
    BOOST_TEST((mapping.mapTypes({"Leads", "Synth"}, {"Single"}, {}) == NKS_NamePairs{classic, soft, poly}));
    BOOST_TEST((mapping.mapTypes({"Leads", "Brass"}, {}, {}).empty()));
    BOOST_TEST((mapping.mapModes("Single", {}, {}) == NKS_Names{"Monophonic", "Synthetic"}));
    BOOST_TEST((mapping.mapModes("Sustained", {}, {}) == NKS_Names{"Synthetic"}));
    BOOST_TEST((mapping.mapModes("Dry", {}, {}).empty()));
    BOOST_TEST((empty.mapTypes({"Leads", "Synth"}, {}, {}).empty() && empty.mapModes("Mono", {}, {}).empty()));

    // What the mapping answers arrives sorted, once, and only if browsers know it.
    NKS_Data data;
    // Leads:Synth stands here twice but adds its three types once. Single brings Monophonic and
    // Synthetic, so Processed comes from Effects.
    BOOST_REQUIRE(convert(data, "@meta Categories:'Leads:Synth,Bass:Analogue,Leads:Synth' Features:'Effects,Single'",
                          {"Lead", "Maker", "INST", {"Bank"}}, &mapping));
    BOOST_TEST(data.soundInfo.toString() == "bankChain: 0 Bank\ntypes: Bass\ntypes: Analog Bass\n"
                                            "types: Synth Lead\ntypes: Classic Poly Lead\n"
                                            "types: Synth Lead\ntypes: Soft Lead\n"
                                            "types: Synth Misc\ntypes: Classic Synth\n"
                                            "modes: Monophonic\nmodes: Processed\nmodes: Synthetic\n");
}
