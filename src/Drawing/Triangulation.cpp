#include "Drawing/Triangulation.h"

#include "Drawing/OutlineParts.h"

#include <algorithm>
#include <GL/glu.h>
#include <memory>

namespace {

using Callback = void (*)();

struct TessellatorDeleter
{
    void operator()(GLUtesselator* tessellator) const { gluDeleteTess(tessellator); }
};

// The triangles of one outline as they come, corner by corner. What the library hands round as the address
// of a corner is its number.
struct Work
{
    OutlineTriangles result;
    int cornerCount = 0;
    int collected = 0;
    bool isOnOutline = false;
};

int numberOf(void* corner)
{
    return int(reinterpret_cast<std::intptr_t>(corner)) - 1;
}

void* addressOf(int corner)
{
    return reinterpret_cast<void*>(std::intptr_t(corner) + 1);
}

void addCorner(void* corner, void* data)
{
    Work& work = *static_cast<Work*>(data);
    if (work.collected == 0) {
        work.result.triangles.emplace_back();
        work.result.outlines.push_back(0);
    }
    work.result.triangles.back()[std::size_t(work.collected)] = numberOf(corner);
    work.result.outlines.back() |= std::uint8_t(work.isOnOutline << work.collected);
    work.collected = (work.collected + 1) % 3;
}

void addCrossing(GLdouble place[3], void* corners[4], GLfloat weights[4], void** result, void* data)
{
    Work& work = *static_cast<Work*>(data);
    OutlineTriangles::Crossing crossing = {{place[0], place[1]}, {}, {}};
    for (std::size_t i = 0; i < 4; ++i) {
        crossing.corners[i] = numberOf(corners[i]);
        crossing.weights[i] = corners[i] ? weights[i] : 0;
    }
    work.result.crossings.push_back(crossing);
    *result = addressOf(work.cornerCount + int(work.result.crossings.size()) - 1);
}

// With a callback for edge flags whole triangles come, never strips or fans.
void noteEdgeFlag(GLboolean isOnOutline, void* data)
{
    static_cast<Work*>(data)->isOnOutline = isOnOutline;
}

GLUtesselator* sharedTessellator()
{
    static const std::unique_ptr<GLUtesselator, TessellatorDeleter> tessellator = [] {
        std::unique_ptr<GLUtesselator, TessellatorDeleter> made(gluNewTess());
        gluTessProperty(made.get(), GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD);
        gluTessNormal(made.get(), 0, 0, 1);
        gluTessCallback(made.get(), GLU_TESS_VERTEX_DATA, Callback(addCorner));
        gluTessCallback(made.get(), GLU_TESS_COMBINE_DATA, Callback(addCrossing));
        gluTessCallback(made.get(), GLU_TESS_EDGE_FLAG_DATA, Callback(noteEdgeFlag));
        return made;
    }();
    return tessellator.get();
}

}

void CutAsFan(int count, OutlineTriangles& triangles)
{
    for (int i = 1; i + 1 < count; ++i) {
        triangles.triangles.push_back({0, i, i + 1});
        triangles.outlines.push_back(std::uint8_t((i == 1) | 2 | (i + 2 == count) << 2));
    }
}

OutlineTriangles TriangulateOutline(std::span<FloatPoint const> points)
{
    Work work;
    if (IsTangle(points)) {
        CutAsFan(int(points.size()), work.result);
        return std::move(work.result);
    }
    work.cornerCount = int(points.size());
    OutlineTriangles& result = work.result;
    const auto placeOf = [&](int corner) {
        return corner < work.cornerCount ? points[std::size_t(corner)]
                                         : result.crossings[std::size_t(corner - work.cornerCount)].place;
    };
    GLUtesselator* tessellator = sharedTessellator();
    for (OutlinePart const& part : SplitOutline(points, result.crossings)) {
        const std::size_t before = result.triangles.size();
        gluTessBeginPolygon(tessellator, &work);
        for (std::vector<int> const& contour : part.contours) {
            gluTessBeginContour(tessellator);
            for (const int corner : contour) {
                const FloatPoint point = placeOf(corner);
                GLdouble place[3] = {point.x, point.y, 0};
                gluTessVertex(tessellator, place, addressOf(corner));
            }
            gluTessEndContour(tessellator);
        }
        gluTessEndPolygon(tessellator);
        // Where it was cut off is no outline.
        FloatRect const& bounds = part.bounds;
        for (std::size_t i = before; i < result.triangles.size(); ++i)
            for (std::size_t side = 0; side < 3; ++side) {
                const FloatPoint from = placeOf(result.triangles[i][side]),
                                 to = placeOf(result.triangles[i][(side + 1) % 3]);
                if ((from.x == to.x && (from.x == bounds.left || from.x == bounds.right)) ||
                    (from.y == to.y && (from.y == bounds.bottom || from.y == bounds.top)))
                    result.outlines[i] &= std::uint8_t(~(1u << side));
            }
    }
    return std::move(result);
}

void AddShadedPolygon(std::span<ShadedCorner const> polygon, std::vector<ShadedCorner>& triangles)
{
    if (polygon.size() == 3) {
        triangles.insert(triangles.end(), polygon.begin(), polygon.end());
        return;
    }
    std::vector<FloatPoint> outline;
    for (ShadedCorner const& corner : polygon)
        outline.push_back({FixCoordToPoints(corner.point.x), FixCoordToPoints(corner.point.y)});
    std::vector<ShadedCorner> corners(polygon.begin(), polygon.end());
    const OutlineTriangles parts = TriangulateOutline(outline);
    for (OutlineTriangles::Crossing const& crossing : parts.crossings) {
        double red = 0, green = 0, blue = 0, opacity = 0;
        for (std::size_t i = 0; i < 4; ++i) {
            if (crossing.corners[i] < 0)
                continue;
            ShadedCorner const& corner = corners[std::size_t(crossing.corners[i])];
            red += crossing.weights[i] * corner.color.red;
            green += crossing.weights[i] * corner.color.green;
            blue += crossing.weights[i] * corner.color.blue;
            opacity += crossing.weights[i] * corner.opacity;
        }
        const auto component = [](double value) {
            return std::uint16_t(std::clamp(value + 0.5, 0.0, 65535.0));
        };
        corners.push_back({{PointsToFixCoord(crossing.place.x), PointsToFixCoord(crossing.place.y)},
                           {component(red), component(green), component(blue)},
                           float(opacity)});
    }
    for (std::array<int, 3> const& triangle : parts.triangles)
        for (const int corner : triangle)
            triangles.push_back(corners[std::size_t(corner)]);
}
