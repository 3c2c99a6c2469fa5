// Cuts polygons into triangles.
#pragma once

#include "Drawing/ShadedTriangles.h"

#include <array>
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

// The triangles of a polygon behind others. Where edges cross, colours and opacities are blended.
void AddShadedPolygon(std::span<ShadedCorner const> polygon, std::vector<ShadedCorner>& triangles);
