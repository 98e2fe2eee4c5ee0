#pragma once

class AM_AudioMan;

/// The scale in which the editor will open: that of the sound or project, else the user's usual one.
float getEditorScale(AM_AudioMan& engine);
