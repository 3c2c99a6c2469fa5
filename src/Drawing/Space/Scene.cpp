#include "Drawing/Space/Scene.h"

#include <algorithm>
#include <map>

namespace {

using Outline = std::vector<Scene::Position>;

bool isSharp(Scene::Position const& before, Scene::Position const& corner, Scene::Position const& after)
{
    constexpr double leastCosine = 0.85;
    const auto way = [](Scene::Position const& from, Scene::Position const& to) {
        return Normalized(Vector3{double(to[0]) - from[0], double(to[1]) - from[1], double(to[2]) - from[2]});
    };
    return Dot(way(before, corner), way(corner, after)) < leastCosine;
}

void cutAtBends(Outline outline, std::vector<Outline>& pieces)
{
    const bool isClosed = outline.size() > 3 && outline.front() == outline.back();
    if (isClosed) {
        // It begins at a bend, if it has one.
        outline.pop_back();
        const std::size_t count = outline.size();
        std::size_t start = 0;
        while (start < count &&
               !isSharp(outline[(start + count - 1) % count], outline[start], outline[(start + 1) % count]))
            ++start;
        std::rotate(outline.begin(), outline.begin() + std::ptrdiff_t(start % count), outline.end());
        outline.push_back(outline.front());
    }
    for (std::size_t i = 0; i + 1 < outline.size();) {
        std::size_t end = i + 1;
        while (end + 1 < outline.size() && !isSharp(outline[end - 1], outline[end], outline[end + 1]))
            ++end;
        Outline& piece = pieces.emplace_back(outline.begin() + std::ptrdiff_t(i),
                                             outline.begin() + std::ptrdiff_t(end) + 1);
        if (piece.back() < piece.front())
            std::ranges::reverse(piece);
        i = end;
    }
}

}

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
    std::vector<Outline> pieces;
    for (Outline& outline : outlines)
        cutAtBends(std::move(outline), pieces);
    return pieces;
}
