/*
 * Renders a chain of child modules over shared bus and modulation rows, and offers the settings
 * and switches of that chain as parameters. Children are added first; reset then turns them into
 * entries, one per instance, and a list of indices that sets the running order and can be
 * rewritten afterwards. A run writes the controller sources, lets modulation routes change their
 * target parameters, runs the modules in order and takes the routes back. Switching a module flips
 * a flag in its entries and may start a fade counter, which later runs count down.
 */
#include "circuit/Circuit.h"

#include "circuit/EngineServices.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

/// Below this distance a controller source has arrived.
constexpr float k_ControllerStep = 16385.f / (1 << 28);

// The values index target, current and step in the state, and serve as offsets from
// firstModBuffer, so their order must match getModulationOutputName.
enum ControllerSource { k_ModWheel, k_PitchWheel, k_BreathCtrl, k_Expression, k_NumControllerSources };

/// Values of the context's controllerSmoothing.
enum ControllerSmoothing { k_NoSmoothing, k_LightSmoothing, k_FullSmoothing };

/// The built-in ports, in this order; the others follow.
enum BuiltInPort { k_Output, k_Random, k_Randomize };

// clang-format off
const AM_ParamInfo k_OutputPort = AM_ParamInfo("CcOp", "Output", AM_Param_Continuous, 0, 200, 100)
    .withFlags(AM_ParamFlag_FineDrag | AM_ParamFlag_Ramped | AM_ParamFlag_Automatable);
const AM_ParamInfo k_RandomPort = AM_ParamInfo("RnDm", "Random", AM_Param_Continuous, 0, 100, 10)
    .withFlags(AM_ParamFlag_FineDrag | AM_ParamFlag_Ramped | AM_ParamFlag_NotSaved);
const AM_ParamInfo k_RandomizePort = AM_ParamInfo("RnDmB", "Randomize", AM_Param_Integer, 0, 1, 0)
    .withFlags(AM_ParamFlag_Notify | AM_ParamFlag_NotSaved | AM_ParamFlag_ChangesOthers);
// The range of 0 to 0 only holds the place; buildPorts sets the maximum from the number of
// choices.
const AM_ParamInfo k_SelectorPort = AM_ParamInfo("CrcR", "Circuit Routing", AM_Param_Integer, 0, 0, 0)
    .withFlags(AM_ParamFlag_Automatable | AM_ParamFlag_Notify);
// Both names are empty because buildPorts makes them from the child's short id.
const AM_ParamInfo k_BypassPort = AM_ParamInfo("", "", AM_Param_Integer, 0, 1, 1)
    .withFlags(AM_ParamFlag_Automatable | AM_ParamFlag_Notify);
const AM_ParamInfo k_SyncTriggerPort = AM_ParamInfo("CiTr", "Sync Trigger", AM_Param_Integer, 0, 1, 1)
    .withFlags(AM_ParamFlag_Automatable | AM_ParamFlag_Hidden);
// clang-format on

/// The smooth approach of a controller source: faster the further away it is.
float getCurvedStep(float distance, float secondsPerFrame) {
    // Squaring drops the sign of slowness, so the direction comes from distance alone. A distance
    // of 0.05 gives a slowness of 0.5 and a step of 2.4 * secondsPerFrame; a distance of 1 gives
    // 0.025 and 19200 * secondsPerFrame.
    const float slowness = (1.05f - std::abs(distance)) * 0.5f;
    return distance * 12 * secondsPerFrame / (slowness * slowness);
}

// Landing exactly on the target does not count as passing it.
bool wouldPass(float end, float target, float distance) {
    return distance > 0 ? end > target : end < target;
}

/// How far a controller source moves with each of the next values. One that is about to arrive does so at once.
float chooseStep(float& current, float target, float lastStep, int steps, const AM_ProcessContext& context) {
    const float distance = target - current;
    if (std::abs(distance) >= k_ControllerStep) {
        // Each run covers 30 percent of what is left, so a distance of 1 shrinks to 0.7, then
        // 0.49, until it falls below k_ControllerStep.
        if (context.controllerSmoothing == k_LightSmoothing)
            return static_cast<float>(distance * 0.3 / steps);
        // Without smoothing the move is still spread over this run as a straight ramp that ends on
        // the target.
        if (context.controllerSmoothing != k_FullSmoothing)
            return distance / steps;
        const float curved = getCurvedStep(distance, context.secondsPerFrameFloat);
        // Keeping the larger step stops the approach from slowing down as the distance shrinks.
        // lastStep must not point away from the target; handleMidiEvent sees to that by clearing
        // it with each new target.
        const float step = std::abs(lastStep) >= std::abs(curved) ? lastStep : curved;
        if (!wouldPass(current + steps * step, target, distance))
            return step;
    }
    // current is a reference: the caller finds the target in it and, given a step of 0, fills its
    // row with that value.
    current = target;
    return 0;
}

} // namespace

AM_CircuitObject::AM_CircuitObject(AM_EngineServices* owner, const char* name, int channels, int channel)
    : AM_AudioObject(owner, name), channel(channel) {
    configure(AM_Type_Circuit | AM_Type_MidiReceiver, builtInPorts, channels, k_NumControllerSources,
              k_NumControllerSources);
}

// Set-up

void AM_CircuitObject::addChild(AM_Tree* node) {
    auto* object = static_cast<AM_AudioObject*>(node);
    if (object->getNumChannels() > numChannels) {
        AM_STD::debugLog("CIRCUIT ERROR: AudioObject %s needs more Channels than available! %d vs %d",
                         object->getName(), object->getNumChannels(), numChannels);
        // A refused child is deleted here, so the caller must not use its pointer after this call.
        delete object;
        return;
    }
    AM_AudioObject::addChild(object);
    // With 2 channels a mono per-channel module gets two instances and a stereo one gets one.
    // replicate has to be set before children are added, and the instance count must be final
    // before entryCount takes it in.
    if (replicate && (object->getTypeFlags() & AM_Type_PerChannel))
        object->setNumInstances(numChannels / std::max(object->getNumChannels(), 1));
    entryCount += object->getNumInstances();
    // This is the same condition as in buildPorts, which keeps numParameters equal to the number
    // of ports.
    if (object->getTypeFlags() & AM_Type_Bypassable)
        ++numParameters;
}

// Call it once at most: each call counts a parameter, but buildPorts adds a single port.
void AM_CircuitObject::addExtraPort() {
    hasExtraPort = true;
    ++numParameters;
}

// Returns how many ports went, so a second call returns 0. Later ports move down by that number,
// and getOutputPercent then answers 100.
int AM_CircuitObject::removeControllerPorts() {
    const int removed = builtInPorts;
    builtInPorts = 0;
    numParameters -= removed;
    return removed;
}

// Expects at least one choice and a single call, since the parameter is counted here while
// buildPorts adds the port only for a positive number.
void AM_CircuitObject::addSelectorPort(int choices) {
    selectorChoices = choices;
    ++numParameters;
}

void AM_CircuitObject::reset(AM_ProcessContext& context) {
    buildPorts();
    buildEntries();
}

/// What was switched or moved before a clean start counts from its first frame.
void AM_CircuitObject::prepare() {
    // Until the chunk clock leaves this value hasRun answers false, and switches and controller
    // values take effect without a fade or glide.
    preparedAt = owner->getProcessContext()->chunkClock;
    for (AM_ModuleEntry& entry : entries)
        entry.setFadeCounter(0);
    auto* controllers = static_cast<State*>(getInstanceState(0));
    std::copy(std::begin(controllers->target), std::end(controllers->target), controllers->current);
    std::fill(std::begin(controllers->step), std::end(controllers->step), 0.f);
}

bool AM_CircuitObject::hasRun() const {
    return owner->getProcessContext()->chunkClock != preparedAt;
}

// The order is built-in ports, selector, one bypass port per bypassable child, extra port;
// getParameterPointer and parameterChanged decode an index by the same order. With three built-in
// ports, a selector, two bypassable children and the extra port, the indices are 0 to 2, 3, 4 to
// 5, and 6.
void AM_CircuitObject::buildPorts() {
    ports.clear();
    if (builtInPorts)
        ports = {k_OutputPort, k_RandomPort, k_RandomizePort};
    if (selectorChoices > 0) {
        ports.push_back(k_SelectorPort);
        ports.back().maxValue = static_cast<float>(selectorChoices - 1);
    }
    for (AM_AudioObject* child = getFirstChildObject(); child; child = child->getNextObject()) {
        if (!(child->getTypeFlags() & AM_Type_Bypassable))
            continue;
        AM_ParamInfo& port = ports.emplace_back(k_BypassPort);
        // A child with the short id "Eq" gets the short name "#Eq" and the name "Active #Eq".
        AM_STD::sprintv(port.shortName, "#%s", child->getShortId());
        AM_STD::sprintv(port.name, "Active %s", port.shortName);
    }
    if (hasExtraPort)
        ports.push_back(k_SyncTriggerPort);
    for (size_t i = 0; i < ports.size(); ++i)
        ports[i].ParamID = static_cast<int32_t>(i);
}

// Needs the children's memory, because the entries keep raw pointers to it. Bypass cells live in a
// vector that is refilled here, so pointers to them from getParameterPointer must be fetched again
// after a rebuild.
void AM_CircuitObject::buildEntries() {
    entries.clear();
    entries.reserve(entryCount);
    order.clear();
    order.reserve(entryCount);
    bypassPorts.clear();
    for (AM_AudioObject* child = getFirstChildObject(); child; child = child->getNextObject()) {
        for (int instance = 0; instance < child->getNumInstances(); ++instance) {
            AM_ModuleEntry entry{};
            // Each instance has a state of its own, while all instances of a child share one
            // parameter block.
            entry.state = child->getInstanceState(instance);
            entry.parameterBlock = child->getParameterBlock();
            entry.module = child;
            entry.process = child->getProcessFunction();
            // In a replicating circuit the second instance of a mono module works on channel 1,
            // that of a stereo module would start at channel 2. Otherwise every entry starts at
            // the circuit's own channel.
            entry.inputChannel = entry.outputChannel =
                static_cast<uint8_t>(replicate ? instance * child->getNumChannels() : channel);
            entry.flags = AM_ModuleEntry::Enabled | AM_ModuleEntry::Built;
            order.push_back(getNumEntries());
            entries.push_back(entry);
        }
        if (child->getTypeFlags() & AM_Type_Bypassable)
            bypassPorts.push_back({0, child});
    }
}

// Keeps the first count places of the order so that setModule can append the rest. The clamp keeps
// resize from growing the list, which would add places that all name entry 0.
void AM_CircuitObject::resetModuleOrder(int count) {
    order.resize(std::clamp(count, 0, static_cast<int>(order.size())));
}

// Expects the full name, not the short id, and takes the first entry that has it. It does not
// check whether that entry already stands in the order, where a second place would make it run
// twice per pass.
void AM_CircuitObject::setModule(const char* moduleName, int inputChannel, int outputChannel) {
    for (int i = 0; i < getNumEntries(); ++i) {
        if (std::strcmp(entries[i].module->getName(), moduleName))
            continue;
        order.push_back(i);
        entries[i].inputChannel = static_cast<uint8_t>(inputChannel);
        entries[i].outputChannel = static_cast<uint8_t>(outputChannel);
        return;
    }
    AM_STD::debugLog("AM_CircuitObject::setModule( '%s' ) failed\n", moduleName);
}

void AM_CircuitObject::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_RefreshProcess) {
        // Entries cache their process function, so a module whose choice changes has to ask for
        // this. data narrows it to the entries with that parameter block; null refreshes them all.
        for (AM_ModuleEntry& entry : entries)
            if (!data || entry.parameterBlock == data)
                entry.process = entry.module->getProcessFunction();
    } else if (message == AM_Message_BecomeWatcher) {
        auto* candidate = dynamic_cast<AM_AudioObject*>(sender);
        // The new watcher replaces the head of the chain; a sender that already leads on to
        // another watcher is not taken.
        if (candidate && !candidate->getNextWatcher())
            watcher = candidate;
    } else if (message == AM_Message_PassOn && value == 1) {
        sendMessage(AM_Type_AudioManager, AM_Message_PassOn, 69, data);
    }
    AM_AudioObject::receiveMessage(sender, message, value, data);
}

// Ports

AM_ParamInfo* AM_CircuitObject::getParameterInfo(int index) {
    // Before reset each call rebuilds the list, so a returned pointer is good only until the next
    // call.
    if (entries.empty())
        buildPorts(); // children may still be added
    return index >= 0 && index < static_cast<int>(ports.size()) ? &ports[index] : nullptr;
}

int AM_CircuitObject::getParameterValueNames(int index, const AM_ValueName*& names) {
    // The selector comes right after the built-in ports, so its index equals their number.
    // selectorNames must hold selectorChoices names.
    if (selectorChoices == 0 || index != builtInPorts || !selectorNames)
        return 0;
    names = selectorNames;
    return selectorChoices;
}

void* AM_CircuitObject::getParameterPointer(int index) {
    Parameters* parameters = getParameters();
    if (!parameters || index < 0)
        return nullptr;
    if (index < builtInPorts) {
        void* const cells[] = {&parameters->output, &parameters->random, &parameters->randomize};
        return cells[index];
    }
    if (index < getFirstBypassPort())
        return &parameters->selector;
    // The index is not below the first bypass port here, so the unsigned difference cannot wrap
    // around.
    const size_t bypass = index - getFirstBypassPort();
    if (bypass < bypassPorts.size())
        return &bypassPorts[bypass].active;
    return hasExtraPort && bypass == bypassPorts.size() ? &parameters->syncTrigger : nullptr;
}

void AM_CircuitObject::parameterChanged(int index, float& value, float sampleRate) {
    if (index < builtInPorts) {
        if (index == k_Randomize && value != 0 && firstChild) {
            AM_STD::debugLog("randomizing...");
            // The walk starts at the first child and goes on through its siblings, which leaves
            // the circuit's own parameters out of it.
            getFirstChildObject()->randomizeAll(getParameters()->random);
        }
        return;
    }
    if (index < getFirstBypassPort()) {
        owner->circuitRoutingChanged(this, static_cast<int>(value));
        return;
    }
    const size_t bypass = index - getFirstBypassPort();
    if (hasExtraPort && bypass == bypassPorts.size())
        return;
    if (bypass >= bypassPorts.size()) {
        std::printf("FATAL ERROR: AM_CircuitObject got bypass info for non-existing Module\n");
        return;
    }

    const bool on = value != 0;
    AM_AudioObject* module = bypassPorts[bypass].module;
    switchModule(module, on);
    AM_AudioObject** linked = nullptr;
    const int linkedCount = module->getLinkedObjects(linked);
    // Linked modules take the same state as the switched one; switchModule looks only at this
    // circuit's entries, so a linked module without an entry here is left alone.
    for (int i = 0; i < linkedCount; ++i)
        switchModule(linked[i], on);
}

void AM_CircuitObject::switchModule(AM_AudioObject* module, bool on) {
    bool prepared = false;
    for (AM_ModuleEntry& entry : entries) {
        if (entry.module != module || on == ((entry.flags & AM_ModuleEntry::Enabled) != 0))
            continue;
        // A module that still fades out goes on from where it is; one that has stopped starts clean.
        if (on && !entry.getFadeCounter() && !prepared) {
            // prepare concerns the module as a whole, so it runs once even when several instances
            // are switched on.
            module->prepare();
            prepared = true;
        }
        entry.flags ^= AM_ModuleEntry::Enabled;
        // Turning the counter round lets a reversed fade go on from its present share: a fade-out
        // with 3 chunks left becomes a fade-in with fadeChunks - 3 left. A settled module has 0
        // and gets the full length.
        entry.setFadeCounter(hasRun() ? AM_ModuleEntry::fadeChunks - entry.getFadeCounter() : 0);
    }
}

void AM_CircuitObject::randomizeParameters(float amountPercent) {
    // A circuit with built-in ports keeps its own settings when the tree is randomized, its
    // selector and bypass switches included.
    if (!builtInPorts)
        AM_AudioObject::randomizeParameters(amountPercent);
}

float AM_CircuitObject::getOutputPercent() const {
    const Parameters* parameters = getParameters();
    return builtInPorts && parameters ? parameters->output : 100;
}

bool AM_CircuitObject::isModuleActive(int index) {
    if (!isActive())
        return false;
    // Index 0 and the circuit's own index both stand for the circuit itself.
    if (index == 0 || index == getObjectIndex())
        return true;
    // The running order decides, so a module that has an entry but no place in the order counts as
    // inactive. One that is fading out does too, as its flag is already cleared.
    for (int i : order)
        if (entries[i].module->getObjectIndex() == index)
            return entries[i].flags & AM_ModuleEntry::Enabled;
    return false;
}

// Controllers as modulation sources

void AM_CircuitObject::getModulationOutputName(int output, AM_ModSourceRecord& record) {
    switch (output) {
    case k_ModWheel:
        return record.set("ModWheel", AM_Source_ModWheel);
    case k_PitchWheel:
        return record.set("PitchWheel", AM_Source_PitchWheel | AM_Source_Bipolar);
    case k_BreathCtrl:
        return record.set("BreathCtrl", AM_Source_Controller);
    case k_Expression:
        return record.set("Expression", AM_Source_Controller);
    }
    // set fills in the flags and the value count; the name is written afterwards, such as the
    // circuit's name followed by 4 for output 4.
    record.set("", AM_Source_Other);
    AM_STD::sprintv(record.name, "%s %d", name, output);
}

void AM_CircuitObject::handleMidiEvent(int type, int id, float field1, float field2, int timestamp) {
    int source;
    if (type == AM_Midi_ModWheel)
        source = k_ModWheel;
    else if (type == AM_Midi_PitchBend)
        source = k_PitchWheel;
    else if (type == AM_Midi_Controller && field1 == 2)
        source = k_BreathCtrl;
    else if (type == AM_Midi_Controller && field1 == 11)
        source = k_Expression;
    else
        return;
    auto* controllers = static_cast<State*>(getInstanceState(0));
    controllers->target[source] = field2;
    // A step left from the previous target could point the wrong way; 0 makes the next run choose
    // a new one.
    controllers->step[source] = 0;
    if (!hasRun()) // hosts say first where the wheels stand
        controllers->current[source] = field2;
}

void AM_CircuitObject::writeControllerSources(int firstChunk, int numChunks, State& state, AM_ProcessContext& context) {
    const int steps = numChunks * k_ValuesPerChunk;
    for (int source = 0; source < k_NumControllerSources; ++source) {
        const float target = state.target[source];
        float current = state.current[source];
        float step = chooseStep(current, target, state.step[source], steps, context);
        float* row = context.getModulationRow(firstModBuffer + source) + firstChunk * k_ValuesPerChunk;
        if (step != 0) {
            for (int i = 0; i < steps; ++i)
                row[i] = current += step;
            // Rounding can leave the ramp just beside the target. Snapping to it lets the next run
            // fill its row with a constant.
            if (std::abs(target - current) < k_ControllerStep) {
                current = target;
                step = 0;
            }
        } else {
            std::fill_n(row, steps, current);
        }
        state.current[source] = current;
        state.step[source] = step;
        context.currentValues[firstModBuffer + source] = current;
    }
}

// Unlike writeControllerSources this ignores controllerSmoothing: the step is chosen once per
// target and kept until arrival. A run that would pass the target is filled with the target from
// its first value.
void AM_CircuitObject::writeControllerSourcesSimply(int firstChunk, int numChunks, State& state,
                                                    AM_ProcessContext& context) {
    const int steps = numChunks * k_ValuesPerChunk;
    for (int source = 0; source < k_NumControllerSources; ++source) {
        const float target = state.target[source];
        float current = state.current[source];
        const float distance = target - current;
        float& step = state.step[source];
        if (distance == 0)
            step = 0;
        else if (step == 0)
            step = getCurvedStep(distance, context.secondsPerFrameFloat);
        if (wouldPass(current + steps * step, target, distance)) {
            current = target;
            step = 0;
        }
        float* row = context.getModulationRow(firstModBuffer + source) + firstChunk * k_ValuesPerChunk;
        for (int i = 0; i < steps; ++i)
            row[i] = current += step;
        state.current[source] = current;
    }
}

// Modulation routes

void AM_CircuitObject::applyRoutes(AM_ProcessContext& context, int lastValue) const {
    if (!context.routeCapacity || circuitIndex < 0)
        return;
    // Each circuit owns routeCapacity places in the list, beginning at circuitIndex *
    // routeCapacity.
    const int32_t* list = context.applyLists + circuitIndex * context.routeCapacity;
    for (int i = 0; i < context.applyCounts[circuitIndex]; ++i) {
        AM_ModRoute& route = context.routes[list[i]];
        // Source and via are read at the last value of the run, so a target parameter holds one
        // value for the whole run.
        const float source = context.getModulationRow(route.source)[lastValue];
        const float via = context.getModulationRow(route.viaSource)[lastValue];
        const float viaWeight = route.viaSource ? route.viaDepth * 0.01f : 0;
        // A second route to the same target saves what the first one wrote, so their effects add
        // up.
        route.saved = *route.targetValue;
        // With saved 50, scale 1, depth 20, source 0.5, viaDepth 50 and via 0.4, the weight is
        // 0.5, the factor 0.5 + 0.5 * 0.4 = 0.7 and the result 50 + 20 * 0.7 * 0.5 = 57. Without a
        // via source the weight is 0 and the factor 1.
        const float value = route.saved + route.scale * route.depth * (1 - viaWeight + viaWeight * via) * source;
        route.applied = std::max(std::min(value, route.maximum), route.minimum);
        route.appliedFlag = 1;
        *route.targetValue = route.applied;
    }
}

void AM_CircuitObject::restoreRoutes(AM_ProcessContext& context) const {
    if (!context.routeCapacity || circuitIndex < 0)
        return;
    const int32_t* list = context.restoreLists + circuitIndex * context.routeCapacity;
    // Going backwards undoes stacked routes: if two of them took a target from 50 to 57 to 60, the
    // later one puts back 57, which the earlier one recognizes as its own and turns into 50.
    for (int i = context.restoreCounts[circuitIndex] - 1; i >= 0; --i) {
        AM_ModRoute& route = context.routes[list[i]];
        // A target that no longer holds the applied value was set by someone else during the run,
        // and that new value stays.
        if (route.appliedFlag && *route.targetValue == route.applied)
            *route.targetValue = route.saved;
        route.appliedFlag = 0;
    }
}

// Running

AM_ProcessFunction AM_CircuitObject::getProcessFunction() {
    return processMode ? processMainCircuit : processCircuit;
}

void AM_CircuitObject::processMainCircuit(int firstChunk, int numChunks, AM_ModuleEntry& entry,
                                          AM_ProcessContext& context) {
    State& state = entry.getState<State>();
    state.lastCount = numChunks;
    state.lastFirst = firstChunk;
    AM_CircuitObject& circuit = getCircuit(entry);
    circuit.writeControllerSources(firstChunk, numChunks, state, context);
    circuit.runModules(firstChunk, numChunks, entry.runFlag, context);
}

void AM_CircuitObject::processCircuit(int firstChunk, int numChunks, AM_ModuleEntry& entry,
                                      AM_ProcessContext& context) {
    AM_CircuitObject& circuit = getCircuit(entry);
    circuit.writeControllerSourcesSimply(firstChunk, numChunks, entry.getState<State>(), context);
    circuit.runModules(firstChunk, numChunks, entry.runFlag, context);
}

void AM_CircuitObject::runModules(int firstChunk, int numChunks, uint8_t runFlag, AM_ProcessContext& context) {
    // The routes need this run's controller values, so both process functions write those first.
    // The index is that of the run's last value: with 4 values per chunk, chunks 2 and 3 end at
    // value 15.
    applyRoutes(context, (firstChunk + numChunks) * k_ValuesPerChunk - 1);
    for (int i : order) {
        entries[i].runFlag = runFlag;
        runModule(firstChunk, numChunks, entries[i], context);
    }
    restoreRoutes(context);
}

static void crossfade(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    // numChunks must be 0 to 4, the range this table covers.
    constexpr float perFrame[] = {0, 1 / 16.f, 1 / 32.f, 1 / 48.f, 1 / 64.f}; // by number of chunks
    const int firstFrame = firstChunk * k_FramesPerChunk;
    const int frames = numChunks * k_FramesPerChunk;
    const int channels = entry.module->getNumChannels();

    // The input is copied first because the module may write its output over the same bus rows.
    for (int k = 0; k < channels; ++k)
        std::copy_n(context.getBusRow(entry.inputChannel + k) + firstFrame, frames,
                    context.getScratchRow(k) + firstFrame);
    if (entry.process)
        entry.process(firstChunk, numChunks, entry, context);

    const float startGain = entry.getShareAfter(0), endGain = entry.getShareAfter(numChunks);
    // From a share of 0 to 0.25 over 2 chunks the gain grows by 0.25 / 32 per frame and reaches
    // 0.125 at frame 16.
    const float step = (endGain - startGain) * perFrame[numChunks];
    for (int k = 0; k < channels; ++k) {
        const float* dry = context.getScratchRow(k) + firstFrame;
        float* output = context.getBusRow(entry.outputChannel + k) + firstFrame;
        for (int i = 0; i < frames; ++i)
            output[i] = dry[i] + (startGain + i * step) * (output[i] - dry[i]);
    }
    // Modulation outputs have no dry signal to blend with, so they fade to or from zero. One value
    // covers four frames, hence the factor 4.
    for (int k = 0; k < entry.module->getNumModOutputs(); ++k) {
        float* row = context.getModulationRow(entry.module->getFirstModOutputIndex() + k) + firstFrame / 4;
        for (int i = 0; i < frames / 4; ++i)
            row[i] *= startGain + 4 * i * step;
    }
    // The counter goes down only now, because the shares above are worked out from it.
    entry.setFadeCounter(std::max(entry.getFadeCounter() - numChunks, 0));
}

void AM_CircuitObject::runModule(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const int lastValue = (firstChunk + numChunks) * k_ValuesPerChunk - 1;
    const bool enabled = entry.flags & AM_ModuleEntry::Enabled;
    AM_AudioObject* observer = enabled ? checkWatchers(entry.module, lastValue) : nullptr;

    const int firstOutput = entry.module->getFirstModOutputIndex();
    const int endOfOutputs = firstOutput + entry.module->getNumModOutputs();
    // A fade is checked before the flag, so a module that was switched off still runs until its
    // fade-out ends.
    if (entry.flags & AM_ModuleEntry::FadeMask) {
        crossfade(firstChunk, numChunks, entry, context);
    } else if (!enabled) { // what it said last would stay for ever
        for (int output = firstOutput; output < endOfOutputs; ++output)
            std::fill_n(context.getModulationRow(output), lastValue + 1, 0.f);
    } else if (entry.process) {
        entry.process(firstChunk, numChunks, entry, context);
    }

    // This also follows a fade or the zero fill, so currentValues shows 0 for a module that is
    // off.
    for (int output = firstOutput; output < endOfOutputs; ++output)
        context.currentValues[output] = context.getModulationRow(output)[lastValue];
    for (; observer; observer = observer->getNextWatcher())
        observer->watch(entry.module);
}

void AM_CircuitObject::runModule(int firstChunk, int numChunks, std::span<AM_VoiceRun> voices) {
    // The first voice speaks for all of them, so voices must not be empty, and all entries must
    // agree in module, flag and fade state.
    const AM_ModuleEntry& entry = voices[0].entry;
    const bool isPlain = entry.flags & AM_ModuleEntry::Enabled && !entry.getFadeCounter() && !watcher;
    const AM_GroupFunction together = isPlain && voices.size() > 1 ? entry.module->getGroupFunction() : nullptr;
    // This path skips currentValues and the watchers, which is why group functions are limited to
    // modules without modulation outputs and a circuit with a watcher goes voice by voice.
    if (together)
        return together(firstChunk, numChunks, voices);
    for (AM_VoiceRun& voice : voices)
        runModule(firstChunk, numChunks, voice.entry, *voice.context);
}

// Watchers

AM_AudioObject* AM_CircuitObject::checkWatchers(AM_AudioObject* module, int lastValue) {
    if (!watcher || !module->isUsed() || (module->getTypeFlags() & AM_Type_Circuit))
        return nullptr;
    bool wanted = false;
    for (AM_AudioObject* object = watcher; object; object = object->getNextWatcher())
        wanted |= object->wantsToWatch(module, lastValue);
    return wanted ? watcher : nullptr;
}
