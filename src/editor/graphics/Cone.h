#pragma once

#include "editor/graphics/VectorMath.h"

#include <array>

/// A flat piece of a body's surface. Seen from above: x and y are the drawing's, z is the height.
class facet {
public:
    virtual ~facet() = default;

    virtual bool containsPoint(AM_Vec2 point) const = 0;
    virtual int getNumVertices() const = 0;
    virtual const AM_Vec3* const* getVertices() const = 0;
    virtual const AM_Vec3* const* getVertexNormals() const = 0;

    void computeNormal();
    const AM_Vec3& getNormal() const { return normal; }

private:
    AM_Vec3 normal;
};

/// Its corners and their normals belong to the body.
class triangle final : public facet {
public:
    triangle() = default;
    triangle(const AM_Vec3* a, const AM_Vec3* b, const AM_Vec3* c) : vertices{a, b, c} {}

    bool containsPoint(AM_Vec2 point) const override; // the edges count, whichever way round the corners go
    int getNumVertices() const override { return 3; }
    const AM_Vec3* const* getVertices() const override { return vertices; }
    const AM_Vec3* const* getVertexNormals() const override { return vertexNormals; }
    void setVertexNormals(const AM_Vec3* a, const AM_Vec3* b, const AM_Vec3* c) {
        vertexNormals[0] = a, vertexNormals[1] = b, vertexNormals[2] = c;
    }

private:
    const AM_Vec3* vertices[3] = {};
    const AM_Vec3* vertexNormals[3] = {};
};

/// A body made of facets.
class primitive {
public:
    virtual ~primitive() = default;

    virtual AM_Vec3 getPosition() const = 0;
    virtual const facet* findFacet(AM_Vec2 point) const = 0; // the one under a point of the drawing, or null
};

/// A fan of triangles around its apex. With a height above 0 the normals point down and to the axis.
class cone final : public primitive {
public:
    cone(const AM_Vec3& apex, float radius, float height);
    cone(const cone&) = delete;
    cone& operator=(const cone&) = delete;

    AM_Vec3 getPosition() const override { return {}; }
    const facet* findFacet(AM_Vec2 point) const override;

    static constexpr int numFacets = 72;
    const triangle& getFacet(int index) const { return facets[static_cast<size_t>(index)]; }
    float getHeight() const { return height; }

private:
    // The apex comes last.
    std::array<AM_Vec3, numFacets + 1> vertices, vertexNormals;
    std::array<triangle, numFacets> facets;
    const float radius, height;
};
