/// Plays the part of an AAX host: describes the effect, holds its data, renders blocks and opens the editor.
#include "bridge/EditorClient.h"
#include "bridge/ViewInterface.h"
#include "editor/core/EditorWindow.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "engine/AudioMan.h"
#include "model/ParamInfo.h"
#include "plugin/OpenEditor.h"
#include "plugin/aax/AAX_EffectGUI.h"
#include "plugin/aax/AAX_Parameters.h"
#include "plugin/aax/CustomData.h"
#include "plugin/aax/Description.h"
#include "support/Display.h"
#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>

using namespace aax;

namespace {

constexpr uint32_t stateChunk = AM_AAX_Parameters::k_ChunkId;
// In hexadecimal this is 1b, the id that toParameterId makes of it and that the editor test
// expects to find in its edits.
constexpr int attack = 27; // automation index

// Answers with fixed values: the host claims to be playing at tempo 90, yet the tick and sample
// positions are the same for each block. The comma expressions assign the value first and then
// return ok.
struct Transport : AAX_ITransport {
    Result GetCurrentTempo(double& value) const override { return value = tempo, ok; }
    Result GetCurrentTickPosition(int64_t& value) const override { return value = ticks, ok; }
    Result GetTicksPerQuarter(uint32_t& value) const override { return value = 960000, ok; }
    Result GetCurrentNativeSampleLocation(int64_t& location) const override { return location = 0, ok; }
    // The tick within the beat is half a quarter note, 480000 of the 960000 that
    // GetTicksPerQuarter reports.
    Result GetBarBeatPosition(int32_t& bars, int32_t& beats, int64_t& displayTicks, int64_t) const override {
        bars = 2;
        beats = 3;
        displayTicks = 480000;
        return ok;
    }
    Result GetCurrentMeter(int32_t& numerator, int32_t& denominator) const override {
        numerator = 6;
        denominator = 8;
        return ok;
    }
    Result IsTransportPlaying(bool& playing) const override { return playing = true, ok; }
    double tempo = 90;
    int64_t ticks = 0;
};

// Serves as input and as output. render replaces the packets of the input before each block, but
// nothing empties those of the output, so they add up as long as the instance lives.
struct MidiNode : AAX_IMidiNode {
    const std::vector<MidiPacket>& getPackets() const override { return packets; }
    Result PostMIDIPacket(const MidiPacket& packet) override { return packets.push_back(packet), ok; }
    std::vector<MidiPacket> packets;
};

/// One instance in a host that renders it with a given number of channels.
struct Instance : AAX_IController {
    // Goes through the steps of a host in their order: describe, pick the component, create the
    // data, set the controller, initialise. The controller comes before EffectInit so that
    // questions about the sample rate or news of the latency have somewhere to go meanwhile.
    // Without isReset the algorithm's cells stay null.
    explicit Instance(int channels = 2, bool isReset = true) : channels(channels) {
        AAX_CCollection collection;
        BOOST_REQUIRE(GetEffectDescriptions(collection) == ok);
        // A copy, because the collection ends with this constructor while createGui is still
        // called on the effect later.
        effect = collection.effects.begin()->second;
        // Component 0 is the one for one channel and component 1 the one for two, so channels has
        // to be 1 or 2.
        process = effect.components[size_t(channels - 1)].process;
        data = effect.createParameters();
        data->setController(this);
        BOOST_REQUIRE(data->EffectInit() == ok);
        if (isReset) {
            // Fills the cells that render hands to the algorithm in each context. This is how the
            // process function, which gets no object, finds its engine.
            data->ResetFieldData(Field_AudioMan, &engineCell, sizeof(engineCell));
            data->ResetFieldData(Field_BypassDelays, delays, sizeof(delays));
        }
    }
    // Runs before the members are destroyed, so the data can still reach its controller while it
    // shuts down.
    ~Instance() override { data->Uninitialize(); }

    // Stands for the host's packet queue. An accepted value lands in the member whose address
    // render puts into the context, so the algorithm sees it from the next block on. A wrong
    // field, a wrong size or a host that refuses leaves the old value in place.
    Result postPacket(int field, const void* value, int size) override {
        if (field != Field_Bypass || size != sizeof(bypass) || refusesPackets)
            return missingObject;
        std::memcpy(&bypass, value, sizeof(bypass));
        return ok;
    }
    Result getSampleRate(double& rate) override { return rate = 48000, ok; }
    void setSignalLatency(int frames) override { latency = frames; }

    /// Loudest sample of the next blocks.
    float render(int blocks, std::vector<MidiPacket> packets = {}) {
        float *inputs[] = {silence, silence}, *outputs[] = {sound[0], sound[1]};
        int32_t length = frames;
        float peak = 0;
        for (int i = 0; i < blocks; ++i) {
            // The exchange leaves an empty list behind, so that a note isn't played again in the
            // second block.
            midiIn.packets = std::exchange(packets, {});
            // The entries are matched by position, so their order must stay that of the
            // algorithm's fields.
            Context context = {{&bypass, &midiIn, &midiOut, &transport, &engineCell, inputs, outputs, &length, nullptr,
                                nullptr, delays}};
            // The algorithm takes a range of contexts, from the first to one past the last; here
            // the range holds a single instance.
            const Context* const contexts[] = {&context};
            process(contexts, contexts + 1);
            for (int channel = 0; channel < channels; ++channel)
                for (const float sample : sound[channel]) {
                    // std::max would drop a NaN, since every comparison with it is false, and the
                    // peak would look harmless.
                    BOOST_REQUIRE(std::isfinite(sample));
                    peak = std::max(peak, std::abs(sample));
                }
        }
        return peak;
    }

    // Normalized values run from 0 to 1, so -1 shows that the call has written nothing.
    double get(int index) {
        double value = -1;
        data->GetParameterNormalizedValue(toParameterId(index).c_str(), value);
        return value;
    }
    // Speaks to the data directly. In EditorHost, SetParameterNormalizedValue is the way that also
    // calls ParameterUpdated on the editor.
    void set(int index, double value) { data->SetParameterNormalizedValue(toParameterId(index).c_str(), value); }

    // Returns the header and the data behind it in one buffer. With asksSize the data's room is
    // what GetChunkSize says; without it, it is a flat 1048576 bytes, as for a host that doesn't
    // ask.
    std::vector<char> save(bool asksSize = true) {
        uint32_t size = 1 << 20;
        if (asksSize)
            BOOST_REQUIRE(data->GetChunkSize(stateChunk, size) == ok);
        std::vector<char> chunk(sizeof(AAX_SPlugInChunk) + size);
        BOOST_REQUIRE(data->GetChunk(stateChunk, toChunk(chunk)) == ok);
        return chunk;
    }
    // The pointer looks into the vector's own memory and is good only until the vector is resized
    // or destroyed.
    static AAX_SPlugInChunk* toChunk(std::vector<char>& data) {
        return reinterpret_cast<AAX_SPlugInChunk*>(data.data());
    }

    AM_AudioMan& getEngine() { return *static_cast<AM_AAX_Parameters&>(*data).getAudioMan(); }

    static constexpr int frames = 512;
    const int channels;
    AAX_CEffectDescriptor effect;
    ProcessProc process;
    std::unique_ptr<AAX_CEffectParameters> data;
    void *engineCell = nullptr, *delays[AM_AAX_Parameters::k_NumBypassDelays] = {};
    int32_t bypass = 0;
    bool refusesPackets = false;
    // Stays -1 until the plug-in reports a latency, which can be 0.
    int latency = -1;
    MidiNode midiIn, midiOut;
    Transport transport;
    float silence[frames] = {}, sound[2][frames] = {};
};

// Both are for key 60 on the first MIDI channel: 0x90 presses it with velocity 100, 0x80 lets it
// go.
const MidiPacket noteOn{0, 3, {0x90, 60, 100}}, noteOff{0, 3, {0x80, 60, 0}};

} // namespace

// Each case derives from ProductFolder, which is why the editor cases can pass *this to
// EditorHost.
BOOST_FIXTURE_TEST_SUITE(Aax, ProductFolder)

BOOST_AUTO_TEST_CASE(hosts_find_a_mono_and_a_stereo_instrument) {
    AAX_CCollection collection;
    GetEffectDescriptions(collection);
    BOOST_REQUIRE(collection.effects.count("com.orvi.Quillane.aax.effect.id") == 1u);
    const AAX_CEffectDescriptor& effect = collection.effects.begin()->second;
    BOOST_TEST(effect.category == 2048);
    // Has to stop the case on failure, because nativeIds is read at 0 and 1 below.
    BOOST_REQUIRE(effect.components.size() == 2u);
    BOOST_TEST(effect.meters.size() == 6u);
    std::vector<int32_t> nativeIds;
    for (const AAX_CComponentDescriptor& component : effect.components) {
        BOOST_TEST(component.fields.at(Field_BypassDelays).size == 16 * int(sizeof(void*)));
        // Mono goes to mono and stereo to stereo; no component changes the number of channels.
        BOOST_TEST(component.properties.at(Property_InputStem) == component.properties.at(Property_OutputStem));
        nativeIds.push_back(component.properties.at(Property_NativePlugIn));
    }
    BOOST_TEST(nativeIds[0] != nativeIds[1]);
}

BOOST_AUTO_TEST_CASE(parameters_go_both_ways) {
    Instance host;
    AAX_CParameterManager& parameters = host.data->getParameterManager();
    BOOST_TEST(parameters.get(0)->id == "MasterBypassID");
    // The bypass takes position 0, so engine parameter 26, which is 1a in hexadecimal, stands at
    // 27.
    BOOST_TEST(parameters.get(27)->id == "1a");

    host.set(attack, 0.25);
    const AM_ParamInfo& info = *host.getEngine().getParameterInfo(attack, true);
    BOOST_TEST(host.getEngine().getParameterValue(attack, true) == info.minValue + (info.maxValue - info.minValue) / 4,
               boost::test_tools::tolerance(1e-4f));
    BOOST_TEST(host.get(attack) == 0.25, boost::test_tools::tolerance(1e-4));
    // Far above the range: the value is accepted and held at 1, unlike the NaN below, which is
    // refused.
    host.set(attack, 7);
    BOOST_TEST(host.get(attack) == 1);

    // An empty id, one that isn't hexadecimal, a number far beyond the parameters, and the id of a
    // real parameter in capitals, which doesn't count as the same.
    const char* const strangers[] = {"", "zz", "ffffff", "1A"};
    for (const char* const id : strangers)
        BOOST_TEST(host.data->SetParameterNormalizedValue(id, 0.5) == noSuchParameter);
    BOOST_TEST(host.data->SetParameterNormalizedValue("1a", std::nan("")) == noSuchParameter);
}

BOOST_AUTO_TEST_CASE(the_bypass_reaches_the_algorithm) {
    Instance host;
    BOOST_TEST(host.render(20, {noteOn}) > 0.001f);
    host.data->SetParameterNormalizedValue(AM_AAX_Parameters::k_BypassId, 1);
    host.refusesPackets = true;
    // A refused packet has to be reported and kept as pending. If the data took it for delivered,
    // the second GenerateCoefficients would have nothing to send and the algorithm would never
    // learn of the bypass.
    BOOST_TEST(host.data->GenerateCoefficients() == missingObject);
    host.refusesPackets = false;
    BOOST_TEST(host.data->GenerateCoefficients() == ok); // it is still to be told
    BOOST_TEST(host.bypass == 1);
    // The change may still be heard in these ten blocks, so their peak isn't looked at; after them
    // the output must be exactly 0.
    host.render(10);
    BOOST_TEST(host.render(5) == 0);

    // What was played before and meanwhile isn't heard afterwards.
    host.render(1, {noteOff, noteOn});
    host.data->SetParameterNormalizedValue(AM_AAX_Parameters::k_BypassId, 0);
    BOOST_TEST(host.data->GenerateCoefficients() == ok);
    BOOST_TEST(host.bypass == 0);
    // The note pressed during the bypass is still down here. Silence shows that it wasn't kept for
    // later, and the next line that new notes do sound.
    BOOST_TEST(host.render(20) < 1e-4f);
    BOOST_TEST(host.render(20, {noteOn}) > 0.001f);
}

BOOST_AUTO_TEST_CASE(notes_sound_and_are_passed_on) {
    Instance host;
    BOOST_TEST(host.latency >= 0);
    BOOST_TEST(host.render(10) < 1e-4f);
    BOOST_TEST(host.render(50, {noteOn}) > 0.01f);
    // Sixty blocks have been rendered, but one packet went in, so one must have come out.
    BOOST_TEST(host.midiOut.packets.size() == 1u);
    BOOST_TEST(host.getEngine().getProcessContext()->tempo == 90);
    // Gives the release time to fade: 2000 blocks of 512 frames are about 21 seconds.
    host.render(2000, {noteOff});
    BOOST_TEST(host.render(10) < 1e-4f);
}

BOOST_AUTO_TEST_CASE(one_output_gets_both_sides) {
    // The two ends of the pan put the voice on one side each. If the single output took just the
    // left or the right, one of the two rounds would be silent.
    for (const double pan : {0.0, 1.0})
        BOOST_TEST_CONTEXT(pan) {
            Instance host(1);
            host.set(host.getEngine().findParameterInfo("VCA1", "Pan")->automationIndex, pan);
            BOOST_TEST(host.render(40, {noteOn}) > 0.01f);
        }
}

BOOST_AUTO_TEST_CASE(without_an_engine_there_is_silence) {
    Instance host(2, false);
    // The buffer starts at 1, so a process function that returned without writing would give a
    // peak of 1 instead of 0.
    std::fill_n(host.sound[1], Instance::frames, 1.f);
    BOOST_TEST(host.render(1, {noteOn}) == 0);
}

BOOST_AUTO_TEST_CASE(a_session_brings_the_state_back) {
    std::vector<char> saved;
    {
        Instance host;
        host.set(attack, 0.5);
        saved = host.save();
        BOOST_TEST(host.save(false).size() > saved.size()); // without asking for its size
    }
    Instance host;
    // isEqual starts as false, so a comparison that fails without an answer counts as a change.
    const auto hasChanges = [&] {
        bool isEqual = false;
        host.data->CompareActiveChunk(Instance::toChunk(saved), isEqual);
        return !isEqual;
    };
    BOOST_TEST(host.data->SetChunk(stateChunk, Instance::toChunk(saved)) == ok);
    BOOST_TEST(host.get(attack) == 0.5, boost::test_tools::tolerance(1e-4));
    BOOST_TEST(!hasChanges());
    host.set(attack, 0.7);
    BOOST_TEST(hasChanges());

    uint32_t id = 0;
    BOOST_TEST(host.data->GetChunkIDFromIndex(0, id) == ok);
    BOOST_TEST(id == stateChunk);
    BOOST_TEST(host.data->GetChunkIDFromIndex(1, id) == noSuchChunk);

    // A header that announces no data. It must be turned down before anything is reset, hence the
    // 0.7 that is still there afterwards.
    AAX_SPlugInChunk empty{};
    empty.chunkId = stateChunk;
    BOOST_TEST(host.data->SetChunk(stateChunk, &empty) == missingObject); // leaves everything as it is
    BOOST_TEST(hasChanges());
    BOOST_TEST(host.get(attack) == 0.7, boost::test_tools::tolerance(1e-4));
}

BOOST_AUTO_TEST_CASE(custom_data_keeps_to_the_room_it_has) {
    Instance host;
    std::vector<char> room(1 << 20);
    uint32_t written;
    for (const uint32_t id : {uint32_t(0), uint32_t(k_ParamInfoList), uint32_t(k_ModuleList),
                              uint32_t(k_PluginDescription), uint32_t(k_State)}) {
        BOOST_TEST_CONTEXT(id) {
            // The question travels in the buffer: the id goes in, and the size of that property
            // comes back in the same bytes.
            std::memcpy(room.data(), &id, sizeof(id));
            BOOST_REQUIRE(host.data->GetCustomData(k_PropertySize, sizeof(id), room.data(), written) == ok);
            uint32_t size;
            std::memcpy(&size, room.data(), sizeof(size));
            BOOST_REQUIRE(size > 0u);
            // The pattern makes it visible if a call that has too little room writes even part of
            // its answer.
            std::fill(room.begin(), room.end(), '\x55');
            BOOST_TEST(host.data->GetCustomData(id, size - 1, room.data(), written) == missingObject);
            BOOST_TEST(written == 0u);
            BOOST_TEST(std::count(room.begin(), room.end(), '\x55') == long(room.size()));
            BOOST_TEST(host.data->GetCustomData(id, size, room.data(), written) == ok);
            BOOST_TEST(written == size);
        }
    }
    BOOST_TEST(host.data->GetCustomData(999999, 64, room.data(), written) == noSuchParameter);
    // Two bytes can't hold the id that is asked about.
    BOOST_TEST(host.data->GetCustomData(k_PropertySize, 2, room.data(), written) == missingObject);
    for (const uint32_t id : {0u, 999999u, uint32_t(k_StateScope), uint32_t(k_ValueName), uint32_t(k_PropertySize)})
        BOOST_TEST(host.data->SetCustomData(id, 1, "x") != ok);
}

// --- The editor

struct EditorHost : Instance, AAX_IViewContainer, AAX_IEffectParameters {
    explicit EditorHost(const ProductFolder& product) {
        std::filesystem::create_directories(product.data / "Data");
        std::filesystem::copy(TEST_DATA "/../../../data/Quillane.data/Data", product.data / "Data",
                              std::filesystem::copy_options::recursive);
        // The temporary stream is closed at the end of this statement, so the small skin is on
        // disk before the editor is created.
        std::ofstream(product.data / "Data/Scripts/Quillane.txt")
            << "CONTROL type='Pane' name='Page' bounds='0 0 400 300' parent='root'\n"
               "CONTROL type='Knob' name='Attack' bounds='100 100 100 100' parent='Page'\n"
               "PARAMETER control='Attack' port='Knob Value' module='ENV1' parameter='Atk'\n";
        gui = effect.createGui();
        gui->initialize(this, this);
        gui->CreateViewContents();
    }

    void open() {
        // Must exist first, because the editor gets its parent from getWindow.
        window = display.createWindow(0, 0, 400, 300);
        gui->CreateViewContainer();
        run();
    }
    void run(int milliseconds = 100) {
        display.sync();
        for (int i = 0; i < milliseconds; i += 5) {
            getEditor().getWindow().processEvents();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }
    // Needs an editor that exists, so the tests call it between open and DeleteViewContainer.
    OpenEditor& getEditor() { return *static_cast<AM_AAX_EffectGUI_Win&>(*gui).getEditor(); }

    // The window's frame
    int getType() const override { return typeWindow; }
    void* getWindow() const override { return reinterpret_cast<void*>(uintptr_t(window)); }
    Result SetViewSize(const AAX_Point& newSize) override { return size = newSize, ok; }
    Result GetModifiers(uint32_t& modifiers) override { return modifiers = 0, ok; }
    Result HandleParameterMouseDown(const char* id, uint32_t) override { return pressed = id, ok; }

    // What the editor says to the data goes through the host.
    Result SetParameterNormalizedValue(const char* id, double value) override {
        edits += '=';
        const Result result = data->SetParameterNormalizedValue(id, value);
        gui->ParameterUpdated(id);
        return result;
    }
    Result GetParameterNormalizedValue(const char* id, double& value) override {
        return data->GetParameterNormalizedValue(id, value);
    }
    Result TouchParameter(const char* id) override { return edits += '(', edits += id, ok; }
    Result ReleaseParameter(const char*) override { return edits += ')', ok; }
    Result GetCustomData(uint32_t id, uint32_t length, void* target, uint32_t& written) override {
        return data->GetCustomData(id, length, target, written);
    }
    Result SetCustomData(uint32_t id, uint32_t length, const void* source) override {
        return data->SetCustomData(id, length, source);
    }

    TestDisplay& display = TestDisplay::shared();
    xcb_window_t window = 0;
    // Destroyed before the Instance part, so the editor is gone when the data is uninitialized.
    std::unique_ptr<AAX_CEffectGUI> gui;
    AAX_Point size{};
    std::string edits, pressed;
};

BOOST_AUTO_TEST_CASE(the_editor_opens_in_the_hosts_container) {
    EditorHost host(*this);
    AAX_Point size;
    host.gui->GetViewSize(size);
    BOOST_TEST(size.horizontal == 300);
    host.open();
    host.gui->GetViewSize(size);
    BOOST_TEST(size.horizontal == 400);
    BOOST_TEST(size.vertical == 300);
    BOOST_TEST(host.size.horizontal == 400);
    // Ends with 1 so that the mouse positions below fit the unscaled skin again.
    for (const float scale : {1.5f, 1.f}) {
        host.getEditor().getViewMan().setGuiScale(scale);
        host.gui->GetViewSize(size);
        BOOST_TEST(size.vertical == 300 * scale);
        BOOST_TEST(host.size.vertical == size.vertical);
    }

    host.set(attack, 0);
    host.display.move(150, 150);
    host.display.press();
    // Forty pixels upwards in two moves. However many values this sends, the host must see a
    // single touch around them.
    host.display.move(150, 140);
    host.display.move(150, 110);
    host.display.release();
    host.run();
    BOOST_TEST(host.edits.substr(0, 4) == "(1b=");
    BOOST_TEST(host.edits.back() == ')');
    BOOST_TEST(std::count(host.edits.begin(), host.edits.end(), '(') == 1);
    BOOST_TEST(host.get(attack) > 0.05);

    host.gui->CreateViewContainer(); // once more
    // Looks at the control's own port instead of the data, after giving the editor time to hear of
    // the change.
    const auto getShown = [&] {
        host.run();
        return host.getEditor().getViewMan().findControl("Attack")->getPort(0)->value;
    };
    host.set(attack, 0);
    std::vector<char> session = host.save();
    host.SetParameterNormalizedValue(toParameterId(attack).c_str(), 0.5);
    BOOST_TEST(getShown() > 0);
    // Nothing here calls ParameterUpdated, so the editor must learn of the restored value from the
    // data itself.
    BOOST_TEST(host.data->SetChunk(stateChunk, Instance::toChunk(session)) == ok);
    BOOST_TEST(getShown() == 0);
    host.gui->DeleteViewContainer();
    host.set(attack, 1); // nobody is left to hear of it
    host.open();
    host.gui->DeleteViewContainer();
}

BOOST_AUTO_TEST_CASE(the_editor_knows_what_the_engine_knows) {
    EditorHost host(*this);
    host.open();
    AM_View_Interface& editor = host.getEditor().getViewInterface();
    AM_AudioMan& engine = host.getEngine();
    BOOST_REQUIRE(editor.getNumParameters(false) == engine.getNumParameters(false));
    BOOST_REQUIRE(editor.getNumModules() == engine.getNumModules());
    for (int i = 0; i < engine.getNumParameters(false); ++i) {
        const AM_ParamInfo& info = *engine.getParameterInfo(i, false);
        BOOST_TEST(std::string(editor.getParameterInfo(i, false)->name) == info.name);
        if (info.kind() == AM_Param_Integer)
            BOOST_TEST(editor.getParameterText(i) ==
                       nameParameterValue(engine, info, engine.getParameterValue(i, false)));
    }

    // A preset of the editor's is the same as one of the engine's, and leaves the host's next chunk alone.
    const std::string state = editor.getStateInfo();
    host.set(attack, 0.9);
    BOOST_TEST(editor.setStateInfo(state));
    BOOST_TEST(host.get(attack) != 0.9);
    BOOST_TEST(!editor.setStateInfo("no state"));
    // Asks for one module's state. The chunk saved next must still be that of the whole
    // instrument, which the comparison with half the full size shows.
    editor.getStateInfo("ENV1");
    BOOST_TEST(host.save().size() > state.size() / 2);

    editor.getPatchLocation("Presets", 0);
    editor.setSaveFormat(AM_Save_HostProgram); // which only other hosts have
    BOOST_TEST(!editor.savePresetFile("Bass", "Presets", true));
    BOOST_TEST(!editor.getSaveReport().isEmpty());
    host.gui->DeleteViewContainer();
}

BOOST_AUTO_TEST_SUITE_END()
