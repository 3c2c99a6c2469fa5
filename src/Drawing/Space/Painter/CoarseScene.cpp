#include "Drawing/Space/Painter/CoarseScene.h"

#include <cmath>
#include <unordered_map>

namespace {

constexpr float cellsAcross = 64;

// What lies in a cell and looks alike.
struct Cell
{
    std::array<int, 3> place;
    std::uint32_t style;

    friend bool operator==(Cell const&, Cell const&) = default;
};

struct CellHash
{
    std::size_t operator()(Cell const& cell) const
    {
        std::size_t hash = cell.style;
        for (const int part : cell.place)
            hash = hash * 1000003 + std::size_t(part);
        return hash;
    }
};

// The mean of all vertices of a cell.
struct Gathered
{
    std::array<float, 3> position = {}, normal = {};
    std::array<float, 4> color = {};
    float count = 0;
    Scene::Vertex first = {};

    void add(Scene::Vertex const& vertex)
    {
        if (count++ == 0)
            first = vertex;
        for (std::size_t i = 0; i < 3; ++i) {
            position[i] += vertex.position[i];
            normal[i] += vertex.normal[i];
        }
        for (std::size_t i = 0; i < 4; ++i)
            color[i] += vertex.color[i];
    }
    Scene::Vertex mean() const
    {
        Scene::Vertex vertex = first;
        const float length = std::hypot(normal[0], normal[1], normal[2]);
        for (std::size_t i = 0; i < 3; ++i) {
            vertex.position[i] = position[i] / count;
            if (length > 0)
                vertex.normal[i] = std::int16_t(normal[i] / length * 32767);
        }
        for (std::size_t i = 0; i < 4; ++i)
            vertex.color[i] = std::uint8_t(color[i] / count);
        return vertex;
    }
};

}

Scene MakeCoarseScene(Scene const& scene)
{
    Scene coarse = scene;
    coarse.onDevice.reset();
    coarse.vertices.clear();
    coarse.triangles.clear();
    coarse.polygons.clear();

    std::unordered_map<Cell, Scene::Index, CellHash> cells;
    std::vector<Gathered> gathered;
    std::vector<Scene::Index> cellOf;
    cellOf.reserve(scene.vertices.size());
    for (Scene::Vertex const& vertex : scene.vertices) {
        Cell cell = {{}, vertex.style};
        for (std::size_t i = 0; i < 3; ++i)
            cell.place[i] = int(std::floor(vertex.position[i] * cellsAcross));
        const auto [place, isNew] = cells.try_emplace(cell, Scene::Index(gathered.size()));
        if (isNew)
            gathered.emplace_back();
        gathered[place->second].add(vertex);
        cellOf.push_back(place->second);
    }
    for (Gathered const& each : gathered)
        coarse.vertices.push_back(each.mean());
    for (auto const& [a, b, c] : scene.triangles)
        if (const Scene::Index x = cellOf[a], y = cellOf[b], z = cellOf[c]; x != y && y != z && z != x)
            coarse.triangles.push_back({x, y, z});
    coarse.outlines.assign(coarse.triangles.size(), 0);
    return coarse;
}
