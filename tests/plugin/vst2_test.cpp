/// Plays the host of the built library: what a VST 2.4 host asks, in good order, in bad order and all at once.
#include "host/Vst2Host.h"
#include "plugin/vst2/VST_base.h"
#include "support/Playing.h"
#include "support/ProductFolder.h"

#include <algorithm>
#include <boost/test/unit_test.hpp>
#include <cstring>
#include <mutex>
#include <thread>

using namespace vst2;

namespace {

// Goes through the raw dispatcher as a host would. The request takes an untyped, writable pointer,
// hence the const_cast.
void setProgramName(Vst2Host& host, const std::string& name) {
    host.call(toPlugin::setProgramName, 0, 0, const_cast<char*>(name.c_str()));
}

// Checks of the object's type would need the library's symbols.
#define UNCHECKED __attribute__((no_sanitize("undefined")))

// Reaches past the C interface to the C++ object behind the effect. The cast goes through
// AudioEffect first and only then down to AM_VST_base, so that the compiler can adjust the pointer
// between base and derived class.
UNCHECKED AM_VST_base& getPlugin(Vst2Host& host) {
    return *static_cast<AM_VST_base*>(static_cast<AudioEffect*>(host.getEffect().object));
}

/// What an engine with news for a controller calls.
UNCHECKED void reportFromEngine(Vst2Host& host, int type, int value) {
    getPlugin(host).hostCallback(type, value, nullptr);
}

/// What the editor shows.
UNCHECKED std::string getWholeName(Vst2Host& host) {
    // The name before it is shortened for the host. getProgramName can answer with a cut version
    // of the same name, which is why the cases on long names need both.
    return getPlugin(host).getStoredProgramName();
}

} // namespace

/// Instances write into their product's folder, so each case has one of its own.
BOOST_FIXTURE_TEST_SUITE(Vst2, ProductFolder)

BOOST_AUTO_TEST_CASE(it_introduces_itself) {
    Vst2Host host(QUILLANE_LIBRARY);
    const AEffect& effect = host.getEffect();
    BOOST_TEST(host.getText(toPlugin::getEffectName) == "Quillane");
    BOOST_TEST(host.getText(toPlugin::getProductString) == "Quillane 1.2.1");
    BOOST_TEST(host.getText(toPlugin::getVendorString) == "orvi");
    // One byte for each part of the version: 1.2.1 is 1 << 16 | 2 << 8 | 1, which is 0x10201. It
    // has to change together with the product string above.
    BOOST_TEST(host.call(toPlugin::getVendorVersion) == 0x10201);
    BOOST_TEST(host.call(toPlugin::getPlugCategory) == categorySynth);
    BOOST_TEST(host.getText(toPlugin::getParameterLabel, 0) == "unit");
    BOOST_TEST(effect.uniqueID == 0x5175696C);
    BOOST_TEST(effect.numPrograms == 1);
    BOOST_TEST(effect.numInputs == 2);
    BOOST_TEST(effect.numOutputs == 2);
    // The mask holds four flags but only three are expected, so this also demands that
    // noSoundInStop is clear.
    BOOST_TEST((effect.flags & (isSynth | canReplacing | programChunks | noSoundInStop)) ==
               (isSynth | canReplacing | programChunks));
    for (const char* feature : {"receiveVstEvents", "receiveVstMidiEvent", "receiveVstTimeInfo", "2in2out",
                                "plugAsChannelInsert", "plugAsSend"})
        BOOST_TEST(host.canDo(feature), feature);
    BOOST_TEST(!host.canDo("bypass"));

    VstPinProperties pin;
    // Indices count from 0, but output labels count from 1, so index 1 is "Out2". Input labels
    // count from 0, as "In0" below shows. Index 2 lies past the two outputs and is refused with 0.
    BOOST_TEST(host.call(toPlugin::getOutputProperties, 1, 0, &pin) == 1);
    BOOST_TEST(std::string(pin.label) == "Quillane-Out2");
    BOOST_TEST(std::string(pin.shortLabel) == "Quilla2");
    BOOST_TEST(pin.flags == (pinActive | pinStereo));
    BOOST_TEST(host.call(toPlugin::getOutputProperties, 2, 0, &pin) == 0);
    BOOST_TEST(host.call(toPlugin::getInputProperties, 0, 0, &pin) == 1);
    BOOST_TEST(std::string(pin.label) == "Quillane-In0");
}

BOOST_AUTO_TEST_CASE(hosts_are_treated_as_they_need) {
    PluginHost::Options options;
    options.name = "Digital Performer";
    // The host's name has to be in the options before the library is loaded, as the number of
    // inputs is read right after construction. Other hosts see 2 inputs, as the case above checks.
    BOOST_TEST(Vst2Host(QUILLANE_LIBRARY, options).getEffect().numInputs == 0);

    options.name = "Tracktion";
    Vst2Host tracktion(QUILLANE_LIBRARY, options);
    // The first byte is a lone 0xAB, which is not valid UTF-8, while the closing mark is a proper
    // two-byte character. Each must come back as a single underscore, and the ë between them must
    // stay whole.
    setProgramName(tracktion, "\xAB"
                              "Noël«");
    BOOST_TEST(tracktion.getText(toPlugin::getProgramName) == "_Noël_");

    // A value from the hook is the answer to the plugin's request, and nullopt means that the hook
    // has none. Here only the question for the host's version is answered, with 0, and loading
    // must then fail.
    options.requestHook = [](int32_t request, int32_t, intptr_t, void*, float) {
        return request == toHost::version ? std::optional<intptr_t>(0) : std::nullopt;
    };
    BOOST_CHECK_THROW(Vst2Host(QUILLANE_LIBRARY, options), HostError);
}

BOOST_AUTO_TEST_CASE(parameter_texts_fit_the_hosts_buffers) {
    Vst2Host host(QUILLANE_LIBRARY);
    // Also keeps the loop below from passing without having checked anything.
    BOOST_TEST(host.getEffect().numParams > 50);
    for (int i = 0; i < host.getEffect().numParams; ++i) {
        const std::string name = host.getText(toPlugin::getParameterName, i);
        const std::string display = host.getText(toPlugin::getParameterDisplay, i);
        BOOST_TEST_CONTEXT(i << " " << name << " " << display) {
            // The sizes are bytes, not characters: 23 and the closing zero fill 24.
            BOOST_TEST(name.size() <= 23u);
            BOOST_TEST(name.find(": ") != std::string::npos);
            BOOST_TEST(!display.empty());
            BOOST_TEST(display.size() <= 23u);
        }
    }
}

BOOST_AUTO_TEST_CASE(automation_sets_what_it_says) {
    Vst2Host host(QUILLANE_LIBRARY);
    for (int i = 0; i < host.getEffect().numParams; ++i) {
        const std::string name = host.getText(toPlugin::getParameterName, i);
        for (const float value : {0.0f, 1.0f}) {
            host.setParameter(i, value);
            const float expected = name == "VCC: Voice Stack" ? 1 : value; // has only one value
            BOOST_TEST(host.getParameter(i) == expected, name);
        }
    }
    // The engine's own numbers follow from 10000 on.
    int32_t own = 10000;
    // Looks the parameter up by name, so the case does not depend on its place among the engine's
    // numbers. BOOST_REQUIRE ends the case at 11000 if the name never turns up, instead of looping
    // on.
    while (host.getText(toPlugin::getParameterName, own) != "Chrs: Mix")
        BOOST_REQUIRE(++own < 11000);
    const float mix = host.getParameter(own);
    // Writes under the engine's number and reads under the host's index 64: both must lead to the
    // same parameter.
    host.setParameter(own, 1 - mix);
    BOOST_TEST(host.getParameter(64) == 1 - mix, host.getText(toPlugin::getParameterName, 64));

    host.setParameter(0, 0.25f);
    // Read back rather than taken as 0.25f, so the check on notANumber holds even if the parameter
    // rounds what it is given.
    const float before = host.getParameter(0);
    host.setParameter(0, notANumber);
    BOOST_TEST(host.getParameter(0) == before);
    // Indices that belong to no parameter: just below and just above the host's range, just below
    // the engine's numbers at 10000, far above them, and both ends of the type. Writing must do
    // nothing, and reading must give 0 and an empty name.
    for (const int32_t index : {-1, host.getEffect().numParams, 9999, 1000000, INT32_MAX, INT32_MIN}) {
        host.setParameter(index, 1);
        BOOST_TEST(host.getParameter(index) == 0);
        BOOST_TEST(host.getText(toPlugin::getParameterName, index) == "");
    }
}

BOOST_AUTO_TEST_CASE(program_names_survive_a_project) {
    Vst2Host host(QUILLANE_LIBRARY);
    BOOST_TEST(host.getText(toPlugin::getProgramName) == "initialize");
    // Limits in bytes: 23 still pass whole, while the name of 30 is cut to its first 19 and three
    // dots, 22 in all.
    const struct {
        const char *given, *reported;
    } table[] = {
        {"Bass", "Bass"},
        {"Twenty-three characters", "Twenty-three characters"},
        {"A name of thirty characters...", "A name of thirty ch..."},
    };
    for (const auto& row : table) {
        setProgramName(host, row.given);
        // Taken before the next renaming, so that the check below sees whether that renaming told
        // the host to refresh its display.
        const int updates = host.displayUpdates;
        BOOST_TEST(host.getText(toPlugin::getProgramName) == row.reported);
        const std::string state = host.getChunk(false);
        const std::string header = std::string("#pgm=") + row.reported + "\n";
        BOOST_TEST(state.substr(0, header.size()) == header);
        // Only the state of the whole bank starts with the name. The state of a single program
        // must not carry that line.
        BOOST_TEST(host.getChunk(true).substr(0, 5) != "#pgm=");

        setProgramName(host, "Other");
        BOOST_TEST(host.displayUpdates > updates);
        host.setChunk(state, false);
        BOOST_TEST(host.getText(toPlugin::getProgramName) == row.reported);
    }

    std::string state = host.getChunk(false);
    // The replaced part ends before the line feed, so the header now ends in "\r\n". The carriage
    // return must not become part of the name.
    state.replace(0, state.find('\n'), "#pgm=From elsewhere\r");
    host.setChunk(state, false);
    BOOST_TEST(host.getText(toPlugin::getProgramName) == "From elsewhere");
    std::string damaged = "#pgm=No line end";
    // Called directly because the answer matters: a header without a line end is refused with 0,
    // and the name stays as it was.
    BOOST_TEST(host.call(toPlugin::setChunk, 0, static_cast<intptr_t>(damaged.size()), damaged.data()) == 0);
    host.setChunk("#pgm=abc", false); // 8 bytes are no state
    BOOST_TEST(host.getText(toPlugin::getProgramName) == "From elsewhere");

    host.setParameter(0, 0.25f);
    const std::string program = host.getChunk(true);
    host.setParameter(0, 0.75f);
    // A missing pointer or a negative size is answered with 1 but must change nothing, which the
    // value 0.75 set just before shows.
    BOOST_TEST(host.call(toPlugin::setChunk, 0, 1000, nullptr) == 1);
    BOOST_TEST(host.call(toPlugin::setChunk, 0, -1, state.data()) == 1);
    BOOST_TEST(host.getParameter(0) == 0.75f);
    host.setChunk(program, true);
    BOOST_TEST(host.getParameter(0) == 0.25f);
}

BOOST_AUTO_TEST_CASE(long_names_of_presets_survive_a_song) {
    // The presets must be in the folder before the instance is created. The program changes below
    // reach them as programs 0 and 1.
    for (const char* name : {"Ein ziemlich höflicher, weicher Klang", "Other"})
        write(data / "Presets/Quillane/MIDI Programs" / (std::string(name) + ".v2o"), "#AM=Quillane\n#cm=OSC1\n");
    Vst2Host host(QUILLANE_LIBRARY);
    host.start();
    // A program change is a MIDI message, so it takes a rendered block to deliver it.
    host.render(64, std::vector<MidiMessage>{{0, {0xC0, 0, 0}}});
    const std::string song = host.getChunk(false);
    // Shortening must not split a character. The 19th byte of "0:0 Ein ziemlich höflicher" is the
    // first of the two bytes of ö, so the cut moves back to 18 bytes before the dots are added.
    BOOST_TEST(song.starts_with("#pgm=0:0 Ein ziemlich h...\n"));

    host.render(64, std::vector<MidiMessage>{{0, {0xC0, 1, 0}}});
    BOOST_TEST(getWholeName(host) == "0:1 Other");
    host.setChunk(song, false);
    // The shortened text equals what the plugin reported itself, so it must not replace the whole
    // name that came back with the song. A different name, like "Mine" below, does replace it.
    setProgramName(host, host.getText(toPlugin::getProgramName)); // some hosts give back what they were told
    BOOST_TEST(getWholeName(host) == "0:0 Ein ziemlich höflicher, weicher Klang");
    setProgramName(host, "Mine");
    BOOST_TEST(getWholeName(host) == "Mine");
}

namespace {

/// Calls everything that a host can call, in no order and with no sense, but with room for every answer. The editor
/// belongs to one thread.
void misbehave(Vst2Host& host, unsigned seed, int calls, bool withEditor) {
    // Ordinary values mixed with the edges of ranges: around 0, 127 and 10000, where the engine's
    // own parameter numbers begin, and both ends of the type.
    constexpr int32_t numbers[] = {0, 1, 2, 3, -1, 63, 127, 128, 9999, 10000, 10001, 20000, INT32_MAX, INT32_MIN};
    constexpr float floats[] = {0, 1, -1, 0.5f, 44100, 1e30f, -1e30f, notANumber};
    // A fixed seed gives each caller the same sequence of calls in every run, though not the same
    // interleaving between threads.
    std::mt19937 random(seed);
    const auto pick = [&](const auto& list) { return list[random() % std::size(list)]; };
    std::vector<char> buffer(4096);
    // Made of intptr_t for its alignment. The division rounds down, so one more element makes sure
    // that the whole structure fits.
    std::vector<intptr_t> arrangement(sizeof(VstSpeakerArrangement) / sizeof(intptr_t) + 1);

    for (int i = 0; i < calls; ++i) {
        // About one request in fifty comes from the list of odd numbers, the others from 0 to 79.
        const int32_t request = random() % 50 ? int32_t(random() % 80) : pick(numbers);
        constexpr int32_t editorRequests[] = {toPlugin::editorGetRect, toPlugin::editorClose,
                                              toPlugin::editorIdle,    toPlugin::editorKeyDown,
                                              toPlugin::editorKeyUp,   toPlugin::editorSetKnobMode};
        const bool isForEditor = std::count(std::begin(editorRequests), std::end(editorRequests), request);
        // Closing would end the instance while other calls still use it, and opening the editor
        // needs a real parent window. Skipped requests still count towards the number of calls.
        if (request == toPlugin::close || request == toPlugin::editorOpen || (isForEditor && !withEditor))
            continue;
        // About two thirds of the bytes are zero, so texts of many lengths arise, often empty
        // ones. The last byte is set to zero below so that every text ends inside the buffer.
        for (char& byte : buffer)
            byte = char(random() % 3 ? 0 : random());
        buffer.back() = 0;
        void* pointer = random() % 4 ? buffer.data() : nullptr;
        intptr_t value = pick(numbers);
        // For this request the value is the size of the data. Capped at 4096, it cannot lead the
        // plugin past the buffer, while the negative sizes stay in play.
        if (request == toPlugin::setChunk)
            value = std::min<intptr_t>(value, intptr_t(buffer.size()));
        // These two requests carry a pointer in the value, so a number from the list would be a
        // wild address. One time in four it is null.
        if (request == toPlugin::setSpeakerArrangement || request == toPlugin::getSpeakerArrangement)
            value = random() % 4 ? reinterpret_cast<intptr_t>(arrangement.data()) : 0;
        VstMidiEvent midi{midiEventType, pick(numbers), pick(numbers), 0, 0, 0, {}, {}};
        std::generate_n(midi.midi, 4, [&] { return uint8_t(random()); });
        // Lays out a list of three events behind its header. The middle entry stays null, so the
        // plugin has to cope with a gap.
        struct {
            VstEvents head{3, 0};
            VstEvent* list[3] = {};
        } events;
        // The random bytes of the buffer would be read as a count and as pointers, so a real list
        // takes its place. A null pointer stays null.
        if (request == toPlugin::processEvents && pointer) {
            events.list[0] = events.list[2] = reinterpret_cast<VstEvent*>(&midi);
            pointer = &events;
        }
        host.call(request, pick(numbers), value, pointer, pick(floats));
        if (random() % 2)
            host.setParameter(pick(numbers), pick(floats));
        host.getParameter(pick(numbers));
    }
}

} // namespace

BOOST_AUTO_TEST_CASE(hosts_of_nks_controllers_get_and_set_properties) {
    Vst2Host host(QUILLANE_LIBRARY);
    BOOST_TEST(host.canDo("NKSCallbacks"));
    struct Answer {
        // Starting values that no answer below contains, so that a field left untouched can be
        // told from one that was written.
        int64_t value = -1;
        uint8_t isSettable = 9;
        uint8_t rest[7] = {};
    };
    // The kind fills the upper 16 bits of the index and the property's id the lower ones: get for
    // property 12 is 0x4E49000C.
    const auto ask = [&](int32_t kind, int32_t id, Answer* answer, intptr_t size = 0) {
        return host.call(toPlugin::vendorSpecific, kind << 16 | id, size, answer);
    };
    constexpr int32_t get = 0x4E49, info = 0x4E69, set = 0x6E69;
    struct Case {
        int32_t id, size, isSettable;
        int64_t value;
    };
    for (const Case& property : {Case{12, 4, 0, 3}, {13, 4, 1, 0}, {28, 1, 0, 1}, {32, 8, 1, 1}}) {
        BOOST_TEST_CONTEXT("property " << property.id) {
            Answer answer;
            BOOST_TEST(ask(get, property.id, &answer) == 1);
            // All bits start as ones, and only the property's own bytes are then replaced, on a
            // little-endian machine the low ones. Property 28 with size 1 and value 1 gives
            // 0xFFFFFFFFFFFFFF01, which is -255.
            int64_t expected = -1; // what lies behind the property's size stays
            std::memcpy(&expected, &property.value, size_t(property.size));
            BOOST_TEST(answer.value == expected);
            BOOST_TEST(ask(info, property.id, &answer) == 1);
            BOOST_TEST((answer.value == property.size && answer.isSettable == property.isSettable));
            // The answer still holds what info wrote, so the value being set is the property's
            // size. Only settable properties accept it, and a size that is not their own is
            // refused.
            BOOST_TEST(ask(set, property.id, &answer, property.size) == property.isSettable);
            BOOST_TEST(ask(set, property.id, &answer, 2) == 0);
            BOOST_TEST(ask(get, property.id, nullptr) == 0);
            BOOST_TEST(ask(set, property.id, nullptr, property.size) == 0);
        }
    }
    Answer answer;
    // Property 34 can be set, here with 5 bytes, but neither read nor described. An unknown kind
    // is refused as well.
    BOOST_TEST(ask(set, 34, &answer, 5) == 1);
    for (const int32_t kind : {get, info, 0x1234})
        BOOST_TEST(ask(kind, 34, &answer) == 0);
}

BOOST_AUTO_TEST_CASE(hosts_of_nks_controllers_hear_of_keys_and_pages) {
    // id and data of each notification
    std::vector<std::pair<int, std::string>> heard;
    // Guards the list, as the hook may run on another thread than the case. The list, the lock and
    // the answer are declared before the host, so they outlive it and the hook's references stay
    // valid.
    std::mutex lock;
    intptr_t isNksHost = 1;
    PluginHost::Options options;
    options.requestHook = [&](int32_t request, int32_t index, intptr_t value, void* pointer,
                              float) -> std::optional<intptr_t> {
        if (request == toHost::canDo && !std::strcmp(static_cast<char*>(pointer), "NIMKPIVendorSpecificCallbacks"))
            return isNksHost;
        if (request != toHost::vendorSpecific)
            return {};
        const std::lock_guard guard(lock);
        // Taking off the base leaves the id: 0x4B490013 becomes 19. The length comes from the
        // value because the data may contain zeros.
        heard.emplace_back(index - 0x4B490000, std::string(static_cast<char*>(pointer), size_t(value)));
        return 1;
    };
    Vst2Host host(QUILLANE_LIBRARY, options);
    // Renders and sleeps until enough has been heard, giving up after 400 rounds, which is at
    // least two seconds. It hands over everything heard so far and leaves the list empty for the
    // next step, so callers must check the count themselves.
    const auto waitFor = [&](size_t count) {
        for (int i = 0; i < 400; ++i) {
            {
                // Held only for the look at the list. Held during the rendering below, it would
                // block a notification sent from there.
                const std::lock_guard guard(lock);
                if (heard.size() >= count)
                    return std::exchange(heard, {});
            }
            host.render(512);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return std::exchange(heard, {});
    };
    using Notifications = std::vector<std::pair<int, std::string>>;
    host.start();
    host.render(512, std::array{noteOn});
    BOOST_TEST((waitFor(1) == Notifications{{19, "\x3C\x7F"}}));
    // The velocity is 100 but the second byte heard is 127, so it says that the key is down, not
    // how hard it was struck.
    host.render(512, std::array{MidiMessage{0, {0x90, 64, 100}}});
    BOOST_TEST((waitFor(1) == Notifications{{19, "\x40\x7F"}}));
    host.render(512, std::array{noteOff});
    // The length is given because a plain literal would end at the zero that marks the released
    // key.
    BOOST_TEST((waitFor(1) == Notifications{{19, std::string("\x3C\0", 2)}}));

    // One report of type 4 brings a notification with id 20 for each of the 128 keys, the last one
    // for key 127.
    reportFromEngine(host, 4, 50);
    const Notifications lights = waitFor(128);
    BOOST_REQUIRE(lights.size() == 128u);
    BOOST_TEST((lights[127] == std::pair<int, std::string>{20, "\x7F\x07"}));
    reportFromEngine(host, 5, 0);
    const Notifications pages = waitFor(1);
    BOOST_REQUIRE(pages.size() == 1u);
    BOOST_TEST(pages[0].first == 34);
    BOOST_TEST(pages[0].second.starts_with("\x81\xA3ni8\x91\x98")); // one page of eight

    // The hook now denies the ability, and the same two reports are expected to send nothing.
    isNksHost = 0;
    reportFromEngine(host, 4, 50);
    reportFromEngine(host, 5, 0);
    BOOST_TEST(heard.empty());
}

BOOST_AUTO_TEST_CASE(no_call_in_any_order_on_any_thread_breaks_it, *boost::unit_test::label("threads")) {
    Vst2Host host(QUILLANE_LIBRARY);
    // First alone and before processing starts, the only round that includes requests to the
    // editor.
    misbehave(host, 1, 3000, true);
    host.start();
    std::vector<std::thread> threads;
    // The seed is copied because the loop variable is gone before the thread ends. The host is
    // shared and must outlive the joins below.
    for (const unsigned seed : {2u, 3u, 4u})
        threads.emplace_back([&host, seed] { misbehave(host, seed, 2000, false); });
    // Block sizes run from 0 to 512, so empty blocks are included.
    for (int i = 0; i < 2000; ++i)
        host.render(i % 513, {{noteOn}});
    for (std::thread& thread : threads)
        thread.join();

    AEffect& effect = host.getEffect();
    // Called on the effect directly to pass what a host should not: no array of channels at all,
    // then an array whose channels are null, in each of the processing functions.
    effect.processReplacing(&effect, nullptr, nullptr, 512);
    float* noBuffers[2] = {};
    effect.processReplacing(&effect, noBuffers, noBuffers, 512);
    effect.process(&effect, nullptr, nullptr, 512);
    effect.processDoubleReplacing(&effect, nullptr, nullptr, 512);

    // The random calls may have left any sample rate and may have switched processing off, so both
    // are set again before the last block.
    host.call(toPlugin::setSampleRate, 0, 0, nullptr, 48000);
    host.call(toPlugin::mainsChanged, 0, 1);
    // The peak is not compared with anything here: what counts is that the instance still renders
    // after all that.
    renderPeak(host, 100, {noteOn});
}

BOOST_AUTO_TEST_SUITE_END()
