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

constexpr int bars = 8;
constexpr double demoTempo = 104;

// Two rounds of four chords; the last bar of the second one is held.
constexpr int chords[4][5] = {
    {57, 60, 64, 67, 71}, // A minor 9
    {53, 57, 60, 64, 67}, // F major 9
    {55, 60, 64, 67, 71}, // C major 7 over G
    {55, 59, 62, 65, 69}, // G 9
};
constexpr int basses[4] = {33, 29, 36, 31};
constexpr Note bassLine[] = {
    {0, 0.7, 0, 100}, {0.75, 0.2, 0, 70}, {1.5, 0.4, 12, 85}, {2, 0.7, 0, 95}, {2.75, 0.2, 7, 75}, {3.5, 0.45, 12, 80},
};
constexpr Note melody[4][5] = {
    {{0.5, 0.4, 76, 80}, {1, 0.9, 79, 92}, {2, 0.4, 83, 96}, {2.5, 0.4, 81, 84}, {3, 0.9, 79, 80}},
    {{0, 1.4, 81, 92}, {1.5, 0.4, 79, 78}, {2, 0.9, 76, 84}, {3, 0.4, 72, 74}, {3.5, 0.4, 74, 78}},
    {{0, 0.9, 76, 88}, {1, 0.4, 79, 80}, {1.5, 0.4, 83, 90}, {2, 1.4, 84, 100}, {3.5, 0.4, 83, 80}},
    {{0, 0.9, 81, 92}, {1, 0.9, 77, 80}, {2, 0.4, 74, 76}, {2.5, 0.4, 77, 82}, {3, 0.9, 79, 88}},
};

} // namespace

Song Song::demo() {
    Song song;
    song.tempos = {{0, 0, demoTempo}};
    const auto add = [&](double quarter, int status, int data1, int data2) {
        song.events.push_back({quarter * 60 / demoTempo, {uint8_t(status), uint8_t(data1), uint8_t(data2)}});
    };
    const auto play = [&](double barStart, const Note& note) {
        add(barStart + note.start, 0x90, note.key, note.velocity);
        add(barStart + note.start + note.length, 0x80, note.key, 0);
    };

    for (int bar = 0; bar < bars; ++bar) {
        const double start = bar * 4;
        const bool last = bar == bars - 1;
        for (int key : chords[bar % 4]) {
            if (bar < 4) // struck twice a bar in the first round, held in the second
                for (const Note& note : {Note{0, 1.4, key, 72}, Note{1.5, 2.3, key, 60}})
                    play(start, note);
            else
                play(start, {0, last ? 4.0 : 3.9, key, 66});
        }
        for (const Note& note : bassLine)
            play(start, {note.start, note.length, basses[bar % 4] + note.key, note.velocity});
        if (bar >= 4)
            for (const Note& note : melody[bar % 4])
                play(start, note);
    }
    for (int step = 0; step <= 16; ++step) // the modulation wheel opens and closes over the last two bars
        add((bars - 2) * 4 + step * 0.5, 0xB0, 1, 127 - std::abs(step - 8) * 127 / 8);

    // At the same time, what ends comes before what starts.
    std::stable_sort(song.events.begin(), song.events.end(), [](const Event& a, const Event& b) {
        return a.seconds != b.seconds ? a.seconds < b.seconds : a.bytes[0] < b.bytes[0];
    });
    return song;
}
