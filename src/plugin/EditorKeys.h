#pragma once

class AM_ViewMan;

/// A special key of the host as the editor knows it; 0 for those that it leaves to the host. VST 2.4 and VST 3 number
/// them alike. F1 to F5 are for authors of skins.
int translateHostKey(int virtualKey, bool withEditorKeys);

/// Shift, Control, Alt and Super as platform::Modifier.
int translateHostModifiers(int modifiers);

/// While a menu or a text entry is open, every key belongs to it. False when none is.
bool typeIntoOverlay(AM_ViewMan& viewMan, int virtualKey, int character, int modifiers);
