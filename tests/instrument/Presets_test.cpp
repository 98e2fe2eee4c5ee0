/*
 * Plays the shipped presets, and small ones written on the spot, and checks loudness, pitch,
 * attack and changes of program. Most tests load a preset into a new engine with load, send notes
 * and let time pass with render, which returns the peak and can also feed a loudness meter or
 * record the left channel. The program tests instead put presets into the sandbox, where the
 * engine finds them by number. A sandbox comes before the engine in each test, and a check hears
 * only what was rendered since the last call.
 */
#include "host/Loudness.h"
#include "instrument/Player.h"
#include "instrument/Quillane.h"
#include "support/Sandbox.h"

#include <algorithm>
#include <boost/test/unit_test.hpp>
#include <cmath>
#include <complex>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <numbers>
#include <vector>

namespace {

constexpr char shippedPresets[] = TEST_DATA "/../../data/Quillane.data/Presets/Quillane";

void load(Quillane_AudioMan& engine, const std::filesystem::path& file) {
    // Read as binary, so that line ends reach the engine just as they are in the file.
    std::ifstream stream(file, std::ios::binary);
    const std::string text(std::istreambuf_iterator<char>(stream), {});
    engine.init();
    engine.setStateInfo(text.data(), static_cast<int>(text.size()), false);
}

/// The loudest sample of a stretch of time; infinity when one is no number.
float render(Quillane_AudioMan& engine, double seconds, Loudness* loudness = nullptr,
             std::vector<float>* recording = nullptr) {
    // Static because the context still points here after the function has returned.
    static float left[512], right[512];
    AM_ProcessContext& context = *engine.getProcessContext();
    context.outputs[0] = left;
    context.outputs[1] = right;
    context.numFrames = 512;
    float peak = 0;
    // Counts on 44100 Hz and rounds up to whole blocks: 0.5 s is 43.07 blocks, so 44 are rendered,
    // 22528 frames.
    for (int block = 0; block < seconds * 44100 / 512; block++) {
        engine.process();
        if (loudness)
            loudness->add(left, right, 512);
        if (recording)
            recording->insert(recording->end(), left, left + 512);
        for (const float* channel : {left, right})
            for (int i = 0; i < 512; i++)
                peak = std::isfinite(channel[i]) ? std::max(peak, std::fabs(channel[i])) : INFINITY;
    }
    return peak;
}

/// By how many cents the strongest C is higher than it should be, from how far its phase moves within a moment.
double getDeviation(const std::vector<float>& sound) {
    // Half a second is analysed twice, the second time 2205 frames later. The sound must therefore
    // hold at least 24255 frames, or at() throws.
    constexpr size_t window = 44100 / 2, moment = 44100 / 20;
    constexpr double pi = std::numbers::pi;
    double strongest = 0, cents = 0;
    // The C that key 60 stands for, and its neighbours an octave below and above, as a preset may
    // be transposed.
    for (const double hertz : {130.813, 261.626, 523.251}) {
        std::complex<double> sums[2];
        for (size_t i = 0; i < window; i++)
            for (const size_t late : {0, 1}) {
                const size_t frame = i + late * moment;
                // Fades in and out, so that other partials leak less into the sum.
                const double fade = std::pow(std::sin(pi * double(i) / window), 2);
                // The phase is counted from the start of the sound, not of the window. A partial
                // exactly at this frequency thus gives both sums the same angle.
                sums[late] += fade * sound.at(frame) * std::polar(1.0, -2 * pi * hertz * double(frame) / 44100);
            }
        if (std::abs(sums[0]) > strongest) {
            strongest = std::abs(sums[0]);
            // The turn between the sums is set against the turn of the true pitch in the same
            // time. At 261.626 Hz that is 82.2 radians, so 0.1 more means about 2.1 cents. Half a
            // turn is the limit: more than 10 Hz off would wrap round and show as an error the
            // other way.
            cents = 1200 * std::log2(1 + std::arg(sums[1] / sums[0]) / (2 * pi * hertz * moment / 44100));
        }
    }
    return cents;
}

} // namespace

BOOST_AUTO_TEST_CASE(ShippedPresetsSoundAndEnd) {
    const Sandbox sandbox;
    int count = 0;
    for (const auto& file : std::filesystem::recursive_directory_iterator(shippedPresets)) {
        // The MIDI programs are links to the others.
        if (file.path().extension() != ".v2o" || file.is_symlink())
            continue;
        BOOST_TEST_CONTEXT(file.path().filename()) {
            // A new engine for each preset, so that no echo or setting of the last one is heard in
            // it.
            Quillane_AudioMan engine(k_QuillaneCode);
            load(engine, file);
            // Velocity 0 lets the same four keys go.
            const auto playChord = [&engine](float velocity) {
                for (int key : {48, 55, 60, 64})
                    engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), velocity, 0);
            };
            // Where a sound leaves something to chance, single chords differ by up to 4 dB.
            constexpr int chords = 4;
            double meanLoudness = 0;
            for (int i = 0; i < chords; i++) {
                playChord(100);
                Loudness loudness(44100);
                // The chord is held for the whole 8 s, and the meter starts anew with each one.
                BOOST_TEST(render(engine, 8, &loudness) < 0.707f); // -3 dB
                meanLoudness += loudness.getLoudest() / chords;
                playChord(0);
                render(engine, 2);
            }
            // The mean has to lie between -22 and -19, so that presets are about equally loud.
            BOOST_TEST(std::fabs(meanLoudness + 20.5) < 1.5, meanLoudness);
            // With the 2 s after the last chord this leaves 20 s for release and echoes to fade
            // before silence is expected.
            render(engine, 18);
            BOOST_TEST(render(engine, 0.5) < 0.01f);
        }
        count++;
    }
    // Without this a folder with no presets in it would pass.
    BOOST_TEST(count >= 25);
}

/// An envelope that bends the start of a note must not hold the rest of it off its pitch.
BOOST_AUTO_TEST_CASE(ShippedPresetsAreInTune) {
    const Sandbox sandbox;
    for (const char* folder : {"Basses", "Keys", "Leads", "Pads", "Plucks & Stabs"})
        for (const auto& file : std::filesystem::directory_iterator(std::filesystem::path(shippedPresets) / folder)) {
            Quillane_AudioMan engine(k_QuillaneCode);
            load(engine, file);
            engine.handleMidiEvent(AM_Midi_Note, 0, 60, 100, 0);
            // Lets the attack and its bends go by unmeasured.
            render(engine, 0.4);
            std::vector<float> sound;
            // Gives 26624 frames, enough for the 24255 that getDeviation reads.
            render(engine, 0.6, nullptr, &sound);
            BOOST_TEST(std::fabs(getDeviation(sound)) < 14, file.path().filename());
        }
}

/// Players join notes without meaning to. Where nothing slides, each one has its own attack and loudness all the same.
BOOST_AUTO_TEST_CASE(ShippedBassesKeepTheirAccents) {
    const Sandbox sandbox;
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator(std::filesystem::path(shippedPresets) / "Basses")) {
        Quillane_AudioMan engine(k_QuillaneCode);
        load(engine, file);
        // With a glide the second note may rightly grow out of the first, so such presets are not
        // judged.
        if (engine.getParameterValue(engine.getParameterIndex("VCC", "Porta"), false) > 0)
            continue;
        float peaks[2];
        // First key 36 is played softly, then key 43 hard while 36 is still down. Key 36 is let go
        // only 0.02 s later, so the notes overlap.
        for (const bool isAccent : {false, true}) {
            engine.handleMidiEvent(AM_Midi_Note, 0, isAccent ? 43 : 36, isAccent ? 120 : 50, 0);
            render(engine, 0.02);
            engine.handleMidiEvent(AM_Midi_Note, 0, isAccent ? 36 : 43, 0, 0);
            peaks[isAccent] = render(engine, 0.5);
        }
        // The accent must be about 3.5 dB louder. If the second note merely went on at the level
        // of the first, this would fail.
        BOOST_TEST(peaks[1] > 1.5f * peaks[0], file.path().filename());
        count++;
    }
    // Every preset could have been skipped for its glide, and then nothing would have been tested.
    BOOST_TEST(count > 0);
}

/// What everybody hears first is played with both hands, and with the pedal.
BOOST_AUTO_TEST_CASE(InitialSoundHoldsItsBassUnderAnArpeggio) {
    const Sandbox sandbox;
    Quillane_AudioMan engine(k_QuillaneCode);
    load(engine, std::filesystem::path(shippedPresets) / "default.v2o");
    // Controller 64 is the sustain pedal. It stays down to the end, so notes go on after strike
    // has let their keys go.
    engine.handleMidiEvent(AM_Midi_Sustain, 0, 64, 127, 0);
    const auto strike = [&engine](int key) {
        engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), 100, 0);
        render(engine, 0.1);
        engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), 0, 0);
    };
    const auto getBassLevel = [&engine] {
        std::vector<float> sound;
        render(engine, 0.5, nullptr, &sound);
        // 65.4 Hz is the pitch of key 36. The half second recorded holds 22528 frames, of which
        // the first 16384 are used.
        return Spectrum(sound.data(), 16384, 44100).getLevel(65.4);
    };
    strike(36);
    const double before = getBassLevel();
    // Twelve notes within 1.2 s, which need voices while the bass is still holding one.
    for (int i = 0; i < 12; i++)
        strike(i % 2 ? 67 : 72);
    // A loss of 12 dB leaves a quarter of the amplitude. A bass whose voice was taken away would
    // fall further.
    BOOST_TEST(getBassLevel() > before - 12);
}

BOOST_AUTO_TEST_CASE(ProgramsChangeWhileAKeyIsHeld) {
    const Sandbox sandbox;
    // The presets have to be in place before the engine is made.
    const std::filesystem::path presets = sandbox.path / "plugin/Quillane.data/Presets/Quillane/MIDI Programs";
    std::filesystem::create_directories(presets);
    std::filesystem::copy(shippedPresets, presets, std::filesystem::copy_options::recursive);
    Quillane_AudioMan engine(k_QuillaneCode);
    engine.init();
    int count = 0;
    for (int bank = 0; bank < 10; bank++) {
        // In MIDI, controller 0 selects the bank that the following program numbers refer to.
        engine.processMidiController(0, 0, bank, 0);
        for (int program = 0; program < 20; program++) {
            engine.handleMidiEvent(AM_Midi_Note, 0, 60, 100, 0);
            render(engine, 0.05);
            char name[64];
            // False where the bank has no such program. The key is let go below in either case.
            if (engine.setMidiProgram(program, name)) {
                BOOST_TEST(render(engine, 1) > 0.001f, name); // where voices work differently, the note dies away
                count++;
            }
            engine.handleMidiEvent(AM_Midi_Note, 0, 60, 0, 0);
            render(engine, 0.05);
        }
    }
    BOOST_TEST(count >= 25);
    render(engine, 20);
    BOOST_TEST(render(engine, 0.5) < 0.01f);
}

/// A key is held, and programs follow each other in blocks of odd lengths.
BOOST_AUTO_TEST_CASE(ProgramsChangeWithoutAStep) {
    // Each pair differs in a few settings only, so a failure points to what was switched. Some
    // come with the chorus as well.
    const std::string chorus = "#cm=main\n#Chrs=1\n#cm=Chrs\nMix=100\n"; // repeats a step a little later
    const std::pair<std::string, std::string> programs[] = {
        {"#cm=VCF0\nTyp=0\n", "#cm=VCF0\nTyp=1\n"},
        {"#cm=VCF0\nTyp=0\n" + chorus, "#cm=VCF0\nTyp=1\n" + chorus},
        {"#cm=OSC1\nWave=0\n" + chorus, "#cm=OSC1\nWave=3\n#cm=VCA1\nAttS=0\nVol=50\n" + chorus},
        {"#cm=OSC1\nWave=0\n", "#cm=OSC1\nWave=3\n"},
        {"#cm=Dly1\nMix=0\n", "#cm=Dly1\nMix=100\n"},
    };
    for (const auto& [first, second] : programs) {
        const Sandbox sandbox;
        const std::string folder = "plugin/Quillane.data/Presets/Quillane/MIDI Programs/";
        // A low key and a low cutoff keep the wave itself smooth from sample to sample, so that a
        // click stands out. Full sustain keeps the note going through all the changes.
        const std::string both = "#AM=Quillane\n#cm=VCF0\nCut=20\n#cm=ENV1\nSus=100\n#cm=VCA1\nVol=100\n";
        sandbox.write(folder + "1.v2o", both + first);
        sandbox.write(folder + "2.v2o", both + second);
        Quillane_AudioMan engine(k_QuillaneCode);
        engine.init();
        std::vector<float> left(512), right(512);
        AM_ProcessContext& context = *engine.getProcessContext();
        context.outputs[0] = left.data();
        context.outputs[1] = right.data();
        engine.handleMidiEvent(AM_Midi_Note, 0, 33, 127, 0);
        float last = 0, loudest = 0, largestStep = 0;
        for (int block = 0; block < 400; block++) {
            // Program 0 for seven blocks, then program 1 for seven, and so on.
            if (block % 7 == 0)
                BOOST_REQUIRE(engine.setMidiProgram(block / 7 % 2, nullptr));
            // From 500 down to 401 frames, which never exceeds the buffers of 512.
            context.numFrames = 500 - block % 100;
            engine.process();
            for (int i = 0; i < context.numFrames; i++) {
                loudest = std::max(loudest, std::fabs(left[i]));
                // Last is kept from block to block, so a step at the border between two blocks
                // counts too.
                largestStep = std::max(largestStep, std::fabs(std::exchange(last, left[i]) - left[i]));
            }
        }
        BOOST_TEST(loudest > 0.1f);
        BOOST_TEST(largestStep < loudest / 20, second << largestStep << " of " << loudest);
    }
}
