/*
 * Checks that the default mapping turns the preset categories and features listed here into types
 * and modes that NKS_PresetConverter accepts. The same texts build both the mapping and the tag
 * bases, so the loops walk by index through the names that the mapping was given. A first pass
 * maps the main names, a second one maps randomly picked alternatives, and both must give the same
 * list. Features are then checked in the same way, but only for valid modes.
 */
#include "nks/DefaultMapping.h"

#include "storage/PresetCategories.h"

#include <boost/test/unit_test.hpp>

#include <cstdlib>

namespace {

// "|" separates categories, ":" leads to the subcategories, "," separates those, and "/" adds an
// alternative name: "Keys" has the subcategory "Chords & 5ths", which is also called "Chords &
// Fifth". Subcategory names such as "Distorted" recur in several categories, so one means
// something only together with its category.
constexpr const char* categoryText =
    "Basses/Bass:Acoustic, Analogue, Digital, Distorted, Evolving, Formant, FX Bass, Plucked, Sub, Wobble|"
    "Pads:Acoustic, Atonal, Breathy, Chords & 5ths/Chord Pad, Distorted, Drones, Evolving, PWM, Rhythmic, Soundscape, "
    "Strings, Vocal|"
    "Leads:Bowed, Brass, Chords & 5ths/Chords, Distorted, Guitar, Plucked, PWM, Reeds, Rhythmic, Sync Lead, Synth, "
    "Vocal, Winds|"
    "Keys:Bells, Bowed, Chords & 5ths/Chords & Fifth, Classic, Evolving, Layered, Mallets, Distorted/Noisy & Lo-Fi, "
    "Organs, Piano, Pipes, Plucked, Synthetic|"
    "FX:Beeps & Bloops, Glitch & Weird, Hits & Impacts, Nature & Ambient/Nature & Space, Noise & Rumble, Rhythmic, "
    "Sirens & Whistle, Sweeps & Risers, Tension, Vocal, Fly-By & Whoosh/Whooshes & Fly-By|"
    "Drums/Drums & Percussive:Bells, Clicks & Snips, Claps, Hats & Crashes, Kicks, Distorted/Lo-fi Hits, Metal, "
    "Percussion, Scrapes & Brushes, Snares, Big Drums/Timpani & Big Drums, Toms, Wood|"
    "Sequences & Arps:Basslines, Distorted/Distorted & Noise, Drum Loops/Drum Patterns, Effects, Evolving, Layered, "
    "Melodic/Melody & Leadlines, Plucked/Plucks & Stabs|"
    "Plucks & Stabs:Analogue, Brass & Wind, Chords & 5ths/Chords & Fifths, Classic, Digital, Distorted/Distorted & "
    "Lo-fi, Guitars & Harps/Guitar & Strings, Layered|"
    "Other:Initialize, Templates";

// A flat list: without ":" every entry is a category of its own, so the test reads features
// through the category getters alone.
constexpr const char* featureText =
    "Mono|Poly|Duo|Chord|Arpeggiated|Sequenced|Host Synced|Dry|Effects|Glide|Soft Attack| Slow Release|Percussive|"
    "Sustained|Modulated|Unison|CrossMod|Osc Sync|Ringmodulation";

constexpr const char* characterText =
    "Bright|Dark|Dynamic|Static|Constant|Evolving|Soft|Aggressive|Harmonic|Inharmonic|Rich & Phat|Defined & Sparse|"
    "Clean|Distorted|Wide|Narrow|Modern|Vintage|Acoustic|Electric|Natural|Synthetic";

/// Any of the names that `getName` gives for 0, 1, 2 and so on until null.
template <class GetName> std::string pickName(GetName getName) {
    // The first pass only counts; the second call fetches the chosen name. With three names the
    // remainder is 0, 1 or 2. `getName` must therefore give the same names each time it is asked.
    int numNames = 0;
    while (getName(numNames))
        ++numNames;
    return getName(std::rand() % numNames);
}

// Keeps order and duplicates, which the comparison of the two lists in the test relies on.
void append(NKS_NamePairs& list, const NKS_NamePairs& added) {
    list.insert(list.end(), added.begin(), added.end());
}

} // namespace

BOOST_AUTO_TEST_CASE(NKS_DefaultMapping_map) {
    NKS_DefaultMapping mapping("TestPlugin", categoryText, featureText, characterText);
    AM_PresetCategories categories, features;
    categories.createTagBase(categoryText);
    features.createTagBase(featureText);

    NKS_NamePairs typeList;
    for (int i = 0; i < categories.getNumCategories(); ++i)
        for (int j = 0; j < categories.getNumSubCategories(i); ++j) {
            // Category and subcategory go in together as one path of two names.
            const NKS_NamePairs mappedTypes =
                mapping.mapTypes({categories.getCategoryName(i), categories.getSubCategoryName(i, j)}, {}, {});
            // BOOST_CHECK notes a failure and goes on, so one run reports every subcategory that
            // has no type.
            BOOST_CHECK(!mappedTypes.empty());
            if (mappedTypes.empty())
                continue;
            append(typeList, mappedTypes);
            for (const auto& [type, subtype] : typeList)
                BOOST_CHECK(NKS_PresetConverter::isNKSType(type, subtype));
        }

    NKS_NamePairs aliasTypeList;
    for (int i = 0; i < categories.getNumCategories(); ++i) {
        // Picked once for each category, while the subcategory's name is picked anew for each j.
        const std::string category = pickName([&](int name) { return categories.getCategoryAlternative(i, name); });
        for (int j = 0; j < categories.getNumSubCategories(i); ++j)
            append(aliasTypeList, mapping.mapTypes({category, pickName([&](int name) {
                                                        return categories.getSubCategoryAlternative(i, j, name);
                                                    })},
                                                   {}, {}));
    }
    // Compares pair by pair in order, so both passes must visit categories and subcategories in
    // the same sequence. An alias that maps to nothing or to something else shows up here.
    BOOST_CHECK(aliasTypeList == typeList);

    for (int i = 0; i < features.getNumCategories(); ++i) {
        const std::string feature = pickName([&](int name) { return features.getCategoryAlternative(i, name); });
        // An empty result passes: a feature need not have a mode, but a mode that is given must be
        // a valid one.
        const NKS_Names mappedModes = mapping.mapModes(feature, {}, {});
        for (const std::string& mode : mappedModes)
            BOOST_CHECK(NKS_PresetConverter::isNKSMode(mode));
    }
    // The tag bases are released by hand, after the last name has been read from them.
    categories.destroyTagBase();
    features.destroyTagBase();
}
