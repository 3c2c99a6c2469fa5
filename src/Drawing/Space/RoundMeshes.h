// Balls and tubes as triangles.
#pragma once

#include "Drawing/Space/Matrix4.h"

#include <array>
#include <vector>

struct RoundMesh
{
    std::vector<Vector3> places, normals;
    std::vector<std::array<int, 3>> triangles;
};

// Of radius 1 around the origin.
RoundMesh MakeBallMesh(int around, int fromPoleToPole);
// Of radius 1 around the z axis from 0 to 1, with its ends.
RoundMesh MakeTubeMesh(int around, int along);

// How many points a circle of this radius, in any unit, needs to stay within that distance of a round one.
int PointsAroundCircle(double radius, double tolerance);

// Places a tube's mesh: its axis goes from one point to the other.
Matrix4 PlaceTube(Vector3 const& start, Vector3 const& end, double radius);
