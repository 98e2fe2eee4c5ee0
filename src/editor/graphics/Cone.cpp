/*
 * Builds a cone as a fan of triangles and finds the one under a point of the drawing. The
 * constructor lays out the corners first, then makes the facets and their normals from them. The
 * facets only point into the cone's own arrays, so vertex normals finished later show through them
 * too, and a member-wise copy would still refer to the first cone.
 */
#include "editor/graphics/Cone.h"

#include <cmath>
#include <numbers>

void facet::computeNormal() {
    if (getNumVertices() < 3)
        return;
    const AM_Vec3* const* const v = getVertices();
    normal = AM_VectorMath::normalize(AM_VectorMath::cross(*v[1] - *v[2], *v[0] - *v[1]));
}

bool triangle::containsPoint(AM_Vec2 p) const {
    const auto isLeft = [p](const AM_Vec3& a, const AM_Vec3& b) {
        // Twice the signed area of a, b and p: (0, 0), (1, 0) and (0.5, 0.5) give 0.5.
        return (b.y - p.y) * a.x + (p.y - a.y) * b.x + (a.y - b.y) * p.x >= 0;
    };
    const bool first = isLeft(*vertices[0], *vertices[1]);
    return first == isLeft(*vertices[1], *vertices[2]) && first == isLeft(*vertices[2], *vertices[0]);
}

cone::cone(const AM_Vec3& apex, float radius, float height) : radius(radius), height(height) {
    constexpr size_t top = numFacets, quarter = numFacets / 4;
    vertices[top] = apex;
    const float base = apex.z - height;
    // Steps of 5 degrees, from 0 to 85; the other quarters are these points turned by 90, 180 and
    // 270. `pi / 36` fits 72 facets only.
    for (size_t i = 0; i < quarter; ++i) {
        const float angle = static_cast<float>(i) * (std::numbers::pi_v<float> / 36);
        const float c = radius * std::cos(angle), s = radius * std::sin(angle);
        vertices[i] = {apex.x + c, apex.y + s, base};
        vertices[quarter + i] = {apex.x - s, apex.y + c, base};
        vertices[2 * quarter + i] = {apex.x - c, apex.y - s, base};
        vertices[3 * quarter + i] = {apex.x + s, apex.y - c, base};
    }
    for (size_t i = 0; i < numFacets; ++i) {
        const size_t corners[] = {top, i, (i + 1) % numFacets};
        facets[i] = triangle(&vertices[top], &vertices[corners[1]], &vertices[corners[2]]);
        facets[i].setVertexNormals(&vertexNormals[top], &vertexNormals[corners[1]], &vertexNormals[corners[2]]);
        facets[i].computeNormal();
        // Sums the normals of the facets that meet in a corner, two on the rim and all 72 at the
        // apex; normalizing them afterwards gives the mean direction.
        for (const size_t corner : corners)
            vertexNormals[corner] = vertexNormals[corner] + facets[i].getNormal();
    }
    for (AM_Vec3& normal : vertexNormals)
        normal = AM_VectorMath::normalize(normal);
}

const facet* cone::findFacet(AM_Vec2 point) const {
    const AM_Vec3& apex = vertices[numFacets];
    if ((point - AM_Vec2{apex.x, apex.y}).length() > radius)
        return nullptr;
    for (const triangle& piece : facets)
        if (piece.containsPoint(point))
            return &piece;
    // Facets end at chords: with a radius of 100, the middle of one is 99.9 from the axis, and a
    // point at 99.95 there hits none.
    return nullptr;
}
