/*
 * Fills in parameter descriptions and formats their values. The chained setters change the object
 * itself and return a copy, so validated() sees just the flags set before it in the chain.
 */
#include "model/ParamInfo.h"

#include "foundation/Format.h"
#include "foundation/Log.h"

#include <cstring>

namespace {

template <std::size_t size> void copyCut(char (&target)[size], const char* text) {
    // strncpy writes no terminator when the text is too long, so the last byte is set separately:
    // shortName with its 8 bytes keeps at most 7 characters.
    std::strncpy(target, text, size - 1);
    target[size - 1] = 0;
}

} // namespace

AM_ParamInfo::AM_ParamInfo(const char* shortName, const char* name, int type, float minValue, float maxValue,
                           float defaultValue)
    : type(type), minValue(minValue), maxValue(maxValue), defaultValue(defaultValue) {
    copyCut(this->shortName, shortName);
    copyCut(this->name, name);
}

AM_ParamInfo AM_ParamInfo::withFlags(uint32_t bits) {
    flags |= bits;
    return *this;
}

AM_ParamInfo AM_ParamInfo::withSortOrder(uint32_t order) {
    sortOrder = order;
    return *this;
}

AM_ParamInfo AM_ParamInfo::validated() const {
    AM_ASSERT_TEXT(!has(AM_ParamFlag_ModSourceSelector) || type == AM_Param_Integer, "ModSources must be integers!");
    return *this;
}

std::string formatParameterValue(float value) {
    const std::string text = AM_STD::formatText("%.2f", value);
    return text == "-0.00" ? "0.00" : text;
}
