#include "Drawing/Space/PolygonCutting.h"

#include <algorithm>

namespace {

// Corners deviate from their plane by rounding, and by what nobody sees.
constexpr double flatness = 1e-7;

double extentOf(std::span<Vector3 const> corners)
{
    double extent = 0;
    for (Vector3 const& corner : corners) {
        const Vector3 side = corner - corners[0];
        extent = std::max({extent, std::abs(side.x), std::abs(side.y), std::abs(side.z)});
    }
    return extent;
}

// Seen against the normal, without turning it: along the axis in which it is longest.
FloatPoint flattened(Vector3 const& corner, Vector3 const& normal)
{
    const double x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    if (z >= x && z >= y)
        return {normal.z > 0 ? corner.x : -corner.x, corner.y};
    if (x >= y)
        return {normal.x > 0 ? corner.y : -corner.y, corner.z};
    return {normal.y > 0 ? corner.z : -corner.z, corner.x};
}

// An outline that always turns the same way, and around once: then it also changes its direction along each
// axis twice.
bool isConvex(std::span<FloatPoint const> outline)
{
    int turnsX = 0, turnsY = 0;
    double lastX = 0, lastY = 0;
    const auto noteDirection = [](double step, double& last, int& turns) {
        if (step == 0)
            return;
        turns += last != 0 && (step > 0) != (last > 0);
        last = step;
    };
    const std::size_t count = outline.size();
    for (std::size_t i = 0; i <= count; ++i) {
        FloatPoint const &a = outline[i % count], &b = outline[(i + 1) % count],
                         &c = outline[(i + 2) % count];
        if ((b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x) < 0)
            return false;
        noteDirection(b.x - a.x, lastX, turnsX);
        noteDirection(b.y - a.y, lastY, turnsY);
    }
    return turnsX <= 2 && turnsY <= 2;
}

}

Vector3 PolygonNormal(std::span<Vector3 const> corners)
{
    const double extent = extentOf(corners);
    if (!(extent > 0) || !std::isfinite(extent))
        return {};
    constexpr double least = 1e-10;
    Vector3 sum, lastSide, lastNormal;
    for (Vector3 const& corner : corners.subspan(1)) {
        const Vector3 side = (corner - corners[0]) * (1 / extent);
        const Vector3 normal = Cross(lastSide, side);
        if (Length(normal) > least)
            lastNormal = normal;
        sum = sum + normal;
        lastSide = side;
    }
    // The lobes of an outline that crosses itself may cancel out.
    return Length(sum) > least ? sum : lastNormal;
}

void CutPolygon(std::span<Vector3 const> corners, Vector3 const& normal, OutlineTriangles& pieces)
{
    pieces.crossings.clear();
    pieces.triangles.clear();
    pieces.outlines.clear();
    const int count = int(corners.size());
    if (count <= 3)
        return CutAsFan(count, pieces);

    const double extent = extentOf(corners);
    const Vector3 direction = Normalized(normal);
    std::vector<FloatPoint> outline(corners.size());
    bool isFlat = true;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Vector3 side = (corners[i] - corners[0]) * (1 / extent);
        isFlat = isFlat && std::abs(Dot(side, direction)) < flatness;
        outline[i] = flattened(side, normal);
    }
    if (!isFlat || isConvex(outline))
        return CutAsFan(count, pieces);
    pieces = TriangulateOutline(outline);
}
