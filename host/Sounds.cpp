/*
 * Plays fixed notes on plug-in instances and turns the sound into one table row per preset.
 * showSounds gathers the preset files and calls show for each; show makes Recordings, which load
 * an instance and keep what it renders as two channels. Character condenses a recorded note into
 * loudness, brightness, tremolo and vibrato by way of Moment, getLowestPartial and getSwing, and
 * showChange prints how two of them differ. Since every Recording has an instance of its own, no
 * tail or controller value from one measurement reaches the next.
 */
#include "host/Sounds.h"

#include "host/Loudness.h"
#include "host/Output.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <numbers>
#include <numeric>
#include <utility>
#include <vector>

namespace {

const std::vector<int> chord = {48, 55, 60, 64}, tenKeys = {36, 43, 48, 52, 55, 60, 64, 67, 72, 76};
constexpr int middleC = 60;
constexpr double chordSeconds = 8, noteSeconds = 4, longestTail = 20;
constexpr float silence = 0.001f; // -60 dB

// The widths in the last two rows must match the formats in showSounds, show and showChange: a
// name of 24 characters and a number of 6 put the end of "Chord" at column 30.
constexpr char header[] = R"(Chord      loudness of four keys at velocity 100, in dB
Peak       of ten keys at velocity 127 with wheel and pressure up, in dB
Tail       seconds until silence once the chord is released
C1, C2     by how many dB loudness differs over the keys from there to C7
Soft-hard  what velocity 127 has over 20 at middle C: dB louder, octaves brighter
Wheel and pressure: what they add at middle C: dB louder, octaves brighter, tremolo in dB, vibrato in cents

                                                            | Soft-hard      | Wheel                          | Pressure
                         Chord   Peak   Tail     C1     C2  |     dB    oct  |     dB    oct tremolo vibrato  |     dB    oct tremolo vibrato
)";

struct Hands {
    int velocity = 100, wheel = 0, pressure = 0;
};

/// What a new instance with a preset plays.
class Recording {
public:
    Recording(const Sounds& sounds, const std::string& preset, const std::vector<int>& keys, const Hands& hands,
              double seconds)
        : sampleRate(sounds.sampleRate), host(sounds.load(preset)) {
        send(0xB0, 1, hands.wheel);
        for (int key : keys)
            send(0x90, key, hands.velocity);
        // Pressure follows the notes, so that it acts on keys that are already down.
        send(0xD0, hands.pressure);
        render(seconds);
    }

    void send(int status, int data1, int data2 = 0) {
        messages.push_back({0, {uint8_t(status), uint8_t(data1), uint8_t(data2)}});
    }
    // Renders whole blocks until at least the given time has passed: 4 s at 44100 Hz in blocks of
    // 512 frames take 345 blocks, or 176640 frames instead of 176400. Hence show asks getSeconds
    // for the moment of release.
    void render(double seconds) {
        const int frames = host->getBlockSize();
        for (double rendered = 0; rendered < seconds * sampleRate; rendered += frames) {
            host->render(frames, messages);
            // The messages belong to the first block alone; left in place, they would strike the
            // keys again in each block.
            messages.clear();
            // The comparison serves as the index: 1 with two or more outputs, else 0, so that a
            // mono plug-in is heard on both sides.
            const float* outputs[] = {host->getOutput(0), host->getOutput(host->getNumOutputs() > 1)};
            left.insert(left.end(), outputs[0], outputs[0] + frames);
            right.insert(right.end(), outputs[1], outputs[1] + frames);
        }
    }

    double getSeconds() const { return double(left.size()) / sampleRate; }
    double getLoudness() const {
        Loudness loudness(sampleRate);
        loudness.add(left.data(), right.data(), int(left.size()));
        return loudness.getLoudest();
    }
    double getPeak() const {
        // This floor of -100 dB keeps the logarithm finite when nothing sounds.
        float peak = 1e-5f;
        for (size_t i = 0; i < left.size(); ++i)
            peak = std::max({peak, std::abs(left[i]), std::abs(right[i])});
        return 20 * std::log10(peak);
    }
    /// Until when something is heard.
    double getEnd() const {
        size_t end = left.size();
        while (end > 0 && std::abs(left[end - 1]) < silence && std::abs(right[end - 1]) < silence)
            --end;
        return double(end) / sampleRate;
    }

    const double sampleRate;
    std::vector<float> left, right;

private:
    std::unique_ptr<PluginHost> host;
    std::vector<MidiMessage> messages;
};

/// A stretch of sound: its power, and the height of its frequencies on the whole. It fades in and out, so that it
/// matters little where it cuts a wave.
struct Moment {
    // The fade is a squared sine that averages one half, so a steady tone gets half its mean
    // square as power. The differences between neighbouring samples grow with frequency, and their
    // strength relative to the samples gives the height in octaves: 440 Hz at 48000 Hz yields
    // about 11.43, 880 Hz about 12.43. The constant part of that number cancels out when two
    // moments are compared. Silence gets 0.
    Moment(const float* samples, size_t length, double sampleRate) {
        double slopes = 0;
        for (size_t i = 1; i < length; ++i) {
            const double fade = std::pow(std::sin(std::numbers::pi * double(i) / double(length)), 2) / double(length);
            power += fade * samples[i] * samples[i];
            slopes += fade * std::pow(samples[i] - samples[i - 1], 2);
        }
        octave = power > 0 ? std::log2(std::sqrt(slopes / power) * sampleRate) : 0;
    }
    double power = 0, octave;
};

/// From crest to trough, of what goes up and down within half a second.
double getSwing(const std::vector<double>& values, size_t perHalfSecond) {
    double squares = 0;
    size_t count = 0;
    for (; count + perHalfSecond <= values.size(); ++count) {
        const double* first = &values[count];
        // Each value is compared with the mean of the half second around it, which takes out a
        // slow decay of the note and leaves the faster swing.
        const double mean = std::accumulate(first, first + perHalfSecond, 0.0) / double(perHalfSecond);
        squares += std::pow(first[perHalfSecond / 2] - mean, 2);
    }
    // A sine of amplitude A has a mean square of A²/2, and eight times that is (2A)². So ±3 dB
    // gives 4.5, then 36, then 6 dB from crest to trough. With fewer values than half a second
    // holds, the result is 0.
    return count ? std::sqrt(8 * squares / double(count)) : 0;
}

/// The lowest partial alone: its frequency is the pitch.
std::vector<float> getLowestPartial(const std::vector<float>& sound, double sampleRate) {
    // Each of the five stages is a low-pass with its corner near 60 Hz. Together with the
    // differencing they weaken the second partial of middle C by some 23 dB against the first. The
    // level of the result is distorted too, so only its octave is of use.
    const double step = 2 * std::numbers::pi * 60 / sampleRate;
    double last = 0, stages[5] = {};
    std::vector<float> partial;
    for (double value : sound) {
        value -= std::exchange(last, value); // no constant offset
        for (double& stage : stages)
            value = stage += step * (value - stage);
        partial.push_back(float(value));
    }
    return partial;
}

/// What people hear of a note.
struct Character {
    explicit Character(const Recording& note) : loudness(note.getLoudness()) {
        const std::vector<float>& sound = note.left;
        const size_t halfSecond = size_t(note.sampleRate) / 2;
        // Starting below zero lets even a silent first stretch set the brightness.
        double loudest = -1; // plucked strings are long gone in the middle of the recording
        for (size_t start = 0; start + halfSecond <= sound.size(); start += halfSecond / 2) {
            const Moment moment(&sound[start], halfSecond, note.sampleRate);
            if (moment.power > loudest) {
                loudest = moment.power;
                brightness = moment.octave;
            }
        }

        constexpr size_t momentsPerSecond = 40;
        // Moments start 25 ms apart and last 50 ms, so that neighbours overlap by half.
        const size_t step = size_t(note.sampleRate) / momentsPerSecond;
        const std::vector<float> partial = getLowestPartial(sound, note.sampleRate);
        std::vector<double> levels, cents;
        for (size_t start = 0; start + 2 * step <= sound.size(); start += step) {
            const double power = Moment(&sound[start], 2 * step, note.sampleRate).power;
            // Silent moments would have no finite level and no meaningful pitch. Skipping them in
            // both lists keeps levels and cents in step.
            if (power < silence * silence)
                continue;
            levels.push_back(10 * std::log10(power));
            cents.push_back(1200 * Moment(&partial[start], 2 * step, note.sampleRate).octave);
        }
        tremolo = getSwing(levels, momentsPerSecond / 2);
        vibrato = getSwing(cents, momentsPerSecond / 2);
    }
    double loudness, brightness = 0; // dB, octaves
    double tremolo, vibrato;         // dB, cents
};

/// The difference that the hands make: louder, brighter, and how far the sound then goes up and down.
void showChange(const Character& before, const Character& after, bool swings) {
    std::fprintf(Output::results, "  | %+6.1f %+6.1f", after.loudness - before.loudness,
                 after.brightness - before.brightness);
    // Swings add up by their squares, so a tremolo of 3 dB that becomes 5 dB has gained 4 dB.
    // Where the swing shrinks, the result is 0 instead of the root of a negative number.
    const auto getMore = [](double from, double to) { return std::sqrt(std::max(to * to - from * from, 0.0)); };
    if (swings)
        std::fprintf(Output::results, " %7.1f %7.0f", getMore(before.tremolo, after.tremolo),
                     getMore(before.vibrato, after.vibrato));
}

void show(const Sounds& sounds, const std::string& preset) {
    Recording held(sounds, preset, chord, {}, chordSeconds);
    // Both are read before the release, because the loudness covers everything recorded so far.
    const double loudness = held.getLoudness(), release = held.getSeconds();
    for (int key : chord)
        held.send(0x80, key);
    held.render(longestTail);
    const Recording loud(sounds, preset, tenKeys, {.velocity = 127, .wheel = 127, .pressure = 127}, noteSeconds);
    // A pluck that fades after 3 s of the 8 s chord would have a tail of -5 s, and so gets 0. A
    // sound that outlasts the recording shows about longestTail.
    std::fprintf(Output::results, "%6.1f %6.1f %6.1f", loudness, loud.getPeak(),
                 std::max(held.getEnd() - release, 0.0));

    std::vector<double> keyboard; // all C from C1 to C7
    for (int key = 24; key <= 96; key += 12)
        keyboard.push_back(Recording(sounds, preset, {key}, {}, noteSeconds).getLoudness());
    // The first pass spans all seven keys, the second leaves out C1, where many sounds are
    // weakest.
    for (int first : {0, 1}) {
        const auto [softest, loudest] = std::minmax_element(keyboard.begin() + first, keyboard.end());
        std::fprintf(Output::results, " %6.1f", *loudest - *softest);
    }

    const auto play = [&](const Hands& hands) {
        return Character(Recording(sounds, preset, {middleC}, hands, noteSeconds));
    };
    const Character plain = play({});
    showChange(play({.velocity = 20}), play({.velocity = 127}), false);
    showChange(plain, play({.wheel = 127}), true);
    showChange(plain, play({.pressure = 127}), true);
}

} // namespace

void showSounds(const Sounds& sounds) {
    const std::filesystem::path folder = sounds.presets;
    std::vector<std::filesystem::path> presets;
    if (is_directory(folder)) {
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
            if (file.path().extension() == ".v2o" && !file.is_symlink()) // links stand for presets of other folders
                presets.push_back(file.path());
        // Directory iteration has no defined order; sorting makes tables comparable between runs.
        std::sort(presets.begin(), presets.end());
    } else {
        // Whatever is no folder is taken as a single preset, whatever its extension, and left to
        // load.
        presets.push_back(folder);
    }
    if (presets.empty())
        throw HostError("there are no presets in " + sounds.presets);

    std::fputs(header, Output::results);
    for (const auto& preset : presets) {
        std::fprintf(Output::results, "%-24s", preset.stem().c_str());
        show(sounds, preset);
        std::fputs("\n", Output::results);
        // Each row takes many renderings, so it is shown as soon as it is complete, even through a
        // pipe.
        std::fflush(Output::results);
    }
}
