#include "Drawing/Space/PaintScene.h"

#include <algorithm>

namespace {

// So far from a thin line or a small dot a click still means it, in points.
constexpr double reach = 2;

Vector3 toVector(Scene::Position const& place)
{
    return {place[0], place[1], place[2]};
}

// Meets what lies on a line of sight, and keeps what is seen first.
class Sight
{
public:
    Sight(Scene const& scene, SceneView const& view, FloatPoint point)
        : scene(scene), view(view), point(point)
    {
        Matrix4 fromPicture = view.toPicture;
        isPossible = fromPicture.invert();
        const Vector3 near = fromPicture.mapPoint({point.x, point.y, view.nearDepth}),
                      far = fromPicture.mapPoint({point.x, point.y, view.farDepth});
        start = near;
        direction = Normalized(far - near);
        isPossible = isPossible && IsFinite(start) && Length(direction) > 0;
    }

    SceneHit look();

private:
    // What lies before other things by a little is taken for nearer by that much.
    void meet(SceneSource const& source, Vector3 const& place, double advantage = 0);
    void meetTriangle(SceneSource const& source, std::array<Scene::Index, 3> const& triangle);
    void meetBall(Scene::Ball const& ball);
    void meetTube(Scene::Tube const& tube);
    void meetLine(Scene::Line const& line);
    void meetDot(Scene::Dot const& dot);

    bool showsSide(SurfaceStyle const& style, Vector3 const& normal) const
    {
        return (Dot(normal, direction) < 0 ? style.front : style.back).isDrawn;
    }

    Scene const& scene;
    SceneView const& view;
    FloatPoint point;
    Vector3 start, direction;
    bool isPossible;
    SceneHit hit;
    double nearest = INFINITY; // along the line of sight
};

void Sight::meet(SceneSource const& source, Vector3 const& place, double advantage)
{
    const double distance = Dot(place - start, direction) - advantage;
    if (!(distance < nearest) || distance + advantage < 0)
        return;
    const double depth = view.toPicture.mapPoint(place).z;
    if (depth > view.farDepth)
        return;
    nearest = distance;
    hit = {source, place, depth};
}

void Sight::meetTriangle(SceneSource const& source, std::array<Scene::Index, 3> const& triangle)
{
    Scene::Vertex const& vertex = scene.vertices[triangle[0]];
    const Vector3 a = toVector(vertex.position), b = toVector(scene.vertices[triangle[1]].position) - a,
                  c = toVector(scene.vertices[triangle[2]].position) - a;
    const Vector3 normal = Cross(b, c), moment = Cross(direction, c), from = start - a;
    const double volume = Dot(b, moment);
    if (volume == 0)
        return;
    const double u = Dot(from, moment) / volume;
    if (!(u >= 0 && u <= 1))
        return;
    const Vector3 other = Cross(from, b);
    const double v = Dot(direction, other) / volume;
    if (v >= 0 && u + v <= 1 && showsSide(scene.surfaces[vertex.style], normal))
        meet(source, start + direction * (Dot(c, other) / volume));
}

void Sight::meetBall(Scene::Ball const& ball)
{
    const Vector3 center = toVector(ball.center), from = start - center;
    const double along = -Dot(from, direction), radius = ball.radius;
    const Vector3 closest = from + direction * along;
    const double depth = radius * radius - Dot(closest, closest);
    if (depth < 0)
        return;
    for (const double side : {-1.0, 1.0}) {
        const Vector3 place = start + direction * (along + side * std::sqrt(depth));
        if (showsSide(scene.surfaces[ball.style], place - center))
            meet(ball.source, place);
    }
}

void Sight::meetTube(Scene::Tube const& tube)
{
    const Vector3 bottom = toVector(tube.start), axis = toVector(tube.end) - bottom, from = start - bottom;
    const double length = Length(axis), radius = tube.radius;
    const Vector3 up = Normalized(axis);
    // Across the axis it is a circle.
    const Vector3 aside = from - up * Dot(from, up), way = direction - up * Dot(direction, up);
    const double a = Dot(way, way), b = Dot(aside, way), c = Dot(aside, aside) - radius * radius;
    const auto tryPlace = [&](double distance, Vector3 const& normal) {
        if (showsSide(scene.surfaces[tube.style], normal))
            meet(tube.source, start + direction * distance);
    };
    if (a > 0 && b * b >= a * c)
        for (const double side : {-1.0, 1.0}) {
            const double distance = (-b + side * std::sqrt(b * b - a * c)) / a;
            const double height = Dot(from + direction * distance, up);
            if (height >= 0 && height <= length)
                tryPlace(distance, aside + way * distance);
        }
    if (const double slope = Dot(direction, up); slope != 0)
        for (const double height : {0.0, length}) {
            const double distance = (height - Dot(from, up)) / slope;
            const Vector3 place = aside + way * distance;
            if (Dot(place, place) <= radius * radius)
                tryPlace(distance, height == 0 ? -up : up);
        }
}

void Sight::meetLine(Scene::Line const& line)
{
    const double tolerance = std::max(view.toPoints(scene.lineStyles[line.style].thickness) / 2, reach);
    const auto nearness = [&](Vector3 const& p) {
        return view.toPicture.apply(2, p) - view.nearDepth * view.toPicture.apply(3, p);
    };
    for (Scene::Index i = line.firstPoint; i + 1 < line.firstPoint + line.pointCount; ++i) {
        Vector3 from = toVector(scene.linePoints[i]), to = toVector(scene.linePoints[i + 1]);
        const double nearFrom = nearness(from), nearTo = nearness(to);
        if (nearFrom < 0 && nearTo < 0)
            continue;
        if (nearFrom < 0)
            from = from + (to - from) * (nearFrom / (nearFrom - nearTo));
        else if (nearTo < 0)
            to = to + (from - to) * (nearTo / (nearTo - nearFrom));
        const Vector3 a = view.toPicture.mapPoint(from), b = view.toPicture.mapPoint(to);
        const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
        const double part =
            square > 0 ? std::clamp(((point.x - a.x) * dx + (point.y - a.y) * dy) / square, 0.0, 1.0) : 0;
        if (std::hypot(a.x + part * dx - point.x, a.y + part * dy - point.y) > tolerance)
            continue;
        const double wa = view.toPicture.apply(3, from), wb = view.toPicture.apply(3, to);
        meet(line.source, from + (to - from) * (part * wa / (wb + part * (wa - wb))), MarksBeforeSurfaces);
    }
}

void Sight::meetDot(Scene::Dot const& dot)
{
    const Vector3 place = toVector(dot.position), inPicture = view.toPicture.mapPoint(place);
    const double radius = std::max(view.toPoints(scene.dotStyles[dot.style].diameter) / 2, reach);
    if (view.toPicture.apply(3, place) > 0 &&
        std::hypot(inPicture.x - point.x, inPicture.y - point.y) <= radius)
        meet(dot.source, place);
}

SceneHit Sight::look()
{
    if (!isPossible)
        return {};
    std::ranges::for_each(scene.dots, [&](Scene::Dot const& dot) { meetDot(dot); });
    if (hit.source.box >= 0)
        return hit;
    for (Scene::Polygon const& polygon : scene.polygons)
        for (Scene::Index i = 0; i < polygon.triangleCount; ++i)
            meetTriangle(polygon.source, scene.triangles[polygon.firstTriangle + i]);
    std::ranges::for_each(scene.balls, [&](Scene::Ball const& ball) { meetBall(ball); });
    std::ranges::for_each(scene.tubes, [&](Scene::Tube const& tube) { meetTube(tube); });
    std::ranges::for_each(scene.lines, [&](Scene::Line const& line) { meetLine(line); });
    return hit;
}

}

SceneHit HitScene(Scene const& scene, SceneView const& view, FloatPoint point)
{
    return view.isUsable() ? Sight(scene, view, point).look() : SceneHit{};
}
