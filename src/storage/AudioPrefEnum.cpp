#include "storage/AudioPrefEnum.h"

constinit const MidiControlSmoothing MidiControlSmoothing::OFF("OFF", 0);
constinit const MidiControlSmoothing MidiControlSmoothing::LIGHT("LIGHT", 1);
constinit const MidiControlSmoothing MidiControlSmoothing::SMOOTH("SMOOTH", 2);

constinit const BaseLatency BaseLatency::NO("NO", 0);
constinit const BaseLatency BaseLatency::YES("YES", 1);

constinit const NKS_AutoMap NKS_AutoMap::NO("NO", 0);
constinit const NKS_AutoMap NKS_AutoMap::YES("YES", 1);

constinit const NKS_ColourFit NKS_ColourFit::NO("NO", 0);
constinit const NKS_ColourFit NKS_ColourFit::YES("YES", 1);

constinit const AutoTag_Features AutoTag_Features::NEVER("never", 0);
constinit const AutoTag_Features AutoTag_Features::ON_LOAD("on load", 1);
constinit const AutoTag_Features AutoTag_Features::IF_EMPTY("if empty", 2);

const AudioPrefEnum* AudioPrefEnum::findByName(std::string_view text) const {
    return static_cast<const AudioPrefEnum*>(SmartEnum::findByName(text));
}

std::span<const SmartEnum* const> MidiControlSmoothing::getValues() const {
    static constexpr const SmartEnum* values[] = {&OFF, &LIGHT, &SMOOTH};
    return values;
}

std::span<const SmartEnum* const> BaseLatency::getValues() const {
    static constexpr const SmartEnum* values[] = {&NO, &YES};
    return values;
}

std::span<const SmartEnum* const> NKS_AutoMap::getValues() const {
    static constexpr const SmartEnum* values[] = {&NO, &YES};
    return values;
}

std::span<const SmartEnum* const> NKS_ColourFit::getValues() const {
    static constexpr const SmartEnum* values[] = {&NO, &YES};
    return values;
}

std::span<const SmartEnum* const> AutoTag_Features::getValues() const {
    static constexpr const SmartEnum* values[] = {&NEVER, &ON_LOAD, &IF_EMPTY};
    return values;
}

AudioPreferenceList::AudioPreferenceList()
    : array{&MidiControlSmoothing::LIGHT, &BaseLatency::YES, &AutoTag_Features::NEVER, &NKS_AutoMap::NO,
            &NKS_ColourFit::NO} {}
