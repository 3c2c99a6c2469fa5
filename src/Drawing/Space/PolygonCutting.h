// Polygons in space, cut into triangles.
#pragma once

#include "Drawing/Space/GTMatrix.h"
#include "Drawing/Tessellator.h"

#include <span>

// Of any length, towards whoever sees the corners run counter-clockwise; zero for polygons without an area.
// The size of the polygon does not matter.
GTVector GTPolygonNormal(std::span<GTVector const> corners);

// What is flat is filled by the even-odd rule, all else as a fan around the first corner.
void CutPolygon(std::span<GTVector const> corners, GTVector const& normal, OutlineTriangles& pieces);
