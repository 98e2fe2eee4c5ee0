#pragma once

#include "editor/core/ControlTypeInfo.h"

/// Everything that a skin can name.
const EditorTypes& getEditorTypes();
