/*
 * Chooses the words that the editor shows for parameters, modules and values, and puts them in the
 * info line. A table of short ids overrides some names, and the rest keep those of their own
 * records. showParameterInfo without a title picks one through getValueTitle, then hands over to
 * the version that takes a title.
 */
#include "editor/core/ParameterName.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ViewMan.h"
#include "model/Object.h"
#include "model/ParamInfo.h"

#include <iterator>
#include <string_view>
#include <utility>

namespace {

// Both ids are needed to tell entries apart: "KeyScl" is "Key scale" in OSC1 but "Cutoff by key"
// in VCF0. A pair that isn't listed falls back to the parameter's own name.
constexpr struct {
    std::string_view module, parameter; // short ids
    const char* name;
} shownNames[] = {
    {"Chrs", "Mix", "Chorus mix"},
    {"Dly1", "Mix", "Delay mix"},
    {"LFO1", "DMD1", "Effect on LFO1"},
    {"LFO1", "DMS1", "LFO1 source"},
    {"LFO1", "FMD1", "LFO rate depth"},
    {"LFO1", "FMS1", "LFO rate source"},
    {"LFO1", "Wave", "Wave"},
    {"LFOG", "Wave", "Wave"},
    {"OSC1", "KeyScl", "Key scale"},
    {"OSC1", "TMDpt", "Tune depth"},
    {"OSC1", "TMSrc", "Tune source"},
    {"OSC1", "PhsMDpt", "Phase depth"},
    {"OSC1", "PhsMSrc", "Phase source"},
    {"OSC1", "InvVol", "Inverse"},
    {"OSC1", "Sym1", "Warp"},
    {"OSC1", "Wave", "Wave"},
    {"OSC1", "WPDpt", "Warp depth"},
    {"OSC1", "WPSrc", "Warp source"},
    {"VCF0", "FM1", "Cutoff depth 1"},
    {"VCF0", "FS1", "Cutoff source 1"},
    {"VCF0", "FM2", "Cutoff depth 2"},
    {"VCF0", "FS2", "Cutoff source 2"},
    {"VCF0", "KeyScl", "Cutoff by key"},
    {"VCF0", "AFM", "Cutoff FM"},
    {"VCA1", "AttS", "Smooth"},
    {"VCA1", "ModDpt", "Volume depth"},
    {"VCA1", "ModSrc", "Volume source"},
    {"VCC", "FTun", "Fine tune"},
    {"VCC", "PB", "Bend up"},
    {"VCC", "PBD", "Bend down"},
};

/// Beside a value stands what it does: a share of LFO1 says little without the source that rules it.
std::string getValueTitle(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter) {
    // Compares addresses, so the parameter has to be the interface's own record; a copy would get
    // the ordinary name. A source value of 0 also leads to the ordinary name.
    if (&parameter == viewInterface.findParameter("LFO1", "DMD1"))
        if (const AM_ParamInfo* const source = viewInterface.findParameter("LFO1", "DMS1"))
            if (const float value = viewInterface.getParameterValue(source->ParamID).number(); value != 0)
                return "LFO1 by " + viewInterface.getParameterText(source->ParamID, value);
    return getShownName(viewInterface, parameter);
}

} // namespace

const char* getShownName(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter) {
    // Behind a '#' the short name is the path of a module, and the parameter is shown under that
    // module's name. If the path leads nowhere, its own name remains.
    if (parameter.shortName[0] == '#') {
        const AM_ObjectNameRecord* const switched = viewInterface.findConnectionByPath(parameter.shortName + 1);
        return switched ? getShownName(*switched) : parameter.name;
    }
    const AM_ObjectNameRecord* const module = viewInterface.getModule(parameter.moduleIndex);
    // Without a module no entry can match, and the loop ends in the fallback.
    for (const auto& shown : shownNames)
        if (module && shown.module == module->shortId && shown.parameter == parameter.shortName)
            return shown.name;
    return parameter.name;
}

std::string getShownValue(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter, float value) {
    static constexpr const char* waves[] = {"Saw", "Cubic", nullptr, "Round", "Spikes"}; // those with a button
    const AM_ObjectNameRecord* const module = viewInterface.getModule(parameter.moduleIndex);
    // The string views make this a comparison of text; comparing the character pointers would only
    // compare addresses.
    if (module && std::string_view(module->shortId) == "OSC1" && std::string_view(parameter.shortName) == "Wave")
        if (value >= 0 && value < static_cast<float>(std::size(waves)) && waves[static_cast<size_t>(value)])
            return waves[static_cast<size_t>(value)];
    return viewInterface.getParameterText(parameter.ParamID, value);
}

const char* getShownName(const AM_ObjectNameRecord& module) {
    static constexpr std::pair<std::string_view, const char*> names[] = {
        {"main", "Main"}, {"VCC", "Voice"}, {"VCA1", "Level"}, {"Dly1", "Delay"}};
    for (const auto& [id, name] : names)
        if (id == module.shortId)
            return name;
    // Modules that aren't in the short list keep their long name.
    return module.longName;
}

void showParameterInfo(AM_ViewMan& viewMan, const AM_ParamInfo& parameter, std::string_view text) {
    AM_View_Interface& viewInterface = *viewMan.getInterface();
    // The title is a temporary string that lives until this call returns, so the view passed on is
    // valid only that long.
    showParameterInfo(viewMan, parameter, getValueTitle(viewInterface, parameter), text);
}

void showParameterInfo(AM_ViewMan& viewMan, const AM_ParamInfo& parameter, std::string_view title,
                       std::string_view text) {
    const AM_ObjectNameRecord* const module = viewMan.getInterface()->getModule(parameter.moduleIndex);
    // A parameter without a module still gets its title and text, under an empty module name.
    viewMan.showInfo(0, 1, module ? module->longName : "", title, text);
}
