/*
 * Maps the host's channels to rows of the engine's bus, according to the layout and options in the
 * context, and gives the rows positions. arrange() first pairs each supplied channel with the row
 * of its own number, then the chosen layout overwrites parts of that mapping through the helpers.
 * They build on this first pass, so it has to come before them. An output of -1 with passThrough
 * set is one that goes past the engine.
 */
#include "engine/ChannelArrangement.h"

#include <algorithm>

namespace {

// The value 4 has no name but is handled: the default case turns layouts 2 to 5 into the pairs
// that start at host channels 0, 2, 4 and 6.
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

} // namespace

void ChannelArrangement::passBy(int channel) {
    // Only the output side changes; the bus row keeps its input unless the caller redirects it.
    outputs[channel] = -1;
    passThrough[channel] = true;
}

int ChannelArrangement::arrange(const AM_ProcessContext& context) {
    int inputCount = 0, outputCount = 0;
    for (int i = 0; i < k_MaxHostChannels; ++i) {
        inputs[i] = context.inputs[i] ? i : -1;
        outputs[i] = context.outputs[i] ? i : -1;
        passThrough[i] = false;
        inputCount += context.inputs[i] != nullptr;
        outputCount += context.outputs[i] != nullptr;
    }
    // An even number of inputs is taken to include a subwoofer: 6 do, 5 don't.
    const bool hasSubwoofer = inputCount % 2 == 0;
    place(hasSubwoofer);

    const int options = context.surroundOptions;
    int layout = context.channelLayout;
    if (outputCount == 1)
        layout = k_Layout_Mono;
    else if (outputCount == 2 && layout != k_Layout_Mono && layout != k_Layout_MonoSurround)
        layout = k_Layout_Stereo12;

    switch (layout) {
    case k_Layout_Surround:
        if (options == k_Option_NoSubwoofer && hasSubwoofer) {
            passBy(k_Subwoofer);
            // Row 3 is still there on the bus, so it reads the centre instead of the subwoofer.
            inputs[k_Subwoofer] = k_Centre;
        } else if (options == k_Option_DryCentre) {
            leaveOutCentre(context, hasSubwoofer);
        }
        return options ? options : !hasSubwoofer;
    case k_Layout_Multichannel:
        for (int i = 0; i < k_MaxHostChannels; ++i)
            positions[i] = static_cast<float>(i);
        return 8;
    case k_Layout_Mono:
        for (int i = 0; i < k_MaxHostChannels; ++i) {
            // A supplied input becomes 0 and a missing one stays -1, so every row with an input
            // reads the host's first channel.
            inputs[i] = std::min(inputs[i], 0);
            outputs[i] = std::min(outputs[i], 0);
            positions[i] = 0;
        }
        return 7;
    case k_Layout_StereoSurround:
    case k_Layout_MonoSurround:
        for (int i = 0; i < k_MaxHostChannels; ++i)
            if (context.outputs[i])
                outputs[i] = layout == k_Layout_StereoSurround ? i & 1 : 0;
        if (options >= k_Option_NoSubwoofer && hasSubwoofer)
            passBy(k_Subwoofer);
        if (options == k_Option_DryCentre)
            passBy(k_Centre);
        return 9;
    default:
        takePair(context, (layout - k_Layout_Stereo12) * 2);
        return layout + 1;
    }
}

/// Left, right, centre, subwoofer, then pairs ever further out.
void ChannelArrangement::place(bool hasSubwoofer) {
    constexpr float front[] = {-1, 1, 0, 0};
    for (int i = 0; i < k_MaxHostChannels; ++i) {
        // Without a subwoofer slot 3 is skipped: channel 3 takes slot 4 at position -2, channel 4
        // takes slot 5 at position 2.
        const int slot = !hasSubwoofer && i > k_Centre ? i + 1 : i;
        positions[i] = slot < 4 ? front[slot] : static_cast<float>(slot & 1 ? slot / 2 : -(slot / 2));
    }
}

/// Centre and subwoofer pass by; the channels behind them move up.
void ChannelArrangement::leaveOutCentre(const AM_ProcessContext& context, bool hasSubwoofer) {
    passBy(k_Centre);
    if (hasSubwoofer)
        passBy(k_Subwoofer);
    const int shift = hasSubwoofer ? 2 : 1;
    // With a shift of 2, host input 4 feeds row 2 and output 4 takes row 2, while outputs 2 and 3
    // keep the -1 from passBy().
    for (int row = 2; row + shift < k_MaxHostChannels; ++row) {
        inputs[row] = context.inputs[row + shift] ? row + shift : -1;
        outputs[row + shift] = row;
    }
    for (int row = 0; row < k_MaxHostChannels; ++row) {
        // Rows 0 to 3 get a distance of 0.5, rows 4 and 5 get 1.5; even rows lie on the negative
        // side.
        const float distance = std::max(row / 2 - 0.5f, 0.5f);
        positions[row] = row & 1 ? distance : -distance;
    }
}

/// All but two channels pass by.
void ChannelArrangement::takePair(const AM_ProcessContext& context, int first) {
    for (int i = 0; i < k_MaxHostChannels; ++i) {
        inputs[i] = -1;
        passBy(i);
    }
    for (int i = 0; i < 2; ++i) {
        // If only the pair's first input exists, both rows read it. This needs row 0 to be settled
        // before row 1.
        if (context.inputs[first + i])
            inputs[i] = first + i;
        else if (i == 1)
            inputs[1] = inputs[0];
        // An output that the host doesn't supply keeps its -1 and stays passed by.
        if (context.outputs[first + i]) {
            outputs[first + i] = i;
            passThrough[first + i] = false;
        }
    }
}
