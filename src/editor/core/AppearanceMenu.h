#pragma once

class AM_ViewMan;
class ControlMenu;

struct GuiScale {
    const char* name;
    float factor;
};
/// What users can choose. "PCore"/"GScale" holds the place in this list, counted from "100%".
inline constexpr GuiScale k_GuiScales[] = {
    {"70%", 0.7f},  {"80%", 0.8f},  {"90%", 0.9f},  {"100%", 1.0f}, {"110%", 1.1f}, {"120%", 1.2f}, {"130%", 1.3f},
    {"140%", 1.4f}, {"150%", 1.5f}, {"160%", 1.6f}, {"170%", 1.7f}, {"180%", 1.8f}, {"190%", 1.9f}, {"200%", 2.0f}};
constexpr int k_GuiScaleOffset = 3;

inline constexpr const char* k_GammaNames[] = {"brighter", "bright", "neutral", "dark", "darker"};

/// Adds what a user can choose of the editor's looks: skin, size, antialiasing, gamma. `brief`
/// leaves out the choice of a single skin, and the settings when a MIDI learn pane has its place in the editor.
void addAppearanceItems(ControlMenu& menu, AM_ViewMan& viewMan, bool brief);
