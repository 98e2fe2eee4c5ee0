#pragma once

/// A special key of the host as the editor knows it; 0 for those that it leaves to the host. VST 2.4 and VST 3 number
/// them alike. F1 to F5 are for authors of skins.
int translateHostKey(int virtualKey, bool withEditorKeys);
