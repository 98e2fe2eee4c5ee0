// The vocabulary of NKS browsers.

#include "nks/PresetConverter.h"

#include <map>
#include <set>
#include <string_view>

// Looks up the type first and the subtype within it, both compared exactly, including case.
// ("Bass", "") is accepted, but ("Brass", "") isn't, as the list for "Brass" has no empty entry;
// ("Plucked Strings", "Koto") fails because the table writes "koto". The table is built at the
// first call, and its views point to string literals, which live as long as the program. Keep the
// empty entry of "Synth Misc": translateTags() falls back to that pair without asking here again.
bool NKS_PresetConverter::isNKSType(const std::string& type, const std::string& subtype) {
    // An empty subtype: the type can stand alone.
    // clang-format off
    static const std::map<std::string_view, std::set<std::string_view>> subtypes = {
        {"Bass", {"", "Analog Bass", "Bass Line", "Digital Bass", "Distorted Bass", "Fingered Bass", "Fretless Bass",
            "Picked Bass", "Slapped Bass", "Sub Bass", "Upright Bass"}},
        {"Bowed Strings", {"", "Cello", "Double Bass", "String Ensemble", "Synth Strings", "Viola", "Violin"}},
        {"Brass", {"Brass Ensemble", "French Horn", "Synthetic Brass", "Trombone", "Trumpet", "Tuba"}},
        {"Drums", {"", "Acoustic Drum Kit", "Analog Drum Kit", "Closed Hihat", "Cymbal", "Digital Drum Kit",
            "Drum Pattern", "Kick Drum", "Open Hihat", "Ride", "Sliced Drum Loop", "Snare Drum", "Tom",
            "Urban Drum Kit", "Vinyl Drum Kit"}},
        {"Flute", {"", "Airy Flute", "Concert Flute", "Didgeridoo", "Pan Pipe", "Synthetic Flute", "Whistle"}},
        {"Guitar", {"", "Classical Guitar", "Clean E-Guitar", "Digital Guitar", "Distorted E-Guitar", "Jazz Guitar"}},
        {"Mallet Instruments", {"", "Bell", "Celesta", "Chime", "Glockenspiel", "Gong", "Marimba", "Other Mallet",
            "Vibraphone", "Xylophone"}},
        {"Multitrack", {"", "Ambient/Electronica", "Avantgarde", "Dance/Trance", "Drum&Bass/Breaks", "Ethnic/World",
            "Film Music", "Folk/Country", "Funk/Soul", "HipHop/Downbeat", "House", "Industrial", "Jazz",
            "Latin/Afro-Cuban", "Orchestral/Classical", "Pop", "Reggae/Dub", "Rock", "Techno/Electro"}},
        {"Organ", {"", "Accordion", "Digital Organ", "Electric Organ", "Other Organ", "Pipe Organ", "Reed Organ"}},
        {"Percussion", {"", "Acoustic Perc Kit", "Bong", "Clap", "Conga", "Cowbell", "Other Percussion",
            "Percussion Loop", "Shaker", "Small Metal", "Synthetic Perc Kit", "Timpani", "Wooden"}},
        {"Piano/Keys", {"", "Clavinet", "Digital Piano", "Electric Piano", "Grand Piano", "Harpsichord",
            "Other Piano/Keys", "Upright Piano"}},
        {"Plucked Strings", {"", "Banjo", "Harp", "koto", "Mandolin", "Other Plucked Strings", "Sitar"}},
        {"Reed Instruments", {"", "Bag Pipe", "Bassoon", "Clarinet", "Harmonica", "Melodica", "Oboe", "Saxophone",
            "Synthetic Reed", "WindEnsemble"}},
        {"Sound Effects", {"", "Big & Bad", "Machines", "Metal", "Nature", "Noise", "Orchestra", "Other FX", "Shots",
            "Vinyl", "Water"}},
        {"Soundscapes", {"", "Ambivalent", "Destructive", "Gloomy", "Heavenly", "Hypnotizing", "Insanity", "Peaceful",
            "Wind & Noise"}},
        {"Synth Lead", {"", "Classic Mono Lead", "Classic Poly Lead", "Dirty Lead", "Huge Lead", "Other Lead",
            "Soft Lead", "Sync Lead", "Vox Lead"}},
        {"Synth Misc", {"", "Classic Synth", "FX Synth", "Melodic Sequences", "Other Sequences", "Sweeps & Swells",
            "Stabs & Hits", "Percussive Synth"}},
        {"Synth Pad", {"", "Airy Pad", "Basic Pad", "Bright Pad", "Chime Pad", "Chord Pad", "Deep Pad", "Dirty Pad",
            "Evolving Pad", "Layered Pad", "Other Pad"}},
        {"Vocal", {"", "Female Choir", "Male Choir", "Mixed Choir", "Solo Voice", "Synth Choir", "Vocoded"}},
    };
    // clang-format on
    const auto entry = subtypes.find(type);
    // The test against end() has to come first, since there is no set to look into for an unknown
    // type. Such a type is refused whatever its subtype.
    return entry != subtypes.end() && entry->second.contains(subtype);
}

// Decides which of a mapping's modes survive cleanUp(). A mode refused here is dropped without a
// replacement, whereas a preset left without types gets a general one.
bool NKS_PresetConverter::isNKSMode(const std::string& mode) {
    // Built once, at the first call. The set sorts its entries itself, so a new mode can be added
    // at any place in the list.
    static const std::set<std::string_view> modes = {
        "Additive",        "Arpeggiated",    "Chord",        "Dry",           "FM",
        "Glide/Pitch Mod", "Granular",       "Long Release", "Long/Evolving", "Monophonic",
        "Percussive",      "Physical Model", "Processed",    "Sample-based",  "Sequence/Loop",
        "Slow Attack",     "Surround",       "Synthetic",    "Tempo-synced"};
    // Compares the whole name, case included: "Arpeggiated" is found, "arpeggiated" isn't, and
    // "Glide" alone doesn't match "Glide/Pitch Mod".
    return modes.contains(mode);
}
