// Which host channels the engine renders, which pass it by, and the delays that stand in for a bypassed engine.

#include "circuit/SampleDelay.h"
#include "engine/AudioMan.h"

#include <algorithm>

namespace {

enum ChannelLayout {
    k_Layout_Surround,
    k_Layout_Multichannel,
    k_Layout_Stereo12,
    k_Layout_Stereo34,
    k_Layout_Stereo78 = 5,
    k_Layout_Mono,
    k_Layout_StereoSurround,
    k_Layout_MonoSurround
};

enum SurroundOption { k_Option_AllChannels, k_Option_NoSubwoofer, k_Option_DryCentre };

constexpr int k_Centre = 2, k_Subwoofer = 3;
constexpr int k_BypassDelaySamples = 4096;

} // namespace

void AM_AudioMan::Arrangement::passBy(int channel) {
    outputs[channel] = -1;
    passThrough[channel] = true;
}

/// Run before every block: the layout parameters and the host's buffers may have changed.
void AM_AudioMan::arrangeChannels() {
    Arrangement& a = arrangement;
    const Arrangement before = a;
    int inputCount = 0, outputCount = 0;
    for (int i = 0; i < k_MaxHostChannels; ++i) {
        a.inputs[i] = context->inputs[i] ? i : -1;
        a.outputs[i] = context->outputs[i] ? i : -1;
        a.passThrough[i] = false;
        inputCount += context->inputs[i] != nullptr;
        outputCount += context->outputs[i] != nullptr;
    }
    const bool hasSubwoofer = inputCount % 2 == 0;
    placeChannels(hasSubwoofer);

    const int options = context->surroundOptions;
    int layout = context->channelLayout;
    if (outputCount == 1)
        layout = k_Layout_Mono;
    else if (outputCount == 2 && layout != k_Layout_Mono && layout != k_Layout_MonoSurround)
        layout = k_Layout_Stereo12;

    int code; // for the meter
    switch (layout) {
    case k_Layout_Surround:
        code = options ? options : !hasSubwoofer;
        if (options == k_Option_NoSubwoofer && hasSubwoofer) {
            a.passBy(k_Subwoofer);
            a.inputs[k_Subwoofer] = k_Centre;
        } else if (options == k_Option_DryCentre) {
            arrangeWithoutCentre(hasSubwoofer);
        }
        break;
    case k_Layout_Multichannel:
        code = 8;
        for (int i = 0; i < k_MaxHostChannels; ++i)
            a.positions[i] = static_cast<float>(i);
        break;
    case k_Layout_Mono:
        code = 7;
        for (int i = 0; i < k_MaxHostChannels; ++i) {
            a.inputs[i] = std::min(a.inputs[i], 0);
            a.outputs[i] = std::min(a.outputs[i], 0);
            a.positions[i] = 0;
        }
        break;
    case k_Layout_StereoSurround:
    case k_Layout_MonoSurround:
        code = 9;
        for (int i = 0; i < k_MaxHostChannels; ++i)
            if (context->outputs[i])
                a.outputs[i] = layout == k_Layout_StereoSurround ? i & 1 : 0;
        if (options >= k_Option_NoSubwoofer && hasSubwoofer)
            a.passBy(k_Subwoofer);
        if (options == k_Option_DryCentre)
            a.passBy(k_Centre);
        break;
    default:
        code = layout + 1;
        arrangePair((layout - k_Layout_Stereo12) * 2);
    }
    meters.channelArrangement = static_cast<float>(code);
    if (a.outputs != before.outputs || a.passThrough != before.passThrough)
        cutSmoother.change(pendingOutputFrames);
}

/// Left, right, centre, subwoofer, then pairs ever further out.
void AM_AudioMan::placeChannels(bool hasSubwoofer) {
    constexpr float front[] = {-1, 1, 0, 0};
    for (int i = 0; i < k_MaxHostChannels; ++i) {
        const int slot = !hasSubwoofer && i > k_Centre ? i + 1 : i;
        arrangement.positions[i] = slot < 4 ? front[slot] : static_cast<float>(slot & 1 ? slot / 2 : -(slot / 2));
    }
}

/// Centre and subwoofer pass by; the channels behind them move up.
void AM_AudioMan::arrangeWithoutCentre(bool hasSubwoofer) {
    arrangement.passBy(k_Centre);
    if (hasSubwoofer)
        arrangement.passBy(k_Subwoofer);
    const int shift = hasSubwoofer ? 2 : 1;
    for (int row = 2; row + shift < k_MaxHostChannels; ++row) {
        arrangement.inputs[row] = context->inputs[row + shift] ? row + shift : -1;
        arrangement.outputs[row + shift] = row;
    }
    for (int row = 0; row < k_MaxHostChannels; ++row) {
        const float distance = std::max(row / 2 - 0.5f, 0.5f);
        arrangement.positions[row] = row & 1 ? distance : -distance;
    }
}

/// All but two channels pass by.
void AM_AudioMan::arrangePair(int first) {
    Arrangement& a = arrangement;
    for (int i = 0; i < k_MaxHostChannels; ++i) {
        a.inputs[i] = -1;
        a.passBy(i);
    }
    for (int i = 0; i < 2; ++i) {
        if (context->inputs[first + i])
            a.inputs[i] = first + i;
        else if (i == 1)
            a.inputs[1] = a.inputs[0];
        if (context->outputs[first + i]) {
            a.outputs[first + i] = i;
            a.passThrough[first + i] = false;
        }
    }
}

AM_AudioMan::Block AM_AudioMan::connectArranged(int channels) const {
    Block block = {};
    block.numInputs = block.numOutputs = channels;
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
            float& late = ring[(passThroughPosition + i) % k_FramesPerChunk];
            const float next = input ? input[i] : 0;
            output[i] = input ? late : 0;
            late = next;
        }
    }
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
        delay.set(pluginDescription.latencySamples);
        for (int i = 0; i < context->numFrames; ++i)
            output[i] = delay.read(input[i]);
    }
}
