#pragma once

#include "storage/SmartEnum.h"

#include <array>

/// A value of one of the preferences that concern the engine.
class AudioPrefEnum : public SmartEnum {
public:
    constexpr AudioPrefEnum(const char* name, int value) : SmartEnum(name), value(value) {}

    const AudioPrefEnum* findByName(std::string_view text) const override;
    virtual const char* getKey() const = 0;
    virtual int getAudioManIndex() const = 0; // in the engine's own preferences, -1 for none

    int getValue() const { return value; }

protected:
    ~AudioPrefEnum() = default;

private:
    int value;
};

/// How much the values of MIDI controllers are smoothed.
class MidiControlSmoothing final : public AudioPrefEnum {
public:
    using AudioPrefEnum::AudioPrefEnum;
    static const MidiControlSmoothing OFF, LIGHT, SMOOTH;
    std::span<const SmartEnum* const> getValues() const override;
    const char* getKey() const override { return "SmoothMidiCtrls"; }
    int getAudioManIndex() const override { return 4; }
};

/// Whether host blocks pass a buffer of 16 frames, so that their length may be any.
class BaseLatency final : public AudioPrefEnum {
public:
    using AudioPrefEnum::AudioPrefEnum;
    static const BaseLatency NO, YES;
    std::span<const SmartEnum* const> getValues() const override;
    const char* getKey() const override { return "BaseLatencyBuffer16"; }
    int getAudioManIndex() const override { return 1; }
};

class NKS_AutoMap final : public AudioPrefEnum {
public:
    using AudioPrefEnum::AudioPrefEnum;
    static const NKS_AutoMap NO, YES;
    std::span<const SmartEnum* const> getValues() const override;
    const char* getKey() const override { return "NKS Auto Map"; }
    int getAudioManIndex() const override { return -1; }
};

class NKS_ColourFit final : public AudioPrefEnum {
public:
    using AudioPrefEnum::AudioPrefEnum;
    static const NKS_ColourFit NO, YES;
    std::span<const SmartEnum* const> getValues() const override;
    const char* getKey() const override { return "NKS Colour Fit"; }
    int getAudioManIndex() const override { return -1; }
};

/// When presets get their feature tags by themselves.
class AutoTag_Features final : public AudioPrefEnum {
public:
    using AudioPrefEnum::AudioPrefEnum;
    static const AutoTag_Features NEVER, ON_LOAD, IF_EMPTY;
    std::span<const SmartEnum* const> getValues() const override;
    const char* getKey() const override { return "Auto Tag Features"; }
    int getAudioManIndex() const override { return -1; }
};

/// The current value of each key. A new list holds the defaults.
struct AudioPreferenceList : std::array<const AudioPrefEnum*, 5> {
    AudioPreferenceList();
};
