/*
 * Describes the library's plug-ins to an AAX host and renders their audio. GetEffectDescriptions()
 * builds one effect per name, with a mono and a stereo component, and each component registers the
 * fields that renderInstance() later looks up in its context. The renderer takes MIDI and
 * transport first, then locks the engine, points its process context at the host's buffers and
 * runs either the engine or the bypass delays. Ids, sizes and types registered here must agree
 * with what the renderer reads.
 */
#include "plugin/aax/Description.h"

#include "circuit/HostTransport.h"
#include "engine/AudioMan.h"
#include "engine/PlugDef.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "platform/FlushToZero.h"
#include "plugin/aax/AAX_EffectGUI.h"
#include "plugin/aax/AAX_Parameters.h"

#include <algorithm>
#include <mutex>

using namespace aax;
using AM_STD::debugLog;

namespace {

// The values go to the host as they are and also enter the native id, so they can't be renumbered.
// The channel count comes from a comparison with Mono, not from the value.
enum StemFormat : int32_t { Mono = 1, Stereo = 65538 };

// --- Rendering

AM_HostTransport readTransport(const AAX_ITransport& node) {
    AM_HostTransport transport;
    // A failed call or a tempo below 10 leaves the transport's default in place.
    if (double tempo = 0; node.GetCurrentTempo(tempo) == ok && tempo >= 10)
        transport.tempo = tempo;
    // These values remain where a call fails and writes nothing: bar 1, beat 1, in 4/4.
    int64_t ticks = 0, location = 0, displayTicks = 0;
    uint32_t ticksPerQuarter = 0;
    int32_t bars = 1, beats = 1, numerator = 4, denominator = 4;
    node.GetCurrentTickPosition(ticks);
    node.GetTicksPerQuarter(ticksPerQuarter);
    // Has to come before the next call, which asks for the bar and beat at this sample.
    node.GetCurrentNativeSampleLocation(location);
    node.GetBarBeatPosition(bars, beats, displayTicks, location);
    node.GetCurrentMeter(numerator, denominator);
    // Without a resolution the divisions below would be by zero.
    const double perQuarter = ticksPerQuarter ? ticksPerQuarter : 192;
    transport.numerator = numerator;
    transport.denominator = denominator ? denominator : 1;
    transport.quarter = static_cast<double>(ticks) / perQuarter;
    // Beats count from 1 in units of the denominator, while the result is in quarters. In 6/8 at
    // the start of beat 4 this gives 3 * 4 / 8 = 1.5, so at quarter 13.5 the bar began at 12.
    const auto inBar =
        static_cast<float>((beats - 1) * 4.0 / transport.denominator + static_cast<double>(displayTicks) / perQuarter);
    transport.barStart = transport.quarter - inBar;
    node.IsTransportPlaying(transport.isPlaying);
    return transport;
}

/// Passes it on, also to the engine while that runs: it would play all of it at the bypass's end.
void takeMidi(AM_AudioMan& engine, const Context& context, bool isBypassed) {
    const auto* const input = context.get<AAX_IMidiNode>(Field_MidiIn);
    auto* const output = context.get<AAX_IMidiNode>(Field_MidiOut);
    if (!input)
        return;
    for (const MidiPacket& packet : input->getPackets()) {
        if (output)
            output->PostMIDIPacket(packet);
        if (!isBypassed)
            engine.processMidiData(packet.data, static_cast<int>(packet.timestamp));
    }
}

template <StemFormat format> void renderInstance(const Context& fields) {
    AM_AudioMan** const cell = fields.get<AM_AudioMan*>(Field_AudioMan);
    float** const inputs = fields.get<float*>(Field_AudioIn);
    float** const outputs = fields.get<float*>(Field_AudioOut);
    const int32_t* const length = fields.get<int32_t>(Field_Length);
    // Without outputs or frames there is nowhere to write even silence.
    if (!outputs || !length || *length <= 0)
        return;
    constexpr int channels = format == Mono ? 1 : 2;
    if (!cell || !*cell) { // its field isn't filled yet
        for (int i = 0; i < channels; i++)
            std::fill_n(outputs[i], *length, 0.f);
        return;
    }
    AM_AudioMan& engine = **cell;
    const int32_t* const bypass = fields.get<int32_t>(Field_Bypass);
    const bool isBypassed = bypass && *bypass;
    takeMidi(engine, fields, isBypassed);
    const auto* const node = fields.get<AAX_ITransport>(Field_Transport);
    const AM_HostTransport transport = node ? readTransport(*node) : AM_HostTransport();

    // The context belongs to whoever holds the lock: a state may be set right now.
    const std::lock_guard guard(engine.getInstanceLock());
    AM_ProcessContext& context = *engine.getProcessContext();
    // The context outlives the block. Without this, a missing input or side chain would leave
    // pointers to buffers from an earlier call.
    for (auto* const row : {&context.inputs, &context.outputs, &context.sideInputs})
        std::fill(std::begin(*row), std::end(*row), nullptr);
    for (int i = 0; i < channels; i++)
        context.outputs[i] = outputs[i]; // the engine adds both sides where there is one output
    // A mono input goes to both sides, as min(1, 0) is 0. Without inputs both stay null.
    for (int i = 0; inputs && i < 2; i++)
        context.inputs[i] = inputs[std::min(i, channels - 1)];
    // The field holds an index into the inputs, with 0 for no side chain. Its one channel feeds
    // both sides, and only engines with more than one input get it.
    const int32_t* const sideChain = fields.get<int32_t>(Field_SideChain);
    if (inputs && sideChain && *sideChain != 0 && engine.getPluginDescription()->numInputs > 1)
        context.sideInputs[0] = context.sideInputs[1] = inputs[*sideChain];
    context.numFrames = *length;
    updateTransport(context, transport);

    if (isBypassed) {
        for (int i = 0; i < channels; i++)
            if (!context.inputs[i]) // nothing passes through
                std::fill_n(outputs[i], *length, 0.f);
        engine.processBypassDelays();
    } else {
        // The delays are fed in each block that isn't bypassed, so that they have recent audio
        // when a bypass begins.
        engine.feedBypassDelays();
        engine.process();
    }
}

template <StemFormat format> void render(const Context* const* begin, const Context* const* end) {
    // Lives until the last context of this call is rendered, as one call can bring several
    // instances.
    const platform::FlushToZero flushToZero;
    for (; begin != end; ++begin)
        renderInstance<format>(**begin);
}

// --- Describing

int toCategory(int category) {
    // The position is the definition's category and the entry is the host's. Category 1 gives 16,
    // and anything outside 0 to 8 gives 0 instead of reading past the table.
    constexpr int categories[] = {2048, 16, 32, 8, 64, 1, 2, 32, 64};
    return category >= 0 && category < static_cast<int>(std::size(categories)) ? categories[category] : 0;
}

AAX_CComponentDescriptor describeComponent(const AM_PlugDef& definition, StemFormat format) {
    using Component = AAX_CComponentDescriptor;
    constexpr int pointerSize = sizeof(void*);
    const bool hasSideChain = definition.sideChain == 2;
    const auto midiNode = [&](const char* kind) {
        return Component::FieldRegistration{Component::MidiNode, 0, std::string(definition.name) + kind, {}};
    };
    Component component;
    // Each size has to fit the type that the renderer reads: Field_Bypass has 4 bytes because it
    // is read as an int32_t, and Field_AudioMan has room for the one pointer to the engine.
    component.fields = {
        {Field_Bypass, {Component::DataInPort, 4, {}, {}}},
        {Field_MidiIn, midiNode(" MIDI In")},
        {Field_MidiOut, midiNode(" MIDI Out")},
        {Field_Transport, midiNode(" MIDI Transport")},
        {Field_AudioMan, {Component::PrivateData, pointerSize, {}, {}}},
        {Field_AudioIn, {Component::AudioIn, 0, {}, {}}},
        {Field_AudioOut, {Component::AudioOut, 0, {}, {}}},
        {Field_Length, {Component::BufferLength, 0, {}, {}}},
        {Field_Meters,
         {Component::Meters,
          0,
          {},
          format == Mono ? std::vector{code("Min "), code("MdsO")}
                         : std::vector{code("MinL"), code("MinR"), code("MdsL"), code("MdsR")}}},
        {Field_BypassDelays, {Component::PrivateData, AM_AAX_Parameters::k_NumBypassDelays * pointerSize, {}, {}}}};
    // Registered only where the definition wants it, which is why the renderer checks this field
    // for null.
    if (hasSideChain)
        component.fields[Field_SideChain] = {Component::SideChainIn, 0, {}, {}};

    // Keeps the two components apart: mono adds 8 to the product code, stereo adds 65538 * 8 =
    // 524304.
    const int32_t nativeId = definition.productCode + format * 8;
    component.properties = {{Property_Manufacturer, static_cast<int32_t>(AM_AAX_Parameters::k_ManufacturerCode)},
                            {Property_Product, definition.productCode},
                            {Property_InputStem, format},
                            {Property_OutputStem, format},
                            {Property_CanBypass, 1},
                            {Property_NativePlugIn, nativeId}};
    if (hasSideChain)
        component.properties[Property_SideChain] = 1;
    debugLog("aax NativeID %d", nativeId);
    // The format is a template argument, so each component gets its own function with a fixed
    // channel count.
    component.process = format == Mono ? render<Mono> : render<Stereo>;
    return component;
}

AAX_CEffectDescriptor describeEffect(const AM_PlugDef& definition) {
    AAX_CEffectDescriptor effect;
    effect.name = definition.name;
    debugLog("AAX processCategory %d", definition.category);
    effect.category = toCategory(definition.category);
    effect.components = {describeComponent(definition, Mono), describeComponent(definition, Stereo)};
    effect.createParameters = []() -> std::unique_ptr<AAX_CEffectParameters> {
        debugLog("Create %d", 0);
        return std::make_unique<AM_AAX_Parameters>(*findPlugDef(getPlugName(0)));
    };
    debugLog("Describing AM_AAX_EffectGUI_...");
    effect.createGui = []() -> std::unique_ptr<AAX_CEffectGUI> { return std::make_unique<AM_AAX_EffectGUI_Win>(); };
    enum { Input, Output };
    // The ids repeat those under Field_Meters in describeComponent(), so a new meter needs an
    // entry in both places.
    for (const auto& [id, name, type] :
         {std::tuple("Min ", "Input", Input), std::tuple("MinL", "LeftIn", Input), std::tuple("MinR", "RightIn", Input),
          std::tuple("MdsO", "Output", Output), std::tuple("MdsL", "LeftOut", Output),
          std::tuple("MdsR", "RightOut", Output)}) {
        // Rebuilds the form of a literal, four letters and a zero, for code().
        const char letters[5] = {id[0], id[1], id[2], id[3], 0};
        effect.meters.push_back({code(letters), name, {{Property_MeterType, type}, {Property_MeterOrientation, 0}}});
    }
    return effect;
}

} // namespace

Result GetEffectDescriptions(AAX_CCollection& collection) {
    debugLog("GetEffectDescriptions()");
    // Ends at the first null name. Each name must be known to findPlugDef(), whose result is
    // dereferenced here, and must be unique, since a second effect with the same id would replace
    // the first.
    for (int i = 0; const char* const name = getPlugName(i); i++) {
        const std::string id = AM_STD::formatText("com.orvi.%s.aax.effect.id", name);
        collection.effects[id] = describeEffect(*findPlugDef(name));
        debugLog("%d - %s", i, id);
    }
    collection.manufacturer = "orvi";
    collection.packageName = "AM_PACKAGE_NAME";
    collection.packageVersion = 1;
    debugLog("GetEffectDescriptions() Done!");
    return ok;
}
