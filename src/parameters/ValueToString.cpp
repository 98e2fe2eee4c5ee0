/*
 * Writes parameter values as the texts that the editor shows. Each converter first checks the kind
 * of parameter and leaves those it can't handle to the base class, which writes plain numbers and
 * the names of referenced parameters. Converters with a unit share one valueToString and differ in
 * the tables they pass to their constructor, where the first range that fits decides decimals and
 * scale. A display that asks for finer texts can override this for some of them.
 */
#include "parameters/ValueToString.h"

#include "foundation/Format.h"
#include "model/ParameterProvider.h"

#include <algorithm>
#include <cmath>
#include <limits>

using AM_STD::formatText;

namespace {

constexpr std::size_t maxName = 31;
// Lower than any finite value, so the last row of a table has no lower limit.
constexpr float rest = -std::numeric_limits<float>::infinity();

bool isReal(const AM_ParamInfo& info) {
    return info.kind() == AM_Param_Continuous || info.kind() == AM_Param_XYAxis;
}

int roundHalfUp(float value) {
    return static_cast<int>(std::floor(value + 0.5f));
}

bool isFine(AM_ValueDisplay* display) {
    return display && display->wantsFineDisplay();
}

// clang-format off
constexpr AM_ValueFormat ratioIntegers[] = {{rest, "%d:1"}};
constexpr AM_ValueFormat ratioReals[] = {{10, "%d : 1"}, {2, "%.1f : 1"}, {rest, "%.2f : 1"}};
// The factor converts to the larger unit: 1500 is shown as 1.50kHz.
constexpr AM_ValueFormat hertzIntegers[] = {{1000, "%.2fkHz", 0.001f}, {rest, "%dHz"}};
constexpr AM_ValueFormat hertzReals[] = {{1000, "%.2fkHz", 0.001f}, {100, "%dHz"}, {10, "%.1fHz"}, {rest, "%.2fHz"}};
constexpr AM_ValueFormat msecIntegers[] = {{1000, "%.2fs", 0.001f}, {rest, "%dms"}};
constexpr AM_ValueFormat msecReals[] = {{1000, "%.2fs", 0.001f}, {100, "%dms"}, {1, "%.1fms"}, {rest, "%.2fms"}};
constexpr AM_ValueFormat percentIntegers[] = {{rest, "%d%%"}};
constexpr AM_ValueFormat percentReals[] = {{10, "%d%%"}, {rest, "%.1f%%"}};
constexpr AM_ValueFormat decibelIntegers[] = {{rest, "%ddB"}};
// The limit lies just below 100 so that a value with a small rounding error, such as 99.99995,
// still reads 100dB.
constexpr AM_ValueFormat decibelReals[] = {{99.9999f, "%ddB"}, {10, "%.1fdB"}, {rest, "%.2fdB"}};
constexpr AM_ValueFormat ipsIntegers[] = {{rest, "%dips"}}; // inches per second
constexpr AM_ValueFormat ipsReals[] = {{50, "%dips"}, {10, "%.1fips"}, {rest, "%.2fips"}};
// clang-format on

} // namespace

AM_ValueToStringObject::AM_ValueToStringObject(const char* text) : name(std::string(text).substr(0, maxName)) {}

std::string AM_ValueToStringObject::valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) {
    if (!info)
        return {};
    if (isReal(*info))
        return formatParameterValue(value);
    if (info->kind() == AM_Param_Integer)
        return formatText("%d", static_cast<int>(value));
    if (info->kind() != AM_Param_Reference)
        return "unknown value";

    const int index = static_cast<int>(value);
    if (index == -1)
        return "none";
    // Without a display, provider, target or module the text stays empty.
    AM_IParameterProvider* provider = display ? display->getParameterProvider() : nullptr;
    const AM_ParamInfo* target = provider ? provider->getParameterInfo(index, false) : nullptr;
    const AM_ObjectNameRecord* module = target ? provider->getModule(target->moduleIndex) : nullptr;
    return module ? formatText("%s: %s", module->shortId, target->name) : std::string();
}

std::string AM_UnitValueToStringObject::valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) {
    const bool isInteger = info && info->kind() == AM_Param_Integer;
    if (!isInteger && !(info && isReal(*info)))
        return AM_ValueToStringObject::valueToString(display, info, value);
    // Takes precedence over the ranges, but only for real values and where a fine format was
    // given.
    if (!isInteger && fineFormat && isFine(display))
        return formatText(fineFormat, value);

    // Integers are rounded before a range is chosen: 999.6 Hz counts as 1000 and reads 1.00kHz,
    // not 1000Hz.
    const float size = isInteger ? std::floor(value + 0.5f) : bySize ? std::fabs(value) : value;
    const Formats formats = isInteger ? integerFormats : realFormats;
    // The search stops before the last row, which is then used for whatever is left. A table must
    // therefore have at least one row.
    const auto range = std::find_if(formats.begin(), formats.end() - 1,
                                    [&](const AM_ValueFormat& candidate) { return size >= candidate.from; });
    // The second character tells whether the format needs an int or a floating-point number, so a
    // format has to begin with its number. Rows with %d ignore the factor.
    if (range->format[1] == 'd')
        return formatText(range->format, roundHalfUp(value));
    return formatText(range->format, value * range->factor);
}

AM_RatioValueToStringObject::AM_RatioValueToStringObject(const char* name)
    : AM_UnitValueToStringObject(name, ratioIntegers, ratioReals) {}

AM_HertzValueToStringObject::AM_HertzValueToStringObject(const char* name)
    : AM_UnitValueToStringObject(name, hertzIntegers, hertzReals) {}

AM_MsecValueToStringObject::AM_MsecValueToStringObject(const char* name)
    : AM_UnitValueToStringObject(name, msecIntegers, msecReals) {}

AM_PercentValueToStringObject::AM_PercentValueToStringObject(const char* name)
    : AM_UnitValueToStringObject(name, percentIntegers, percentReals, false, "%.2f%%") {}

// Chooses ranges by size, so -12.34 gets one decimal like 12.34.
AM_DBValueToStringObject::AM_DBValueToStringObject(const char* name)
    : AM_UnitValueToStringObject(name, decibelIntegers, decibelReals, true) {}

AM_IpsValueToStringObject::AM_IpsValueToStringObject(const char* name)
    : AM_UnitValueToStringObject(name, ipsIntegers, ipsReals, true) {}

std::string AM_MixValueToStringObject::valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) {
    if (!info || (info->kind() != AM_Param_Integer && !isReal(*info)))
        return AM_ValueToStringObject::valueToString(display, info, value);
    if (isFine(display))
        return formatText("%.2f : %.2f", 100 - value, value);
    // Rounds the value once and subtracts, so the parts add up to 100: 30.5 gives 69 : 31, where
    // rounding both would give 70 : 31.
    return formatText("%d : %d", 100 - roundHalfUp(value), roundHalfUp(value));
}

std::string AM_BalanceValueToStringObject::valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info,
                                                         float value) {
    if (!info || (info->kind() != AM_Param_Integer && !isReal(*info)))
        return AM_ValueToStringObject::valueToString(display, info, value);
    // Each side falls only beyond the middle: 50 gives 100 for both, 75 gives 50 on the left and
    // 100 on the right.
    const float left = std::min((100 - value) * 2, 100.0f);
    const float right = std::min(value * 2, 100.0f);
    if (isFine(display))
        return formatText("%.1f : %.1f", left, right);
    return formatText("%d : %d", roundHalfUp(left), roundHalfUp(right));
}

std::string AM_BtnValueToStringObject::valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) {
    if (!info || info->kind() != AM_Param_Integer)
        return AM_ValueToStringObject::valueToString(display, info, value);
    // The fraction is cut off first, so the switch is on from 1 upwards.
    return static_cast<int>(value) > 0 ? on : off;
}
