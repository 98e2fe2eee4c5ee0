/*
 * Draws rectangles with round corners, shadows or captions and a star, and links their numbers to
 * skins and edit mode. A shape lists its fields in getMembers, and the shared methods adjust,
 * write, read and reset them through the pointers in those rows. The draw methods turn the numbers
 * into pixels for the given rectangle and pass outlines to fill and stroke. Border lines run along
 * the middle of the border, hence the insets by half its width.
 */
#include "editor/graphics/PanelShapes.h"

#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/GraphicsOwner.h"
#include "foundation/Format.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

AM_Rect inset(const AM_Rect& rect, float distance) {
    return {rect.x + distance, rect.y + distance, rect.width - 2 * distance, rect.height - 2 * distance};
}

// Without a colour nothing is painted.

void fill(AM_Context& context, const std::vector<AM_Vec2>& points, const AM_Colour* colour) {
    if (!colour)
        return;
    context.setPaintColour(colour);
    context.fillPolygon(points.data(), static_cast<int>(points.size()));
}

void stroke(AM_Context& context, const std::vector<AM_Vec2>& points, float width, const AM_Colour* colour,
            bool closed = true) {
    if (!colour)
        return;
    context.setPaintColour(colour);
    context.drawPolyline(points.data(), static_cast<int>(points.size()), width, closed);
}

/// A number from a skin inside the limits that the editor keeps; what is no
/// number counts as the lower one.
float bounded(float value, float minimum, float maximum) {
    // The outer max lets the minimum win when maximum lies below it, as with a negative width.
    return value > minimum ? std::max(std::min(value, maximum), minimum) : minimum;
}

} // namespace

// --- Numbers of all panel shapes

int AM_PanelShape::getParameterCount() {
    return static_cast<int>(getMembers().size());
}

const char* AM_PanelShape::getParameterName(int index) {
    const PropertyRows members = getMembers();
    return index >= 0 && index < std::ssize(members) ? members[index].name : "huh?";
}

void AM_PanelShape::adjustParameter(int index, float delta) {
    // The rows are built anew on each call but point at the shape's fields, so adjust changes the
    // shape itself.
    const PropertyRows members = getMembers();
    std::string text;
    if (index >= 0 && index < std::ssize(members)) {
        members[index].adjust(delta);
        text = AM_STD::formatText("%s: %.2f", getParameterName(index), members[index].getValue());
    }
    // An index outside the rows changes nothing and shows an empty text.
    showParameter("RRParam", text);
}

void AM_PanelShape::writeGraphic(std::string& skin) {
    AM_Shape::writeGraphic(skin);
    PropertyWriter writer(skin, PropertyWriter::graphic, getName());
    for (const auto& member : getMembers())
        writer.write(member.name, member.getText());
}

bool AM_PanelShape::readProperty(std::string_view name, int id, std::string_view value) {
    const bool isKnown = AM_Shape::readProperty(name, id, value);
    // The rows are tried even when the base class knew the name. The :: reaches the free function,
    // which the method of the same name hides.
    return ::readProperty(getMembers(), name, value) || isKnown;
}

void AM_PanelShape::resetProperties() {
    AM_Shape::resetProperties();
    for (const auto& member : getMembers())
        member.reset();
}

// --- Rectangles

PropertyRows AM_PanelRect::getMembers() {
    return {{"border", &border, 0, 1, 0.1f, 0.01f}, {"radius", &radius, 0, 1, 0.1f, 0.01f}};
}

float AM_PanelRect::getBorder(const AM_Rect& rect) const {
    // A border of 0.1 is 2.5 pixels. At half the shorter side, the limit, opposite borders meet.
    return bounded(border * 25, 0, std::min(rect.width, rect.height) / 2);
}

float AM_PanelRect::getRadius(const AM_Rect& rect) const {
    // A radius of 0.5 is 50 pixels, but only 10 on a rectangle of 100 by 20.
    return bounded(radius * 100, 0, std::min(rect.width, rect.height) / 2);
}

AM_RoundRect::AM_RoundRect(GraphicsOwner* owner, int themeIndex) : AM_PanelRect(owner, themeIndex) {
    setName(AM_STD::formatText("Rounded Rect #%d", getObjectId()));
}

void AM_RoundRect::draw(AM_Context& context, const AM_Rect& rect, float, float, float, AM_Colour* colour,
                        AM_Colour* secondColour) {
    AM_Colour* const fillColour = colour ? colour : getColour(0);
    AM_Colour* const borderColour = secondColour ? secondColour : getColour(1);
    const float width = getBorder(rect), corner = getRadius(rect);
    if (corner >= 1) {
        // With a border of 4 and a radius of 10 the outline lies 2 inside and has a radius of 8,
        // so the outer edge of the stroke gets the 10.
        const auto outline = buildRoundRectOutline(inset(rect, width / 2), corner - width / 2);
        fill(context, outline, fillColour);
        stroke(context, outline, width, borderColour);
        return;
    }
    if (fillColour) {
        context.setPaintColour(fillColour);
        // The fill begins where the full border ends, so it doesn't show through a translucent
        // border.
        context.fillRect(inset(rect, width));
    }
    if (borderColour) {
        context.setPaintColour(borderColour);
        context.drawRect(inset(rect, width / 2), width);
    }
}

// --- Rectangle with a shadow

AM_LolliRect::AM_LolliRect(GraphicsOwner* owner, int themeIndex) : AM_PanelRect(owner, themeIndex) {
    setName(AM_STD::formatText("Lolli Rect #%d", getObjectId()));
}

PropertyRows AM_LolliRect::getMembers() {
    PropertyRows rows = AM_PanelRect::getMembers();
    rows.insert(rows.end(),
                {{"shadowSize", &shadowSize, 0, 1, 0, 0.01f}, {"shadowAlpha", &shadowAlpha, 0, 1, 1, 0.01f}});
    return rows;
}

void AM_LolliRect::draw(AM_Context& context, const AM_Rect& rect, float, float, float, AM_Colour*, AM_Colour*) {
    const float shorterSide = std::min(rect.width, rect.height);
    // Whole pixels, such as 4 for a shadowSize of 0.45, and less than the shorter side, so that
    // some of the body remains.
    const float shadow = shorterSide >= 16 ? std::floor(bounded(shadowSize * 10, 0, shorterSide - 1)) : 0;
    const AM_Rect body{rect.x, rect.y, rect.width - shadow,
                       rect.height - shadow}; // the shadow falls to the lower right
    const float width = getBorder(body), corner = getRadius(body);

    if (const AM_Colour* const colour = getColour(2); colour && shadow > 0) {
        constexpr float visible = 0.5f / 255, fade = 0.707f;
        // Layers grow by a pixel on each side and get fainter. The first is the body moved by the
        // shadow and shrunk by half of it: in a width of 100 with a shadow of 10 it reaches from
        // 15 to 95, and the fifth and last from 11 to 99, still inside rect.
        AM_Rect layer{rect.x + 1.5f * shadow, rect.y + 1.5f * shadow, body.width - shadow, body.height - shadow};
        float layerRadius = corner, alpha = shadowAlpha;
        // The first round runs in any case, as a shadow of 1 or 2 pixels gets no second one.
        // Layers end early when their alpha is below half a step of 8 bits.
        for (int i = 0; i == 0 || (static_cast<float>(i) < shadow / 2 && alpha > visible); ++i) {
            context.setColour(colour->getRed(), colour->getGreen(), colour->getBlue(), alpha);
            if (layer.width > 0 && layer.height > 0) {
                const auto outline = buildRoundRectOutline(layer, layerRadius);
                context.fillPolygon(outline.data(), static_cast<int>(outline.size()));
            }
            layer = inset(layer, -1);
            layerRadius = corner + 1;
            // Two layers halve the alpha: 0.707 * 0.707 is about 0.5.
            alpha *= fade;
        }
    }

    const auto outline = buildRoundRectOutline(inset(body, width / 2), corner - width / 2);
    fill(context, outline, getColour(0));
    stroke(context, outline, width, getColour(1));
}

// --- Rectangle with a caption

AM_CaptionRect::AM_CaptionRect(GraphicsOwner* owner, int themeIndex) : AM_PanelRect(owner, themeIndex) {
    setName(AM_STD::formatText("Captioned Rect #%d", getObjectId()));
}

PropertyRows AM_CaptionRect::getMembers() {
    PropertyRows rows = AM_PanelRect::getMembers();
    rows.push_back({"caption", &caption, 5, 100, 12, 1});
    return rows;
}

void AM_CaptionRect::draw(AM_Context& context, const AM_Rect& rect, float, float, float, AM_Colour* colour,
                          AM_Colour* secondColour) {
    AM_Colour* const body = colour ? colour : getColour(0);
    AM_Colour* const band = secondColour ? secondColour : getColour(1);
    // This radius belongs to the middle of the border already, so drawRound doesn't reduce it
    // again.
    const float width = getBorder(rect), corner = getRadius(rect) - width / 2;
    if (corner >= 2)
        drawRound(context, inset(rect, width / 2), corner, width, body, band);
    else
        drawSquare(context, rect, width, body, band);
}

void AM_CaptionRect::drawRound(AM_Context& context, const AM_Rect& rect, float corner, float width, AM_Colour* body,
                               AM_Colour* band) const {
    const auto outline = buildRoundRectOutline(rect, corner);
    const size_t half = outline.size() / 2; // the upper half comes first
    // The caption counts from the top of the outline, the band from the end of the upper corners:
    // a caption of 12 with corners of 5 leaves 7. At least one pixel remains when the corners are
    // higher than the caption.
    const float bandHeight =
        std::max(std::min(caption - corner, rect.height - 2 * corner), 1.f); // ends above the corners
    const AM_Vec2 left{outline[0].x, outline[0].y + bandHeight}, right{outline[half - 1].x, left.y};
    std::vector<AM_Vec2> upper(outline.begin(), outline.begin() + half), lower{left, right};
    // Both polygons follow the outline's direction, so the upper one goes back from right to left;
    // otherwise their edges would cross.
    upper.insert(upper.end(), {right, left});
    lower.insert(lower.end(), outline.begin() + half, outline.end());
    fill(context, upper, band);
    fill(context, lower, body);

    AM_Colour* const upperLeft = getColour(2);
    AM_Colour* const lowerRight = getColour(3);
    // One colour missing means a single border in the upper left one, or none if that is null.
    if (!upperLeft || !lowerRight)
        return stroke(context, outline, width, upperLeft);

    // The halves meet in the middle of the lower left and the upper right corner.
    std::vector<AM_Vec2> points(outline);
    // An eighth of the points is half a corner. With 32 points the last 4 come first, so index 0
    // is the middle of the lower left corner and index 16 that of the upper right.
    std::rotate(points.begin(), points.end() - outline.size() / 8, points.end());
    // Lets the second line end where the first begins; both contain the point at half.
    points.push_back(points.front());
    stroke(context, {points.begin(), points.begin() + half + 1}, width, upperLeft, false);
    stroke(context, {points.begin() + half, points.end()}, width, lowerRight, false);
}

void AM_CaptionRect::drawSquare(AM_Context& context, const AM_Rect& rect, float width, AM_Colour* body,
                                AM_Colour* band) const {
    const AM_Rect inner = inset(rect, width);
    // An inner height of 25 with a caption of 12 leaves 13 for the body; at 12 or less everything
    // is band.
    const float bandHeight = std::min(caption, inner.height);
    if (band) {
        context.setPaintColour(band);
        context.fillRect({inner.x, inner.y, inner.width, bandHeight});
    }
    if (body && inner.height > bandHeight) {
        context.setPaintColour(body);
        context.fillRect({inner.x, inner.y + bandHeight, inner.width, inner.height - bandHeight});
    }

    AM_Colour* const upperLeft = getColour(2);
    AM_Colour* const lowerRight = getColour(3);
    if (!upperLeft)
        return;
    const AM_Rect middle = inset(rect, width / 2);
    context.setPaintColour(upperLeft);
    if (!lowerRight)
        return context.drawRect(middle, width);
    // Two open lines of three points share both ends and so close the border.
    const AM_Vec2 bottomLeft{middle.x, middle.y + middle.height}, topRight{middle.x + middle.width, middle.y};
    stroke(context, {bottomLeft, {middle.x, middle.y}, topRight}, width, upperLeft, false);
    stroke(context, {bottomLeft, {topRight.x, bottomLeft.y}, topRight}, width, lowerRight, false);
}

// --- Star

AM_ShapeStar::AM_ShapeStar(GraphicsOwner* owner, int themeIndex) : AM_PanelShape(owner, themeIndex) {
    setName(AM_STD::formatText("Star Shape #%d", getObjectId()));
}

PropertyRows AM_ShapeStar::getMembers() {
    return {{"minAngle", &minAngle, -360, 360, 0, 1}, {"maxAngle", &maxAngle, -360, 360, 0, 1},
            {"numEdges", &numEdges, 3, 23, 5, 1},     {"cornerRadius", &cornerRadius, 0, 50, 0, 1},
            {"edgeBow", &edgeBow, 0, 100, 0, 1},      {"outlineWidth", &outlineWidth, 0, 100, 0, 1}};
}

const char* AM_ShapeStar::getParameterName(int index) {
    // Depends on outlineWidth being the sixth row of getMembers. Only the shown name differs;
    // skins get the name in the row.
    return index == 5 ? "outline" : AM_PanelShape::getParameterName(index);
}

std::vector<AM_Vec2> AM_ShapeStar::buildStarOutline(AM_Vec2 centre, float radius, float cornerRadius, float bow,
                                                    float rotation, int edges) {
    constexpr float pi = std::numbers::pi_v<float>;
    const auto pointAt = [](AM_Vec2 from, float angle, float distance) {
        return AM_Vec2{from.x + distance * std::cos(angle), from.y + distance * std::sin(angle)};
    };
    const float step = 2 * pi / static_cast<float>(edges);
    // The bracket is the outer angle of a regular polygon and equals step, 72 degrees for 5 edges.
    // A bow of 1.5 turns each corner by 108, so the edge has to bend back by 36.
    const float turn = (pi - static_cast<float>(edges - 2) * pi / static_cast<float>(edges)) * bow; // of one corner
    // A corner radius of 6 with a bow of 1.5 gives 9 points. The divisions by cornerPoints - 1
    // need at least two, which isRound ensures.
    const int cornerPoints = static_cast<int>(bounded(cornerRadius * bow, 0, 10));
    const bool isRound = cornerPoints > 1;
    // Corner circles move inwards by their own radius, so that their tips still reach radius.
    const float inner = radius - (isRound ? cornerRadius : 0);

    std::vector<AM_Vec2> points;
    for (int i = 0; i < edges; ++i) {
        const float angle = static_cast<float>(i) * step + rotation;
        const AM_Vec2 corner = pointAt(centre, angle, inner);
        if (!isRound) {
            points.push_back(corner);
            continue;
        }
        const float cornerStep = turn / static_cast<float>(cornerPoints - 1);
        for (int j = 0; j < cornerPoints; ++j)
            points.push_back(pointAt(corner, angle - turn / 2 + static_cast<float>(j) * cornerStep, cornerRadius));
        // With a bow of 1 the edge is straight and needs no points of its own; lastAngle would
        // equal middle and the divisor below would be zero.
        if (!(bow > 1))
            continue;

        // The edge is part of a circle that touches both corners; its centre lies
        // outside, on the edge's middle line.
        const AM_Vec2 last = points.back();
        const float lastAngle = angle + turn / 2, middle = angle + step / 2;
        // How far it is from the last point along lastAngle to the edge's middle line. The divisor
        // is sin(lastAngle - middle), the sine of 18 degrees for 5 edges and a bow of 1.5.
        const float distance = ((last.x - centre.x) * std::sin(middle) - (last.y - centre.y) * std::cos(middle)) /
                               (std::sin(lastAngle) * std::cos(middle) - std::cos(lastAngle) * std::sin(middle));
        const AM_Vec2 edgeCentre = pointAt(last, lastAngle, distance);
        // Negative here, so the points run backwards around edgeCentre, from the last point of
        // this corner to the first of the next.
        const float span = step - turn;
        for (int j = 0; j < cornerPoints; ++j)
            points.push_back(
                pointAt(edgeCentre,
                        pi + middle - span / 2 + static_cast<float>(j) * span / static_cast<float>(cornerPoints - 1),
                        distance));
    }
    return points;
}

std::vector<AM_Vec2> AM_ShapeStar::buildOutline(const AM_Rect& rect, float value, bool plain) const {
    const int edges = static_cast<int>(bounded(numEdges, 0, k_MostPoints));
    const float radius = rect.width / 2;
    // The radius comes from the width alone, and cornerRadius is a percentage of it. An edgeBow of
    // 50 with 5 edges gives a bow of 1 + 50 * 0.002 * 5 = 1.5. Between 0 and 90 degrees a value of
    // 0.5 turns the star by 45.
    return buildStarOutline(rect.getCentre(), radius, plain ? 0 : radius * cornerRadius * 0.01f,
                            plain ? 1 : 1 + edgeBow * 0.002f * static_cast<float>(edges),
                            (minAngle + (maxAngle - minAngle) * value) * std::numbers::pi_v<float> / 180, edges);
}

std::vector<AM_Vec2> AM_ShapeStar::getOutline(const AM_Rect& rect, float value, int maxPoints) {
    auto points = buildOutline(rect, value, false);
    // The plain form needs just one point per edge. If even that is too many, the result is empty,
    // as a cut outline would be another shape.
    if (std::ssize(points) >= maxPoints)
        points = buildOutline(rect, value, true);
    if (std::ssize(points) > maxPoints)
        points.clear();
    return points;
}

void AM_ShapeStar::draw(AM_Context& context, const AM_Rect& rect, float value, float, float, AM_Colour* colour,
                        AM_Colour*) {
    const auto outline = getOutline(rect, value, k_MostPoints);
    // Must be matched by popClip, so no return may come between.
    pushClipOfLowPlace(context, rect);
    fill(context, outline, colour ? colour : getColour(0));
    stroke(context, outline, outlineWidth, getColour(1));
    context.popClip();
}
