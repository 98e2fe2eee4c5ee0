#pragma once

#include "model/ParamInfo.h"
#include "platform/vst3/abi.h"

#include <optional>
#include <string>
#include <string_view>

class AM_IParameterProvider;

/// Where the kinds of parameters begin in the numbers that VST 3 hosts know and store.
enum Vst3ParameterId : uint32_t {
    k_Vst3_Automatable = 0, // + automation index
    k_Vst3_Other = 100000,  // + AM_ParamInfo::ParamID
    k_Vst3_Midi = 200000,   // + channel * 130 + controller
    k_Vst3_Program = 300000,
    k_Vst3_Bypass = 400000,
};

/// Copies what fits into a text of the host.
void copyText(vst3::Text& target, std::string_view text);

/// A parameter of the engine as VST 3 hosts know it, with values from 0 to 1. Made where it is needed: it allocates
/// nothing.
class OrviParameter {
public:
    explicit OrviParameter(const AM_ParamInfo* parameter);
    /// Nothing when the host's number means no parameter of the engine.
    static std::optional<OrviParameter> find(AM_IParameterProvider& engine, uint32_t id);

    const AM_ParamInfo& getRecord() const { return paramInfo; }
    uint32_t getId() const;
    bool isAutomatable() const { return paramInfo.has(AM_ParamFlag_Automatable); }
    double getDefault() const;
    void getInfo(vst3::ParameterInfo& info) const;

    double toPlain(double normalised) const;
    double toNormalized(double plain) const;
    std::string toString(double normalised) const;
    std::optional<double> fromString(std::string_view text) const; // nothing without a number

private:
    AM_ParamInfo paramInfo;
};

/// The number at the beginning of a text that somebody has typed.
std::optional<double> readNumber(std::string_view text);
