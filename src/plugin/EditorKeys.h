#pragma once

#include "platform/Input.h"

/// What a host says of a key that it has got itself, in the form in which the editor's window gets keys. VST 2.4 and
/// VST 3 number keys and modifiers alike.
platform::KeyPress translateHostKey(int virtualKey, int character, int modifiers);
