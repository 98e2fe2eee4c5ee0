#pragma once

#include "editor/graphics/Context.h"

#include <agg_rasterizer_scanline_aa.h>
#include <agg_scanline_u.h>

#include <algorithm>
#include <cmath>

/// Finds out how much of each pixel a shape covers.
class Rasteriser {
public:
    /// Shapes are cut at the surface, not at the clip: what is repainted in part must give the same pixels.
    void begin(int width, int height) {
        rasteriser.reset();
        rasteriser.clip_box(0, 0, width, height);
    }

    void addPolygon(const AM_Vec2* points, int count) {
        for (int i = 0; i < count; ++i)
            if (!std::isfinite(points[i].x) || !std::isfinite(points[i].y))
                return;
        for (int i = 0; i < count; ++i)
            if (i == 0)
                rasteriser.move_to_d(points[i].x, points[i].y);
            else
                rasteriser.line_to_d(points[i].x, points[i].y);
    }
    template <class Source> void addPath(Source& source) { rasteriser.add_path(source); }

    /// Calls `draw` (x, y, length, covers) for every run inside the box.
    template <class Draw> void sweep(const PixelBox& box, Draw&& draw) {
        if (box.isEmpty() || !rasteriser.rewind_scanlines())
            return;
        scanline.reset(rasteriser.min_x(), rasteriser.max_x());
        while (rasteriser.sweep_scanline(scanline)) {
            const int y = scanline.y();
            if (y < box.top || y >= box.bottom)
                continue;
            auto span = scanline.begin();
            for (unsigned i = scanline.num_spans(); i > 0; --i, ++span) {
                const int left = std::max<int>(span->x, box.left);
                const int right = std::min<int>(span->x + span->len, box.right);
                if (left < right)
                    draw(left, y, right - left, span->covers + (left - span->x));
            }
        }
    }

private:
    agg::rasterizer_scanline_aa<agg::rasterizer_sl_clip_dbl> rasteriser;
    agg::scanline_u8 scanline;
};
