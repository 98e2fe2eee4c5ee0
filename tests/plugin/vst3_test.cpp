/// Plays the host of the built bundle: what only VST 3 hosts ask, in good order and in bad.
#include "host/Vst3Host.h"
#include "plugin/Wrappers.h"
#include "support/Display.h"
#include "support/Playing.h"

#include <algorithm>
#include <dlfcn.h>
#include <numeric>
#include <thread>

using namespace vst3;

namespace {

/// The library as a host has it before it has made anything.
struct Module {
    // RTLD_NOW resolves the symbols at loading, so a missing one fails here with the text of
    // dlerror and not in the middle of a test. RTLD_LOCAL keeps the library's symbols from serving
    // others that are loaded later.
    Module() : handle(dlopen(QUILLANE_BUNDLE "/Contents/x86_64-linux/Quillane.so", RTLD_NOW | RTLD_LOCAL)) {
        BOOST_REQUIRE_MESSAGE(handle, dlerror());
    }
    // What came out of the library must be released before this runs, as its code may be unmapped
    // here. Locals declared after the module are destroyed before it.
    ~Module() { dlclose(handle); }
    // The caller has to name the exact signature, since dlsym knows no types. An unknown name
    // gives null.
    template <class Function> Function find(const char* name) const {
        return reinterpret_cast<Function>(dlsym(handle, name));
    }
    Reference<IPluginFactory> getFactory() const {
        return Reference<IPluginFactory>::adopt(find<IPluginFactory* (*)()>("GetPluginFactory")());
    }
    // Asks the factory for the class at the index and creates it by the id found there. Index 0 is
    // the component and 1 the controller. A refusal ends the test, so callers needn't look for
    // null.
    template <class Interface> Reference<Interface> make(int classIndex) const {
        ClassInfo info;
        void* object = nullptr;
        const auto factory = getFactory();
        factory->getClassInfo(classIndex, &info);
        BOOST_TEST_REQUIRE(factory->createInstance(&info.id, &Interface::id, &object) == ok);
        return Reference<Interface>::adopt(object);
    }

    void* handle;
};

Reference<HostApplication> makeApplication() {
    return Reference<HostApplication>::adopt(new HostApplication("Test"));
}

/// The method at a place of an object's table.
template <class Result = int32_t, class... Arguments> Result call(void* object, int method, Arguments... arguments) {
    // An object with virtual methods begins with the pointer to its table, and on this platform
    // its methods take the object as an ordinary first argument. The function type is deduced from
    // what the caller passes, so each argument needs the exact type of the method: hence 8u for an
    // id and a cast for a null pointer.
    auto** const table = *static_cast<Result (***)(void*, Arguments...)>(object);
    return table[method](object, arguments...);
}

using Bytes = std::array<uint8_t, 16>;

/// As printed in tables: four words, the highest byte of each first.
Bytes toBytes(std::array<uint32_t, 4> words) {
    Bytes bytes;
    // The first word 0x0007B650 is shifted by 24, 16, 8 and 0 bits and becomes the bytes 00 07 B6
    // 50.
    for (size_t i = 0; i < 16; ++i)
        bytes[i] = uint8_t(words[i / 4] >> (24 - 8 * (i % 4)));
    return bytes;
}

// Method 0 asks for another interface and 2 gives a reference back. The result code has to agree
// with the pointer: 0 with an object, -1 with null. What is found carries a reference of its own,
// which the caller must release by method 2.
void* query(void* object, std::array<uint32_t, 4> id) {
    const Bytes bytes = toBytes(id);
    void* found = nullptr;
    const auto result = call(object, 0, bytes.data(), &found);
    BOOST_TEST(result == (found ? 0 : -1));
    return found;
}

} // namespace

// Boost builds a new fixture for each test case, so no case sees what another left in its members.
BOOST_FIXTURE_TEST_SUITE(Vst3, ProductFolder)

/// Knows no declaration of ours: only the places of methods, and the bytes of records.
BOOST_AUTO_TEST_CASE(a_stranger_finds_its_way) {
    const Module module;
    BOOST_TEST(module.find<bool (*)(void*)>("ModuleEntry")(module.handle));
    void* const factory = module.find<void* (*)()>("GetPluginFactory")();
    BOOST_TEST(module.find<void* (*)()>("GetPluginFactory")() == factory);
    BOOST_TEST(call<uint32_t>(factory, 2) == 1u); // the second reference is gone

    // The record is 64 bytes of name, 256 of address, 128 of mail and 4 of flags, 452 in all. So
    // the mail starts at 320 and the flags at 448, where the lowest byte comes first.
    char maker[452];
    BOOST_TEST(call(factory, 3, maker) == 0);
    BOOST_TEST(std::string(maker) == "orvi");
    BOOST_TEST(std::string(maker + 320) == "mailto:");
    BOOST_TEST(maker[448] == 16);

    // This adds a reference to the factory, which is given back near the end, before the last one.
    void* const factory2 = query(factory, {0x0007B650, 0xF24B4C0B, 0xA464EDB9, 0xF00B2ABB});
    BOOST_TEST_REQUIRE(factory2);
    BOOST_TEST(call(factory2, 4) == 2);
    // The two class ids differ in their third word alone; the other three are put around it in the
    // loop.
    const struct {
        uint32_t thirdWord;
        const char *category, *name, *subCategories;
        int flags;
    } classes[] = {{0x12345678, "Audio Module Class", "Quillane", "Instrument|orvi", 2},
                   {0x84AF4AC8, "Component Controller Class", "QuillaneController", "", 0}};
    std::vector<Bytes> ids;
    for (int32_t i = 0; i < 2; ++i) {
        // The short record has 16 bytes of id, 4 of cardinality, 32 of category and 64 of name:
        // 116. The long one repeats these and goes on with 4 of flags, 128 of subcategories and
        // three texts of 64: 440. The offsets below are sums of these sizes.
        char first[116], info[440];
        BOOST_TEST(call(factory2, 5, i, first) == 0);
        BOOST_TEST(call(factory2, 7, i, info) == 0);
        BOOST_TEST(std::equal(first, first + 116, info));
        ids.push_back(toBytes({0xD39D5B69, 0xD6AF42FA, classes[i].thirdWord, 0x5175696C}));
        BOOST_TEST(std::memcmp(info, ids.back().data(), 16) == 0);
        BOOST_TEST(std::string(info + 20) == classes[i].category);
        BOOST_TEST(std::string(info + 52) == classes[i].name);
        BOOST_TEST(info[116] == classes[i].flags);
        BOOST_TEST(std::string(info + 120) == classes[i].subCategories);
        BOOST_TEST(std::string(info + 248) == "");
        BOOST_TEST(std::string(info + 312) == "1.2.1");
        BOOST_TEST(std::string(info + 376) == "VST 3.5.1");
    }
    char info[440];
    // Indices just past either end are refused.
    BOOST_TEST(call(factory2, 5, 2, info) != 0);
    BOOST_TEST(call(factory2, 7, -1, info) != 0);

    // The result code is passed over, because the pointer tells enough: it stays null if nothing
    // was made.
    const auto make = [&](const Bytes& classId, std::array<uint32_t, 4> interface) {
        void* object = nullptr;
        const Bytes wanted = toBytes(interface);
        call(factory, 6, classId.data(), wanted.data(), &object);
        return object;
    };
    void* const component = make(ids[0], {0xE831FF31, 0xF2D54301, 0x928EBBEE, 0x25697802});
    void* const controller = make(ids[1], {0xDCD7BBE3, 0x7742448D, 0xA874AACC, 0x979C759E});
    // The inner parentheses make one value of the condition; Boost takes a bare expression apart
    // and doesn't accept && in it.
    BOOST_TEST_REQUIRE((component && controller));
    // A class gives out only interfaces that it has, and an id that belongs to neither class makes
    // nothing.
    BOOST_TEST(!make(ids[1], {0xE831FF31, 0xF2D54301, 0x928EBBEE, 0x25697802}));
    BOOST_TEST(!make(Bytes{}, {0, 0, 0xC0000000, 0x46}));

    // A host learns from the component which class to create as its controller, so the answer has
    // to be the id in the factory's list.
    Bytes controllerId;
    BOOST_TEST(call(component, 5, controllerId.data()) == 0);
    BOOST_TEST(controllerId == ids[1], boost::test_tools::per_element());
    BOOST_TEST(call(component, 3, static_cast<void*>(nullptr)) == 0); // initialize
    BOOST_TEST(call(component, 7, 0, 1) == 1);                        // audio outputs
    BOOST_TEST(call(component, 7, 1, 1) == 0);                        // event outputs
    void* const processor = query(component, {0x42043F99, 0xB7DA453C, 0xA569E79D, 0x9AAEC33D});
    BOOST_TEST_REQUIRE(processor);
    BOOST_TEST(call(processor, 5, 0) == 0);           // 32 bit
    // The answer 1 is a plain no, not an error.
    BOOST_TEST(call(processor, 5, 1) == 1);           // 64 bit
    BOOST_TEST(call<uint32_t>(processor, 6) == 16u);  // latency
    BOOST_TEST(call<uint32_t>(processor, 10) == ~0u); // tail
    // The processing half and the editing half are separate objects, so the component must not
    // pass for a controller.
    BOOST_TEST(!query(component, {0xDCD7BBE3, 0x7742448D, 0xA874AACC, 0x979C759E}));

    BOOST_TEST(call(controller, 3, static_cast<void*>(nullptr)) == 0);
    // Besides the 79 automatable parameters and the 2081 numbered from 200000 there are some
    // between 100000 and 200000, so the count is above the sum.
    const int32_t count = call(controller, 8);
    BOOST_TEST(count > 2081 + 79);
    // The record has 4 bytes of id, three texts of 256, 4 of step count, 8 of default value, 4 of
    // unit and 4 of flags: 792. The id is at its start.
    char last[792];
    BOOST_TEST(call(controller, 9, count - 1, last) == 0);
    uint32_t id = 0;
    std::memcpy(&id, last, 4);
    // Each channel has 130 numbers from 200000 on: 200000 + 15 * 130 + 129 = 202079.
    BOOST_TEST(id == 202079u); // controller 129 of channel 15
    BOOST_TEST(call<double>(controller, 14, 8u) == 0.0);
    // Each reference is given back at once; one kept here would spoil the count of 0 that the
    // controller must reach below.
    for (const std::array<uint32_t, 4> interface :
         {std::array<uint32_t, 4>{0x7F4EFE59, 0xF3204967, 0xAC27A3AE, 0xAFB63038},
          {0x3D4BD6B5, 0x913A4FD2, 0xA886E768, 0xA5EB92C1},
          {0xDF0FF9F7, 0x49B74669, 0xB63AB732, 0x7ADBF5E5},
          {0x70A4156F, 0x6E6E4026, 0x989148BF, 0xAA60D8D1}}) {
        void* const found = query(controller, interface);
        BOOST_TEST_REQUIRE(found);
        call<uint32_t>(found, 2);
    }
    // The processor is another face of the component and holds a reference to it. It goes first,
    // so that the release in the loop is the component's last.
    call<uint32_t>(processor, 2);
    for (void* object : {component, controller}) {
        BOOST_TEST(call(object, 4) == 0); // terminate
        BOOST_TEST(call<uint32_t>(object, 2) == 0u);
    }
    // With the reference of this second interface gone, the next release is the last and returns
    // 0. Only then is the module told to exit.
    call<uint32_t>(factory2, 2);
    BOOST_TEST(call<uint32_t>(factory, 2) == 0u);
    BOOST_TEST(module.find<bool (*)()>("ModuleExit")());
}

BOOST_AUTO_TEST_CASE(parameters_have_the_numbers_that_projects_keep) {
    Vst3Host host(QUILLANE_BUNDLE);
    IEditController& controller = host.getController();
    std::vector<uint32_t> ids;
    int numEngine = 0, numOther = 0;
    // Projects store ids, not positions, so ids are sorted into ranges here: below 100000 what can
    // be automated, from there to 200000 what can't, and above that the MIDI controllers and the
    // program.
    for (int32_t i = 0; i < controller.getParameterCount(); ++i) {
        ParameterInfo info{};
        BOOST_TEST(controller.getParameterInfo(i, &info) == ok);
        ids.push_back(info.id);
        // The first count takes in the second, so their difference below is the number of ids
        // under 100000.
        numEngine += info.id < 200000;
        numOther += info.id >= 100000 && info.id < 200000;
        BOOST_TEST((info.id < 100000) == bool(info.flags & canAutomate));
        BOOST_TEST(!(info.flags & isProgramChange)); // hosts would offer presets that are none
        BOOST_TEST(controller.getParamNormalized(info.id) >= 0);
        if (info.id < 200000)
            BOOST_TEST(info.unit >= 1);
    }
    BOOST_TEST(numEngine - numOther == 79);
    // 2081 is 16 channels of 130 controllers each, and the program parameter 300000.
    BOOST_TEST(controller.getParameterCount() == numEngine + 2081);
    std::sort(ids.begin(), ids.end());
    // In a sorted list equal ids are neighbours; if unique has nothing to remove, no id occurs
    // twice.
    BOOST_TEST((std::unique(ids.begin(), ids.end()) == ids.end()));
    // The index is one too high and there is no record to fill, which must give an error and not a
    // crash.
    BOOST_TEST(controller.getParameterInfo(controller.getParameterCount(), nullptr) != ok);

    const auto units = Reference<IUnitInfo>::ask(&controller);
    const int32_t numUnits = units->getUnitCount();
    UnitInfo unit{};
    // Two units with fixed ids, 999 and 1000, close the list.
    BOOST_TEST(units->getUnitInfo(numUnits - 1, &unit) == ok);
    BOOST_TEST(unit.id == 1000);
    BOOST_TEST(units->getUnitInfo(numUnits - 2, &unit) == ok);
    BOOST_TEST((unit.id == 999 && unit.programList == -1));
    BOOST_TEST(units->getProgramListCount() == 0);
    // The unit just before those two has an id one above its index. With 12 units it would be at
    // index 9 with the id 10.
    BOOST_TEST(units->getUnitInfo(numUnits - 3, &unit) == ok);
    BOOST_TEST(unit.id == numUnits - 2);
    BOOST_TEST(units->getUnitInfo(numUnits, &unit) != ok);

    const auto midi = Reference<IMidiMapping>::ask(&controller);
    uint32_t id = 0;
    // Channel 1 and controller 7 give 200000 + 130 + 7 = 200137.
    BOOST_TEST(midi->getMidiControllerAssignment(0, 1, 7, &id) == ok);
    BOOST_TEST(id == 200137u);
    // Each row breaks one limit: a second bus, a channel outside 0 to 15, or a controller outside
    // 0 to 129.
    for (const auto& [bus, channel, number] : {std::array{1, 0, 0}, {0, 16, 0}, {0, -1, 0}, {0, 0, 130}, {0, 0, -1}})
        BOOST_TEST(midi->getMidiControllerAssignment(bus, int16_t(channel), int16_t(number), &id) == isFalse);
}

BOOST_AUTO_TEST_CASE(values_become_texts_and_back) {
    Vst3Host host(QUILLANE_BUNDLE);
    IEditController& controller = host.getController();
    // The first 300 are tried one by one. After that every 97th will do, as the many controllers
    // are much alike.
    for (int32_t i = 0; i < controller.getParameterCount(); i += i < 300 ? 1 : 97) {
        ParameterInfo info{};
        controller.getParameterInfo(i, &info);
        Text text{};
        BOOST_TEST(controller.getParamStringByValue(info.id, 0.5, text) == ok);
        double value = -1;
        // A text that starts with a digit is read back, but only for stepped parameters below
        // 100000 is the value compared. The call comes before these conditions, so the others at
        // least go through the parser.
        if (text[0] >= '0' && text[0] <= '9' && controller.getParamValueByString(info.id, text, &value) == ok &&
            info.id < 100000 && info.stepCount != 0)
            BOOST_TEST(std::abs(value - 0.5) < 0.01, info.id);
        // The upper end must not come back above 1 through rounding on its way to the plain value
        // and back.
        BOOST_TEST(controller.plainParamToNormalized(info.id, controller.normalizedParamToPlain(info.id, 1)) <= 1.0);
    }
    Text program{};
    // Starts away from the expected 0.5, so that a call which writes nothing is noticed.
    double value = 0.125;
    BOOST_TEST(controller.getParamStringByValue(300000, 0.5, program) == ok);
    BOOST_TEST(controller.getParamValueByString(300000, program, &value) == ok);
    BOOST_TEST(value == 0.5);
    Text nonsense = u"loud";
    // A text that can't be read leaves the caller's value alone. 0.125 is exact in binary, so it
    // may be compared with ==.
    value = 0.125;
    BOOST_TEST(controller.getParamValueByString(0, nonsense, &value) == isFalse);
    BOOST_TEST(value == 0.125);
    // Most of these lie just beside a range in use: 79 follows the engine's parameters, 202080 the
    // last controller and 300001 the program.
    for (const uint32_t unknown : {79u, 99999u, 199999u, 202080u, 300001u, 400000u, 0xFFFFFFFFu}) {
        BOOST_TEST(controller.setParamNormalized(unknown, 1) == isFalse);
        BOOST_TEST(controller.getParamNormalized(unknown) == 0);
        BOOST_TEST(controller.getParamStringByValue(unknown, 1, nonsense) == isFalse);
        host.setParameterById(unknown, 1);
    }
    // The ids above were also set by way of the host. Rendering after that has to get through with
    // them.
    host.start();
    host.render(512);
}

namespace {

/// A block that the test fills itself.
struct Block {
    static constexpr int maxFrames = 512;

    // The process data points into this object, at its buses and through them at its sound, so a
    // block must stay where it was made. The second bus is ready but not announced until a test
    // raises numOutputs.
    explicit Block(Vst3Host& host) : host(host) {
        data.frames = maxFrames;
        data.numOutputs = 1;
        data.outputs = buses;
        data.inputChanges = changes.get();
        data.outputChanges = reports.get();
        data.inputEvents = events.get();
        for (auto& channel : sound)
            pointers.push_back(channel);
        // Both buses start with the wrong silence flags, all set for the one that will sound and
        // none for the one that won't. Right flags later show that the plugin wrote them.
        buses[0] = {2, ~0ull, pointers.data()};
        buses[1] = {2, 0, pointers.data() + 2};
    }

    // Parameter changes and events count for one block only and are removed after it. Reports
    // stay, for the test to read and clear.
    int32_t process() {
        // 9 is far above any level that the tests accept, so a single sample left unwritten shows
        // up in the peak.
        for (auto& channel : sound)
            std::fill_n(channel, maxFrames, 9.0f); // old sound
        const int32_t result = host.getProcessor().process(&data);
        changes->clear();
        events->events.clear();
        return result;
    }
    // This is the largest sample, not the largest magnitude, so a channel that only went below
    // zero would pass for quiet.
    float getPeak(int channel) const { return *std::max_element(sound[channel], sound[channel] + maxFrames); }
    // Channel 3 and key 60 throughout. The tuning goes into the start of the note only; its end
    // reports 0.
    void playNote(int32_t noteId, bool on, float tuning = 0) {
        Event event{};
        event.type = on ? noteOnEvent : noteOffEvent;
        if (on)
            event.noteOn = {3, 60, tuning, 0.8f, 0, noteId};
        else
            event.noteOff = {3, 60, 0, noteId, 0};
        events->addEvent(&event);
    }

    Vst3Host& host;
    float sound[4][maxFrames];
    std::vector<float*> pointers;
    BusBuffers buses[2];
    Reference<ParameterChanges> changes = Reference<ParameterChanges>::adopt(new ParameterChanges);
    Reference<ParameterChanges> reports = Reference<ParameterChanges>::adopt(new ParameterChanges);
    Reference<EventList> events = Reference<EventList>::adopt(new EventList);
    ProcessData data{};
};

} // namespace

BOOST_AUTO_TEST_CASE(nothing_old_is_left_in_an_output) {
    Vst3Host host(QUILLANE_BUNDLE);
    host.start();
    Block block(host);
    block.data.numOutputs = 2;
    block.playNote(-1, true);
    // The first block only gets the note going; the second is the one measured.
    block.process();
    BOOST_TEST(block.process() == ok);
    BOOST_TEST((block.getPeak(0) > 0.001f && block.getPeak(0) < 2));
    BOOST_TEST(block.buses[0].silenceFlags == 0u);
    BOOST_TEST((block.getPeak(2) == 0 && block.getPeak(3) == 0));
    // One bit for each channel: 3 stands for both.
    BOOST_TEST(block.buses[1].silenceFlags == 3u);

    // The first bus now reaches over all four buffers. The second has to go, since it would share
    // the last two. Channels 2 and 3 must be cleared and flagged, bits 4 and 8, which makes 12.
    block.buses[0].channels = 4; // more than we have
    block.data.numOutputs = 1;
    block.process();
    BOOST_TEST((block.getPeak(1) > 0 && block.getPeak(2) == 0 && block.getPeak(3) == 0));
    BOOST_TEST(block.buses[0].silenceFlags == 12u);

    block.buses[0].channels = 1; // all in one
    // With a single channel the sound goes there, and the buffer that the host no longer offers
    // keeps its 9.
    block.process();
    BOOST_TEST((block.getPeak(0) > 0.001f && block.getPeak(0) < 2 && block.getPeak(1) == 9));

    // From here the host offers less and less room: no channels, no buses, no array of buses, no
    // array of channels. Each is answered with ok, as there is merely nothing to write.
    block.buses[0].channels = 0;
    BOOST_TEST(block.process() == ok);
    block.data.numOutputs = 0;
    BOOST_TEST(block.process() == ok);
    block.data.outputs = nullptr;
    block.data.numOutputs = 1;
    BOOST_TEST(block.process() == ok);
    block.data.outputs = block.buses;
    block.buses[0] = {2, 0, nullptr};
    BOOST_TEST(block.process() == ok);
    BOOST_TEST(host.getProcessor().process(nullptr) == invalidArgument);

    // Sound of a kind that we don't make
    std::vector<double> wide(Block::maxFrames, 9.0);
    // The record has one pointer type for both sample sizes, so doubles travel as floats. The
    // block is refused but still silenced over its whole length: 512 doubles are 4096 bytes, and
    // clearing 512 floats would leave the second half at 9.
    float* channels[] = {reinterpret_cast<float*>(wide.data())};
    block.buses[0] = {1, 0, channels};
    block.data.sampleSize = sample64;
    BOOST_TEST(block.process() == isFalse);
    BOOST_TEST((wide == std::vector<double>(Block::maxFrames, 0.0)));
}

BOOST_AUTO_TEST_CASE(of_several_changes_in_a_block_the_last_counts) {
    Vst3Host host(QUILLANE_BUNDLE);
    host.start();
    Block block(host);
    // Reads the value from the processing side: its state is saved and given to the controller,
    // which is then asked. The controller alone might still show an older value.
    const auto getValue = [&](uint32_t id) {
        const auto state = Reference<MemoryStream>::adopt(new MemoryStream(host.getState()));
        host.getController().setComponentState(state.get());
        return float(host.getController().getParamNormalized(id));
    };
    constexpr uint32_t attack = 27;
    // Two points of one block, at frames 10 and 90; the later one has to remain.
    block.changes->add(attack, 0.2, 10);
    block.changes->add(attack, 0.7, 90);
    block.process();
    BOOST_TEST(std::abs(getValue(attack) - 0.7f) < 1e-6f);

    // In a block without frames they are applied as well; what makes no sense is not.
    const struct {
        // The rows build on each other. Not-a-number is dropped, so the 0.3 of the row before
        // stays; 7 and -7 are limited to 1 and 0.
        double value;
        float expected;
    } table[] = {{0.3, 0.3f}, {notANumber, 0.3f}, {7, 1}, {-7, 0}};
    block.data.frames = 0;
    ProcessContext context{}; // tempo 0 in 0/0
    block.data.context = &context;
    for (const auto& row : table) {
        block.changes->add(attack, row.value);
        BOOST_TEST(block.process() == ok);
        // With no frames to fill, the old sound must not be touched.
        BOOST_TEST(block.sound[0][0] == 9);
        BOOST_TEST(std::abs(getValue(attack) - row.expected) < 1e-6f);
    }
}

BOOST_AUTO_TEST_CASE(notes_end_by_their_number_or_channel) {
    Vst3Host host(QUILLANE_BUNDLE);
    host.start();
    Block block(host);
    // -1 means that the host gives no number, so the end can only be matched by channel and key.
    // The extremes of the type are ordinary numbers and must work like 57.
    for (const int32_t noteId : {-1, 57, INT32_MAX, INT32_MIN}) {
        block.playNote(noteId, true);
        for (int i = 0; i < 20; ++i)
            block.process();
        BOOST_TEST(block.getPeak(0) > 0.001f);
        block.playNote(noteId, false);
        // 400 blocks of 512 frames leave the release time to die away; the peak is that of the
        // last block.
        for (int i = 0; i < 400; ++i)
            block.process();
        BOOST_TEST(block.getPeak(0) < 1e-4f);
    }
}

/// Hosts may leave the tuning out when the note ends.
BOOST_AUTO_TEST_CASE(a_note_that_is_tuned_a_little_keeps_its_key) {
    std::vector<float> untuned;
    // Tuning is in cents, so 50 is half a semitone. Untuned comes first, because its sound is the
    // measure for the others.
    for (const float tuning : {0.f, -1.f, 1.f, -50.f, 50.f}) {
        Vst3Host host(QUILLANE_BUNDLE);
        // Every run has a new host and the same preset, since the sounds are compared sample by
        // sample and nothing else may differ.
        host.setState(toState("#AM=Quillane\n#cm=VCC\nDrft=0\n", QUILLANE_BUNDLE));
        host.start();
        Block block(host);
        block.playNote(57, true, tuning);
        std::vector<float> sound;
        for (int i = 0; i < 20; ++i) {
            block.process();
            sound.insert(sound.end(), block.sound[0], block.sound[0] + Block::maxFrames);
        }
        if (untuned.empty())
            untuned = sound;
        BOOST_TEST((sound == untuned), tuning);
        block.playNote(57, false);
        for (int i = 0; i < 400; ++i)
            block.process();
        BOOST_TEST(block.getPeak(0) < 1e-4f, tuning);
    }
}

BOOST_AUTO_TEST_CASE(the_host_hears_what_the_engine_changes) {
    // The file must be there before the host is made, because the plugin reads its default when it
    // starts.
    write(data / "Presets" / "Quillane" / "default.v2o", "#AM=Quillane\n#cm=main\nCcOp=71\n");
    Vst3Host host(QUILLANE_BUNDLE);
    host.start();
    Block block(host);
    // Runs one block and returns the last point that the plugin reported for the parameter, or -1
    // if there was none. Normalised values are never negative, so the two can't be confused.
    const auto getReport = [&](uint32_t id) {
        block.reports->clear();
        block.process();
        for (int32_t i = 0; i < block.reports->getParameterCount(); ++i)
            if (IParamValueQueue* const queue = block.reports->getParameterData(i); queue->getParameterId() == id) {
                int32_t offset;
                double value = -1;
                queue->getPoint(queue->getPointCount() - 1, &offset, &value);
                return value;
            }
        return -1.0;
    };
    constexpr uint32_t output = 0, attack = 27, mode = 9;   // of the voices: poly, mono, legato, arpeggiator
    // The 71 in the file arrives as 71 / 200 = 0.355.
    BOOST_TEST(std::abs(getReport(output) - 0.355) < 1e-6); // it has only read the default
    // A change is reported once, not in every block.
    BOOST_TEST(getReport(output) == -1);
    block.changes->add(attack, 0.4);
    BOOST_TEST(getReport(attack) == -1); // it knows
    // Four modes lie at 0, 1/3, 2/3 and 1. 0.4 * 3 = 1.2 falls to the second, so the engine's
    // value differs from the one sent and the host must hear of it.
    block.changes->add(mode, 0.4);       // between two of them
    BOOST_TEST(std::abs(getReport(mode) - 1.0 / 3) < 1e-6);
    BOOST_TEST(getReport(mode) == -1);
}

namespace {

/// Delivers and takes less than it is asked to, and ends early.
struct PoorStream final : MemoryStream {
    PoorStream(std::string content, size_t room) : MemoryStream(std::move(content)), room(room) {}
    // At most 1000 bytes come at a time. The caller must go by the count in done and ask again.
    int32_t read(void* buffer, int32_t bytes, int32_t* done) override {
        return MemoryStream::read(buffer, std::min(bytes, 1000), done);
    }
    int32_t write(void* buffer, int32_t bytes, int32_t* done) override {
        // Takes the least of what is offered, 1000 bytes and the room left. Once the room is used
        // up nothing is written and the call fails.
        const int32_t count = std::min({bytes, 1000, int32_t(room - position)});
        MemoryStream::write(buffer, count, done);
        return count > 0 ? ok : isFalse;
    }
    const size_t room;
};

} // namespace

BOOST_AUTO_TEST_CASE(streams_may_be_slow_or_end_early) {
    Vst3Host host(QUILLANE_BUNDLE);
    IComponent& component = host.getComponent();
    host.setParameter(27, 0.25f);
    const std::string state = host.getState();
    // A state is a length of four bytes and then the text; the length doesn't count itself.
    int32_t length = 0;
    std::memcpy(&length, state.data(), sizeof length);
    BOOST_TEST(size_t(length) == state.size() - 4);
    BOOST_TEST(state.substr(4, 15) == "#pgm=initialize");

    const auto save = [&](size_t room) {
        const auto stream = Reference<PoorStream>::adopt(new PoorStream("", room));
        const int32_t result = component.getState(stream.get());
        return std::pair(result, stream->content);
    };
    // With ample room the pieces must add up to the same bytes that an ordinary stream gets.
    BOOST_TEST((save(1 << 20) == std::pair(int32_t(ok), state)));
    // The room ends before the length, within it, within the text, and one byte before the end.
    // None of these may be reported as saved.
    for (const size_t room : {size_t(0), size_t(3), size_t(2000), state.size() - 1})
        BOOST_TEST(save(room).first == isFalse);

    const auto load = [&](const std::string& content) {
        // The value differs from the 0.25 in the saved state. So 25 in the result means that the
        // state was taken over, and 75 that nothing changed.
        host.setParameter(27, 0.75f);
        host.getState(); // it has arrived
        const int32_t result = component.setState(Reference<PoorStream>::adopt(new PoorStream(content, 0)).get());
        host.getController().setComponentState(nullptr);
        return std::pair(result, std::round(host.getParameter(27) * 100));
    };
    const auto withLength = [](int32_t length, const std::string& text) {
        return std::string(reinterpret_cast<const char*>(&length), sizeof length) + text;
    };
    const std::string text = state.substr(4);
    // Some contents break off or promise more than they hold; some give a length below zero or
    // above 64 MiB. A length of 8 is valid but covers only the start of the first line, so loading
    // succeeds without touching the parameter, as it does with length 0. The last has a right
    // length, 20, but text of another kind.
    const struct {
        std::string content;
        int32_t result;
        float value;
    } table[] = {{state, ok, 25},
                 {"", isFalse, 75},
                 {state.substr(0, 3), isFalse, 75},
                 {state.substr(0, state.size() - 1), isFalse, 75},
                 {withLength(-1, text), isFalse, 75},
                 {withLength((64 << 20) + 1, text), isFalse, 75},
                 {withLength(60 << 20, text), isFalse, 75},
                 {withLength(8, text), ok, 75},
                 {withLength(0, ""), ok, 75},
                 {withLength(20, "This is not a preset"), isFalse, 75}};
    for (const auto& row : table)
        BOOST_TEST((load(row.content) == std::pair(row.result, row.value)), row.content.substr(0, 30));
    BOOST_TEST(component.setState(nullptr) == invalidArgument);
}

BOOST_AUTO_TEST_CASE(its_halves_find_each_other_where_the_host_makes_no_messages) {
    const Module module;
    const auto component = module.make<IComponent>(0);
    const auto controller = module.make<IEditController>(1);
    // Without a host application there is nobody to create message objects, so the halves have to
    // manage with the bare connection.
    component->initialize(nullptr);
    controller->initialize(nullptr);
    Reference<IConnectionPoint>::ask(component.get())
        ->connect(Reference<IConnectionPoint>::ask(controller.get()).get());
    const auto changes = Reference<ParameterChanges>::adopt(new ParameterChanges);
    constexpr uint32_t attack = 27;
    changes->add(attack, 0.7);
    // No frames, no outputs: the block only carries the parameter change.
    ProcessData data{};
    data.inputChanges = changes.get();
    Reference<IAudioProcessor>::ask(component.get())->process(&data);
    // Nobody told the controller of the change, so it can only have come through the connection.
    BOOST_TEST(std::abs(controller->getParamNormalized(attack) - 0.7) < 1e-6);
    component->terminate();
    controller->terminate();
}

/// Everything that the interface allows a host to leave out or to do in another order.
BOOST_AUTO_TEST_CASE(its_parts_come_and_go_in_any_order) {
    const Module module;
    const auto application = makeApplication();
    std::vector<int> order(4);
    // The numbers must start in ascending order, or next_permutation would stop before it has been
    // through all 24.
    std::iota(order.begin(), order.end(), 0);
    do {
        auto component = module.make<IComponent>(0);
        auto controller = module.make<IEditController>(1);
        auto one = Reference<IConnectionPoint>::ask(component.get());
        auto other = Reference<IConnectionPoint>::ask(controller.get());
        auto view = Reference<IPlugView>();
        // Half of the orders start with an odd step, so both ways of connecting, before and after
        // initialising, are covered.
        const bool isConnectedFirst = order[0] % 2;
        const auto connect = [&] {
            one->connect(other.get());
            other->connect(one.get());
        };
        if (isConnectedFirst)
            connect();
        component->initialize(application.get());
        controller->initialize(application.get());
        if (!isConnectedFirst)
            connect();
        view = Reference<IPlugView>::adopt(controller->createView("editor"));
        BOOST_TEST(controller->createView("another") == nullptr);
        component->setActive(true);
        // Step 0 ends the component, 1 the controller, 2 the view and 3 the connection. The
        // connection points hold references too, so a half let go before step 3 lives on until
        // then, terminated but still connected.
        for (const int step : order)
            if (step == 0) {
                component->terminate();
                component = {};
            } else if (step == 1) {
                controller->terminate();
                controller = {};
            } else if (step == 2) {
                // In half of the orders the controller has already been terminated, and the view
                // must still know its size.
                ViewRect size{};
                BOOST_TEST(view->getSize(&size) == ok);
                BOOST_TEST(size.right == 1042);
                view = {};
            } else {
                // Only one side is told to disconnect; the other has to bear simply being let go.
                one->disconnect(other.get());
                one = {};
                other = {};
            }
    } while (std::next_permutation(order.begin(), order.end()));

    // Alone, unfinished, twice, or without a word of farewell
    module.make<IComponent>(0);
    module.make<IEditController>(1);
    const auto component = module.make<IComponent>(0);
    const auto processor = Reference<IAudioProcessor>::ask(component.get());
    ProcessData data{};
    ProcessSetup setup{realTime, sample32, 512, 48000};
    const auto stream = Reference<MemoryStream>::adopt(new MemoryStream);
    // The second round starts from a terminated component, which must behave like a new one and
    // let itself be initialised again.
    for (int i = 0; i < 2; ++i) {
        BOOST_TEST(component->setActive(true) == ok);
        BOOST_TEST(component->getBusCount(mediaAudio, output) == 0);
        BOOST_TEST(component->getState(stream.get()) == notInitialised);
        BOOST_TEST(component->setState(stream.get()) == notInitialised);
        BOOST_TEST(processor->setupProcessing(&setup) == notInitialised);
        BOOST_TEST(processor->process(&data) == notInitialised);
        BOOST_TEST(processor->setBusArrangements(nullptr, 1, nullptr, 1) == isFalse);
        BOOST_TEST(component->initialize(nullptr) == ok);
        // Initialising twice without terminating is refused, while terminating twice is fine.
        BOOST_TEST(component->initialize(nullptr) == isFalse);
        // Zero, negative, absurdly high and not a number: none may become the sample rate. The
        // valid rate after them shows that a refusal does no lasting harm.
        for (const double rate : {0.0, -1.0, 1e9, double(notANumber)}) {
            setup.sampleRate = rate;
            BOOST_TEST(processor->setupProcessing(&setup) == isFalse);
        }
        setup.sampleRate = 44100;
        BOOST_TEST(processor->setupProcessing(&setup) == ok);
        BOOST_TEST(component->terminate() == ok);
        BOOST_TEST(component->terminate() == ok);
    }
    // This one is let go at the end without being terminated.
    component->initialize(nullptr);
    const auto controller = module.make<IEditController>(1);
    // Before it is initialised a controller has no parameters and no editor to offer, but it can
    // be asked.
    BOOST_TEST(controller->getParameterCount() == 0);
    BOOST_TEST(controller->createView("editor") == nullptr);
    controller->initialize(nullptr);
    BOOST_TEST(controller->getParameterCount() > 2000);
}

namespace {

/// A host's window and event loop without anything to spare.
class BareFrame final : public Object<IPlugFrame, IRunLoop> {
public:
    // Passes the wish straight back to the view, so the view must bear onSize while its own
    // request is still running.
    int32_t resizeView(IPlugView* view, ViewRect* size) override { return view->onSize(size); }
    int32_t registerEventHandler(IEventHandler*, int32_t) override { return ok; }
    int32_t unregisterEventHandler(IEventHandler*) override { return ok; }
    // Keeps one handler, and the interval is ignored: time passes only when a test calls tick.
    int32_t registerTimer(ITimerHandler* handler, uint64_t) override {
        if (!hasTimers)
            return notImplemented;
        timer = Reference(handler);
        return ok;
    }
    int32_t unregisterTimer(ITimerHandler*) override { return ok; } // and goes on calling
    // A timer must have been registered before, as the handler isn't checked.
    void tick() { timer->onTimer(); }

    bool hasTimers = true;

private:
    Reference<ITimerHandler> timer;
};

// The library is a base and not a member, so it is loaded before the members are made from it and
// closed after they are gone.
struct OpenView : Module {
    // Only the controller is initialised here. The component is left to the tests, which do it
    // early, late or not at all.
    OpenView() {
        controller->initialize(application.get());
        view = Reference<IPlugView>::adopt(controller->createView("editor"));
        view->setFrame(frame.get());
    }
    // An X11 window is a number, and the interface wants it in the place of a pointer.
    int32_t attach() { return view->attached(reinterpret_cast<void*>(uintptr_t(window)), x11Platform); }

    TestDisplay& display = TestDisplay::shared();
    const xcb_window_t window = display.createWindow(0, 0, 1042, 460);
    Reference<HostApplication> application = makeApplication();
    Reference<BareFrame> frame = Reference<BareFrame>::adopt(new BareFrame);
    Reference<IComponent> component = make<IComponent>(0);
    Reference<IEditController> controller = make<IEditController>(1);
    // Declared last and so destroyed first, ahead of the controller that made it.
    Reference<IPlugView> view;
};

} // namespace

BOOST_AUTO_TEST_CASE(an_open_editor_outlives_whatever_the_host_ends_first) {
    // 0 terminates the controller and lets it go, 1 lets it go without that, 2 terminates the
    // component, and 3 drops the view while attached. 4 ends nothing early, and its view is
    // dropped later, also without being removed.
    for (int first = 0; first < 5; ++first) {
        OpenView host;
        host.component->initialize(host.application.get());
        Reference<IConnectionPoint>::ask(host.component.get())
            ->connect(Reference<IConnectionPoint>::ask(host.controller.get()).get());
        BOOST_TEST(host.attach() == ok);
        host.frame->tick();
        if (first == 0)
            host.controller->terminate();
        if (first <= 1)
            host.controller = {};
        if (first == 2)
            host.component->terminate();
        if (first == 3)
            host.view = {};
        // The loop goes on with one part missing, and the handler must cope.
        host.frame->tick();
        if (host.view && first != 4) {
            host.view->onKeyDown('x', 0, 0);
            host.view->removed();
            host.frame->tick();
        }
        host.view = {};
        host.controller = {};
        host.component = {};
        // The frame still holds the timer handler and calls it after view, controller and
        // component have been let go.
        host.frame->tick();
        BOOST_TEST(host.display.countChildren(host.window) == 0u);
        // The display is shared between tests, so the window has to be destroyed by hand.
        host.display.destroyWindow(host.window);
    }
}

BOOST_AUTO_TEST_CASE(an_editor_follows_to_the_processors_engine) {
    OpenView host;
    BOOST_TEST(host.attach() == ok); // on the controller's own engine
    host.frame->tick();
    host.component->initialize(host.application.get());
    const auto one = Reference<IConnectionPoint>::ask(host.component.get());
    // The editor is already open when the controller learns of the processor, so it has to move to
    // another engine while attached.
    one->connect(Reference<IConnectionPoint>::ask(host.controller.get()).get());
    host.frame->tick();
    host.frame->tick();
    // Exactly one child: the editor is still there, and no window of the earlier one is left
    // beside it.
    BOOST_TEST(host.display.countChildren(host.window) == 1u);
    // The engine now ends under the open editor, which must still be removed in the normal way
    // afterwards.
    host.component->terminate();
    host.frame->tick();
    BOOST_TEST(host.view->removed() == ok);
    BOOST_TEST(host.display.countChildren(host.window) == 0u);
}

BOOST_AUTO_TEST_CASE(an_editor_needs_a_window_and_a_loop) {
    OpenView host;
    BOOST_TEST(host.view->isPlatformTypeSupported("HWND") == isFalse);
    BOOST_TEST(host.view->isPlatformTypeSupported(nullptr) == isFalse);
    BOOST_TEST(host.view->attached(nullptr, x11Platform) == isFalse);
    BOOST_TEST(host.view->attached(&host, "HWND") == isFalse);
    // The event loop is reached through the frame. Without a frame, or with one that offers no
    // timers, the editor couldn't run, so attaching is refused.
    host.view->setFrame(nullptr);
    BOOST_TEST(host.attach() == isFalse);
    host.view->setFrame(host.frame.get());
    host.frame->hasTimers = false;
    BOOST_TEST(host.attach() == isFalse);
    // The failed attempts must not leave a window behind, and the next attempt has to succeed.
    BOOST_TEST(host.display.countChildren(host.window) == 0u);
    host.frame->hasTimers = true;
    BOOST_TEST(host.attach() == ok);

    // The rectangle doesn't start at zero, so taking right and bottom for the size would give 810
    // and 620 instead of 800 and 600.
    ViewRect size{10, 20, 810, 620};
    BOOST_TEST(host.view->onSize(&size) == ok);
    size = {};
    BOOST_TEST(host.view->getSize(&size) == ok);
    BOOST_TEST((size.right - size.left == 800 && size.bottom - size.top == 600));
    BOOST_TEST(host.view->getSize(nullptr) == invalidArgument);
    // As long as a view exists, asking for an editor again returns the same object.
    const auto again = Reference<IPlugView>::adopt(host.controller->createView("editor"));
    BOOST_TEST(again.get() == host.view.get());
}

BOOST_AUTO_TEST_CASE(messages_that_lie_are_ignored) {
    Vst3Host host(QUILLANE_BUNDLE);
    const auto controller = Reference<IConnectionPoint>::ask(&host.getController());
    const auto count = host.getController().getParameterCount();
    // An address in a message is only a claim. These are null, one that can't be valid, and that
    // of a living object which is no engine; none may be followed.
    for (const int64_t address : {int64_t(0), int64_t(-1), reinterpret_cast<int64_t>(&host)}) {
        const auto message = Reference<Message>::adopt(new Message);
        message->setMessageID("audioPtr");
        // At first the message has its name but no address at all.
        BOOST_TEST(controller->notify(message.get()) == ok);
        message->getAttributes()->setInt("ptr", address);
        BOOST_TEST(controller->notify(message.get()) == ok);
        // An engine taken over by mistake would be likely to show here.
        BOOST_TEST(host.getController().getParameterCount() == count);
    }
    BOOST_TEST(controller->notify(nullptr) == invalidArgument);
}

// The label lets these be chosen or left out by themselves on the command line of Boost.
BOOST_AUTO_TEST_CASE(many_threads_at_once, *boost::unit_test::label("threads")) {
    const Module module; // it stays loaded, as in a host
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 3; ++thread)
        threads.emplace_back([thread] {
            for (int i = 0; i < 5; ++i) {
                Vst3Host host(QUILLANE_BUNDLE);
                host.start();
                // One thread plays, with blocks of 0 to 199 frames, while the loop below changes
                // and reads parameters of the same host, as an audio thread and an interface
                // would.
                std::thread player([&] {
                    for (int block = 0; block < 200; ++block)
                        host.render(block, std::array{noteOn, MidiMessage{0, {0xB0, 1, uint8_t(block % 128)}}});
                });
                for (int change = 0; change < 300; ++change) {
                    host.setParameter(change % 79, float(change % 11) / 10);
                    host.getParameter(change % 79);
                    // Each thread reloads its state at three moments of its own: thread 1 at
                    // changes 1, 101 and 201.
                    if (change % 100 == thread)
                        host.setState(host.getState());
                }
                // The player uses the host by reference, so it must end before the host goes out
                // of scope.
                player.join();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}

BOOST_AUTO_TEST_SUITE_END()
