/*
 * Plays a note with and without each parameter setting of a table and compares one measured
 * property of the two sounds with known numbers. playNote turns a text of settings into a sound
 * that starts with the key press, and small functions such as pitch, octave or rise reduce it to a
 * single value. The other cases watch the meters and pin down the order, ranges and value names
 * that stored songs and presets rely on.
 */
#include "instrument/Player.h"

#include <map>

namespace {

constexpr double rate = 44100;
constexpr int second = 44100;

// A note of 1.2 seconds and what follows its release; before it, half a second of silence
constexpr double noteSeconds = 1.2, releaseSeconds = 0.8;

// The small offset keeps the logarithm finite: silence gives -120 dB.
double toDB(double level) {
    return 20 * std::log10(level + 1e-6);
}

// The root mean square of the left channel between two moments in seconds after the key press. The
// span must hold at least one frame, or the division is by zero, and must end within the sound.
double getLoudness(const Sound& sound, double from, double to) {
    double squares = 0;
    const int first = static_cast<int>(from * rate), last = static_cast<int>(to * rate);
    for (int i = first; i < last; i++)
        squares += sound[0][i] * sound[0][i];
    return std::sqrt(squares / (last - first));
}

// What is measured

Spectrum getSpectrum(const Sound& sound) {
    // Skips the first quarter of a second. The 32768 frames end at frame 43793, well before the
    // release at 52920.
    return {sound[0].data() + second / 4, 32768, rate};
}
double pitch(const Sound& sound) {
    return getSpectrum(sound).getStrongestHertz();
}
/// The second harmonic of key 69 against the first, in dB.
double octave(const Sound& sound) {
    const Spectrum spectrum = getSpectrum(sound);
    // The floor makes all weak harmonics equal, so that a table entry of -50 doesn't depend on the
    // noise that remains. It only makes sense for notes that sound at 220 Hz.
    return std::max(spectrum.getLevel(440) - spectrum.getLevel(220), -50.0);
}
double loudness(const Sound& sound) {
    return toDB(getLoudness(sound, 0.5, 1));
}
double attackLoudness(const Sound& sound) {
    return toDB(getLoudness(sound, 0, 0.005));
}
// 18 ms. Over whole cycles the loudness doesn't depend on the phase at which the span starts.
constexpr double cycles = 4 / 220.0; // whole ones of key 69
double getEnd(const Sound& sound) {
    return getLoudness(sound, noteSeconds - cycles, noteSeconds);
}
/// The note's last moment against its first, in dB.
double decay(const Sound& sound) {
    // Leaves out the first four cycles, in which the note may still be starting.
    return toDB(getEnd(sound)) - toDB(getLoudness(sound, cycles, 2 * cycles));
}
/// Seconds until the level is above, or below, half of another.
double getTime(const Sound& sound, double from, bool above, double level) {
    // Moves a window of one cycle on by a millisecond at a time until it is on the wanted side of
    // half the level, and returns the middle of that window. If that never happens, the search
    // stops after about 0.78 seconds, early enough for the window to stay within the sound after a
    // release.
    double time = from;
    while (time < from + releaseSeconds - cycles && (getLoudness(sound, time, time + cycles / 4) > level / 2) != above)
        time += 0.001;
    return time + cycles / 8 - from;
}
double rise(const Sound& sound) {
    // Measured against the level that the note has reached just before its release.
    return getTime(sound, 0, true, getEnd(sound));
}
double fall(const Sound& sound) {
    // The first cycle after 5 ms serves as the full level, so the start of the note itself doesn't
    // count.
    return getTime(sound, 0.005, false, getLoudness(sound, 0.005, 0.005 + cycles / 4));
}
double release(const Sound& sound) {
    return getTime(sound, noteSeconds, false, getEnd(sound));
}

// Of an LFO at work on the volume: 1 is the level without it
constexpr double plainLevel = 0.0612;
// The difference between two moments half a second apart. Twice the plain level at the first and
// silence at the second give 2; twice the plain level and then the plain level give 1.
double swing(const Sound& sound) {
    return (getLoudness(sound, 0.24, 0.24 + cycles) - getLoudness(sound, 0.74, 0.74 + cycles)) / plainLevel;
}
// Takes the loudness every 5 ms and counts how often it climbs through the plain level. The rate
// is the number of intervals between the first and the last climb over their time: climbs 25 steps
// apart are 0.125 seconds apart, which makes 8 a second.
double swingsPerSecond(const Sound& sound) {
    std::vector<double> levels;
    for (double time = 0; time + 0.01 < noteSeconds; time += 0.005)
        levels.push_back(getLoudness(sound, time, time + cycles / 2));
    double first = 0, last = 0;
    // Starts at -1 so that the first climb only makes it 0 and sets the start, and later ones
    // count intervals. With one climb or none the result is 0.
    int count = -1;
    for (size_t i = 1; i < levels.size(); i++)
        if (levels[i - 1] < plainLevel && levels[i] >= plainLevel) {
            last = static_cast<double>(i);
            first = ++count ? first : last;
        }
    return count > 0 ? count / ((last - first) * 0.005) : 0;
}

// The context holds settings for both notes, the one with the parameter and the one without. Both
// numbers are checked, so a changed default shows up in before.
struct Effect {
    const char* parameter;
    float value;
    const char* context;
    double (*measure)(const Sound&);
    double before, after; // without and with the parameter at the value
};

// The space at the end is needed, because these texts are joined directly with the settings that
// follow them.
#define VCF "VCF0:KeyScl=0 "
#define LFO "VCA1:ModSrc=16 VCA1:ModDpt=100 LFO1:DMD1=0 "
// Contains LFO. A row can still set a parameter again further on, as with LFO1:DMD1, where the
// later setting counts.
#define SLOW LFO "LFO1:Sync=-2 "
#define GLOBAL "VCA1:ModSrc=5 VCA1:ModDpt=100 "

// Source 13 is constant, 16 the voice's LFO, 5 the global one. Key 69 sounds at 220 Hz.
const Effect effects[] = {
    {"OSC1:Wave", 1, "", octave, -6.0, 0.44},
    {"OSC1:Wave", 3, "OSC1:Sym1=0", octave, 2.9, -45.7},
    {"OSC1:Wave", 4, "OSC1:Sym1=0", octave, 2.9, 6.2},
    {"OSC1:Wave", 8, "", octave, -6.0, -6.0},
    {"OSC1:Tune", 12, "", pitch, 220, 440},
    {"OSC1:KeySrc", 0, "", pitch, 220, 164.81},
    {"OSC1:KeyScl", 200, "", pitch, 220, 293.66},
    {"OSC1:TMSrc", 13, "OSC1:TMDpt=12", pitch, 220, 440},
    {"OSC1:TMDpt", -12, "OSC1:TMSrc=13", pitch, 220, 110},
    {"OSC1:Phse", 25, "OSC1:InvVol=0", octave, -50, -3.0},
    {"OSC1:PhsMSrc", 13, "OSC1:InvVol=0 OSC1:PhsMDpt=-12.5", octave, -50, -3.0},
    {"OSC1:PhsMDpt", -12.5, "OSC1:InvVol=0 OSC1:PhsMSrc=13", octave, -50, -3.0},
    {"OSC1:InvVol", 0, "", octave, -6.0, -50},
    {"OSC1:InvVol", 100, "", octave, -6.0, -6.0},
    {"OSC1:Sym1", 100, "", octave, -6.0, -50},
    {"OSC1:WPSrc", 13, "OSC1:WPDpt=-50", octave, -6.0, 2.9},
    {"OSC1:WPDpt", -50, "OSC1:WPSrc=13", octave, -6.0, 2.9},
    {"OSC1:VtoS", 13, "OSC1:VtoD=100", pitch, 220, 226.45},
    {"OSC1:VtoD", 100, "OSC1:VtoS=13", pitch, 220, 226.45},

    // Cutoff 57 puts both stages at 220 Hz
    {"VCF0:Cut", 57, VCF, octave, -6.0, -28.3},
    {"VCF0:Typ", 1, VCF "VCF0:Cut=57", octave, -28.3, -16.3},
    {"VCF0:Typ", 2, VCF "VCF0:Cut=57", octave, -28.3, -4.2},
    {"VCF0:Res", 25, VCF "VCF0:Cut=57", octave, -28.3, -36.1},
    {"VCF0:FM1", -93, VCF "VCF0:FS1=13", octave, -6.0, -28.3},
    {"VCF0:FS1", 13, VCF "VCF0:FM1=-93", octave, -6.0, -28.3},
    {"VCF0:FM2", -93, VCF "VCF0:FS2=13", octave, -6.0, -28.3},
    {"VCF0:FS2", 13, VCF "VCF0:FM2=-93", octave, -6.0, -28.3},
    {"VCF0:KeyScl", 82.609f, "VCF0:Cut=0", octave, -30.6, -28.3},
    {"VCF0:KeySrc", 0, "VCF0:Cut=0 VCF0:KeyScl=89.0625", octave, -21.1, -28.3},
    {"VCF0:Drv", 100, VCF "VCF0:Cut=57 VCF0:Res=100", loudness, 8.0, -1.0},
    {"VCF0:AFM", 100, VCF "VCF0:Cut=57", octave, -28.3, -16.3},
    {"VCF0:Clk", 100, "OSC1:InvVol=0 OSC1:Phse=100", attackLoudness, -120, -70.6},

    {"ENV1:Atk", 50, "", rise, 0, 0.293},
    {"ENV1:Mode", 1, "ENV1:Atk=50", rise, 0.293, 0.5},
    {"ENV1:Mode", 2, "ENV1:Atk=50", rise, 0.293, 0},
    {"ENV1:Mode", 3, "ENV1:Sus=0 ENV1:Dec=50 ENV1:Atk=0", fall, 0.293, 0.5},
    {"ENV1:Dec", 40, "ENV1:Sus=0", fall, 0.293, 0.15},
    {"ENV1:Sus", 50, "ENV1:Sus=80", decay, -1.9, -5.8},
    {"ENV1:SusT", -50, "ENV1:Dec=0", decay, 0, -7.9},
    {"ENV1:Rel", 49, "", release, 0.004, 0.293},
    {"ENV1:Rel", 49, "ENV1:Sus=50", release, 0.004, 0.293},
    {"ENV1:Vel", 100, "velocity=64 ", loudness, -25.4, -30.2},

    {"LFO1:Sync", 4, LFO, swingsPerSecond, 8, 2},
    {"LFO1:Sync", -1, LFO, swingsPerSecond, 8, 0},
    {"LFO1:Rate", 1, LFO, swingsPerSecond, 8, 16},
    {"LFO1:FMS1", 13, LFO "LFO1:FMD1=-1", swingsPerSecond, 8, 4},
    {"LFO1:FMD1", -1, LFO "LFO1:FMS1=13", swingsPerSecond, 8, 4},
    {"LFO1:Wave", 0, SLOW, swing, -0.07, 2},
    {"LFO1:Wave", 2, SLOW, swing, -0.07, -1},
    {"LFO1:Wave", 3, SLOW, swing, -0.07, 1},
    {"LFO1:Wave", 4, SLOW, swing, -0.07, 2},
    {"LFO1:Wave", 5, SLOW, swing, -0.07, -2},
    {"LFO1:Trig", 0, SLOW "LFO1:Wave=4", swing, 2, -2}, // the song has run for half a second
    {"LFO1:Phse", 50, SLOW "LFO1:Wave=4", swing, 2, -2},
    {"LFO1:Polar", 1, SLOW "LFO1:Wave=4", swing, 2, 1},
    {"LFO1:Dly", 50, SLOW "LFO1:Wave=4", swing, 2, 0.5},
    {"LFO1:DMD1", 100, SLOW "LFO1:Wave=4", swing, 2, 0}, // the modulation wheel stands at 0
    {"LFO1:DMS1", 13, SLOW "LFO1:Wave=4 LFO1:DMD1=100", swing, 0, 2},

    {"LFOG:Sync", 4, GLOBAL, swingsPerSecond, 8, 2},
    {"LFOG:Wave", 4, GLOBAL "LFOG:Sync=-2", swing, 0.07, -2},
    {"LFOG:Phse", 50, GLOBAL "LFOG:Sync=-2 LFOG:Wave=4", swing, -2, 2},
    {"LFOG:Polar", 1, GLOBAL "LFOG:Sync=-2 LFOG:Wave=4", swing, -2, -1},
    {"LFOG:Trig", 1, GLOBAL "LFOG:Sync=-2 LFOG:Wave=4", swing, -2, 0}, // bars of half a second
};

Sound playNote(std::string settings) {
    int velocity = 127;
    // The velocity is no parameter, so it is cut off before the rest goes to the player. It is
    // recognised only at the very start of the text.
    if (settings.starts_with("velocity=")) {
        velocity = std::stoi(settings.substr(9));
        settings.erase(0, settings.find(' '));
    }
    Player player;
    // Makes a bar one beat long, which matters to an LFO that starts with the bar.
    player.transport.numerator = 1;
    // The sustain comes first, so that the note holds its level unless the settings say otherwise.
    player.set("ENV1:Sus=100 " + settings);
    // This silence is thrown away, but it moves the song on, so that an LFO tied to the song
    // differs from one tied to the note.
    player.render(0.5);
    player.play(69, velocity);
    Sound sound = player.render(noteSeconds);
    player.release(69);
    const Sound end = player.render(releaseSeconds);
    // Joined to one sound, so that the release lies at noteSeconds, where the measurements expect
    // it.
    for (int channel = 0; channel < 2; channel++)
        sound[channel].insert(sound[channel].end(), end[channel].begin(), end[channel].end());
    return sound;
}

} // namespace

BOOST_AUTO_TEST_SUITE(Parameters)

BOOST_AUTO_TEST_CASE(each_can_be_heard) {
    // The sound without the parameter, kept by context, so that rows with the same context render
    // it just once.
    std::map<std::string, Sound> plain;
    for (const Effect& effect : effects) {
        const std::string context = effect.context;
        if (!plain.contains(context))
            plain[context] = playNote(context);
        const std::string setting = std::string(effect.parameter) + "=" + std::to_string(effect.value);
        // The setting under test goes last and so replaces one for the same parameter in the
        // context, such as ENV1:Sus=80.
        const Sound changed = playNote(context + " " + setting);
        keepSound(changed);
        const double before = effect.measure(plain[context]), after = effect.measure(changed);
        BOOST_TEST_MESSAGE(setting << " in " << context << ": " << before << " -> " << after);
        const auto isNear = [](double value, double expected) {
            // The fixed part serves values near 0, where 3 % would leave no room. For 220 Hz the
            // margin is about 6.6, for 0 it is 0.02.
            return std::fabs(value - expected) <= 0.02 + 0.03 * std::fabs(expected);
        };
        BOOST_TEST(isNear(before, effect.before), setting << " in " << context << ": before " << before);
        BOOST_TEST(isNear(after, effect.after), setting << " in " << context << ": after " << after);
    }
}

BOOST_AUTO_TEST_CASE(meters_move) {
    Player player;
    player.set("LFO1:DMD1=0 LFO1:Wave=4 LFO1:Sync=-2 LFOG:Wave=4 LFOG:Sync=-2 VCA1:Vol=100");
    player.play(45);
    player.play(69);
    // Stops within the first half of the slow square waves, where they stand at 1.
    player.render(0.45);
    BOOST_TEST(player.get("LFO1", "VMet") == 1, boost::test_tools::tolerance(0.01f));
    BOOST_TEST(player.get("LFOG", "VMet") == 1, boost::test_tools::tolerance(0.01f));
    BOOST_TEST(player.get("Dly1", "LED") > 0);
    BOOST_TEST(player.get("Dly1", "LED") < 9);
    player.set("Dly1:FeeB=100 Dly1:CrsB=100");
    // Full feedback and crossfeed pile the sound up for ten seconds. The meter has to reach 9,
    // while the check below still wants a bounded output.
    player.render(10);
    BOOST_TEST(player.get("Dly1", "LED") >= 9); // held down, and yet
    const Sound sound = player.render(1);
    // Ends a little before the second is over, so that the span stays within the rendered sound.
    BOOST_TEST(getLoudness(sound, 0, 0.99) < 2);
}

/// Hosts store automation by index, presets by short id: parameters.txt is a promise. A line has module and short id,
/// name, kind, minimum, maximum, default, flags, and the index that hosts automate. A new parameter gets a new line,
/// and the other lines stay as they are: its sort order (k_AddedLater) puts it behind all others.
BOOST_AUTO_TEST_CASE(keep_their_places) {
    Player player;
    AM_AudioMan& engine = player.engine;
    std::ifstream file(TEST_DATA "/parameters.txt");
    int index = 0, automated = 0;
    for (std::string line; std::getline(file, line);) {
        const AM_ParamInfo* info = engine.getParameterInfo(index, false);
        // Stops the case if the file has more lines than the engine has parameters, before the
        // pointer is used.
        BOOST_REQUIRE(info);
        char text[256];
        // The text made by to_string lives until the end of this whole call, so its c_str() stays
        // valid while the line is written.
        std::snprintf(text, sizeof text, "%s:%s|%s|%d|%g|%g|%g|%x|%s",
                      engine.getModuleObject(info->moduleIndex)->getShortId(), info->shortName, info->name,
                      info->kind(), info->minValue, info->maxValue, info->defaultValue, info->flags,
                      info->automationIndex < 0 ? "-" : std::to_string(info->automationIndex).c_str());
        BOOST_TEST(text == line);
        BOOST_TEST(info->ParamID == index);
        automated += info->automationIndex >= 0;
        index++;
    }
    // Catches a parameter without a line, and also a file that can't be opened, which leaves the
    // index at 0.
    BOOST_TEST(index == engine.getNumParameters());
    BOOST_TEST(automated == engine.getNumParameters(true));
}

/// States hold the numbers, and the names beside them.
BOOST_AUTO_TEST_CASE(keep_their_modulation_sources) {
    // The place in a list is the stored number: LFOglobal is 5, Constant 13 and LFO1 16, as the
    // table of effects uses them. A name put in between would give a new meaning to the numbers
    // after it.
    const struct {
        const char *module, *parameter;
        std::vector<std::string> sources;
    } lists[] = {
        {"OSC1",
         "TMSrc",
         {"none", "ModWheel", "PitchWheel", "BreathCtrl", "Expression", "LFOglobal", "Gate", "Velocity", "Pressure",
          "KeyFollow", "KeyFollow2", "Alternate", "Random", "Constant", "ArpModulator", "Envelope1", "LFO1"}},
        {"VCA1", "VCA", {"Gate", "Envelope1"}},
        {"VCC", "Mode", {"poly", "mono", "legato", "arpeggiator"}},
    };
    Player player;
    for (const auto& list : lists) {
        const AM_ValueName* names;
        const int count = player.engine.getParameterValueStrings(
            player.engine.getParameterIndex(list.module, list.parameter), names, false);
        std::vector<std::string> found;
        for (int i = 0; i < count; i++)
            found.push_back(names[i].text);
        // Compares name by name, so that a failure tells which place has changed.
        BOOST_TEST(found == list.sources, boost::test_tools::per_element());
    }
}

BOOST_AUTO_TEST_SUITE_END()
