#include "host/Song.h"

#include <algorithm>
#include <cmath>

Transport Song::getTransport(double seconds) const {
    const auto tempo = std::prev(std::upper_bound(tempos.begin() + 1, tempos.end(), seconds,
                                                  [](double at, const TempoChange& t) { return at < t.seconds; }));
    Transport transport;
    transport.tempo = tempo->tempo;
    transport.quarter = tempo->quarter + (seconds - tempo->seconds) * tempo->tempo / 60;

    const auto signature =
        std::prev(std::upper_bound(signatures.begin() + 1, signatures.end(), transport.quarter,
                                   [](double at, const SignatureChange& s) { return at < s.quarter; }));
    transport.numerator = signature->numerator;
    transport.denominator = signature->denominator;
    const double barLength = signature->numerator * 4.0 / signature->denominator;
    transport.barStart =
        signature->quarter + std::floor((transport.quarter - signature->quarter) / barLength) * barLength;
    return transport;
}

namespace {

struct Note {
    double start, length; // quarter notes from the start of its bar
    int key, velocity;
};

/// The parts of the band, by MIDI channel. Each has keys of its own, so that one instrument can play them all; only the
/// pad repeats the chords.
enum Part { chordPart, bassPart, melodyPart, pluckPart, padPart };

constexpr double demoTempo = 100;
constexpr int beatsPerBar = 4;
constexpr int bars = 13;        // four without a beat, four with one, four with the melody, and the end
constexpr int firstBeatBar = 4; // the bass holds its notes until then
constexpr int firstMelodyBar = 8;
constexpr int lastBar = bars - 1;

constexpr int chords[4][4] = {
    {55, 59, 60, 64}, // A minor 9
    {55, 57, 60, 64}, // F major 9
    {55, 59, 62, 64}, // C major 9
    {53, 57, 59, 64}, // G 13
};
constexpr int basses[4] = {33, 29, 36, 31};
constexpr Note chordRhythm[] = {{0, 1.3, 0, 84}, {1.5, 0.4, 0, 62}, {2.5, 1.3, 0, 74}};
constexpr Note bassLine[] = {
    {0, 0.7, 0, 104}, {0.75, 0.2, 0, 72}, {1.5, 0.45, 12, 88}, {2, 0.7, 0, 98}, {2.75, 0.2, 7, 78}, {3.5, 0.45, 12, 84},
};
constexpr Note melody[][5] = {
    {{0, 1.4, 76, 92}, {1.5, 0.45, 74, 80}, {2, 0.9, 71, 88}, {3, 0.45, 67, 78}, {3.5, 0.45, 69, 84}},
    {{0, 1.9, 71, 94}, {2.5, 0.45, 69, 80}, {3, 0.9, 67, 84}},
    {{0, 0.9, 69, 88}, {1, 0.45, 71, 82}, {1.5, 1.4, 74, 98}, {3, 0.45, 76, 88}, {3.5, 0.45, 79, 92}},
    {{0, 1.4, 76, 98}, {1.5, 0.45, 74, 82}, {2, 0.9, 71, 86}, {3, 0.9, 69, 84}},
    {{0, 3.9, 71, 90}},
};
constexpr int pluckOrder[] = {0, 2, 1, 3, 2, 0, 3, 1};

} // namespace

Song Song::demo(bool forBand) {
    Song song;
    song.tempos = {{0, 0, demoTempo}};
    const auto add = [&](double quarter, int status, Part part, int data1, int data2) {
        const int channel = forBand ? part : 0;
        song.events.push_back({quarter * 60 / demoTempo, {uint8_t(status | channel), uint8_t(data1), uint8_t(data2)}});
    };
    const auto play = [&](Part part, double barStart, const Note& note) {
        add(barStart + note.start, 0x90, part, note.key, note.velocity);
        add(barStart + note.start + note.length, 0x80, part, note.key, 0);
    };
    const auto setVolume = [&](Part part, int bar, int volume) {
        if (forBand)
            add(bar * beatsPerBar, 0xB0, part, 7, volume);
    };
    setVolume(chordPart, 0, 122);
    setVolume(bassPart, 0, 127);
    setVolume(melodyPart, 0, 122);
    setVolume(pluckPart, 0, 116);
    setVolume(pluckPart, firstBeatBar, 92);
    setVolume(padPart, 0, 127);
    setVolume(padPart, firstBeatBar, 95);

    for (int bar = 0; bar < bars; ++bar) {
        const double start = bar * beatsPerBar;
        const auto& chord = chords[bar % 4];
        const int bass = basses[bar % 4] + (forBand ? 12 : 0); // a bass sounds an octave below its keys
        const bool hasBeat = bar >= firstBeatBar && bar < lastBar;

        for (int key : chord) {
            if (forBand)
                play(padPart, start, {0, 3.95, key, 70});
            if (hasBeat)
                for (const Note& note : chordRhythm)
                    play(chordPart, start, {note.start, note.length, key, note.velocity});
            else if (bar == lastBar || !forBand)
                play(chordPart, start, {0, 3.95, key, 80});
        }
        if (hasBeat)
            for (const Note& note : bassLine)
                play(bassPart, start, {note.start, note.length, bass + note.key, note.velocity});
        else
            play(bassPart, start, {0, 3.9, bass, 90});
        if (bar >= firstMelodyBar)
            for (const Note& note : melody[bar - firstMelodyBar])
                if (note.length > 0)
                    play(melodyPart, start, note);

        // Sixteenths over the chord, far above it; behind the melody only half of them.
        for (int step = 0; step < (bar == lastBar ? 1 : 16); ++step) {
            constexpr int lowest = 81, octave = 12;
            const int key = lowest + (chord[pluckOrder[step % 8]] - lowest % octave) % octave;
            if (bar < firstMelodyBar || step % 4 == 0 || step % 4 == 3)
                play(pluckPart, start, {step * 0.25, 0.2, key, step % 4 == 0 ? 88 : 58 + step * 7 % 13});
        }
    }
    for (int step = 0; step < 9; ++step) // the modulation wheel brings the last note of the melody to life
        add(lastBar * beatsPerBar + 0.5 + step * 0.25, 0xB0, melodyPart, 1, step * 12);

    // At the same time, what ends comes before what starts.
    std::stable_sort(song.events.begin(), song.events.end(), [](const Event& a, const Event& b) {
        return a.seconds != b.seconds ? a.seconds < b.seconds : (a.bytes[0] & 0xF0) < (b.bytes[0] & 0xF0);
    });
    return song;
}
