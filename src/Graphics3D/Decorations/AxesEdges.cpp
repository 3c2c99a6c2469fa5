#include "Graphics3D/Decorations/AxesEdges.h"

#include <algorithm>

namespace {

FloatPoint inPicture(Camera const& camera, Vector3 const& place)
{
    const Vector3 mapped = camera.fullMatrix().mapPoint(place);
    return {mapped.x, mapped.y};
}

// A border that has the edge on it and looks at as many corners of the box as possible.
struct Silhouette
{
    int corners = 0;
    FloatPoint normal; // towards them
};

Silhouette cornersBeside(Camera const& camera, AxisEdge const& edge)
{
    const FloatPoint from = inPicture(camera, edge.at(camera, 0)), to = inPicture(camera, edge.at(camera, 1));
    const FloatPoint normal = {from.y - to.y, to.x - from.x};
    int above = 0, below = 0;
    for (int i = 0; i < 8; ++i) {
        bool isOnEdge = true;
        for (int axis = 0; axis < 3; ++axis)
            isOnEdge =
                isOnEdge && (axis == edge.axis || edge.isAtMost[std::size_t(axis)] == bool(i >> axis & 1));
        if (isOnEdge)
            continue;
        const FloatPoint corner = inPicture(camera, camera.corner(i));
        const double side = normal.x * (corner.x - from.x) + normal.y * (corner.y - from.y);
        above += side >= 0;
        below += side <= 0;
    }
    return below > above ? Silhouette{below, {-normal.x, -normal.y}} : Silhouette{above, normal};
}

double lengthOf(Camera const& camera, AxisEdge const& edge)
{
    const FloatPoint from = inPicture(camera, edge.at(camera, 0)), to = inPicture(camera, edge.at(camera, 1));
    return std::hypot(to.x - from.x, to.y - from.y);
}

// Of the two other axes, that which goes away from the edge most clearly.
void chooseTicks(Camera const& camera, AxisEdge& edge, FloatPoint const& normal)
{
    double best = -1;
    const Vector3 middle = edge.at(camera, 0.5);
    const FloatPoint from = inPicture(camera, middle);
    for (int axis = 0; axis < 3; ++axis) {
        if (axis == edge.axis)
            continue;
        Vector3 inside = middle;
        inside[axis] += (edge.isAtMost[std::size_t(axis)] ? -0.01 : 0.01) * camera.plotBox().ratios[axis];
        const FloatPoint to = inPicture(camera, inside);
        const FloatPoint way = {to.x - from.x, to.y - from.y};
        const double length = std::hypot(way.x, way.y);
        const double alignment = length > 0 ? (way.x * normal.x + way.y * normal.y) / length : 0;
        if (alignment > best) {
            best = alignment;
            edge.tickAxis = axis;
            edge.tickWay = length > 0 ? FloatPoint{way.x / length, way.y / length} : FloatPoint{0, 1};
        }
    }
}

AxisEdge edgeAt(int axis, bool first, bool second)
{
    AxisEdge edge;
    edge.axis = axis;
    edge.isAtMost[axis == 0 ? 1 : 0] = first;
    edge.isAtMost[axis == 2 ? 1 : 2] = second;
    return edge;
}

}

Vector3 AxisEdge::at(Camera const& camera, double part) const
{
    Vector3 place;
    for (int i = 0; i < 3; ++i)
        place[i] = (i == axis                  ? part - 0.5
                    : isAtMost[std::size_t(i)] ? 0.5
                                               : -0.5) *
                   camera.plotBox().ratios[i];
    return place;
}

bool AxisEdge::isInFront(Camera const& camera) const
{
    int corner = 0;
    for (int i = 0; i < 3; ++i)
        corner |= int(i != axis && isAtMost[std::size_t(i)]) << i;
    return camera.isEdgeInFront(corner, axis);
}

AxisEdge ChooseAxisEdge(Camera const& camera, int axis)
{
    AxisEdge best;
    int mostCorners = -1;
    for (const bool first : {false, true})
        for (const bool second : {false, true}) {
            const AxisEdge edge = edgeAt(axis, first, second);
            const int corners = cornersBeside(camera, edge).corners;
            const bool isBetter =
                corners > mostCorners ||
                (corners == mostCorners && lengthOf(camera, edge) > lengthOf(camera, best) + 1e-9);
            if (isBetter) {
                best = edge;
                mostCorners = corners;
            }
        }
    TurnTicks(camera, best);
    return best;
}

void TurnTicks(Camera const& camera, AxisEdge& edge)
{
    chooseTicks(camera, edge, cornersBeside(camera, edge).normal);
}

AxisEdge FindAxisEdge(Camera const& camera, int axis, double first, double second)
{
    AxisEdge edge = edgeAt(axis, first == 1, second == 1);
    TurnTicks(camera, edge);
    return edge;
}
