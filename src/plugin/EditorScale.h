#pragma once

class AM_AudioMan;

constexpr int k_EditorWidth = 1042, k_EditorHeight = 460; // pixels, until it opens

/// The scale in which the editor will open: that of the sound or project, else the user's usual one, as far as the
/// screen has room.
float getEditorScale(AM_AudioMan& engine);

/// A length on the editor in that scale; unscaled without an engine.
int scaleToEditor(AM_AudioMan* engine, int length);
