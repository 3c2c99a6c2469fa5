#include "Drawing/Space/Painter/DeviceScene.h"

#include "Drawing/Space/RoundMeshes.h"

#include <algorithm>

namespace {

// The farthest that a tube's side may lie from a round one, in box units.
constexpr double roundness = 4e-4;

Vector3 toVector(Scene::Position const& place)
{
    return {place[0], place[1], place[2]};
}

Scene::Position toPosition(Vector3 const& place)
{
    return {float(place.x), float(place.y), float(place.z)};
}

class Assembly
{
public:
    explicit Assembly(Scene const& scene) : scene(scene), vertices(scene.vertices) {}

    void addTriangle(std::array<Scene::Index, 3> const& triangle);
    void addTube(Scene::Tube const& tube);

    Scene const& scene;
    std::vector<Scene::Vertex> vertices;
    std::vector<std::array<Scene::Index, 3>> opaque, chosen, translucent;
};

void Assembly::addTriangle(std::array<Scene::Index, 3> const& triangle)
{
    bool isOpaque = true, mayBeOpaque = false, mayBeTranslucent = false;
    for (const Scene::Index corner : triangle) {
        Scene::Vertex const& vertex = vertices[corner];
        SurfaceStyle const& style = scene.surfaces[vertex.style];
        const bool isClear = vertex.hasColor && vertex.color[3] < 255;
        for (SurfaceLook const* look : {&style.front, &style.back}) {
            const bool isTranslucent = look->isDrawn && (look->opacity < 1 || isClear);
            mayBeTranslucent = mayBeTranslucent || isTranslucent;
            mayBeOpaque = mayBeOpaque || (look->isDrawn && !isTranslucent);
            isOpaque = isOpaque && look->isDrawn && !isTranslucent;
        }
    }
    if (isOpaque)
        return opaque.push_back(triangle);
    if (mayBeOpaque)
        chosen.push_back(triangle);
    if (mayBeTranslucent)
        translucent.push_back(triangle);
}

void Assembly::addTube(Scene::Tube const& tube)
{
    const int around = std::min(scene.cylinderPoints[0], PointsAroundCircle(tube.radius, roundness));
    const RoundMesh mesh = MakeTubeMesh(around, scene.cylinderPoints[1]);
    const Matrix4 place = PlaceTube(toVector(tube.start), toVector(tube.end), tube.radius),
                  forNormals = place.forNormals();
    const auto first = Scene::Index(vertices.size());
    for (std::size_t i = 0; i < mesh.places.size(); ++i) {
        const Vector3 normal = Normalized(forNormals.mapVector(mesh.normals[i])) * 32767;
        vertices.push_back({toPosition(place.mapPoint(mesh.places[i])),
                            {std::int16_t(normal.x), std::int16_t(normal.y), std::int16_t(normal.z), 0},
                            {},
                            tube.style & 0x7FFFFFFF,
                            false});
    }
    for (std::array<int, 3> const& triangle : mesh.triangles)
        addTriangle({first + Scene::Index(triangle[0]), first + Scene::Index(triangle[1]),
                     first + Scene::Index(triangle[2])});
}

// As their styles follow one another. With many styles some share a layer.
std::vector<DeviceScene::Range> divideIntoLayers(std::span<std::array<Scene::Index, 3> const> triangles,
                                                 std::span<Scene::Vertex const> vertices)
{
    constexpr std::size_t mostLayers = 8;
    std::vector<std::size_t> starts;
    std::uint32_t style = 0;
    for (std::size_t i = 0; i < triangles.size(); ++i)
        if (const std::uint32_t own = vertices[triangles[i][0]].style; i == 0 || own != style) {
            starts.push_back(i);
            style = own;
        }
    std::vector<DeviceScene::Range> layers;
    const std::size_t count = std::min(starts.size(), mostLayers);
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t first = starts[i * starts.size() / count],
                          next = i + 1 == count ? triangles.size() : starts[(i + 1) * starts.size() / count];
        layers.push_back({GLsizei(first * 3), GLsizei((next - first) * 3)});
    }
    return layers;
}

// The corners of each outline edge.
std::vector<std::array<Scene::Index, 2>> listEdges(Scene const& scene)
{
    std::vector<std::array<Scene::Index, 2>> edges;
    for (Scene::Polygon const& polygon : scene.polygons) {
        if (!scene.surfaces[polygon.style].edges)
            continue;
        for (Scene::Index i = 0; i < polygon.triangleCount; ++i) {
            std::array<Scene::Index, 3> const& triangle = scene.triangles[polygon.firstTriangle + i];
            for (std::size_t side = 0; side < 3; ++side)
                if (scene.outlines[polygon.firstTriangle + i] >> side & 1)
                    edges.push_back({triangle[side], triangle[(side + 1) % 3]});
        }
    }
    return edges;
}

}

void AddLineItems(std::vector<DeviceItem>& items, Scene::Position const& start, Scene::Position const& end,
                  std::uint32_t stroke, std::uint32_t line, FlatEnds flat)
{
    items.push_back({start, stroke});
    items.push_back({end, line << 2 | std::uint32_t(flat.atEnd) << 1 | std::uint32_t(flat.atStart)});
}

DeviceScene::DeviceScene(Scene const& scene)
{
    Assembly assembly(scene);
    assembly.opaque.reserve(scene.triangles.size());
    for (std::array<Scene::Index, 3> const& triangle : scene.triangles)
        assembly.addTriangle(triangle);
    for (Scene::Tube const& tube : scene.tubes)
        assembly.addTube(tube);
    vertices.set(std::span<Scene::Vertex const>(assembly.vertices));

    std::vector<std::array<Scene::Index, 3>>& all = assembly.opaque;
    const auto append = [&](std::vector<std::array<Scene::Index, 3>> const& group) {
        const Range range = {GLsizei(all.size() * 3), GLsizei(group.size() * 3)};
        all.insert(all.end(), group.begin(), group.end());
        return range;
    };
    opaque = divideIntoLayers(all, assembly.vertices);
    chosen = append(assembly.chosen);
    translucent = append(assembly.translucent);
    triangles.set(std::span<std::array<Scene::Index, 3> const>(all));

    const std::vector<std::array<Scene::Index, 2>> outlineEdges = listEdges(scene);
    edges.set(std::span<std::array<Scene::Index, 2> const>(outlineEdges));
    edgeCount = GLsizei(outlineEdges.size() * 2);

    std::vector<DeviceItem> items;
    for (std::size_t i = 0; i < scene.lines.size(); ++i) {
        Scene::Line const& line = scene.lines[i];
        for (Scene::Index j = 0; j + 1 < line.pointCount; ++j) {
            Scene::Position const* points = &scene.linePoints[line.firstPoint + j];
            AddLineItems(items, points[0], points[1], line.style, std::uint32_t(i + 1),
                         {line.startsCut && j == 0, line.endsCut && j + 2 == line.pointCount});
        }
    }
    lines.set(std::span<DeviceItem const>(items));
    lineCount = GLsizei(items.size() / 2);

    items.clear();
    for (Scene::Dot const& dot : scene.dots)
        items.push_back({dot.position, dot.style});
    dots.set(std::span<DeviceItem const>(items));
    dotCount = GLsizei(items.size());

    items.clear();
    for (Scene::Ball const& ball : scene.balls) {
        items.push_back({ball.center, ball.style});
        items.push_back({{ball.radius, 0, 0}, 0});
    }
    balls.set(std::span<DeviceItem const>(items));
    ballCount = GLsizei(items.size() / 2);
}

DriverBuffer const& DeviceScene::getOutlines(Scene const& scene)
{
    if (std::exchange(hasOutlines, true))
        return outlines;
    std::vector<DeviceItem> items;
    for (std::size_t i = 0; i < scene.polygons.size(); ++i) {
        Scene::Polygon const& polygon = scene.polygons[i];
        if (!scene.surfaces[polygon.style].edges)
            continue;
        for (Scene::Index j = polygon.firstTriangle; j < polygon.firstTriangle + polygon.triangleCount; ++j)
            for (std::size_t side = 0; side < 3; ++side)
                if (scene.outlines[j] >> side & 1)
                    AddLineItems(items, scene.vertices[scene.triangles[j][side]].position,
                                 scene.vertices[scene.triangles[j][(side + 1) % 3]].position,
                                 std::uint32_t(scene.lineStyles.size()) + polygon.style,
                                 std::uint32_t(scene.lines.size() + i + 1));
    }
    outlines.set(std::span<DeviceItem const>(items));
    outlineCount = GLsizei(items.size() / 2);
    return outlines;
}
