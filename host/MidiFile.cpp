/*
 * Turns a standard MIDI file into a song whose events are timed in seconds. The tracks are read
 * one after another into common lists of messages, tempos and time signatures, still in ticks.
 * Once all are read, the lists are sorted by tick, and the tempo changes become a map by which the
 * ticks of the messages turn into seconds. Reading goes through a bounded view of the bytes, so a
 * wrong length ends in a HostError.
 */
#include "host/Song.h"

#include <algorithm>

namespace {

/// Bytes of a file or of one of its chunks; reading past the end throws.
class Bytes {
public:
    // Only a view: the bytes have to outlive it and whatever is taken from it.
    Bytes(const uint8_t* data, size_t size) : data(data), left(size) {}

    bool atEnd() const { return left == 0; }
    uint8_t peek() const {
        require(1);
        return *data;
    }
    uint32_t read(int count) { // big-endian
        const uint8_t* bytes = skip(size_t(count));
        uint32_t value = 0;
        for (int i = 0; i < count; ++i)
            value = value << 8 | bytes[i];
        return value;
    }
    // The high bit says that another byte follows: 0x81 0x48 gives 1 * 128 + 72 = 200.
    uint32_t readVariable() { // 7 bits a byte, at most four of them
        uint32_t value = 0;
        for (int i = 0; i < 4; ++i) {
            const uint8_t byte = uint8_t(read(1));
            value = value << 7 | (byte & 0x7F);
            if (!(byte & 0x80))
                return value;
        }
        throw HostError("holds a number that is too long");
    }
    const uint8_t* skip(size_t count) {
        require(count);
        const uint8_t* start = data;
        data += count;
        left -= count;
        return start;
    }
    // The part gets bounds of its own, and this view moves past it at once, however much of the
    // part is read later.
    Bytes take(size_t count) { return Bytes(skip(count), count); }

private:
    void require(size_t count) const {
        // Compares with what is left instead of moving the pointer, so a huge count can't
        // overflow.
        if (count > left)
            throw HostError("is cut off");
    }
    const uint8_t* data;
    size_t left;
};

} // namespace

class MidiFileReader {
public:
    static Song read(Bytes file) {
        if (file.read(4) != 0x4D546864) // "MThd"
            throw HostError("is no standard MIDI file");
        // Taking the header as a chunk skips whatever a longer one holds after the three numbers.
        Bytes header = file.take(file.read(4));
        const uint32_t format = header.read(2);
        const uint32_t numTracks = header.read(2);
        const uint32_t division = header.read(2);
        if (format > 1)
            throw HostError("has format " + std::to_string(format) + "; 0 and 1 can be played");

        MidiFileReader reader;
        if (division & 0x8000) { // frames a second and ticks a frame; tempo plays no part
            // The high byte is the negative frame rate. 0xE728 has 256 - 231 = 25 frames of 40
            // ticks, so 1000 ticks a second.
            const int framesPerSecond = 256 - int(division >> 8);
            const double ticksPerSecond = (framesPerSecond == 29 ? 29.97 : framesPerSecond) * int(division & 0xFF);
            // Half a second to the quarter note, as at a tempo of 120: 1000 ticks a second give
            // 500 a quarter.
            reader.ticksPerQuarter = ticksPerSecond / 2;
            reader.fixedTempo = true;
        } else {
            reader.ticksPerQuarter = division;
        }
        // A division of 0 would make every later conversion to quarter notes divide by zero.
        if (!(reader.ticksPerQuarter > 0))
            throw HostError("doesn't say how long its notes are");

        // Only track chunks count, so the loop passes over others; a file with fewer tracks than
        // it promises runs out of bytes and throws.
        for (uint32_t track = 0; track < numTracks;) {
            const uint32_t id = file.read(4);
            Bytes chunk = file.take(file.read(4));
            if (id != 0x4D54726B) // "MTrk"; others may stand between the tracks
                continue;
            reader.readTrack(chunk);
            ++track;
        }
        return reader.makeSong();
    }

private:
    struct Message {
        int64_t tick;
        std::array<uint8_t, 3> bytes;
    };
    struct Tempo {
        int64_t tick;
        uint32_t microsecondsPerQuarter;
    };
    struct Signature {
        int64_t tick;
        int numerator, denominator;
    };

    void readTrack(Bytes track) {
        int64_t tick = 0;
        uint8_t status = 0; // of the last channel message: the next one may leave it out
        while (!track.atEnd()) {
            // Times in the file are distances from the event before, including those that are
            // skipped here, so each one has to be added.
            tick += track.readVariable();
            if (track.peek() == 0xFF) {
                track.skip(1);
                const uint32_t kind = track.read(1);
                if (!readMeta(tick, kind, track.take(track.readVariable())))
                    return;
                // Meta and system exclusive events end the running status; a data byte right after
                // them is refused below.
                status = 0;
            } else if (track.peek() == 0xF0 || track.peek() == 0xF7) { // system exclusive
                track.skip(1);
                track.skip(track.readVariable());
                status = 0;
            } else {
                if (track.peek() & 0x80)
                    status = uint8_t(track.read(1));
                if (status < 0x80 || status >= 0xF0)
                    throw HostError("holds something that is no MIDI message");
                Message message{tick, {status, uint8_t(track.read(1) & 0x7F), 0}};
                // The mask lets 0xC0 and 0xD0 look the same, while 0xE0, the pitch bend with its
                // two data bytes, stays apart.
                if ((status & 0xE0) != 0xC0) // program change and channel pressure have one byte
                    message.bytes[2] = uint8_t(track.read(1) & 0x7F);
                messages.push_back(message);
            }
        }
    }

    /// False at the end of the track.
    bool readMeta(int64_t tick, uint32_t kind, Bytes data) {
        switch (kind) {
        case 0x2F:
            return false;
        case 0x51:
            // A length of 0 is dropped, since makeSong divides by it. With a fixed tempo the ticks
            // are already bound to seconds.
            if (const uint32_t length = data.read(3); length && !fixedTempo)
                tempos.push_back({tick, length});
            break;
        case 0x58: {
            const int numerator = int(data.read(1));
            // The denominator is stored as a power of two: 6/8 comes as 6 and 3, and 1 << 3 is 8.
            const int power = int(data.read(1));
            if (numerator > 0 && power <= 6)
                signatures.push_back({tick, numerator, 1 << power});
            break;
        }
        }
        return true;
    }

    // The sorts are stable, so messages on the same tick keep their order within a track, and
    // those of earlier tracks come first.
    Song makeSong() {
        const auto byTick = [](const auto& a, const auto& b) { return a.tick < b.tick; };
        std::stable_sort(messages.begin(), messages.end(), byTick);
        std::stable_sort(tempos.begin(), tempos.end(), byTick);
        std::stable_sort(signatures.begin(), signatures.end(), byTick);
        if (messages.empty())
            throw HostError("holds no notes");

        Song song;
        for (const Tempo& tempo : tempos) {
            // The song must already hold a first tempo; each change is timed from the entry before
            // it.
            const auto& last = song.tempos.back();
            const double quarter = tempo.tick / ticksPerQuarter;
            song.tempos.push_back({last.seconds + (quarter - last.quarter) * 60 / last.tempo, quarter,
                                   60e6 / tempo.microsecondsPerQuarter});
        }
        for (const Signature& signature : signatures)
            song.signatures.push_back({signature.tick / ticksPerQuarter, signature.numerator, signature.denominator});

        song.events.reserve(messages.size());
        size_t tempo = 0;
        for (const Message& message : messages) {
            const double quarter = message.tick / ticksPerQuarter;
            // The messages are sorted, so the index only moves forward. Of several tempos at one
            // place the last one wins.
            while (tempo + 1 < song.tempos.size() && song.tempos[tempo + 1].quarter <= quarter)
                ++tempo;
            const auto& since = song.tempos[tempo];
            // If a tempo of 60 holds from quarter 4 at 2 seconds on, quarter 6 falls at 2 + 2 * 60
            // / 60 = 4 seconds.
            song.events.push_back({since.seconds + (quarter - since.quarter) * 60 / since.tempo, message.bytes});
        }
        return song;
    }

    double ticksPerQuarter = 0;
    bool fixedTempo = false;
    std::vector<Message> messages;
    std::vector<Tempo> tempos;
    std::vector<Signature> signatures;
};

Song Song::fromMidiFile(const std::string& path) {
    const std::string content = readFile(path);
    try {
        return MidiFileReader::read(Bytes(reinterpret_cast<const uint8_t*>(content.data()), content.size()));
    } catch (const HostError& error) {
        // The messages thrown while reading start with a verb, so the path in front makes a
        // sentence.
        throw HostError(path + " " + error.what());
    }
}
