#pragma once

#include <string>
#include <string_view>

class AM_ViewMan;
class AM_View_Interface;
struct AM_ObjectNameRecord;
struct AM_ParamInfo;

/// What users read of a parameter, in the words of the skin; hosts and presets know it by its own name. One that
/// switches a module, such as "#Chrs", goes by that module's long name.
const char* getShownName(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter);

/// The same for one of its values.
std::string getShownValue(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter, float value);

/// The same for a module: its long name, unless that is the engine's own affair.
const char* getShownName(const AM_ObjectNameRecord& module);

/// Shows this value in the info display, with the parameter's name and module.
void showParameterInfo(AM_ViewMan& viewMan, const AM_ParamInfo& parameter, std::string_view text);

/// The same under another title.
void showParameterInfo(AM_ViewMan& viewMan, const AM_ParamInfo& parameter, std::string_view title,
                       std::string_view text);
