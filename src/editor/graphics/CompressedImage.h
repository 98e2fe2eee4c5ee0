#pragma once

#include "editor/graphics/ColourValue.h"

#include <vector>

class AM_Context;

/// A drawing without its transparent pixels: much smaller where a thin line crosses a large area. It is made on one
/// thread and drawn on another, never at the same time.
class AM_ViewCompressedImageData {
public:
    void clear();
    void compressFrom(const AM_Context& context);            // adds to what is there
    void drawInto(AM_Context& context, int x, int y);        // replaces what was there
    void blendInto(AM_Context& context, int x, int y) const; // lies over it, inside the clip

    bool isDrawn() const { return drawn; } // since the last `clear`

private:
    struct Run {
        int x, row, length;
    };
    std::vector<Run> runs;
    std::vector<AM_Pixel> pixels; // of all runs
    bool drawn = false;
};
