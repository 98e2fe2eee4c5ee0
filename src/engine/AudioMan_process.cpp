// Rendering: host blocks of any length become sub-blocks of whole chunks.

#include "circuit/StopWatch.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/Sanitise.h"
#include "foundation/ScopedValue.h"
#include "parameters/ParaMan.h"

#include <algorithm>

namespace {

constexpr int k_StereoInputRows = 4; // input and side input

// The mask works only while k_FramesPerChunk is a power of two. If a chunk had 16 frames, 20 would
// give (20 + 15) & ~15 = 32, while 32 and 0 would stay as they are.
constexpr int roundUpToChunks(int frames) {
    return (frames + k_FramesPerChunk - 1) & ~(k_FramesPerChunk - 1);
}

/// A ramp that starts with the gain as it is.
void scale(float* target, const float* samples, int count, float gain, float step) {
    // Each lane adds its own share of the ramp: at i = 4 the third lane gets gain + 6 * step. The
    // count must be a multiple of four, as whole vectors are stored. The last sample is still one
    // step short of the target gain, with which the next ramp begins.
    const VF steps = VF(0, 1, 2, 3) * VF(step);
    for (int i = 0; i < count; i += 4)
        vf_store(target + i, AM_math::flushBadFloats(vf_load(samples + i)) * (VF(gain + i * step) + steps));
}

} // namespace

// Renders one host block under the engine's lock. Both paths, bypass and rendering, leave finished
// outputs, which are then smoothed and metered. Until init() has reached Ready, or without frames,
// the outputs aren't touched.
void AM_AudioMan::process() {
    const int frames = context->numFrames;
    if (frames <= 0 || initState != Ready)
        return;
    // Held for the whole block, so a preference can't change halfway. renderBlock() can reach
    // setAudioPreference(), which locks again on this same thread, so the lock has to be a
    // recursive one.
    const std::lock_guard guard(instanceLock);
    const int channels = std::clamp(pluginDescription.channelsPerBus, 1, k_MaxHostChannels);
    stopWatch->measure(AM_StopWatch::Start, frames, context->sampleRate);
    // Measured before rendering, since a host that uses one buffer for both directions has its
    // input overwritten by the output.
    inputMeters.measure(context->inputs, channels, frames, meters.inputLevelDB, meters.inputPeakDB);
    midiQueue.swap();
    if (bypassed) {
        enterBypass();
    } else {
        bypassEntered = false;
        renderBlock(channels);
    }
    // Runs after either path and before the output meters, which therefore show what the host
    // really gets.
    cutSmoother.process(context->outputs, frames);
    outputMeters.measure(context->outputs, channels, frames, meters.outputLevelDB, meters.outputPeakDB);
    outputMeters.holdPeak(frames * context->secondsPerFrame);
    // Jumps to 1 when MIDI has arrived and otherwise loses 3% per block, so ten quiet blocks leave
    // about 0.74. The fall is counted in blocks, not in time.
    meters.midiActivity = midiArrived.exchange(false) ? 1 : meters.midiActivity * 0.97f;
    paraMan->refreshMeters(frames);
    stopWatch->measure(AM_StopWatch::Stop, frames, context->sampleRate);
    paraMan->setCpuLoad(static_cast<float>(stopWatch->getCpuLoad()));
}

/// Silence. The block's notes are dropped, so the notes that sound are released first, and none of their sound is
/// left for the bypass's end.
void AM_AudioMan::enterBypass() {
    // Only the first bypassed block releases the notes and resets; process() clears the flag as
    // soon as it renders again.
    if (!bypassEntered) {
        if (nextReceiver)
            nextReceiver->receiveMidiEvent(AM_Midi_AllNotesOff, 0, 123, 0, 0);
        resetCount = 0;
        prepareCleanStart();
    }
    bypassEntered = true;
    for (const AM_MidiEvent& event : midiQueue)
        if (event.type != AM_Midi_Note && nextReceiver) // pedal and wheels count where they stand afterwards
            nextReceiver->receiveMidiEvent(event.type, event.id, event.field1, event.field2, 0);
    silenceOutputs();
}

void AM_AudioMan::silenceOutputs() {
    for (float* output : context->outputs)
        if (output)
            std::fill_n(output, context->numFrames, 0.f);
}

void AM_AudioMan::renderBlock(int channels) {
    midiQueue.sort();
    resetCount = 0;
    // The flag is cleared before the work. A change that comes in during the update raises it
    // again and is seen in the next block.
    if (controllerSourcesInvalid.exchange(false))
        updateControllerSources();

    // Modules render whole chunks only. With chunks of 16, a block of 100 frames leaves 4 over,
    // which only the latency buffer can carry into the next block.
    if (!audioPreferences[k_Pref_BaseLatencyBuffer] && context->numFrames % k_FramesPerChunk)
        requireLatencyBuffer();
    // Read after requireLatencyBuffer(), so the block that forced the buffer on already uses it.
    const bool buffered = audioPreferences[k_Pref_BaseLatencyBuffer];
    // Frames left from the former mode don't fit the new one and are thrown away. The smoother is
    // told only if there were some.
    if (buffered != latencyBufferInUse) {
        if (pendingOutputFrames)
            cutSmoother.change(0);
        clearLatencyBuffers();
    }
    latencyBufferInUse = buffered;

    const int stateLoads = stateLoadCounter;
    // An engine with two distinct outputs and no latency buffer takes the arranged path too, even
    // when it is only stereo.
    if (channels <= 2 && (buffered || hasOneOutput())) {
        renderSubBlocks(connectStereo(), buffered);
    } else {
        arrangeChannels();
        renderSubBlocks(connectArranged(channels), buffered);
        passThroughChannels(channels);
    }
    if (stateLoads != stateLoadCounter) {
        // The block began in one state and ended in another.
        silenceOutputs();
        resetCount = 0;
        const ScopedValue mark(resetting, true);
        prepareCleanStart(); // the timer tells the host, which the engine's lock mustn't keep waiting
    }
}

// Runs inside process(), so the switch takes effect at once, while the flag leaves it to onTimer()
// to set the shared preference and tell the editor.
void AM_AudioMan::requireLatencyBuffer() {
    setAudioPreference(k_Pref_BaseLatencyBuffer, 1);
    latencyBufferForced = true;
    AM_STD::debugLog("resetting base latency pref because num samples = %d", context->numFrames);
}

// Both go together: pendingOutputFrames says how many frames of the output buffer count, and the
// amount of waiting input is derived from it.
void AM_AudioMan::clearLatencyBuffers() {
    latencyBuffers = {};
    pendingOutputFrames = 0;
}

// A host may pass the same buffer twice. Treated as stereo, the second channel would overwrite the
// first.
bool AM_AudioMan::hasOneOutput() const {
    return !context->outputs[1] || context->outputs[1] == context->outputs[0];
}

// A missing right input takes the left one. Without a main input the side input isn't connected
// either, and all four rows are filled with silence.
AM_AudioMan::Block AM_AudioMan::connectStereo() const {
    Block block = {};
    block.numInputs = k_StereoInputRows;
    if (context->inputs[0]) {
        const auto connect = [&block](int row, float* const* pair) {
            block.inputs[row] = pair[0];
            block.inputs[row + 1] = pair[1] ? pair[1] : pair[0];
        };
        connect(0, context->inputs);
        connect(2, context->sideInputs);
    }
    block.outputs[0] = context->outputs[0];
    block.outputs[1] = context->outputs[1];
    block.outputRows[1] = 1;
    block.mono = hasOneOutput();
    block.numOutputs = block.mono ? 1 : 2;
    return block;
}

// Renders only what the waiting output doesn't cover. With chunks of 16, a block of 100 frames and
// 6 waiting, 94 are needed and 96 rendered, so 2 wait for the next block. If enough is waiting,
// the loop doesn't run and only input is stored.
void AM_AudioMan::renderSubBlocks(const Block& block, bool buffered) {
    Progress progress = startBlock(block, buffered);
    const int waiting = progress.handedOut;
    const int toRender = roundUpToChunks(context->numFrames - waiting);
    transport.startBlock(*context, waiting);

    for (int rendered = 0; rendered < toRender;) {
        const int length = std::min(toRender - rendered, k_FramesPerSubBlock);
        transport.startSubBlock(*context, length);
        fillBus(block, progress, length);
        dispatchMidiEvents(waiting, rendered, rendered + length);
        rendered += length;
        // Counted after `rendered` has moved on, so it tells how many chunks follow this
        // sub-block.
        context->chunksLeft = (toRender - rendered) / k_FramesPerChunk;
        runMainCircuit(length / k_FramesPerChunk);
        transport.endSubBlock(*context);
        handOut(block, progress, length);
    }
    // Input that was not rendered waits for the next block. In buffered mode, waiting input and
    // pending output again add up to one chunk.
    receiveInput(block, progress, context->numFrames);
    carryOverMidiEvents(waiting, toRender);
}

/// With the latency buffer the host's output is what was rendered `pendingOutputFrames` earlier, and the
/// engine hears the host's input so late that both delays together make one chunk.
AM_AudioMan::Progress AM_AudioMan::startBlock(const Block& block, bool buffered) {
    const int pending = pendingOutputFrames;
    Progress progress;
    // With chunks of 16 and 6 frames of output pending, 10 frames of input are still waiting from
    // the block before.
    progress.waitingInput = buffered ? k_FramesPerChunk - pending : 0;
    progress.handedOut = std::min(pending, context->numFrames);
    receiveInput(block, progress, progress.handedOut);
    for (int i = 0; i < block.numOutputs; ++i) {
        float* waiting = latencyBuffers.output[i];
        if (block.outputs[i])
            std::copy_n(waiting, progress.handedOut, block.outputs[i]);
        // A block shorter than what is pending leaves a rest, which moves to the front: of 10
        // frames, 4 are handed out and 6 stay.
        std::copy(waiting + progress.handedOut, waiting + pending, waiting);
    }
    pendingOutputFrames = pending - progress.handedOut;
    return progress;
}

/// Takes the host's input up to that frame. Called before output is written there: hosts may use one buffer for both.
void AM_AudioMan::receiveInput(const Block& block, Progress& progress, int end) {
    const int frames = end - progress.received;
    for (int row = 0; row < block.numInputs; ++row) {
        float* waiting = latencyBuffers.input[row] + progress.waitingInput;
        if (block.inputs[row])
            std::copy_n(block.inputs[row] + progress.received, frames, waiting);
        else
            std::fill_n(waiting, frames, 0.f);
    }
    progress.waitingInput += frames;
    progress.received = end;
}

/// What waits comes first, then the host's input.
void AM_AudioMan::fillBus(const Block& block, Progress& progress, int length) {
    // Never negative: by the time a sub-block is rendered at most one chunk of input waits, and no
    // sub-block is shorter than a chunk.
    const int direct = length - progress.waitingInput;
    for (int row = 0; row < block.numInputs; ++row) {
        float* bus = std::copy_n(latencyBuffers.input[row], progress.waitingInput, context->getBusRow(row));
        if (block.inputs[row])
            std::copy_n(block.inputs[row] + progress.received, direct, bus);
        else
            std::fill_n(bus, direct, 0.f);
    }
    progress.received += direct;
    progress.waitingInput = 0;
    // These rows have no input and would otherwise still hold the sound of the sub-block before.
    for (int row = block.numInputs; row < mainLoopChannels; ++row)
        std::fill_n(context->getBusRow(row), k_FramesPerSubBlock, 0.f);
}

/// Gives the host what it still has room for; the rest waits for the next block.
void AM_AudioMan::handOut(const Block& block, Progress& progress, int length) {
    // The setting is a percentage, so 100 gives a gain of 1. In mono two rows are added up, hence
    // half of that.
    const float gain = mainCircuit->getOutputPercent() * (block.mono ? 0.005f : 0.01f);
    // A negative gain means that there is no earlier one to start from, so the first sub-block
    // begins at the target without a ramp.
    if (outputGain < 0)
        outputGain = gain;
    // Falls below the length only in the last sub-block, where rounding up to chunks renders more
    // than the host asked for.
    const int fresh = std::min(length, context->numFrames - progress.handedOut);
    receiveInput(block, progress, std::max(progress.received, progress.handedOut + fresh));
    if (block.mono) {
        float* bus = context->getBusRow(0);
        AM_math::flushBadFloats(bus, 2 * k_FramesPerSubBlock);
        // The second row lies directly behind the first. Bad values are flushed before the sum, so
        // that one spoilt row doesn't spoil the other.
        for (int i = 0; i < length; ++i)
            bus[i] += bus[i + k_FramesPerSubBlock];
    }
    for (int i = 0; i < block.numOutputs; ++i) {
        // A negative row means that no bus row feeds this output, so nothing is written to it
        // here.
        if (block.outputRows[i] < 0)
            continue;
        float scaled[k_FramesPerSubBlock];
        scale(scaled, context->getBusRow(block.outputRows[i]), length, outputGain, (gain - outputGain) / length);
        if (block.outputs[i])
            std::copy_n(scaled, fresh, block.outputs[i] + progress.handedOut);
        // The rest can go to the front, because startBlock() has emptied the buffer whenever
        // anything is rendered.
        std::copy(scaled + fresh, scaled + length, latencyBuffers.output[i]);
    }
    progress.handedOut += fresh;
    pendingOutputFrames += length - fresh;
    outputGain = gain;
}

// The main circuit is run through a hand-made entry, the way a module is, over the chunks from 0
// up to the count. The clock moves on only afterwards, so modules see the time at which the
// sub-block begins.
void AM_AudioMan::runMainCircuit(int chunks) {
    AM_ModuleEntry entry{};
    entry.state = mainCircuit->getInstanceState(0);
    entry.parameterBlock = mainCircuit->getParameterBlock();
    entry.module = mainCircuit.get();
    entry.runFlag = 2;
    entry.flags = AM_ModuleEntry::Enabled | AM_ModuleEntry::Built;
    mainCircuit->getProcessFunction()(0, chunks, entry, *context);
    context->chunkClock += chunks;
}

// Only sets the switch; process() acts on it with the next block and releases the notes there.
void AM_AudioMan::setBypass(bool on) {
    bypassed = on;
}
