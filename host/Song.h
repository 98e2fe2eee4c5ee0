#pragma once

#include "host/PluginHost.h"

#include <cstdint>
#include <string>
#include <vector>

/// Music as MIDI messages in time, with its tempo and time signatures.
class Song {
public:
    struct Event {
        double seconds;
        std::array<uint8_t, 3> bytes;
    };

    /// Reads a standard MIDI file of format 0 or 1; throws HostError when it is none.
    static Song fromMidiFile(const std::string& path);
    /// A short piece: chords, a bass line, a melody, plucks and a pad on the first five MIDI channels, or without the
    /// pad for a single instrument.
    static Song demo(bool forBand);

    const std::vector<Event>& getEvents() const { return events; } // in order of time
    double getLength() const { return events.empty() ? 0 : events.back().seconds; }
    Transport getTransport(double seconds) const;

private:
    struct TempoChange {
        double seconds, quarter, tempo;
    };
    struct SignatureChange {
        double quarter; // a bar starts here
        int numerator, denominator;
    };

    std::vector<Event> events;
    std::vector<TempoChange> tempos{{0, 0, 120}};
    std::vector<SignatureChange> signatures{{0, 4, 4}};

    friend class MidiFileReader;
};
