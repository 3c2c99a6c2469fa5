#include "Drawing/Space/RoundMeshes.h"

#include <algorithm>
#include <numbers>

namespace {

void addEnd(RoundMesh& mesh, int around, double z)
{
    const int first = int(mesh.places.size());
    for (int i = 0; i < around; ++i) {
        const double angle = 2 * std::numbers::pi * i / around;
        mesh.places.push_back({std::cos(angle), std::sin(angle), z});
        mesh.normals.push_back({0, 0, z > 0 ? 1.0 : -1.0});
        if (i < 2)
            continue;
        if (z > 0)
            mesh.triangles.push_back({first, first + i - 1, first + i});
        else
            mesh.triangles.push_back({first, first + i, first + i - 1});
    }
}

}

RoundMesh MakeBallMesh(int around, int fromPoleToPole)
{
    RoundMesh mesh;
    for (int ring = 0; ring <= fromPoleToPole; ++ring) {
        const double height = std::numbers::pi * (double(ring) / fromPoleToPole - 0.5);
        for (int i = 0; i < around; ++i) {
            const double angle = 2 * std::numbers::pi * i / around;
            mesh.places.push_back(
                {std::cos(angle) * std::cos(height), std::sin(angle) * std::cos(height), std::sin(height)});
            const int a = ring * around + i, b = ring * around + (i + 1) % around;
            // At the poles the points of a ring fall together.
            if (ring > 0 && ring < fromPoleToPole)
                mesh.triangles.push_back({a, b, b + around});
            if (ring + 1 < fromPoleToPole)
                mesh.triangles.push_back({a, b + around, a + around});
        }
    }
    mesh.normals = mesh.places;
    return mesh;
}

RoundMesh MakeTubeMesh(int around, int along)
{
    RoundMesh mesh;
    for (int ring = 0; ring < along; ++ring)
        for (int i = 0; i < around; ++i) {
            const double angle = 2 * std::numbers::pi * i / around;
            mesh.places.push_back({std::cos(angle), std::sin(angle), double(ring) / (along - 1)});
            mesh.normals.push_back({std::cos(angle), std::sin(angle), 0});
            const int a = ring * around + i, b = ring * around + (i + 1) % around;
            if (ring + 1 == along)
                continue;
            mesh.triangles.push_back({a, b, b + around});
            mesh.triangles.push_back({a, b + around, a + around});
        }
    addEnd(mesh, around, 0);
    addEnd(mesh, around, 1);
    return mesh;
}

int PointsAroundCircle(double radius, double tolerance)
{
    const double points = std::numbers::pi * std::sqrt(std::max(radius / (2 * tolerance), 0.0));
    return int(std::clamp(std::ceil(points), 8.0, 200.0));
}

Matrix4 PlaceTube(Vector3 const& start, Vector3 const& end, double radius)
{
    const Vector3 axis = end - start, along = Normalized(axis);
    const Vector3 across =
        Normalized(Cross(std::abs(along.z) < 0.9 ? Vector3{0, 0, 1} : Vector3{1, 0, 0}, along));
    const Vector3 up = Cross(along, across), x = across * radius, y = up * radius;
    Matrix4 placed;
    placed.rows = {{{x.x, y.x, axis.x, start.x},
                    {x.y, y.y, axis.y, start.y},
                    {x.z, y.z, axis.z, start.z},
                    {0, 0, 0, 1}}};
    return placed;
}
