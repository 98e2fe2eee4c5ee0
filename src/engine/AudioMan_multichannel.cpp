// Blocks of more than two channels, and the delays that stand in for a bypassed engine.

#include "circuit/SampleDelay.h"
#include "engine/AudioMan.h"

#include <algorithm>

// Ties the host's channels to the rows of the main bus and keeps sound that goes round the engine
// in time. arrangeChannels settles the layout, connectArranged turns it into the pointers of a
// Block, and passThroughChannels copies the channels marked for it with a delay of one chunk. The
// bypass delays are a separate set of lines, either just fed with the input or also read to give
// it back late.
static constexpr int k_BypassDelaySamples = 4096;

/// Run before every block: the layout parameters and the host's buffers may have changed.
void AM_AudioMan::arrangeChannels() {
    const ChannelArrangement before = arrangement;
    meters.channelArrangement = static_cast<float>(arrangement.arrange(*context));
    // Other inputs alone don't count as a cut. The frames still pending were rendered under the
    // old layout.
    if (arrangement.outputs != before.outputs || arrangement.passThrough != before.passThrough)
        cutSmoother.change(pendingOutputFrames);
}

AM_AudioMan::Block AM_AudioMan::connectArranged(int channels) const {
    Block block = {};
    block.numInputs = block.numOutputs = channels;
    // A highest row of 0 means that nobody hears row 1, so it has to be mixed in. With -1
    // everywhere nothing is summed.
    block.mono = channels > 1 && *std::max_element(arrangement.outputs.begin(), arrangement.outputs.end()) == 0;
    for (int i = 0; i < channels; ++i) {
        block.inputs[i] = arrangement.inputs[i] < 0 ? nullptr : context->inputs[arrangement.inputs[i]];
        block.outputRows[i] = arrangement.outputs[i];
        block.outputs[i] = block.outputRows[i] < 0 ? nullptr : context->outputs[i];
    }
    return block;
}

void AM_AudioMan::passThroughChannels(int channels) {
    const int frames = context->numFrames;
    for (int channel = 0; channel < channels; ++channel) {
        float* output = context->outputs[channel];
        if (!arrangement.passThrough[channel] || !output)
            continue;
        const float* input = context->inputs[channel];
        float* ring = latencyBuffers.passThrough[channel];
        for (int i = 0; i < frames; ++i) {
            // The slot gives up the sample of one chunk ago before it takes the new one. The input
            // is read before the output is written, since a host may use one buffer for both.
            float& late = ring[(passThroughPosition + i) % k_FramesPerChunk];
            const float next = input ? input[i] : 0;
            output[i] = input ? late : 0;
            late = next;
        }
    }
    // Moves once, after the loop, because the channels share it: from 10 in a chunk of 16, 20
    // frames lead to 14.
    passThroughPosition = (passThroughPosition + frames) % k_FramesPerChunk;
}

// A host that bypasses the engine itself still expects its latency.

void AM_AudioMan::createBypassDelays() {
    bypassDelays.clear();
    for (int i = 0; i < k_MaxHostChannels; ++i)
        bypassDelays.push_back(std::make_unique<sampleDelay>(k_BypassDelaySamples));
}

void AM_AudioMan::feedBypassDelays() {
    for (size_t channel = 0; channel < bypassDelays.size(); ++channel)
        if (const float* input = context->inputs[channel])
            for (int i = 0; i < context->numFrames; ++i)
                bypassDelays[channel]->write(input[i]);
}

void AM_AudioMan::processBypassDelays() {
    for (size_t channel = 0; channel < bypassDelays.size(); ++channel) {
        const float* input = context->inputs[channel];
        float* output = context->outputs[channel];
        if (!input || !output) {
            inputMeters.clear(channel);
            outputMeters.clear(channel);
            continue;
        }
        sampleDelay& delay = *bypassDelays[channel];
        // Set anew for the block, so that a changed latency takes hold here.
        delay.set(pluginDescription.latencySamples);
        for (int i = 0; i < context->numFrames; ++i)
            output[i] = delay.read(input[i]);
    }
}
