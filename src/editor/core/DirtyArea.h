#pragma once

#include "editor/graphics/Rect.h"

#include <array>

/// What has to be painted: up to eight rectangles. Those whose union costs little become one.
class DirtyArea {
public:
    void add(AM_Rect rect);
    bool isEmpty() const;
    /// What painting makes dirty in turn belongs to the next time. Slots without an area hold nothing.
    std::array<AM_Rect, 8> take();
    void clear() { rects = {}; }

private:
    std::array<AM_Rect, 8> rects{};
};
