#pragma once

#include "editor/graphics/Rect.h"

#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

/// Columns of a row in which something changes.
class ColumnSet {
public:
    void setSize(int columns) { words.resize(static_cast<size_t>(columns) / 64 + 1); }
    void add(int column) { words[static_cast<size_t>(column) / 64] |= uint64_t{1} << (column % 64); }

    /// Calls `visit` for every column from the left, and forgets them.
    template <class Visit> void take(Visit&& visit) {
        for (size_t i = 0; i < words.size(); ++i)
            for (; words[i]; words[i] &= words[i] - 1)
                visit(static_cast<int>(i) * 64 + std::countr_zero(words[i]));
    }

private:
    std::vector<uint64_t> words;
};

/// Works out row by row how much of each pixel a polygon covers: four lines a row, each with the exact lengths inside.
/// Between the edges the cover is constant, so only runs are handled there.
class PolygonFill {
public:
    /// Pixel coordinates. Edges that are not finite are left out.
    void begin() { edges.clear(), top = 1e30f, bottom = -1e30f; }
    void addPoint(AM_Vec2 point);
    void addEdge(AM_Vec2 from, AM_Vec2 to);
    float getTop() const { return top; }
    float getBottom() const { return bottom; }

    /// Calls `draw` (row, left, right, cover) from the left for every run that is covered; 4 is all of a pixel.
    template <class Draw> void sweep(int firstRow, int lastRow, int columns, Draw&& draw) {
        prepare(firstRow, lastRow, columns);
        for (int row = firstRow; row < lastRow; ++row) {
            for (int line = 0; line < 4; ++line)
                addLine((static_cast<float>(4 * row + line) + 0.5f) * 0.25f, columns);
            int whole = 0, done = 0; // lines that cover all of the pixel, columns drawn
            changed.take([&](int column) {
                if (whole > 0 && column > done)
                    draw(row, done, column, static_cast<float>(whole));
                whole += steps[column];
                if (column < columns && whole + partial[column] > 0)
                    draw(row, column, column + 1, static_cast<float>(whole) + partial[column]);
                steps[column] = 0;
                partial[column] = 0;
                done = column + 1;
            });
            if (whole > 0 && columns > done)
                draw(row, done, columns, static_cast<float>(whole));
        }
    }

    std::vector<AM_Vec2> points, outline; // of the stroke that is being filled

private:
    struct Edge {
        float x0, y0, x1, y1; // y0 < y1
        int direction;        // 1 down, -1 up
    };
    /// What the edges of one line do in a column.
    struct Crossing {
        float cover = 0;
        int winding = 0;
    };

    void prepare(int firstRow, int lastRow, int columns);
    void addLine(float y, int columns);

    std::vector<Edge> edges;
    float top = 0, bottom = 0;
    std::vector<const Edge*> active;
    size_t next = 0; // the first edge that has not begun

    std::vector<Crossing> crossings;
    ColumnSet crossed;
    // Of the row, by column
    std::vector<int> steps; // change of the number of lines that cover everything from here on
    std::vector<float> partial;
    ColumnSet changed;
};
