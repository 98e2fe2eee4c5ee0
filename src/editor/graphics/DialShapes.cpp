/*
 * Draws the parts of a dial: a triangular pointer, a ring of ticks and an arc with a needle. All
 * three turn degrees into points with pointAt and derive their sizes from the rectangle at each
 * draw. Pointer and ticks offer their numbers as property rows, through which AM_Graphic reads,
 * writes and resets them; the arc keeps its eight numbers out of the rows and handles them itself
 * through findMember and a table for the shape editor.
 */
#include "editor/graphics/DialShapes.h"

#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/GraphicsOwner.h"
#include "foundation/Format.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float radians = std::numbers::pi_v<float> / 180;

/// The direction of an angle in degrees, 0 up, clockwise.
AM_Vec2 direction(float angle) {
    // y grows downwards, hence the minus: 0 degrees gives (0, -1), straight up, and 90 gives (1,
    // 0), to the right.
    return {std::sin(angle * radians), -std::cos(angle * radians)};
}

AM_Vec2 pointAt(AM_Vec2 centre, float angle, float distance) {
    const auto [x, y] = direction(angle);
    return {centre.x + distance * x, centre.y + distance * y};
}

/// A number from a skin as a count.
int count(float value, int maximum) {
    // NaN, zero and negative numbers give 0. The limit comes before the cast, because casting a
    // float beyond the range of int is undefined. 4.9 gives 4.
    return value > 0 ? static_cast<int>(std::min(value, static_cast<float>(maximum))) : 0;
}

} // namespace

// --- Rotating triangle

void AM_ShapeRotateTri::getGenericProperties(PropertyRows& rows) {
    // The rows hold addresses of members, so they must not outlive the shape. The fifth entry is
    // the value that a reset brings back and has to match the member's initial value in the class.
    rows.insert(rows.end(), {{"minAngle", &minAngle, -360, 360, -150, 1},
                             {"maxAngle", &maxAngle, -360, 360, 150, 1},
                             {"innerRadius", &innerRadius, 0, 100, 50, 1},
                             {"outerRadius", &outerRadius, 0, 100, 70, 1},
                             {"arrowAngle", &arrowAngle, 1, 120, 60, 1}});
}

std::vector<AM_Vec2> AM_ShapeRotateTri::getOutline(const AM_Rect& rect, float value, int maxPoints) {
    if (maxPoints < 3)
        return {};
    const float angle = minAngle + (maxAngle - minAngle) * value;
    const float percent = rect.width / 2 * 0.01f;
    const float tipRadius = percent * outerRadius, backRadius = percent * innerRadius;
    // The corners lie this far from the tip, so innerRadius sets the length of the sides and not
    // the place of the back edge. With a width of 100, value 0.5 and the initial numbers, the tip
    // is 35 above the centre, and each corner is 10 from it: 5 to the side and 8.66 lower.
    const float side = tipRadius - backRadius;
    const AM_Vec2 tip = pointAt(rect.getCentre(), angle, tipRadius);
    return {pointAt(tip, angle - arrowAngle / 2, -side), tip, pointAt(tip, angle + arrowAngle / 2, -side)};
}

void AM_ShapeRotateTri::draw(AM_Context& context, const AM_Rect& rect, float value, float, float, AM_Colour* colour,
                             AM_Colour*) {
    if (AM_Colour* const fill = colour ? colour : getColour(0)) {
        const auto points = getOutline(rect, value, 3);
        pushClipOfLowPlace(context, rect);
        context.setPaintColour(fill);
        context.fillPolygon(points.data(), 3);
        context.popClip();
    }
}

// --- Tick ring

AM_ShapeTickRing::AM_ShapeTickRing(GraphicsOwner* owner, int themeIndex) : AM_Shape(owner, themeIndex) {
    setName(AM_STD::formatText("Tick Ring #%d", getObjectId()));
}

void AM_ShapeTickRing::getGenericProperties(PropertyRows& rows) {
    rows.insert(rows.end(), {{"minAngle", &minAngle, -360, 360, -150, 1},
                             {"maxAngle", &maxAngle, -360, 360, 150, 1},
                             {"numTicks", &numTicks, 2, 100, 5, 1},
                             {"numDivs", &numDivs, 0, 10, 0, 1},
                             {"innerRadius", &innerRadius, 0, 100, 50, 1},
                             {"outerRadius", &outerRadius, 0, 100, 70, 1},
                             {"tickWidth", &tickWidth, 0.1f, 10, 2, 0.1f},
                             {"divWidth", &divWidth, 1, 100, 1, 1},
                             {"divLen", &divLen, 0, 100, 0, 1},
                             {"shape", &shape, 0, 1, 0, 1}});
}

std::vector<AM_Vec2> AM_ShapeTickRing::buildTickPolygon(AM_Vec2 centre, float angle, float outerRadius,
                                                        float innerRadius, float width, int form) {
    // A bar runs from here to outerRadius; a dot has its middle here, takes outerRadius as its own
    // radius and ignores the width.
    const AM_Vec2 inner = pointAt(centre, angle, innerRadius);
    if (form == Bar) {
        const AM_Vec2 outer = pointAt(centre, angle, outerRadius);
        return {pointAt(inner, angle + 90, width / 2), pointAt(inner, angle - 90, width / 2),
                pointAt(outer, angle - 90, width / 2), pointAt(outer, angle + 90, width / 2)};
    }
    if (form != Dot)
        return {};
    // Larger dots get more corners: a radius of 10 gives 20 of them, 18 degrees apart.
    std::vector<AM_Vec2> points(std::clamp(count(2 * outerRadius, 30), 5, 30));
    const float step = 360.f / static_cast<float>(points.size());
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = pointAt(inner, static_cast<float>(i) * step, outerRadius);
    return points;
}

void AM_ShapeTickRing::draw(AM_Context& context, const AM_Rect& rect, float, float, float, AM_Colour* colour,
                            AM_Colour*) {
    AM_Colour* const fill = colour ? colour : getColour(0);
    constexpr int mostTicks = 2000; // closer ones look like a band
    const int division = count(numDivs, mostTicks) + 1;
    // Steps from the first tick to the last: 5 ticks with 1 division give 4 * 2 = 8, so 9 ticks
    // are drawn, the main ones at even i. One tick gives 0 and stands at minAngle; no ticks give a
    // negative number, and nothing is drawn.
    const int last = std::min((count(numTicks, mostTicks) - 1) * division, mostTicks);
    if (!fill || last < 0)
        return;
    // The range is tested before the cast, so NaN and huge numbers end as -1, for which
    // buildTickPolygon has no points.
    const int form = shape > -1 && shape < 2 ? static_cast<int>(shape) : -1;
    const AM_Vec2 centre = rect.getCentre();
    const float percent = rect.width / 2 * 0.01f;
    pushClipOfLowPlace(context, rect);
    for (int i = 0; i <= last; ++i) {
        const float location = last ? static_cast<float>(i) / static_cast<float>(last) : 0;
        const bool isMain = i % division == 0;
        // divLen scales the outer radius, not the length: with radii of 50 and 70 and a divLen of
        // 80, a division ends at 56 and is 6 long where a main tick is 20.
        const auto points = buildTickPolygon(
            centre, minAngle + location * (maxAngle - minAngle), percent * outerRadius * (isMain ? 1 : divLen * 0.01f),
            percent * innerRadius, percent * tickWidth * (isMain ? 1 : divWidth * 0.01f), form);
        context.setColourFrom(fill, location);
        context.fillPolygon(points.data(), static_cast<int>(points.size()));
    }
    context.popClip();
    context.setPaintColour(fill);
}

// --- Arc

namespace {

/// What the shape editor calls a number of the arc, what it shows, and where a
/// skin keeps it.
struct ArcParameter {
    const char* name;
    const char* hint;
    const char* property; // "angles" or "radius"
    int id;
};
// The position is the index passed to adjustParameter, so the length has to stay equal to
// getParameterCount. Each hint formats exactly one float. Property and id must be known to
// findMember, as adjustParameter uses its answer without a check.
constexpr ArcParameter arcParameters[] = {
    {"AS0", "minAngleStart: %.2f", "angles", 0},  {"AE0", "minAngleArc: %.2f", "angles", 1},
    {"RI0", "minRadiusInner: %.2f", "radius", 0}, {"RO0", "minRadiusOuter: %.2f", "radius", 1},
    {"AS1", "maxAngleStart: %.2f", "angles", 2},  {"AE1", "maxAngleArc: %.2f", "angles", 3},
    {"RI1", "maxRadiusInner: %.2f", "radius", 2}, {"RO1", "maxRadiusOuter: %.2f", "radius", 3},
};

float between(float a, float b, float value) {
    return a + (b - a) * value;
}

} // namespace

AM_ShapeCirc::AM_ShapeCirc(GraphicsOwner* owner, int themeIndex) : AM_Shape(owner, themeIndex) {
    setName(AM_STD::formatText("Circ #%d", getObjectId()));
    takeDefaultColours();
}

void AM_ShapeCirc::takeDefaultColours() {
    if (getViewMan())
        for (int i = 0; i < getColourCount(); ++i)
            setColour(i, getViewMan()->findColour(AM_STD::formatText("defaultCirc%d", i + 1)));
}

void AM_ShapeCirc::resetProperties() {
    AM_Shape::resetProperties();
    // The segments are not among the generic rows, so resetting the rows leaves them as they are.
    segments[0] = atMinimum;
    segments[1] = atMaximum;
    takeDefaultColours();
}

float* AM_ShapeCirc::findMember(std::string_view name, int id) {
    if (id < 0 || id > 3)
        return nullptr;
    // Ids 0 and 1 belong to the minimum, 2 and 3 to the maximum: "radius" with id 3 is
    // segments[1].outerRadius.
    Segment& segment = segments[id / 2];
    if (name == "angles")
        return id % 2 ? &segment.arc : &segment.start;
    if (name == "radius")
        return id % 2 ? &segment.outerRadius : &segment.innerRadius;
    return nullptr;
}

void AM_ShapeCirc::writeGraphic(std::string& skin) {
    AM_Shape::writeGraphic(skin);
    PropertyWriter writer(skin, PropertyWriter::graphic, getName());
    for (const char* const name : {"angles", "radius"})
        for (int id = 0; id < 4; ++id)
            writer.write(name, *findMember(name, id), id);
}

bool AM_ShapeCirc::readProperty(std::string_view name, int id, std::string_view value) {
    float* const member = findMember(name, id);
    if (!member)
        return AM_Shape::readProperty(name, id, value);
    AM_STD::scanFloat(std::string(value).c_str(), member);
    return true;
}

const char* AM_ShapeCirc::getParameterName(int index) {
    return index >= 0 && index < std::ssize(arcParameters) ? arcParameters[index].name : "huh?";
}

void AM_ShapeCirc::adjustParameter(int index, float delta) {
    std::string text;
    if (index >= 0 && index < std::ssize(arcParameters)) {
        const auto& [name, hint, property, id] = arcParameters[index];
        float& member = *findMember(property, id);
        const Segment& segment = segments[id / 2];
        constexpr float radiusStep = 0.02f, maxRadius = 0.499f;
        if (std::string_view(property) == "angles") {
            const float limit = id % 2 ? 359 : 360;
            member = std::clamp(member + delta, -limit, limit);
        } else if (id % 2) {
            // Not std::clamp, whose lower limit must not exceed the upper one: a skin can set an
            // inner radius above 0.499, and then that one wins. Otherwise a delta of 1 takes 0.4
            // to 0.42.
            member = std::max(std::min(member + delta * radiusStep, maxRadius), segment.innerRadius);
        } else {
            member = std::min(std::max(member + delta * radiusStep, 0.f), segment.outerRadius);
        }
        text = AM_STD::formatText(hint, member);
    }
    showParameter("CircParam", text);
}

void AM_ShapeCirc::draw(AM_Context& context, const AM_Rect& rect, float value, float, float, AM_Colour*, AM_Colour*) {
    const auto& [from, to] = segments;
    const AM_Vec2 centre = rect.getCentre();
    const float size = std::min(rect.width, rect.height);
    const float inner = between(from.innerRadius, to.innerRadius, value) * size;
    const float outer = between(from.outerRadius, to.outerRadius, value) * size;
    const float start = between(from.start, to.start, value), end = start + between(from.arc, to.arc, value);

    const int half = value < 0.5f ? 0 : 1;
    // Runs from 0 to 1 within each half: value 0.75 gives half 1 and blend 0.5, midway between
    // colours 1 and 2.
    const float blend = 2 * (value - 0.5f * static_cast<float>(half));
    const AM_Colour* const upper = getColour(half + 1);
    // A missing colour is replaced by its neighbour; black remains when both are missing.
    const AM_Colour* const lower = getColour(half) ? getColour(half) : upper;
    if (lower && upper)
        context.setColour(
            between(lower->getRed(), upper->getRed(), blend), between(lower->getGreen(), upper->getGreen(), blend),
            between(lower->getBlue(), upper->getBlue(), blend), between(lower->getAlpha(), upper->getAlpha(), blend));
    else if (lower)
        context.setColour(lower->getRed(), lower->getGreen(), lower->getBlue(), lower->getAlpha());
    else
        context.setColour(0, 0, 0, 1);
    // A negative arc ends before its start, so the angles are put in order here. The needle below
    // still stands at `end`, whichever of the two is larger.
    context.fillArc(centre, inner, outer, std::min(start, end), std::max(start, end));

    if (AM_Colour* const needle = getColour(3)) {
        context.setPaintColour(needle);
        context.drawLine(pointAt(centre, end, inner), pointAt(centre, end, outer), 1);
    }
}
