/// quillane-host: describes a VST 2.4 or VST 3 instrument, plays it into a sound file, measures its speed, shows its
/// editor.
#include "host/Band.h"
#include "host/Editor.h"
#include "host/Output.h"
#include "host/Song.h"
#include "host/Sounds.h"
#include "host/WavFile.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr char help[] = R"(Usage: quillane-host PLUGIN [info]
       quillane-host PLUGIN render FILE.wav [--midi FILE] [OPTIONS]
       quillane-host PLUGIN bench [OPTIONS]
       quillane-host PLUGIN sounds FOLDER|FILE.v2o [OPTIONS]
       quillane-host PLUGIN editor [FILE.wav] [--midi FILE] [--picture FILE.png] [--measure] [OPTIONS]

Loads an instrument the way a host does: a VST 2.4 library or a VST 3 bundle (.vst3).

  info     shows its names, what it can do, and all parameters
  render   plays a short built-in piece, or a standard MIDI file, into a sound file
  bench    shows how many times faster than real time it renders held notes
  sounds   plays the presets of a folder, or one, and shows in a table how loud they are and how they answer the player
  editor   shows its editor. It is silent: name a sound file to record what you play. Keys that the editor doesn't use
           are a piano: A is middle C. Ends when the window is closed, or by Ctrl+C

Options:
  --midi FILE          the MIDI file to play
  --preset FILE        a preset to load first (.v2o or .fxp). render takes several: the first one plays MIDI channel 1,
                       the next one channel 2 and so on, and controller 7 sets their volumes
  --set INDEX=VALUE    sets a parameter, from 0 to 1; may be given several times
  --rate HZ            sample rate, 48000 if not given
  --block FRAMES       longest block, 512 if not given
  --picture FILE.png   takes a picture of the editor and ends. Without a screen:
                       xvfb-run -a -s "-screen 0 2200x1000x24" quillane-host PLUGIN editor --picture FILE.png
  --verbose            also shows what the plug-in itself prints
  --measure            shows how long the editor takes to open and to paint, and what it costs at rest, and ends
)";

// parseArguments refuses every other option that takes a value, and its last branch treats
// whatever is left of these as --set. A name added here therefore needs a branch of its own there.
constexpr const char* optionsWithValue[] = {"--midi", "--preset", "--set", "--rate", "--block", "--picture"};

// A type of its own lets main end with status 2 and point to --help, where other exceptions give
// status 1.
struct UsageError : HostError {
    using HostError::HostError;
};

struct Arguments {
    std::string library, command = "info", soundFile, midiFile, pictureFile;
    bool measures = false, isVerbose = false;
    std::vector<std::string> presets;
    std::vector<std::pair<int, float>> values;
    int rate = 48000;
    int block = 512;
};

// The whole text must be the number: "512x" fails because the conversion stops before the end, and
// an empty text fails at once. Both bounds are allowed values.
template <class Number> Number parseNumber(std::string_view text, Number least, Number most, const std::string& what) {
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The range check is written as a negation so that "nan", which from_chars accepts for a
    // float, is refused too: each comparison with it is false.
    if (error != std::errc() || end != text.data() + text.size() || !(number >= least && number <= most))
        throw UsageError(what + " can't be \"" + std::string(text) + "\"");
    return number;
}

// Options may stand anywhere. What is left are the words, which count by position: library,
// command, then a file or folder. The combinations are checked at the end, when all words and
// options are known.
Arguments parseArguments(int count, char** texts) {
    Arguments arguments;
    std::vector<std::string> words;
    for (int i = 1; i < count; ++i) {
        const std::string option = texts[i];
        // A lone "-" is a word, not an option.
        if (option.size() < 2 || option[0] != '-') {
            words.push_back(option);
            continue;
        }
        if (option == "--measure" || option == "--verbose") {
            (option == "--measure" ? arguments.measures : arguments.isVerbose) = true;
            continue;
        }
        if (std::none_of(std::begin(optionsWithValue), std::end(optionsWithValue),
                         [&](const char* known) { return option == known; }))
            throw UsageError("there is no option " + option);
        // This moves on to the value, so the loop never looks at the value as an option and it may
        // begin with a dash.
        if (++i == count)
            throw UsageError(option + " needs a value");
        const std::string value = texts[i];
        if (option == "--midi") {
            arguments.midiFile = value;
        } else if (option == "--preset") {
            arguments.presets.push_back(value);
        } else if (option == "--picture") {
            arguments.pictureFile = value;
        } else if (option == "--rate") {
            arguments.rate = parseNumber(value, 8000, 768000, "the sample rate");
        } else if (option == "--block") {
            arguments.block = parseNumber(value, 1, 65536, "the block length");
        } else {
            // "3=0.5" sets parameter 3 to 0.5. Only the form and the range from 0 to 1 can be
            // checked here; whether the index exists is known once the plug-in is loaded, so setUp
            // checks that.
            const size_t equals = value.find('=');
            if (equals == std::string::npos)
                throw UsageError("--set takes INDEX=VALUE, not \"" + value + "\"");
            arguments.values.emplace_back(
                parseNumber(std::string_view(value).substr(0, equals), 0, INT32_MAX, "a parameter's index"),
                parseNumber(std::string_view(value).substr(equals + 1), 0.0f, 1.0f, "a parameter's value"));
        }
    }

    if (words.empty())
        throw UsageError("which library?");
    arguments.library = words[0];
    if (words.size() > 1)
        arguments.command = words[1];
    const bool renders = arguments.command == "render", shows = arguments.command == "editor",
               compares = arguments.command == "sounds";
    if (!renders && !shows && !compares && arguments.command != "info" && arguments.command != "bench")
        throw UsageError("there is no command " + arguments.command);
    if (renders && words.size() != 3)
        throw UsageError("render takes one sound file");
    if (compares && words.size() != 3)
        throw UsageError("sounds takes a folder or one preset");
    if (words.size() > (renders || shows || compares ? 3 : 2))
        throw UsageError("there is one word too many");
    // For sounds the third word takes the place of any --preset, so the list holds exactly one
    // entry and passes the next check. compareSounds relies on this when it reads the first entry.
    if (compares)
        arguments.presets = {words[2]};
    else if (words.size() == 3)
        arguments.soundFile = words[2];
    if (!renders && arguments.presets.size() > 1)
        throw UsageError("only render takes several presets");
    if (!renders && !shows && !arguments.midiFile.empty())
        throw UsageError("only render and editor play MIDI files");
    return arguments;
}

// Loads the preset with this number, if there is one, and then sets the values of --set. The
// preset has to come first, or it could undo those values. With several players, each gets its own
// preset but all get the same values.
void setUp(PluginHost& host, const Arguments& arguments, size_t preset = 0) {
    if (preset < arguments.presets.size())
        host.loadPreset(arguments.presets[preset]);
    for (const auto& [index, value] : arguments.values) {
        // Negative indices can't arrive here, as parseNumber has refused them.
        if (index >= host.getNumParameters())
            throw HostError("there is no parameter " + std::to_string(index));
        host.setParameter(index, value);
    }
}

void showInfo(const Arguments& arguments) {
    const auto host =
        PluginHost::load(arguments.library, {.sampleRate = double(arguments.rate), .blockSize = arguments.block});
    // Done before anything is printed, so the list shows the values as the preset and --set leave
    // them.
    setUp(*host, arguments);
    std::fprintf(Output::results, "%s\n%d parameters\n", host->describe().c_str(), host->getNumParameters());
    for (int i = 0; i < host->getNumParameters(); ++i)
        std::fprintf(Output::results, "%5d  %-24s %-12s %-6s %.6f%s\n", i, host->getParameterName(i).c_str(),
                     host->getParameterText(i).c_str(), host->getParameterUnit(i).c_str(), host->getParameter(i),
                     host->isAutomated(i) ? "" : "  (not automated)");
}

using Clock = std::chrono::steady_clock;

double secondsSince(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

/// Tells of a long render how far it is: on a terminal in place, else a line every ten seconds.
class Progress {
public:
    // Returns early until the next report is due. The first one comes after 1 second on a terminal
    // and after 10 elsewhere, so a short render shows nothing.
    void show(double part) {
        const double now = secondsSince(start);
        if (now < next)
            return;
        next = now + (terminal ? 0.2 : 10);
        std::fprintf(Output::messages, terminal ? "\r%3d %% " : "%d %%\n", int(part * 100));
        shown = true;
    }
    // The six spaces cover exactly what show printed: three digits, a space, the percent sign and
    // a space.
    ~Progress() { // makes room for what comes next on the terminal
        if (shown && terminal)
            std::fprintf(Output::messages, "\r      \r");
    }
    double getSeconds() const { return secondsSince(start); }

private:
    const Clock::time_point start = Clock::now();
    // Must stay declared before the next field, whose initial value depends on it: members are
    // initialised in the order of their declaration.
    const bool terminal = isatty(fileno(Output::messages));
    double next = terminal ? 1 : 10;
    bool shown = false;
};

// play stops at this length even if the sound goes on, and render keeps as much room free in the
// file.
constexpr double longestTail = 15; // seconds

// At most the first two outputs go into the file. The result is 0 for a plug-in without outputs,
// which render refuses. play and the file must agree on this number.
int countFileChannels(const Band& band) {
    return std::min(band.getNumOutputs(), 2);
}

struct Rendering {
    double length, renderTime; // seconds
    float peak;
};

/// Plays the song into the file, and lets its end ring out.
Rendering play(const Song& song, Band& band, WavFile& file, const Arguments& arguments) {
    // Its clock starts here and also gives the render time in the result, which thus includes
    // writing the file.
    Progress progress;
    const auto frameAt = [&](double seconds) { return int64_t(std::llround(seconds * arguments.rate)); };
    // One frame more than the length, so that an event at the very end of the song still falls
    // into a block.
    const int64_t songEnd = frameAt(song.getLength()) + 1;
    const int64_t lastEnd = songEnd + frameAt(longestTail);
    auto event = song.getEvents().begin();
    std::vector<MidiMessage> messages;
    std::vector<const float*> channels(size_t(countFileChannels(band)));
    int64_t dropped = 0; // what the plug-in renders before the music arrives at its outputs
    int64_t written = 0, silentFor = 0;
    float peak = 0;

    // After the song's end this goes on until more than a quarter of a second was silent, or until
    // the longest tail is over. Silence is counted in whole blocks: at 48000 Hz and 512 frames it
    // takes 24 of them, 12288 frames, to exceed 12000.
    for (int64_t frame = 0; frame < lastEnd && (frame < songEnd || silentFor <= arguments.rate / 4);) {
        const int numFrames = int(std::min<int64_t>(arguments.block, lastEnd - frame));
        messages.clear();
        // Hands over the events that fall into this block, with their distance from its start. At
        // 48000 Hz and 512 frames, an event at 0.02 seconds is frame 960, so it goes into the
        // second block at offset 448. The iterator is kept between blocks, so the events have to
        // be in order of time.
        for (; event != song.getEvents().end() && frameAt(event->seconds) < frame + numFrames; ++event)
            messages.push_back({int32_t(frameAt(event->seconds) - frame), event->bytes});
        // The transport gets the time of the block's first frame, so this must come before the
        // frame count moves on.
        band.render(numFrames, song.getTransport(double(frame) / arguments.rate), messages);
        frame += numFrames;

        // Cuts the latency off the beginning, if need be over several blocks. With a latency of
        // 700 and blocks of 512, the first block loses 512 frames, the second 188 and later ones
        // none. The clamp also keeps the number from going below 0 should the latency shrink.
        const int skip = int(std::clamp<int64_t>(band.getLatency() - dropped, 0, numFrames));
        dropped += skip;
        float blockPeak = 0;
        for (size_t i = 0; i < channels.size(); ++i) {
            channels[i] = band.getOutput(int(i)) + skip;
            // The peak is taken from the plug-in's own samples, before the file cuts them, so it
            // can be above 1.
            for (int k = 0; k < numFrames - skip; ++k)
                blockPeak = std::max(blockPeak, std::abs(channels[i][k]));
        }
        file.write(channels, numFrames - skip);
        written += numFrames - skip;
        peak = std::max(peak, blockPeak);
        // The threshold is -80 dB. A single louder sample starts the count again.
        silentFor = blockPeak < 1e-4f ? silentFor + numFrames : 0;
        // Measured against the song without its tail, so the value has to be held at 1 while the
        // end rings out.
        progress.show(std::min(1.0, double(frame) / double(songEnd)));
    }
    return {double(written) / arguments.rate, progress.getSeconds(), peak};
}

void render(const Arguments& arguments) {
    // Without a preset there is still one player, with the sound the plug-in starts with.
    const size_t numPlayers = std::max<size_t>(arguments.presets.size(), 1);
    const Song song = arguments.midiFile.empty() ? Song::demo(numPlayers > 1) : Song::fromMidiFile(arguments.midiFile);
    Band band(arguments.library,
              {.sampleRate = double(arguments.rate), .blockSize = arguments.block, .isOffline = true}, numPlayers);
    const int numChannels = countFileChannels(band);
    if (numChannels == 0)
        throw HostError(arguments.library + " has no sound outputs");
    // The tail is taken off because the song's length doesn't include it, yet it has to fit into
    // the file.
    const double longest = WavFile::getLongest(numChannels, arguments.rate) - longestTail;
    if (!(song.getLength() < longest))
        throw HostError(arguments.midiFile + " is too long: a sound file holds " + std::to_string(int(longest / 3600)) +
                        " hours");
    // Player i gets preset i. All are set up before the band starts.
    for (size_t i = 0; i < numPlayers; ++i)
        setUp(band.getPlayer(i), arguments, i);
    band.start();

    WavFile file(arguments.soundFile, numChannels, arguments.rate);
    const Rendering rendering = play(song, band, file, arguments);
    // Needed for the file to stay: if something throws before this, the destructor removes it.
    file.finish();
    std::fprintf(Output::results, "%s: %.1f seconds, rendered %.0f times faster than real time, ",
                 arguments.soundFile.c_str(), rendering.length, rendering.length / rendering.renderTime);
    // Silence is a case of its own because the logarithm of 0 is minus infinity. A peak of 0.5
    // shows as -6.0 dB.
    if (rendering.peak > 0)
        std::fprintf(Output::results, "peak %.1f dB%s\n", 20 * std::log10(rendering.peak),
                     rendering.peak > 1 ? " (cut at 0)" : "");
    else
        std::fprintf(Output::results, "silent\n");
}

// Prints one row for each number of notes and one column for each block length. Every figure comes
// from a newly loaded plug-in, so no notes or tails of the former one add to the load.
void bench(const Arguments& arguments) {
    std::fprintf(Output::results, "Times faster than real time, at %d Hz\n\n%8s", arguments.rate, "notes");
    constexpr int blocks[] = {64, 512};
    for (int block : blocks)
        std::fprintf(Output::results, "%8d frames", block);
    std::fprintf(Output::results, "\n");
    for (int notes : {1, 8, 16}) {
        std::fprintf(Output::results, "%8d", notes);
        for (int block : blocks) {
            const auto plugin =
                PluginHost::load(arguments.library, {.sampleRate = double(arguments.rate), .blockSize = block});
            PluginHost& host = *plugin;
            setUp(host, arguments);
            host.start();
            std::vector<MidiMessage> messages;
            // Note-ons in steps of three semitones from 36; sixteen of them reach up to 81. No
            // note-off follows, so the keys stay held throughout the measurement.
            for (int i = 0; i < notes; ++i)
                messages.push_back({0, {0x90, uint8_t(36 + 3 * i), 100}});
            host.render(block, messages);
            const auto renderSeconds = [&](double seconds) {
                // Rounds up to whole blocks: half a second at 48000 Hz and 512 frames takes 47 of
                // them.
                for (double frames = 0; frames < seconds * arguments.rate; frames += block)
                    host.render(block);
            };
            renderSeconds(0.5); // attacks and fades are over
            const auto start = Clock::now();
            double rendered = 0;
            // Renders half seconds of sound until at least one second has passed on the clock. The
            // last step runs beyond that, so the time is read again for the division.
            for (; secondsSince(start) < 1; rendered += 0.5)
                renderSeconds(0.5);
            std::fprintf(Output::results, "%15.1f", rendered / secondsSince(start));
            // Each figure takes over a second, so it is shown as soon as it is known.
            std::fflush(Output::results);
        }
        std::fprintf(Output::results, "\n");
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux counts ru_maxrss in kilobytes. It is the highest value of the whole process, not of
    // one figure in the table.
    std::fprintf(Output::results, "\nPeak memory %.1f MB\n", double(usage.ru_maxrss) / 1024);
}

// Hands showSounds a function that returns a new plug-in, set up and started, for a given preset.
// The function refers to the arguments, so it must not be used after this call.
void compareSounds(const Arguments& arguments) {
    const auto load = [&](const std::string& preset) {
        auto host = PluginHost::load(
            arguments.library, {.sampleRate = double(arguments.rate), .blockSize = arguments.block, .isOffline = true});
        // The copy holds just this preset, so setUp finds it at index 0 and still applies --set on
        // top.
        Arguments one = arguments;
        one.presets = {preset};
        setUp(*host, one);
        host->start();
        return host;
    };
    showSounds({.presets = arguments.presets[0], .sampleRate = double(arguments.rate), .load = load});
}

// The plug-in is set up through a callback, because runEditor makes the host itself. Without a
// MIDI file the song is empty.
void showEditor(const Arguments& arguments) {
    runEditor({.library = arguments.library,
               .host = {.sampleRate = double(arguments.rate), .blockSize = arguments.block},
               .setUp = [&](PluginHost& host) { setUp(host, arguments); },
               .song = arguments.midiFile.empty() ? Song() : Song::fromMidiFile(arguments.midiFile),
               .soundFile = arguments.soundFile,
               .pictureFile = arguments.pictureFile,
               .measures = arguments.measures});
}

} // namespace

int main(int count, char** texts) {
    // Looked for before anything is parsed, so help appears even when the rest of the line is
    // wrong.
    if (std::any_of(texts + 1, texts + count,
                    [](const char* text) { return !std::strcmp(text, "--help") || !std::strcmp(text, "-h"); })) {
        std::fputs(help, Output::results);
        return 0;
    }
    try {
        const Arguments arguments = parseArguments(count, texts);
        // Has to come before the commands, as they load the plug-in, which may print at once.
        if (!arguments.isVerbose)
            Output::silencePlugins();
        if (arguments.command == "info")
            showInfo(arguments);
        else if (arguments.command == "render")
            render(arguments);
        else if (arguments.command == "editor")
            showEditor(arguments);
        else if (arguments.command == "sounds")
            compareSounds(arguments);
        else
            bench(arguments);
        return 0;
    } catch (const UsageError& error) {
        std::fprintf(Output::messages, "quillane-host: %s (--help shows how)\n", error.what());
        return 2;
    } catch (const std::exception& error) {
        std::fprintf(Output::messages, "quillane-host: %s\n", error.what());
        return 1;
    }
}
