/*
 * Tests the host program mostly from outside: a command runs in the shell, and its exit status,
 * output, errors and the files it wrote are examined. Small helpers build MIDI files byte by byte
 * and find the frames at which notes begin in a recording. Song, Band and PluginHost are also
 * called directly where exact numbers matter. Tests that open the editor ask for the shared
 * display first, because the host is started as a process of its own.
 */
#include "host/Band.h"
#include "host/Song.h"
#include "platform/vst2/abi.h"
#include "support/Display.h"
#include "support/Sandbox.h"

#include <algorithm>
#include <boost/test/unit_test.hpp>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <png.h>
#include <sstream>
#include <string>
#include <sys/wait.h>

namespace {

// Its write() hides the one of Sandbox, to return a path that can go straight into a command line.
struct Folder : Sandbox {
    /// Returns the file's path.
    std::string write(const char* name, const std::string& content) const {
        Sandbox::write(name, content);
        return (path / name).string();
    }
};

// The status is -1 if the shell did not exit normally.
struct Outcome {
    int status;
    std::string output, errors;
};

/// In the arguments, "$SINE" with its quotes is the instrument, wherever the build folder lies.
Outcome runHost(const Folder& folder, const std::string& arguments) {
    ::setenv("HOST", HOST_PROGRAM, 1);
    ::setenv("SINE", SINE_LIBRARY, 1);
    // Both files are written anew by each run, so an Outcome holds their contents and not their
    // paths. The redirection stands at the end of the command and therefore applies to the last
    // part only, if the arguments contain several shell commands.
    const std::string out = (folder.path / "out").string(), err = (folder.path / "err").string();
    const int result = std::system(("\"$HOST\" " + arguments + " >" + out + " 2>" + err).c_str());
    return {WIFEXITED(result) ? WEXITSTATUS(result) : -1, readFile(out), readFile(err)};
}

// Takes the highest byte first: 0x0102 with a count of 2 gives 01, then 02. Higher bytes that
// don't fit the count are dropped.
std::string bigEndian(uint32_t value, int count) {
    std::string bytes;
    while (count-- > 0)
        bytes += char(value >> (8 * count));
    return bytes;
}

// The length counts the events alone, without the eight bytes of name and length before them.
std::string track(const std::string& events) {
    return "MTrk" + bigEndian(uint32_t(events.size()), 4) + events;
}

// The header's length is always 6: two bytes each for format, number of tracks and division.
// Nothing is checked, so tests can build files that must be refused.
std::string midiFile(int format, int division, const std::vector<std::string>& tracks) {
    std::string file = "MThd" + bigEndian(6, 4) + bigEndian(uint32_t(format), 2) +
                       bigEndian(uint32_t(tracks.size()), 2) + bigEndian(uint32_t(division), 2);
    for (const std::string& track : tracks)
        file += track;
    return file;
}

/// Frames at which sound starts after silence.
std::vector<int> onsets(const std::string& wav) {
    // A header of 44 bytes is expected, then frames of six bytes: two channels of 24 bits, lowest
    // byte first. Only the first channel is looked at, and its lowest byte is ignored.
    BOOST_REQUIRE_GT(wav.size(), 44u);
    std::vector<int> found;
    // Starts above the limit of 100, so that a sound in the very first frame counts as an onset.
    // The limit itself keeps the zero crossings within a note from counting as new ones.
    int quiet = 1000;
    for (size_t at = 44; at + 6 <= wav.size(); at += 6) {
        const bool silent = wav[at + 1] == 0 && wav[at + 2] == 0;
        if (!silent && quiet >= 100)
            found.push_back(int((at - 44) / 6));
        quiet = silent ? quiet + 1 : 0;
    }
    return found;
}

using namespace std::string_literals;
// The suffix s keeps the zero bytes, at which a plain C string would end. This holds for all the
// event strings below.
const std::string endOfTrack = "\0\xFF\x2F\0"s;

} // namespace

BOOST_AUTO_TEST_CASE(notes_of_a_midi_file_sound_at_their_times_in_any_block_length) {
    const Folder folder;
    // Quarters last half a second, from the second one on a quarter of a second. The second note leaves its status out.
    const std::string tempos = track("\0\xFF\x51\x03\x07\xA1\x20"s + "\x60\xFF\x51\x03\x03\xD0\x90"s + endOfTrack);
    // A note-on with velocity 0 ends the note. The notes start at ticks 0, 96 and 192, which is 0,
    // 0.5 and 0.75 seconds, or frames 0, 4000 and 6000 at a rate of 8000.
    const std::string notes = track("\0\x90\x45\x64"s + "\x30\x45\0"s + "\x30\x45\x64"s + "\x30\x45\0"s +
                                    "\x30\x90\x48\x64"s + "\x30\x80\x48\0"s + endOfTrack);
    const std::string midi = folder.write("song.mid", midiFile(1, 0x60, {tempos, notes}));
    const std::string wav = (folder.path / "song.wav").string();
    for (const char* block : {"1", "100", "512"}) {
        const Outcome outcome =
            runHost(folder, "\"$SINE\" render " + wav + " --midi " + midi + " --rate 8000 --block " + block);
        BOOST_TEST(outcome.errors == "");
        BOOST_TEST(outcome.status == 0);
        // The block length must not move a note, and the plug-in's delay does not show here,
        // unlike in a recording from the editor.
        BOOST_TEST(onsets(readFile(wav)) == (std::vector{0, 4000, 6000}), boost::test_tools::per_element());
    }
}

BOOST_AUTO_TEST_CASE(the_transport_follows_tempo_and_time_signature) {
    const Folder folder;
    // Lengths of time have seven bits to a byte: 81 40 is 128 + 64 = 192 ticks, three quarters at
    // 64 ticks each. So the change comes after one bar of 3/4, at 3 seconds.
    const std::string events = "\0\xFF\x58\x04\x03\x02\x18\x08"s + "\0\xFF\x51\x03\x0F\x42\x40"s +       // 3/4 at 60
                               "\x81\x40\xFF\x58\x04\x06\x03\x18\x08"s + "\0\xFF\x51\x03\x07\xA1\x20"s + // 6/8 at 120
                               "\x83\x60\x90\x45\x64"s + endOfTrack;
    const Song song = Song::fromMidiFile(folder.write("song.mid", midiFile(0, 64, {track(events)})));
    const struct {
        double seconds, quarter, barStart, tempo;
        int numerator;
    } table[] = {{0, 0, 0, 60, 3}, {2.5, 2.5, 0, 60, 3}, {3.25, 3.5, 3, 120, 6}, {5, 7, 6, 120, 6}};
    // At 5 seconds, two seconds at 120 have added four quarters to the first three, which makes 7.
    // A bar of 6/8 also lasts three quarters, so the current one began at 6. The numbers have
    // exact binary forms and can be compared with ==.
    for (const auto& row : table) {
        const Transport transport = song.getTransport(row.seconds);
        BOOST_TEST(transport.quarter == row.quarter);
        BOOST_TEST(transport.barStart == row.barStart);
        BOOST_TEST(transport.tempo == row.tempo);
        BOOST_TEST(transport.numerator == row.numerator);
    }
}

BOOST_AUTO_TEST_CASE(presets_and_values_are_set_before_playing) {
    const Folder folder;
    const std::string chunk = "volume 0.25\n#cm=main\n";
    // The first size leaves out the eight bytes up to its own end. What follows has 52 bytes
    // before the chunk: six fields of four bytes and a name of 28. The chunk is 21 bytes long, so
    // the field holds 73.
    const std::string header = "CcnK" + bigEndian(52 + chunk.size(), 4) + "FPCh" + bigEndian(1, 4) + "Sine" +
                               bigEndian(1, 4) + bigEndian(1, 4) + std::string(28, '\0') + bigEndian(chunk.size(), 4);
    // The same value arrives by three ways: the bare text, the text behind a header in a file with
    // a capital extension, and an option.
    for (const std::string& options : {"--preset " + folder.write("a.v2o", chunk),
                                       "--preset " + folder.write("a.FXP", header + chunk), "--set 0=0.25"s}) {
        const Outcome outcome = runHost(folder, "\"$SINE\" info " + options);
        BOOST_TEST(outcome.status == 0);
        BOOST_TEST(outcome.output.find("0.250000") != std::string::npos, outcome.output);
    }
}

BOOST_AUTO_TEST_CASE(a_table_shows_how_sounds_answer_the_player) {
    const Folder folder;
    // Half the volume is 6 dB less, which the comparisons of chord and peak rely on.
    for (const char* name : {"sounds/Loud.v2o", "sounds/more/Soft.v2o", "sounds/notes.txt"})
        folder.write(name, std::string("volume ") + (std::strstr(name, "Loud") ? "0.1" : "0.05") + "\n#cm=main\n");
    const Outcome outcome = runHost(folder, "\"$SINE\" sounds " + (folder.path / "sounds").string());
    BOOST_TEST(outcome.errors == "");
    // Drops the heading. The bars then become spaces, so that the stream can read the numbers one
    // after the other.
    std::string table = outcome.output.substr(outcome.output.find("\nLoud"));
    std::replace(table.begin(), table.end(), '|', ' ');
    std::istringstream lines(table);
    // Chord, peak, tail; the keyboard from C1 and from C2; soft to hard; wheel; pressure
    double loud[15], soft[15];
    for (double* row : {loud, soft}) {
        std::string name;
        lines >> name;
        for (int i = 0; i < 15; ++i)
            lines >> row[i];
    }
    // Fails if either row has fewer than 15 numbers or something else among them.
    BOOST_TEST(!lines.fail());
    // Places in a row. The last four columns, from WheelVibrato + 1 on, belong to pressure.
    enum { Chord, Peak, Tail, FromC1, FromC2, Harder, HarderOctaves, Wheel, WheelOctaves, WheelTremolo, WheelVibrato };
    BOOST_TEST(std::fabs(loud[Chord] - soft[Chord] - 6) < 0.2);
    BOOST_TEST(std::fabs(loud[Peak] - soft[Peak] - 6) < 0.2);
    BOOST_TEST(loud[Tail] < 0.1);
    BOOST_TEST(loud[FromC1] > loud[FromC2]); // people hardly hear the lowest sine
    BOOST_TEST(loud[Harder] == 0);
    BOOST_TEST(std::fabs(loud[Wheel]) < 0.2);
    BOOST_TEST(std::fabs(loud[WheelVibrato] - 100) < 15);
    BOOST_TEST(std::fabs(loud[WheelVibrato + 1] - 6) < 0.2); // pressure
}

BOOST_AUTO_TEST_CASE(several_instances_share_the_channels) {
    Band band(SINE_LIBRARY, {.blockSize = 64}, 2);
    band.getPlayer(0).setParameter(0, 0.25f);
    band.getPlayer(1).setParameter(0, 0.5f);
    band.start();
    // The low byte of the status is the channel: 0x90 reaches the first instance, 0x91 and 0xB1
    // the second. The high note starts ten frames after the low one.
    const MidiMessage low{0, {0x90, 57, 100}}, high{10, {0x91, 69, 100}}, volume{0, {0xB1, 7, 127}};
    // The volume goes out one block ahead of the notes, so that it holds when they start.
    band.render(64, {}, {{volume}});
    band.render(64, {}, {{low, high}});
    const float* sound = band.getOutput(0) + 32; // the plug-in's delay
    // The first channel gets no volume message and plays at 100 of 127, squared: 0.25 * 10000 /
    // 16129 is about 0.155. The second was set to 127 and keeps its whole 0.5. The velocity of 100
    // plays no part.
    const float lowGain = 0.25f * 100 * 100 / (127 * 127);
    const auto sine = [](double hertz, int frame) { return float(std::cos(2 * M_PI * hertz * frame / 48000)); };
    BOOST_TEST(sound[-1] == 0);
    BOOST_TEST(std::abs(sound[0] - lowGain) < 1e-5f);
    // Frame 10 is the first of the high note, whose cosine starts at 1, so it adds exactly 0.5 to
    // the low one.
    BOOST_TEST(std::abs(sound[10] - lowGain * sine(220, 10) - 0.5f) < 1e-5f);
}

BOOST_AUTO_TEST_CASE(what_can_not_be_done_is_said_in_one_line) {
    const Folder folder;
    const std::string text = folder.write("text", "hello"), wav = (folder.path / "song.wav").string();
    const std::string goodTrack = track("\0\x90\x45\x64"s + endOfTrack);
    // Names each file by a hash of its content, so that the commands, which run only after the
    // whole list is built, don't share one file.
    const auto play = [&](const std::string& midi) {
        return "\"$SINE\" render " + wav + " --midi " +
               folder.write(std::to_string(std::hash<std::string>()(midi)).c_str(), midi);
    };
    // The MIDI files each have one thing wrong: the format, a division of 0, no tracks, data
    // without a status, an event cut short, a time without end, a length beyond the track, or a
    // file that stops after 24 bytes, within the first note. The last is well formed but too long:
    // 268435455 quarters of half a second.
    const std::string commands[] = {
        "",
        "/nowhere.so",
        text,
        folder.path.string(),
        "/lib/x86_64-linux-gnu/libm.so.6",
        "\"$SINE\" dance",
        "\"$SINE\" render",
        "\"$SINE\" render /nowhere/song.wav",
        "\"$SINE\" render " + wav + " --midi /nowhere.mid",
        "\"$SINE\" info --set 1=0.5",
        "\"$SINE\" info --set 0=nan",
        "\"$SINE\" info --set 0",
        "\"$SINE\" info --rate 0",
        "\"$SINE\" info --loud",
        "\"$SINE\" info --midi " + text,
        "\"$SINE\" info --preset " + text,
        "\"$SINE\" info --preset " + folder.write("letter.v2o", "volume 0.25"),
        "\"$SINE\" render " + text,
        "\"$SINE\" info --preset " + folder.write("short.fxp", "CcnK"),
        play("hello"),
        play(""),
        play(midiFile(2, 96, {goodTrack})),
        play(midiFile(0, 0, {goodTrack})),
        play(midiFile(0, 96, {})),
        play(midiFile(0, 96, {track("\0\x45\x64"s)})),
        play(midiFile(0, 96, {track("\0\x90\x45"s)})),
        play(midiFile(0, 96, {track("\xFF\xFF\xFF\xFF\xFF\xFF"s)})),
        play(midiFile(0, 96, {track("\0\xFF\x51\xFF\xFF\xFF\x7F"s)})),
        play(midiFile(0, 96, {goodTrack}).substr(0, 24)),
        play(midiFile(0, 1, {track("\xFF\xFF\xFF\x7F\x90\x45\x64"s + endOfTrack)})), // four years
    };
    for (const std::string& command : commands) {
        const Outcome outcome = runHost(folder, command);
        BOOST_TEST_CONTEXT(command << ": " << outcome.errors) {
            BOOST_TEST(outcome.status != 0);
            BOOST_TEST(outcome.output == "");
            BOOST_TEST(std::count(outcome.errors.begin(), outcome.errors.end(), '\n') == 1);
            BOOST_TEST(outcome.errors.rfind("quillane-host: ", 0) == 0u);
        }
    }
    // A render that fails must leave no recording behind, and the text file that was given as a
    // target must keep its content.
    BOOST_TEST(!std::filesystem::exists(wav));
    BOOST_TEST(readFile(text) == "hello");
}

BOOST_AUTO_TEST_CASE(a_plugin_that_refuses_is_reported) {
    PluginHost::Options options;
    // Answers the question for the host's version with 0, which makes the plug-in refuse to start.
    // Other requests get no answer from the hook.
    options.requestHook = [](int32_t request, int32_t, intptr_t, void*, float) -> std::optional<intptr_t> {
        if (request == vst2::toHost::version)
            return 0;
        return std::nullopt;
    };
    BOOST_CHECK_THROW(PluginHost::load(SINE_LIBRARY, options), HostError);
}

BOOST_AUTO_TEST_CASE(a_midi_file_plays_while_the_editor_is_open) {
    TestDisplay::shared();
    const Folder folder;
    const std::string midi = folder.write("song.mid", midiFile(0, 96, {track("\x18\x90\x45\x64"s + endOfTrack)}));
    const std::string wav = (folder.path / "song.wav").string(), picture = (folder.path / "editor.png").string();
    const Outcome outcome = runHost(folder, "\"$SINE\" editor " + wav + " --midi " + midi + " --picture " + picture);
    BOOST_TEST(outcome.errors == "");
    const std::vector<int> found = onsets(readFile(wav));
    BOOST_REQUIRE(found.size() == 1);
    // 0x18 is 24 of 96 ticks, a quarter of half a second, or 6000 frames at 48000.
    BOOST_TEST(found[0] == 6000 + 32); // a sixteenth, and the plug-in's delay
}

BOOST_AUTO_TEST_CASE(a_recording_is_whole_after_ctrl_c) {
    TestDisplay::shared();
    const Folder folder;
    const std::string wav = (folder.path / "take.wav").string();
    // Waits until the recording has some bytes before it interrupts the host. Asking with kill -0
    // ends the loop if the host has died early, which would otherwise never stop. The final wait
    // hands on the host's exit status.
    const Outcome outcome = runHost(folder, "\"$SINE\" editor " + wav + " & while kill -0 $! && ! [ -s " + wav +
                                                " ]; do sleep 0.01; done; kill -INT $!; wait $!");
    BOOST_TEST(outcome.status == 0);
    const std::string sound = readFile(wav);
    BOOST_REQUIRE_GT(sound.size(), 44u);
    uint32_t size;
    std::memcpy(&size, &sound[40], sizeof size);
    // The header's data size, at byte 40, has to match what follows the header, so it must be
    // filled in when the recording is interrupted.
    BOOST_TEST(size == sound.size() - 44);
}

BOOST_AUTO_TEST_CASE(a_picture_shows_the_editor_in_the_size_that_it_asks_for) {
    TestDisplay::shared();
    const Folder folder;
    const std::string picture = (folder.path / "editor.png").string();
    const Outcome outcome = runHost(folder, "\"$SINE\" editor --picture " + picture);
    BOOST_TEST(outcome.errors == "");
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    BOOST_REQUIRE(png_image_begin_read_from_file(&image, picture.c_str()));
    // Has to come before the buffer is made, since PNG_IMAGE_SIZE depends on the format: 150 * 80
    // * 3 = 36000 bytes.
    image.format = PNG_FORMAT_RGB;
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr);
    BOOST_TEST((image.width == 150 && image.height == 80));
    // The last three bytes are the pixel in the lower right corner, so the plug-in's green must
    // reach the very edge of the picture.
    BOOST_TEST(std::vector<uint8_t>(pixels.end() - 3, pixels.end()) == (std::vector<uint8_t>{0, 0xC0, 0}),
               boost::test_tools::per_element());
}
