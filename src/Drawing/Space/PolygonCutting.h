// Polygons in space, cut into triangles.
#pragma once

#include "Drawing/Space/Matrix4.h"
#include "Drawing/Triangulation.h"

#include <span>

// Of any length, towards whoever sees the corners run counter-clockwise; zero for polygons without an area.
// The size of the polygon does not matter.
Vector3 PolygonNormal(std::span<Vector3 const> corners);

// What is flat is filled by the even-odd rule, all else as a fan around the first corner.
void CutPolygon(std::span<Vector3 const> corners, Vector3 const& normal, OutlineTriangles& pieces);
