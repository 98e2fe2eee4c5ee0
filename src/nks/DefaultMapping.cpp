/*
 * Translates a preset's category, subcategory and features from a maker's own vocabulary into the
 * type and mode names used for NKS. Two constant rule tables are written in one common vocabulary;
 * the first mapping made under a name turns them into lookup maps keyed by the maker's words, and
 * later mappings of that name share the result. mapTypes() and mapModes() bring their input into
 * the same form with the same tag bases, then look it up by exact match. The shared tables are
 * built under a lock and only read afterwards.
 */
#include "nks/DefaultMapping.h"

#include "storage/PresetCategories.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {

// Says which sounds a rule is for. Any serves both kinds, while Mono and Poly exclude each other:
// mapTypes() takes every sound without the mono feature as poly, so there is no third case to
// handle.
enum class Voices { Any, Mono, Poly };

// One row of the type table: the first pair is the category a preset is filed under, the second
// the type it gets. Rows are filled in by position, so the order of the fields must not change. A
// category may have several rows, and they add up: Basses / Plucked yields both Picked Bass and
// Slapped Bass. Within one voice kind the order of the rows is the order of the results.
struct TypeRule {
    const char *category, *subCategory;
    const char *type, *subtype;
    // Left out in rows that hold for any sound. Leads / Chords & 5ths names Classic Poly Lead
    // without a voice kind, so mono presets get it too, whereas the Classic Poly Lead of Leads /
    // Brass is kept from them.
    Voices voices = Voices::Any;
};

// clang-format off
constexpr TypeRule typeRules[] = {
    {"Basses", "Acoustic", "Bass", "Upright Bass"},
    {"Basses", "Digital", "Bass", "Digital Bass"},
    {"Basses", "Analogue", "Bass", "Analog Bass"},
    {"Basses", "Sub", "Bass", "Sub Bass"},
    {"Basses", "Wobble", "Bass", "Digital Bass"},
    {"Basses", "Plucked", "Bass", "Picked Bass"},
    {"Basses", "Plucked", "Bass", "Slapped Bass"},
    {"Basses", "Formant", "Bass", "Digital Bass"},
    {"Basses", "Formant", "Vocal", "Vocoded"},
    {"Basses", "Evolving", "Bass", "Analog Bass"},
    {"Basses", "Evolving", "Bass", "Digital Bass"},
    {"Basses", "Distorted", "Bass", "Distorted Bass"},
    {"Basses", "FX Bass", "Bass", "Analog Bass"},
    {"Basses", "FX Bass", "Bass", "Digital Bass"},
    {"Pads", "Drones", "Soundscapes", "Gloomy"},
    {"Pads", "Drones", "Soundscapes", "Hypnotizing"},
    {"Pads", "Drones", "Synth Pad", "Deep Pad"},
    {"Pads", "Strings", "Bowed Strings", "Synth Strings"},
    {"Pads", "Strings", "Synth Pad", "Basic Pad"},
    {"Pads", "Strings", "Synth Pad", "Bright Pad"},
    {"Pads", "Evolving", "Synth Pad", "Evolving Pad"},
    {"Pads", "Vocal", "Vocal", "Synth Choir"},
    {"Pads", "Vocal", "Synth Pad", "Basic Pad"},
    {"Pads", "Vocal", "Soundscapes", "Heavenly"},
    {"Pads", "Soundscape", "Soundscapes", "Heavenly"},
    {"Pads", "Soundscape", "Soundscapes", "Hypnotizing"},
    {"Pads", "Soundscape", "Soundscapes", "Peaceful"},
    {"Pads", "Soundscape", "Soundscapes", "Ambivalent"},
    {"Pads", "Distorted", "Synth Pad", "Dirty Pad"},
    {"Pads", "Distorted", "Soundscapes", "Destructive"},
    {"Pads", "Rhythmic", "Synth Pad", "Evolving Pad"},
    {"Pads", "Rhythmic", "Synth Pad", "Other Pad"},
    {"Pads", "Rhythmic", "Soundscapes", "Hypnotizing"},
    {"Pads", "Atonal", "Synth Pad", "Other Pad"},
    {"Pads", "Atonal", "Synth Pad", "Dirty Pad"},
    {"Pads", "Atonal", "Soundscapes", "Ambivalent"},
    {"Pads", "Acoustic", "Synth Pad", "Basic Pad"},
    {"Pads", "Acoustic", "Soundscapes", "Peaceful"},
    {"Pads", "PWM", "Synth Pad", "Bright Pad"},
    {"Pads", "PWM", "Synth Pad", "Basic Pad"},
    {"Pads", "Breathy", "Synth Pad", "Airy Pad"},
    {"Pads", "Breathy", "Synth Pad", "Bright Pad"},
    {"Pads", "Breathy", "Soundscapes", "Wind & Noise"},
    {"Pads", "Chords & 5ths", "Synth Pad", "Chord Pad"},
    {"Leads", "Brass", "Brass", "Synthetic Brass"},
    {"Leads", "Brass", "Synth Misc", "Classic Synth"},
    {"Leads", "Brass", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Leads", "Brass", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Leads", "Synth", "Synth Misc", "Classic Synth"},
    {"Leads", "Synth", "Synth Lead", "Soft Lead"},
    {"Leads", "Synth", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Leads", "Synth", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Leads", "Distorted", "Synth Lead", "Dirty Lead"},
    {"Leads", "Distorted", "Synth Lead", "Huge Lead"},
    {"Leads", "Guitar", "Guitar", "Digital Guitar"},
    {"Leads", "Guitar", "Synth Lead", "Other Lead"},
    {"Leads", "Vocal", "Synth Lead", "Vox Lead"},
    {"Leads", "Vocal", "Vocal", "Solo Voice"},
    {"Leads", "Reeds", "Reed Instruments", "Synthetic Reed"},
    {"Leads", "Reeds", "Synth Lead", "Soft Lead"},
    {"Leads", "Winds", "Flute", "Synthetic Flute"},
    {"Leads", "Winds", "Synth Lead", "Soft Lead"},
    {"Leads", "Plucked", "Synth Misc", "Percussive Synth"},
    {"Leads", "Plucked", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Leads", "Plucked", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Leads", "Chords & 5ths", "Synth Misc", "Stabs & Hits"},
    {"Leads", "Chords & 5ths", "Synth Lead", "Classic Poly Lead"},
    {"Leads", "PWM", "Synth Lead", "Dirty Lead"},
    {"Leads", "PWM", "Synth Lead", "Huge Lead"},
    {"Leads", "PWM", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Leads", "PWM", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Leads", "Rhythmic", "Synth Lead", "Other Lead"},
    {"Leads", "Bowed", "Bowed Strings", "Synth Strings"},
    {"Leads", "Bowed", "Synth Lead", "Sync Lead"},
    {"Leads", "Sync Lead", "Synth Lead", "Sync Lead"},
    {"Leads", "Sync Lead", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Leads", "Sync Lead", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Keys", "Synthetic", "Synth Misc", "Classic Synth"},
    {"Keys", "Bells", "Synth Misc", "Percussive Synth"},
    {"Keys", "Bells", "Mallet Instruments", "Bell"},
    {"Keys", "Piano", "Piano/Keys", "Digital Piano"},
    {"Keys", "Mallets", "Mallet Instruments", "Other Mallet"},
    {"Keys", "Mallets", "Synth Misc", "Percussive Synth"},
    {"Keys", "Organs", "Organ", "Electric Organ"},
    {"Keys", "Pipes", "Organ", "Pipe Organ"},
    {"Keys", "Pipes", "Synth Pad", "Airy Pad"},
    {"Keys", "Layered", "Synth Lead", "Other Lead"},
    {"Keys", "Distorted", "Synth Lead", "Dirty Lead"},
    {"Keys", "Distorted", "Synth Misc", "FX Synth"},
    {"Keys", "Chords & 5ths", "Synth Misc", "Stabs & Hits"},
    {"Keys", "Chords & 5ths", "Synth Misc", "Classic Synth"},
    {"Keys", "Chords & 5ths", "Synth Lead", "Classic Poly Lead"},
    {"Keys", "Plucked", "Synth Misc", "Percussive Synth"},
    {"Keys", "Plucked", "Plucked Strings", "Other Plucked Strings"},
    {"Keys", "Bowed", "Bowed Strings", "Synth Strings"},
    {"Keys", "Bowed", "Synth Lead", "Soft Lead"},
    {"Keys", "Evolving", "Synth Misc", "Sweeps & Swells"},
    {"Keys", "Evolving", "Synth Misc", "FX Synth"},
    {"Keys", "Evolving", "Synth Pad", "Evolving Pad"},
    {"Keys", "Classic", "Synth Misc", "Classic Synth"},
    {"Keys", "Classic", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Keys", "Classic", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"FX", "Sweeps & Risers", "Synth Misc", "Sweeps & Swells"},
    {"FX", "Sweeps & Risers", "Sound Effects", "Other FX"},
    {"FX", "Hits & Impacts", "Synth Misc", "Stabs & Hits"},
    {"FX", "Hits & Impacts", "Sound Effects", "Shots"},
    {"FX", "Hits & Impacts", "Sound Effects", "Big & Bad"},
    {"FX", "Beeps & Bloops", "Synth Misc", "FX Synth"},
    {"FX", "Beeps & Bloops", "Sound Effects", "Other FX"},
    {"FX", "Noise & Rumble", "Sound Effects", "Noise"},
    {"FX", "Noise & Rumble", "Soundscapes", "Destructive"},
    {"FX", "Noise & Rumble", "Soundscapes", "Gloomy"},
    {"FX", "Sirens & Whistle", "Synth Misc", "FX Synth"},
    {"FX", "Sirens & Whistle", "Synth Lead", "Dirty Lead"},
    {"FX", "Sirens & Whistle", "Sound Effects", "Other FX"},
    {"FX", "Nature & Ambient", "Sound Effects", "Nature"},
    {"FX", "Nature & Ambient", "Soundscapes", "Peaceful"},
    {"FX", "Nature & Ambient", "Soundscapes", "Heavenly"},
    {"FX", "Glitch & Weird", "Sound Effects", "Noise"},
    {"FX", "Glitch & Weird", "Sound Effects", "Other FX"},
    {"FX", "Glitch & Weird", "Synth Misc", "FX Synth"},
    {"FX", "Vocal", "Sound Effects", "Other FX"},
    {"FX", "Vocal", "Vocal", "Solo Voice"},
    {"FX", "Vocal", "Vocal", "Synth Choir"},
    {"FX", "Rhythmic", "Synth Misc", "Other Sequences"},
    {"FX", "Rhythmic", "Sound Effects", "Machines"},
    {"FX", "Rhythmic", "Sound Effects", "Other FX"},
    {"FX", "Tension", "Soundscapes", "Insanity"},
    {"FX", "Tension", "Soundscapes", "Gloomy"},
    {"FX", "Tension", "Sound Effects", "Other FX"},
    {"FX", "Fly-By & Whoosh", "Sound Effects", "Noise"},
    {"FX", "Fly-By & Whoosh", "Sound Effects", "Other FX"},
    {"Drums & Percussive", "Kicks", "Drums", "Kick Drum"},
    {"Drums & Percussive", "Snares", "Drums", "Snare Drum"},
    {"Drums & Percussive", "Claps", "Percussion", "Clap"},
    {"Drums & Percussive", "Toms", "Drums", "Tom"},
    {"Drums & Percussive", "Big Drums", "Percussion", "Other Percussion"},
    {"Drums & Percussive", "Big Drums", "Percussion", "Timpani"},
    {"Drums & Percussive", "Percussion", "Percussion", "Other Percussion"},
    {"Drums & Percussive", "Hats & Crashes", "Drums", "Cymbal"},
    {"Drums & Percussive", "Hats & Crashes", "Drums", "Closed Hihat"},
    {"Drums & Percussive", "Hats & Crashes", "Drums", "Open Hihat"},
    {"Drums & Percussive", "Hats & Crashes", "Drums", "Ride"},
    {"Drums & Percussive", "Bells", "Sound Effects", "Metal"},
    {"Drums & Percussive", "Bells", "Mallet Instruments", "Bell"},
    {"Drums & Percussive", "Clicks & Snips", "Percussion", "Other Percussion"},
    {"Drums & Percussive", "Scrapes & Brushes", "Sound Effects", "Metal"},
    {"Drums & Percussive", "Scrapes & Brushes", "Percussion", "Other Percussion"},
    {"Drums & Percussive", "Metal", "Percussion", "Small Metal"},
    {"Drums & Percussive", "Metal", "Sound Effects", "Metal"},
    {"Drums & Percussive", "Wood", "Percussion", "Wooden"},
    {"Drums & Percussive", "Distorted", "Percussion", "Other Percussion"},
    {"Drums & Percussive", "Distorted", "Sound Effects", "Noise"},
    {"Drums & Percussive", "Distorted", "Synth Misc", "Stabs & Hits"},
    {"Sequences & Arps", "Drum Loops", "Percussion", "Percussion Loop"},
    {"Sequences & Arps", "Drum Loops", "Drums", "Drum Pattern"},
    {"Sequences & Arps", "Basslines", "Bass", "Bass Line"},
    {"Sequences & Arps", "Basslines", "Synth Misc", "Other Sequences"},
    {"Sequences & Arps", "Distorted", "Synth Misc", "Other Sequences"},
    {"Sequences & Arps", "Distorted", "Sound Effects", "Machines"},
    {"Sequences & Arps", "Distorted", "Sound Effects", "Big & Bad"},
    {"Sequences & Arps", "Effects", "Synth Misc", "Other Sequences"},
    {"Sequences & Arps", "Effects", "Sound Effects", "Machines"},
    {"Sequences & Arps", "Melodic", "Synth Misc", "Melodic Sequences"},
    {"Sequences & Arps", "Melodic", "Synth Lead", "Other Lead"},
    {"Sequences & Arps", "Layered", "Synth Misc", "Other Sequences"},
    {"Sequences & Arps", "Plucked", "Synth Misc", "Melodic Sequences"},
    {"Sequences & Arps", "Plucked", "Synth Misc", "Other Sequences"},
    {"Sequences & Arps", "Evolving", "Synth Misc", "Melodic Sequences"},
    {"Sequences & Arps", "Evolving", "Synth Misc", "Other Sequences"},
    {"Plucks & Stabs", "Chords & 5ths", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Chords & 5ths", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Guitars & Harps", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Guitars & Harps", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Guitars & Harps", "Plucked Strings", "Other Plucked Strings"},
    {"Plucks & Stabs", "Guitars & Harps", "Guitar", "Digital Guitar"},
    {"Plucks & Stabs", "Brass & Wind", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Brass & Wind", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Brass & Wind", "Brass", "Synthetic Brass"},
    {"Plucks & Stabs", "Brass & Wind", "Flute", "Synthetic Flute"},
    {"Plucks & Stabs", "Distorted", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Distorted", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Distorted", "Sound Effects", "Big & Bad"},
    {"Plucks & Stabs", "Layered", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Layered", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Analogue", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Analogue", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Analogue", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Plucks & Stabs", "Analogue", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Plucks & Stabs", "Digital", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Digital", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Digital", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Plucks & Stabs", "Digital", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Plucks & Stabs", "Classic", "Synth Misc", "Stabs & Hits"},
    {"Plucks & Stabs", "Classic", "Synth Misc", "Percussive Synth"},
    {"Plucks & Stabs", "Classic", "Synth Misc", "Classic Synth"},
    {"Plucks & Stabs", "Classic", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Plucks & Stabs", "Classic", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Other", "Initialize", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Other", "Initialize", "Synth Lead", "Classic Poly Lead", Voices::Poly},
    {"Other", "Templates", "Synth Lead", "Classic Mono Lead", Voices::Mono},
    {"Other", "Templates", "Synth Lead", "Classic Poly Lead", Voices::Poly},
};
// clang-format on

constexpr struct {
    // No feature occurs twice in this table, yet the modes are later kept as lists: if two
    // features come out as the same word of the maker, their modes stand together under it.
    const char *feature, *mode;
} modeRules[] = {
    {"Mono", "Monophonic"},          {"Chord", "Chord"},
    {"Arpeggiated", "Arpeggiated"},  {"Sequenced", "Sequence/Loop"},
    {"Host Synced", "Tempo-synced"}, {"Dry", "Dry"},
    {"Effects", "Processed"},        {"Glide", "Glide/Pitch Mod"},
    {"Soft Attack", "Slow Attack"},  {"Slow Release", "Long Release"},
    {"Percussive", "Percussive"},
};

} // namespace

/// The rules in a maker's own words. Those whose words the maker doesn't use are left out.
struct NKS_MappingTables {
    // The keys are category pairs as categoryBase returns them, not as typeRules spells them, so a
    // lookup has to pass through the same normalization first. A rule goes into exactly one of the
    // three maps, but one category can have entries in typesAll and in both voice maps.
    std::map<NKS_NamePair, NKS_NamePairs> typesAll, typesMono, typesPoly;
    std::map<std::string, NKS_Names> modes;
    // categoryBase and featureBase are needed after the build as well, because each lookup
    // normalizes its input with them.
    AM_PresetCategories categoryBase, featureBase, characterBase;

    NKS_MappingTables(const char* categories, const char* features, const char* characters);
};

NKS_MappingTables::NKS_MappingTables(const char* categories, const char* features, const char* characters) {
    // The tag bases come first, since the loops below ask them for the maker's spelling of each
    // rule.
    categoryBase.createTagBase(categories);
    featureBase.createTagBase(features);
    characterBase.createTagBase(characters);
    for (const TypeRule& rule : typeRules) {
        // A copy with strings of its own: the call below gets both parts by reference and leaves
        // the maker's words in them, and these, not the words of the rule, become the key.
        NKS_NamePair category(rule.category, rule.subCategory);
        if (!categoryBase.normalizeCategoryAndSubCategory(category.first, category.second))
            continue;
        // The three maps have one type, so the conditional yields the member itself and the
        // reference fills it in place. For Leads / Brass this puts Synthetic Brass and Classic
        // Synth in typesAll, Classic Mono Lead in typesMono and Classic Poly Lead in typesPoly.
        auto& types = rule.voices == Voices::Mono ? typesMono : rule.voices == Voices::Poly ? typesPoly : typesAll;
        types[category].emplace_back(rule.type, rule.subtype);
    }
    for (const auto& rule : modeRules) {
        std::string feature = rule.feature;
        if (featureBase.normalizeCategory(feature))
            modes[feature].push_back(rule.mode);
    }
}

// Gives the tables for a name and builds them on the first request. The name alone is the key: a
// second call with the same name but other texts gets the tables of the first, so different word
// lists need different names. The reference stays good while more names are added, because
// std::map does not move its elements.
static const NKS_MappingTables& getTables(const std::string& name, const char* categories, const char* features,
                                          const char* characters) {
    static std::mutex mutex;
    static std::map<std::string, NKS_MappingTables> tables;
    // Held through the build too, so two threads that ask for one name at the same time do not
    // both build it, and no search runs while the map is being changed.
    const std::lock_guard guard(mutex);
    // try_emplace constructs the tables in place and only if the name is new, which matters
    // because the constructor goes through all the rules. If it throws, no entry remains and the
    // next call builds again.
    return tables.try_emplace(name, categories, features, characters).first->second;
}

// Holds a pointer to the shared tables and does not own them, so a further mapping of the same
// name costs one map search.
NKS_DefaultMapping::NKS_DefaultMapping(const std::string& name, const char* categories, const char* features,
                                       const char* characters)
    : tables(&getTables(name, categories, features, characters)) {}

/// Appends what the map holds under the key.
template <class Map, class List> static void append(List& list, const Map& map, const typename Map::key_type& key) {
    // find is used because operator[] does not exist for a const map and would add an empty entry
    // for each unknown key. A missing key is an ordinary case: Other / Initialize has voice rules
    // only, so it brings no entry of its own to typesAll.
    if (const auto entry = map.find(key); entry != map.end())
        list.insert(list.end(), entry->second.begin(), entry->second.end());
}

// Collects the types for one category: first those for any sound, then those for the preset's
// voice kind. With words the maker keeps unchanged, Leads / Synth and the feature Mono give
// Classic Synth, Soft Lead and Classic Mono Lead; without Mono the last is Classic Poly Lead. An
// unknown category gives an empty list, and so does a known one without rules.
NKS_NamePairs NKS_DefaultMapping::mapTypes(const NKS_NamePair& category, const NKS_Names& features,
                                           const NKS_Names& characters) {
    NKS_NamePairs types;
    NKS_NamePair key = category;
    if (!tables->categoryBase.normalizeCategoryAndSubCategory(key.first, key.second))
        return types;
    append(types, tables->typesAll, key);
    std::string mono = "Mono";
    // The rule word Mono is turned into the maker's word before the search. The features are
    // compared as they come, letter for letter, so they must already be in the maker's spelling.
    // If the maker has no such word, the && stops there and the sound counts as poly.
    const bool isMono = tables->featureBase.normalizeCategory(mono) &&
                        std::find(features.begin(), features.end(), mono) != features.end();
    append(types, isMono ? tables->typesMono : tables->typesPoly, key);
    return types;
}

// Gives the modes for a single feature. Glide, for a maker who uses that word, yields Glide/Pitch
// Mod and Synthetic; a feature the maker knows but no rule mentions yields Synthetic alone; an
// unknown one yields an empty list.
NKS_Names NKS_DefaultMapping::mapModes(const std::string& feature, const NKS_NamePairs& categories,
                                       const NKS_Names& characters) {
    NKS_Names modes;
    std::string key = feature;
    if (!tables->featureBase.normalizeCategory(key))
        return modes;
    append(modes, tables->modes, key);
    modes.push_back("Synthetic");
    return modes;
}
