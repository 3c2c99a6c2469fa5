// Outlines with very many corners, cut into parts: the time that triangles take grows with the square of
// their number.
#pragma once

#include "Drawing/Triangulation.h"

#include <limits>

struct OutlinePart
{
    // Numbers of corners. Together they are filled by the even-odd rule.
    std::vector<std::vector<int>> contours;
    // It was cut off along these; no corner of the outline lies on them.
    FloatRect bounds = {-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity(),
                        -std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
};

// New corners, where edges are cut, become crossings.
std::vector<OutlinePart> SplitOutline(std::span<FloatPoint const> points,
                                      std::vector<OutlineTriangles::Crossing>& crossings);

// Whether its edges cross one another so often that nobody could tell inside from outside.
bool IsTangle(std::span<FloatPoint const> points);
