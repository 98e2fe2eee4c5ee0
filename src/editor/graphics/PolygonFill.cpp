/*
 * Turns a polygon's edges into the cover of pixels, one sampling line at a time. Edges are
 * collected first, `prepare` then sorts them, and `sweep` calls `addLine` with rising y, which
 * leaves its results in `steps` and `partial` for `sweep` to read and reset after each row.
 */
#include "editor/graphics/PolygonFill.h"

#include <algorithm>
#include <cmath>
#include <tuple>

static bool isFinite(AM_Vec2 point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

// Just widens the range of `getTop` and `getBottom`; edges don't.
void PolygonFill::addPoint(AM_Vec2 point) {
    if (!isFinite(point))
        return;
    top = std::min(top, point.y);
    bottom = std::max(bottom, point.y);
}

void PolygonFill::addEdge(AM_Vec2 from, AM_Vec2 to) {
    // A level edge crosses no line and would make `addLine` divide by zero.
    if (from.y == to.y || !isFinite(from) || !isFinite(to))
        return;
    if (from.y < to.y)
        edges.push_back({from.x, from.y, to.x, to.y, 1});
    else
        edges.push_back({to.x, to.y, from.x, from.y, -1});
}

void PolygonFill::prepare(int firstRow, int lastRow, int columns) {
    const auto first = static_cast<float>(firstRow), last = static_cast<float>(lastRow),
               right = static_cast<float>(columns);
    // Edges to the left stay, as they decide the winding at column 0.
    std::erase_if(edges, [&](const Edge& edge) {
        return edge.y1 < first || edge.y0 > last || (edge.x0 >= right && edge.x1 >= right);
    });
    // A complete order: sums must not depend on which edges were left out.
    std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) {
        return std::tie(a.y0, a.y1, a.x0, a.x1, a.direction) < std::tie(b.y0, b.y1, b.x0, b.x1, b.direction);
    });
    // Its pointers went stale when the edges were moved.
    active.clear();
    next = 0;
    // One more than the columns, for `steps[column + 1]` at the last one.
    const auto size = static_cast<size_t>(columns) + 1;
    if (crossings.size() < size) {
        crossings.resize(size);
        steps.resize(size);
        partial.resize(size);
        crossed.setSize(columns);
        changed.setSize(columns);
    }
}

void PolygonFill::addLine(float y, int columns) {
    for (; next < edges.size() && edges[next].y0 < y; ++next)
        active.push_back(&edges[next]);
    int winding = 0;
    size_t kept = 0;
    for (const Edge* const edge : active) {
        // An edge counts for y0 < y <= y1, so where two meet end to end on a line, one counts.
        if (edge->y1 < y)
            continue;
        active[kept++] = edge;
        const double part = (double{y} - edge->y0) / (double{edge->y1} - edge->y0);
        const double x = edge->x0 + part * (double{edge->x1} - edge->x0);
        if (x < 0) {
            winding += edge->direction;
        } else if (x < columns) {
            const int column = static_cast<int>(x);
            Crossing& crossing = crossings[static_cast<size_t>(column)];
            // The share of the pixel right of the crossing: 0.75 for x = 10.25.
            crossing.cover += (1 - static_cast<float>(x - column)) * static_cast<float>(edge->direction);
            crossing.winding += edge->direction;
            crossed.add(column);
        }
    }
    active.resize(kept);

    if (winding != 0) {
        ++steps[0];
        changed.add(0);
    }
    crossed.take([&](int column) {
        Crossing& crossing = crossings[static_cast<size_t>(column)];
        // Edges at 10.25 down and 12.5 up give 0.75 in column 10, a whole column 11 and |1 - 0.5|
        // = 0.5 in column 12. Overlaps count once, hence the limit of 1.
        partial[column] += std::min(std::fabs(static_cast<float>(winding) + crossing.cover), 1.f);
        steps[column] -= winding != 0;
        winding += crossing.winding;
        steps[column + 1] += winding != 0;
        changed.add(column);
        changed.add(column + 1);
        crossing = {};
    });
}
