/*
 * Draws lines, arcs, rectangles and polygons in the current colour. Rectangles filled or framed in
 * whole pixels, and full discs below a size limit, are drawn through fillRow. Lines and other arcs
 * go to the Rasteriser, whose covers smooth their edges. Polygons and paths go through `fill`,
 * which also handles gradients and shaders. Outlines of rectangles, round rectangles and circles
 * become a polyline, whose stroke is itself filled as a polygon. Both fillers are made on first
 * use and kept for later shapes.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/PixelMath.h"
#include "editor/graphics/PolygonFill.h"
#include "editor/graphics/Rasteriser.h"
#include "editor/graphics/VectorMath.h"

#include <agg_ellipse_bresenham.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

Rasteriser& AM_Context::getRasteriser() {
    if (!rasteriser)
        rasteriser = std::make_unique<Rasteriser>();
    // `begin` runs on every request with the current size, so ask for the rasteriser once per
    // shape, before adding its polygons.
    rasteriser->begin(width, height);
    return *rasteriser;
}

// Unlike getRasteriser, this doesn't begin a shape: drawPolyline first uses the object's buffers,
// and `fill` calls `begin` later.
PolygonFill& AM_Context::getPolygonFill() {
    if (!polygonFill)
        polygonFill = std::make_unique<PolygonFill>();
    return *polygonFill;
}

// --- Whole pixels

void AM_Context::fillRow(int y, int left, int right, const ColourBytes& bytes) {
    // `right` is the first column no longer filled. Both ends are cut to the clip before the row
    // is addressed, so callers may pass columns and rows outside it.
    left = std::max(left, clip.left);
    right = std::min(right, clip.right);
    if (y < clip.top || y >= clip.bottom || left >= right)
        return;
    AM_Pixel* const row = &pixels[index(0, y)];
    // An opaque colour hides what was there, so it can be written without blending.
    if (bytes.alpha == 255)
        fillPixels(row + left, row + right, bytes.getOpaquePixel());
    else
        for (AM_Pixel* pixel = row + left; pixel < row + right; ++pixel)
            blendColour(*pixel, bytes, 255);
}

/// A point this close to the next pixel is there, but for a rounding error.
static constexpr float roundingError = 0.001f;

void AM_Context::fillRect(const AM_Rect& rect) {
    if (rect.isEmpty())
        return;
    const auto [left, top, right, bottom] = toPixels(rect).getCorners();
    const int firstColumn = toPixelIndex(left + roundingError), firstRow = toPixelIndex(top + roundingError);
    // Even a thin rectangle gets a column and a row: from 3.2 to 3.6 both edges fall into column
    // 3, and the end becomes 4.
    const int endColumn = std::max(toPixelIndex(right + roundingError), firstColumn + 1);
    const int endRow = std::min(std::max(toPixelIndex(bottom + roundingError), firstRow + 1), clip.bottom);
    const ColourBytes bytes(colour);
    // Rows are cut to the clip here, so a huge rectangle doesn't loop over rows that can't be
    // seen; fillRow cuts the columns.
    for (int y = std::max(firstRow, clip.top); y < endRow; ++y)
        fillRow(y, firstColumn, endColumn, bytes);
}

void AM_Context::frameRect(const AM_Rect& rect) {
    const auto [left, top, right, bottom] = toPixels(rect).getCorners();
    const int x1 = toPixelIndex(left + roundingError), y1 = toPixelIndex(top + roundingError);
    const int x2 = toPixelIndex(right + roundingError), y2 = toPixelIndex(bottom + roundingError);
    const ColourBytes bytes(colour);
    // The four sides share the corners out, so that a translucent colour isn't blended twice
    // there. With x1 = 2 and x2 = 5, the top takes columns 2 to 4 and the bottom 3 to 5; the right
    // side takes the upper right corner, the left side the lower left. Unlike in fillRect, column
    // x2 and row y2 are part of the shape.
    fillRow(y1, x1, x2, bytes);
    fillRow(y2, x1 + 1, x2 + 1, bytes);
    // Starts a row above the clip because the left side is drawn at y + 1.
    for (int y = std::max(y1, clip.top - 1); y < std::min(y2, clip.bottom); ++y) {
        fillRow(y, x2, x2 + 1, bytes);
        fillRow(y + 1, x1, x1 + 1, bytes);
    }
}

// --- Smooth edges

static void fillShape(Rasteriser& shape, AM_Pixel* pixels, int width, const PixelBox& clip,
                      const AM_ColourValue& colour) {
    const ColourBytes bytes(colour);
    shape.sweep(clip, [&](int x, int y, int length, const uint8_t* covers) {
        AM_Pixel* const run = pixels + static_cast<size_t>(y) * static_cast<size_t>(width) + x;
        for (int i = 0; i < length; ++i)
            blendColour(run[i], bytes, covers[i]);
    });
}

void AM_Context::drawLine(AM_Vec2 from, AM_Vec2 to, float lineWidth) {
    const AM_Vec2 start = toPixels(from), end = toPixels(to);
    const AM_Vec2 along = AM_VectorMath::normalize(end - start);
    // Points across the line, half its width long. The width needs `scale` here, since toPixels
    // converts just the end points.
    const AM_Vec2 side = AM_Vec2{-along.y, along.x} * (lineWidth * scale / 2);
    const AM_Vec2 corners[] = {start + side, end + side, end - side, start - side};
    if (!pixels)
        return;
    Rasteriser& shape = getRasteriser();
    shape.addPolygon(corners, 4);
    fillShape(shape, pixels.get(), width, clip, colour);
}

// Angles are in degrees, from 0 at the top through 90 at the right. A full turn without a hole
// takes the quicker way in whole pixels, if it is small enough.
void AM_Context::fillArc(AM_Vec2 centre, float innerRadius, float outerRadius, float startAngle, float endAngle) {
    const AM_Vec2 middle = toPixels(centre);
    const float inner = innerRadius * scale, outer = outerRadius * scale;
    float span = endAngle - startAngle;
    if (!pixels || !std::isfinite(span) || !std::isfinite(startAngle))
        return;
    span = std::clamp(span, -360.f, 360.f);

    constexpr float largestDisc = 800; // the interpolator counts to the cube of the radius
    if (inner == 0 && std::fabs(span) >= 359.6f && outer >= 0 && outer < largestDisc) {
        const int x = toPixelIndex(middle.x), y = toPixelIndex(middle.y), radius = static_cast<int>(outer);
        const ColourBytes bytes(colour);
        agg::ellipse_bresenham_interpolator step(radius, radius);
        // Walks a quarter of the circle from the top to the middle row and mirrors it. A radius of
        // 0 skips the loop and leaves one pixel.
        int dx = 0, dy = -radius;
        while (dy < 0) {
            const int rowX = dx, rowY = dy;
            dx += step.dx();
            dy += step.dy();
            ++step;
            // Several steps can stay in one row while it widens. It is drawn once, when the walk
            // leaves it, so a translucent colour isn't blended twice.
            if (dy == rowY)
                continue;
            fillRow(y + rowY, x - rowX, x + rowX + 1, bytes);
            fillRow(y - rowY, x - rowX, x + rowX + 1, bytes);
        }
        // The middle row is its own mirror image, so it is drawn apart from the loop.
        fillRow(y, x - dx, x + dx + 1, bytes);
        return;
    }

    constexpr int maxSegments = 180; // one for every two degrees
    AM_Vec2 points[2 * (maxSegments + 1)];
    const auto pointAt = [&](float angle, float radius) {
        const float radians = angle * (std::numbers::pi_v<float> / 180);
        return AM_Vec2{middle.x + std::sin(radians) * radius, middle.y - std::cos(radians) * radius};
    };
    // The span was limited to 360 degrees above, so there are at most 180 segments and `points`
    // can't overflow.
    const int segments = static_cast<int>(std::fabs(span) * 0.5f);
    int count = 0;
    if (segments == 0) {
        points[count++] = pointAt(startAngle, inner);
        points[count++] = pointAt(startAngle, outer);
        points[count++] = pointAt(startAngle + span, inner);
    } else {
        // The outer edge fills the array from the front and the inner one from the back, so the
        // outline runs out along one and returns along the other. A span of 90 has 45 segments:
        // outer points 0 to 45, inner ones 91 down to 46.
        for (int i = 0; i <= segments; ++i, ++count) {
            const float angle = startAngle + span * static_cast<float>(i) / static_cast<float>(segments);
            points[i] = pointAt(angle, outer);
            points[2 * segments + 1 - i] = pointAt(angle, inner);
        }
        count *= 2;
    }
    Rasteriser& shape = getRasteriser();
    shape.addPolygon(points, count);
    fillShape(shape, pixels.get(), width, clip, colour);
}

// --- Polygons and strokes

void AM_Context::fill(const AM_Vec2* points, int count, PathShader* shader, const PixelBox& limits) {
    if (!pixels)
        return;
    PolygonFill& polygon = getPolygonFill();
    polygon.begin();
    for (int i = 0, first = 0; i < count; ++i) {
        // A separator ends an outline, and the last point before it is joined to that outline's
        // first: A, B, C, separator, D, E, F gives the closing edges C to A and F to D.
        if (points[i] == k_PathSeparator) {
            first = i + 1;
            continue;
        }
        const bool isLast = i + 1 == count || points[i + 1] == k_PathSeparator;
        const AM_Vec2 point = toPixels(points[i]);
        polygon.addPoint(point);
        polygon.addEdge(point, toPixels(points[isLast ? first : i + 1]));
    }

    const float top = polygon.getTop(), shapeHeight = polygon.getBottom() - top;
    const int firstRow = std::max(toPixelIndex(top), limits.top);
    // Negating twice rounds up, so a bottom of 7.2 gives 8 and row 7 is still filled.
    const int endRow = std::min(-toPixelIndex(-polygon.getBottom()), limits.bottom);
    if (firstRow >= endRow || limits.left >= limits.right)
        return;
    AM_ColourValue rowColour = colour;
    int colouredRow = -1;
    polygon.sweep(firstRow, endRow, limits.right, [&](int row, int left, int right, float cover) {
        // The gradient runs over the height of the whole shape, not of its visible part, so
        // clipping doesn't shift it. A row can come in several runs, so its colour is kept until
        // the row changes.
        if (gradient && colouredRow != row) {
            rowColour = gradient->getValueAt((static_cast<float>(row) - top) / shapeHeight);
            colouredRow = row;
        }
        // A cover of 4 with alpha 1 gives 255, a cover of 2 gives 127.5.
        const float amount = cover * 63.75f * rowColour.alpha;
        // `sweep` is given the right limit but not the left one, so runs are cut here.
        left = std::max(left, limits.left);
        if (!(amount >= 1) || left >= right)
            return;
        const auto getSource = [amount](const AM_ColourValue& shown) {
            const uint8_t alpha = toByte(amount);
            // Colours are multiplied by the amount and capped at alpha, as the surface stores
            // them.
            const auto channel = [&](float value) { return std::min(toByte(value * amount), alpha); };
            return AM_Pixel{channel(shown.red), channel(shown.green), channel(shown.blue), alpha};
        };
        AM_Pixel* const line = &pixels[index(0, row)];
        if (shader) {
            for (int x = left; x < right; ++x) {
                // Each pixel starts from the row's colour, so changes by the shader don't carry
                // over. Its alpha has no effect, because `amount` was worked out before.
                AM_ColourValue shaded = rowColour;
                // The shader gets the pixel's centre, relative to the origin.
                shader->shade({static_cast<float>(x) - originX + 0.5f, static_cast<float>(row) - originY + 0.5f},
                              shaded);
                blendPixel(line[x], getSource(shaded));
            }
            return;
        }
        const AM_Pixel source = getSource(rowColour);
        if (source.alpha == 255)
            fillPixels(line + left, line + right, source);
        else
            for (int x = left; x < right; ++x)
                blendPixel(line[x], source);
    });
}

void AM_Context::fillPolygon(const AM_Vec2* points, int count, PathShader* shader) {
    fill(points, count, shader, clip);
}

void AM_Context::fillPath(const AM_Vec2* points, int count, PathShader* shader) {
    // Limited by the surface alone: unlike fillPolygon, this ignores the clip.
    fill(points, count, shader, getSurface());
}

void AM_Context::drawPolyline(const AM_Vec2* points, int count, float lineWidth, bool closed) {
    if (!pixels || count < 2)
        return;
    // The filler's own buffers are reused, which saves allocations. `outline` is still read while
    // `fill` runs on the same object, so `PolygonFill::begin` must leave it alone.
    PolygonFill& scratch = getPolygonFill();
    std::vector<AM_Vec2>& line = scratch.points;
    line.assign(points, points + count);
    // A closed line returns to its first point, unless the caller already repeated it.
    if (closed && line.back() != line.front())
        line.push_back(line.front());
    // Works on the copy, so the caller's points stay unchanged. The vector keeps its length; just
    // the first `kept` points count.
    const int kept = AM_VectorMath::simplifyPath(line.data(), static_cast<int>(line.size()), 0.3f, 0.05f);
    // The width isn't scaled here, since `fill` converts the finished outline to pixels.
    AM_VectorMath::strokeOutline(line.data(), kept, lineWidth / 2, scratch.outline);
    fillPolygon(scratch.outline.data(), static_cast<int>(scratch.outline.size()));
}

void AM_Context::drawRect(const AM_Rect& rect, float lineWidth) {
    const auto [left, top, right, bottom] = rect.getCorners();
    const AM_Vec2 corners[] = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
    drawPolyline(corners, 4, lineWidth, true);
}

static constexpr int k_CornerSteps = 6;
using RoundRect = std::array<AM_Vec2, 4 * (k_CornerSteps + 1)>;

static RoundRect getRoundRect(const AM_Rect& rect, float radius) {
    // The radius is at most half of either side, so that corners can't overlap: 40 by 20 with
    // radius 15 gets 10. It doesn't go below 0 either.
    const float r = std::max(std::min({radius, rect.width / 2, rect.height / 2}), 0.f);
    const float left = rect.x + r, top = rect.y + r, right = rect.x + rect.width - r, bottom = rect.y + rect.height - r;
    RoundRect points;
    for (int i = 0; i <= k_CornerSteps; ++i) {
        const float angle = static_cast<float>(i) * (std::numbers::pi_v<float> / 2) / k_CornerSteps;
        const float u = r * std::sin(angle), v = r * std::cos(angle);
        // Each corner owns 7 points in a row, so one angle fills places i, i + 7, i + 14 and i +
        // 21. The outline begins at the left end of the upper left corner and goes on to the upper
        // right.
        AM_Vec2* const point = &points[i];
        point[0] = {left - v, top - u};
        point[k_CornerSteps + 1] = {right + u, top - v};
        point[2 * (k_CornerSteps + 1)] = {right + v, bottom + u};
        point[3 * (k_CornerSteps + 1)] = {left - u, bottom + v};
    }
    return points;
}

void AM_Context::fillRoundRect(const AM_Rect& rect, float radius) {
    const RoundRect points = getRoundRect(rect, radius);
    fillPolygon(points.data(), static_cast<int>(points.size()));
}

void AM_Context::drawRoundRect(const AM_Rect& rect, float radius, float lineWidth) {
    const RoundRect points = getRoundRect(rect, radius);
    drawPolyline(points.data(), static_cast<int>(points.size()), lineWidth, true);
}

void AM_Context::drawCircle(AM_Vec2 centre, float radius, float lineWidth) {
    constexpr int maxSteps = 64; // of a quarter
    AM_Vec2 points[4 * maxSteps];
    // Larger circles get more points: a radius of 10.7 has 10 steps per quarter, 40 points in all.
    // Up to a radius of 1, four points remain.
    const int steps = radius > 1 ? static_cast<int>(std::min<float>(radius, maxSteps)) : 1;
    // Stops before the end of the quarter, because that point is the first of the next one. The
    // closed polyline joins the last quarter to the first.
    for (int i = 0; i < steps; ++i) {
        const float angle = static_cast<float>(i) * (std::numbers::pi_v<float> / 2) / static_cast<float>(steps);
        const float u = radius * std::sin(angle), v = radius * std::cos(angle);
        points[i] = {centre.x + u, centre.y + v};
        points[steps + i] = {centre.x + v, centre.y - u};
        points[2 * steps + i] = {centre.x - u, centre.y - v};
        points[3 * steps + i] = {centre.x - v, centre.y + u};
    }
    drawPolyline(points, 4 * steps, lineWidth, true);
}
