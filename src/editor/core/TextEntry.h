#pragma once

#include "editor/graphics/ControlRef.h"

#include <string>

class AM_ViewControl;

/// A text that a control has asked the user for. At its end the control gets message 58 with the tag as value and the
/// text as data, after "Cancel" the old one.
struct AM_TextInput {
    ControlRef<AM_ViewControl> control;
    int maxLength = 0; // bytes, without the zero at the end
    std::string text;
    int tag = 0;
    bool severalLines = false;
};
