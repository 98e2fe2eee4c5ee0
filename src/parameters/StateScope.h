#pragma once

/// Which part of an engine's state a text holds, or is read into.
struct AM_StateScope {
    int module = 0;               // the object index of one module, with the modules in it; 0: all
    bool instanceSettings = true; // also what belongs to this instance alone, as its channel layout
};
