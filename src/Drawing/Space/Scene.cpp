#include "Drawing/Space/Scene.h"

#include <map>

std::vector<std::vector<Scene::Position>> ListOutlines(Scene const& scene, Scene::Polygon const& polygon)
{
    using Position = Scene::Position;
    std::multimap<Position, Position> edges;
    std::map<Position, int> arrivals;
    for (Scene::Index i = polygon.firstTriangle; i < polygon.firstTriangle + polygon.triangleCount; ++i)
        for (std::size_t side = 0; side < 3; ++side)
            if (scene.outlines[i] >> side & 1) {
                Position const& from = scene.vertices[scene.triangles[i][side]].position;
                Position const& to = scene.vertices[scene.triangles[i][(side + 1) % 3]].position;
                edges.emplace(from, to);
                ++arrivals[to];
            }

    std::vector<std::vector<Position>> outlines;
    const auto follow = [&](std::multimap<Position, Position>::iterator edge) {
        std::vector<Position>& outline = outlines.emplace_back(1, edge->first);
        while (edge != edges.end()) {
            outline.push_back(edge->second);
            edges.erase(edge);
            edge = edges.find(outline.back());
        }
    };
    // Those that begin where no other ends come first, so that none is found in its middle.
    for (auto edge = edges.begin(); edge != edges.end();) {
        if (arrivals.contains(edge->first)) {
            ++edge;
            continue;
        }
        follow(edge);
        edge = edges.begin();
    }
    while (!edges.empty())
        follow(edges.begin());
    return outlines;
}
