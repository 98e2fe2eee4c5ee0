#pragma once

/// What a text that is read does to parameters that the user has locked. Their locks stay.
enum class AM_LockedParameters {
    Stay,
    FollowLocked, // they take the text's value if the text has them locked as well
    Follow,
};

/// Which part of an engine's state a text holds, or is read into.
struct AM_StateScope {
    int module = 0;               // the object index of one module, with the modules in it; 0: all
    bool instanceSettings = true; // also what belongs to this instance alone, as its channel layout
    AM_LockedParameters locked = AM_LockedParameters::Stay;
    bool debugSwitches = false; // only the preset that every new instance starts with may set them
};
