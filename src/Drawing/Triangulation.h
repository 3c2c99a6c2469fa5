// Cuts polygons into triangles.
#pragma once

#include "Foundation/Geometry.h"

#include <array>
#include <functional>
#include <span>
#include <vector>

// Filled by the even-odd rule. Corners are named by their number; where edges cross, new ones follow them.
struct OutlineTriangles
{
    // A blend of up to four corners before it; -1 stands for none.
    struct Crossing
    {
        FloatPoint place;
        std::array<int, 4> corners;
        std::array<float, 4> weights;
    };
    std::vector<Crossing> crossings;
    std::vector<std::array<int, 3>> triangles; // counter-clockwise where y grows upward
    // For each triangle: bit i tells that the edge from corner i to the next belongs to the outline.
    std::vector<std::uint8_t> outlines;
};
OutlineTriangles TriangulateOutline(std::span<FloatPoint const> points);
// For a convex outline: all triangles meet in its first corner.
void CutAsFan(int count, OutlineTriangles& triangles);

struct ShadedVertex
{
    Point point;
    RGBColor color;
    float opacity = 1;
};

// Calls the function for every triangle of the polygon. Where edges cross, colours and opacities are blended.
void TriangulateShadedPolygon(std::span<Point const> points, std::span<RGBColor const> colors,
                              std::span<float const> opacities,
                              std::function<void(std::span<ShadedVertex const, 3>)> const& emit);
