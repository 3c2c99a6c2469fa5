#include "Drawing/Tessellator.h"

#include <algorithm>
#include <array>
#include <deque>
#include <GL/glu.h>
#include <memory>
#include <vector>

namespace {

using Callback = void (*)();

struct TessellatorDeleter
{
    void operator()(GLUtesselator* tessellator) const { gluDeleteTess(tessellator); }
};

// The corners of one polygon; those that crossings add must not move those that are there.
struct Work
{
    std::deque<ShadedVertex> vertices;
    std::vector<ShadedVertex const*> corners;
};

void addCorner(void* vertex, void* work)
{
    static_cast<Work*>(work)->corners.push_back(static_cast<ShadedVertex const*>(vertex));
}

void blendCorners(GLdouble place[3], void* neighbours[4], GLfloat weights[4], void** result, void* work)
{
    double red = 0, green = 0, blue = 0, opacity = 0;
    for (int i = 0; i < 4; ++i) {
        if (!neighbours[i])
            continue;
        ShadedVertex const& vertex = *static_cast<ShadedVertex const*>(neighbours[i]);
        red += weights[i] * vertex.color.red;
        green += weights[i] * vertex.color.green;
        blue += weights[i] * vertex.color.blue;
        opacity += weights[i] * vertex.opacity;
    }
    const auto component = [](double value) { return std::uint16_t(std::clamp(value + 0.5, 0.0, 65535.0)); };
    std::deque<ShadedVertex>& vertices = static_cast<Work*>(work)->vertices;
    vertices.push_back({{PointsToFixCoord(place[0]), PointsToFixCoord(place[1])},
                        {component(red), component(green), component(blue)},
                        float(opacity)});
    *result = &vertices.back();
}

// With a callback for edge flags whole triangles come, never strips or fans.
void ignoreEdgeFlag(GLboolean, void*)
{}

GLUtesselator* sharedTessellator()
{
    static const std::unique_ptr<GLUtesselator, TessellatorDeleter> tessellator = [] {
        std::unique_ptr<GLUtesselator, TessellatorDeleter> made(gluNewTess());
        gluTessProperty(made.get(), GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD);
        gluTessNormal(made.get(), 0, 0, 1);
        gluTessCallback(made.get(), GLU_TESS_VERTEX_DATA, Callback(addCorner));
        gluTessCallback(made.get(), GLU_TESS_COMBINE_DATA, Callback(blendCorners));
        gluTessCallback(made.get(), GLU_TESS_EDGE_FLAG_DATA, Callback(ignoreEdgeFlag));
        return made;
    }();
    return tessellator.get();
}

}

void TessellatePolygon(std::span<NPoint const> points, std::span<RGBColor const> colors,
                       std::span<float const> opacities,
                       std::function<void(std::span<ShadedVertex const, 3>)> const& emit)
{
    Work work;
    GLUtesselator* tessellator = sharedTessellator();
    gluTessBeginPolygon(tessellator, &work);
    gluTessBeginContour(tessellator);
    for (std::size_t i = 0; i < points.size(); ++i) {
        work.vertices.push_back({points[i], colors[i], opacities[i]});
        GLdouble place[3] = {FixCoordToPoints(points[i].x), FixCoordToPoints(points[i].y), 0};
        gluTessVertex(tessellator, place, &work.vertices.back());
    }
    gluTessEndContour(tessellator);
    gluTessEndPolygon(tessellator);
    for (std::size_t i = 0; i + 2 < work.corners.size(); i += 3)
        emit(std::array{*work.corners[i], *work.corners[i + 1], *work.corners[i + 2]});
}
