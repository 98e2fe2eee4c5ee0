#pragma once

#include <string>
#include <string_view>

class AM_ViewControl;
class AM_ViewMan;
class AM_View_Interface;
class PresetListItem;

// What the list of presets and the preset bar have in common. A null list name is the instrument's own list.

/// Loads a preset in one undo step and shows its name in the control's first port. False leaves the sound as it is.
bool loadPreset(AM_ViewControl& control, const PresetListItem& item, const char* listName);

/// What menus call it. The tuning without a name is "none".
const std::string& getPresetLabel(const PresetListItem& item);

/// Presets are also saved for NKS hosts once the product has a folder for them.
constexpr char k_NksFormatName[] = "nksf";
bool hasNksFolder(AM_View_Interface& viewInterface);
/// What users call the format that presets are saved in.
std::string getSaveFormatName(AM_View_Interface& viewInterface);

/// Lets the preset browser show the presets of a module, chosen by a preset bar, below this title; an empty name and no
/// bar bring it back to the instrument's own. True when it showed those of this bar already.
bool pointBrowserAt(AM_ViewMan& viewMan, std::string_view listName, AM_ViewControl* presetBar,
                    std::string_view title = "Presets");
