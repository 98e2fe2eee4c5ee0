/*
 * Translates between the engine's parameter records and the numbers, texts and 0 to 1 values of
 * VST 3 hosts. find turns a host's number into a copy of a record, and getId goes the other way.
 * For display a value goes from normalised to plain to text; typed text takes the reverse path
 * through readNumber.
 */
#include "plugin/vst3/Parameter.h"

#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "model/ParameterProvider.h"

#include <algorithm>
#include <cmath>

void copyText(vst3::Text& target, std::string_view text) {
    const std::u16string wide = AM_STD::toWide(text);
    // Clearing first removes what a longer text left behind, and supplies the final zero.
    std::fill(std::begin(target), std::end(target), u'\0');
    wide.copy(target, std::size(target) - 1);
}

std::optional<double> readNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    const std::string number(text); // ends with a zero
    float value = 0;
    const int length = AM_STD::scanFloat(number.c_str(), &value);
    // Asks for a digit among the characters that were read, so that a lone sign can't pass for a
    // number. "12 dB" gives 12, "dB" gives nothing.
    const bool hasDigits = std::any_of(number.begin(), number.begin() + length, AM_STD::isDigit);
    return hasDigits && std::isfinite(value) ? std::optional<double>(value) : std::nullopt;
}

OrviParameter::OrviParameter(const AM_ParamInfo* p) : paramInfo((AM_ASSERT(p != NULL), *p)) {}

std::optional<OrviParameter> OrviParameter::find(AM_IParameterProvider& engine, uint32_t id) {
    const bool mapped = id < k_Vst3_Other;
    if (id >= k_Vst3_Midi)
        return {};
    const AM_ParamInfo* const record =
        engine.getParameterInfo(static_cast<int>(mapped ? id : id - k_Vst3_Other), mapped);
    // Number 7 means automation index 7, and 100007 means ParamID 7. An automatable parameter
    // isn't found under the second kind, so it has a single id, the one from getId.
    if (!record || record->has(AM_ParamFlag_Automatable) != mapped)
        return {};
    return OrviParameter(record);
}

uint32_t OrviParameter::getId() const {
    return isAutomatable() ? k_Vst3_Automatable + paramInfo.automationIndex : k_Vst3_Other + paramInfo.ParamID;
}

double OrviParameter::getDefault() const {
    return std::clamp(toNormalized(paramInfo.defaultValue), 0.0, 1.0);
}

void OrviParameter::getInfo(vst3::ParameterInfo& info) const {
    info = {};
    info.id = getId();
    copyText(info.title, paramInfo.name);
    copyText(info.shortTitle, paramInfo.shortName);
    // A range from 0 to 4 gives 4 steps, thus five values. Other types keep 0, which means
    // continuous in VST 3.
    if (paramInfo.type == AM_Param_Integer)
        info.stepCount = static_cast<int32_t>(paramInfo.maxValue - paramInfo.minValue);
    info.defaultValue = getDefault();
    // Unit 0 is the root in VST 3, so module 0 becomes unit 1.
    info.unit = paramInfo.moduleIndex + 1;
    info.flags = (isAutomatable() ? vst3::canAutomate : 0) | (paramInfo.type == AM_Param_Meter ? vst3::isReadOnly : 0);
}

double OrviParameter::toPlain(double normalised) const {
    return paramInfo.minValue + (paramInfo.maxValue - paramInfo.minValue) * static_cast<float>(normalised);
}

// Doesn't clamp: in a range from -10 to 10, 5 gives 0.75 and 20 gives 1.5. An empty range gives 0
// instead of a division by zero.
double OrviParameter::toNormalized(double plain) const {
    const float range = paramInfo.maxValue - paramInfo.minValue;
    return range == 0 ? 0 : (static_cast<float>(plain) - paramInfo.minValue) / range;
}

std::string OrviParameter::toString(double normalised) const {
    return formatParameterValue(static_cast<float>(toPlain(normalised)));
}

std::optional<double> OrviParameter::fromString(std::string_view text) const {
    const std::optional<double> plain = readNumber(text);
    return plain ? std::optional(toNormalized(*plain)) : std::nullopt;
}
