#include "Drawing/Graphics.h"
#include "Drawing/Space/Dashes.h"
#include "Drawing/Space/DepthOrder.h"
#include "Drawing/Space/PaintScene.h"
#include "Drawing/Space/PlainPieces.h"
#include "Drawing/Space/RoundMeshes.h"
#include "Drawing/Space/SceneLighting.h"

#include <algorithm>
#include <functional>
#include <map>

namespace {

using Corner = SortedPiece::Corner;

// Readers of documents leave gaps between neighbours; a line as broad as this closes them.
constexpr FixCoord seamWidth = FixCoordsPerPoint / 2;
// What is round may deviate from that by so many points.
constexpr double roundness = 0.1;

Vector3 toVector(Scene::Position const& place)
{
    return {place[0], place[1], place[2]};
}

// A corner of a surface, before light falls on it.
struct SurfaceCorner
{
    Vector3 place, normal;
    Scene::Vertex const* vertex = nullptr; // with a colour of its own, perhaps
};

class SortedDrawing
{
public:
    SortedDrawing(Scene const& scene, SceneView const& view, Graphics& graphics);

    bool draw(DrawingOrder order, std::size_t mostPieces);

private:
    // What an owner of pieces looks like.
    struct Owner
    {
        enum Kind : std::uint8_t
        {
            Surface,
            Line,
            DashedEdge, // its style is that of the surface
            Dot
        };
        Kind kind;
        std::uint32_t style;
    };

    std::uint32_t addOwner(Owner::Kind kind, std::uint32_t style);
    void addTriangles(std::span<std::array<Scene::Index, 3> const> triangles,
                      std::span<std::uint8_t const> outlines, std::uint32_t style,
                      std::function<SurfaceCorner(Scene::Index)> const& cornerAt);
    void addPolygon(std::span<SurfaceCorner const> corners, std::span<bool const> isOutline,
                    std::uint32_t owner);
    void addMesh(RoundMesh const& mesh, Matrix4 const& place, std::uint32_t style);
    void addBall(Scene::Ball const& ball);
    void addTube(Scene::Tube const& tube);
    void addLine(std::span<Scene::Position const> points, std::uint32_t owner);
    void addPiece(SortedPiece piece);

    double plainPieces(SortedPiece const& piece) const;
    void drawPiece(SortedPiece const& piece);
    void drawSurface(SortedPiece const& piece, SurfaceStyle const& style);
    // The edges for which this holds, of the corner where they begin.
    void drawEdges(SortedPiece const& piece, std::function<bool(Corner const&)> const& isDrawn);
    void addToLine(SortedPiece const& piece);
    void endLine();
    void beginStroke(SceneColor const& color, double opacity, SceneLength const& width);

    LineStyle const& lineStyleOf(std::uint32_t owner) const
    {
        auto const& [kind, style] = owners[owner];
        return kind == Owner::Line ? scene.lineStyles[style] : *scene.surfaces[style].edges;
    }
    SceneLighting const& lightingOf(SurfaceStyle const& style);
    Vector3 movedNearer(Vector3 const& place) const
    {
        return place + eye.directionFrom(place) * MarksBeforeSurfaces;
    }
    Point project(Vector3 const& place) const
    {
        const Vector3 inPicture = view.toPicture.mapPoint(place);
        return {PointsToFixCoord(inPicture.x), PointsToFixCoord(inPicture.y)};
    }
    // Of a circle there.
    int pointsAround(Vector3 const& center, double radius) const;

    Scene const& scene;
    SceneView const& view;
    Graphics& graphics;
    SceneEye eye;
    std::vector<SpaceGeometry::PlaneEquation> range; // the nearest and the farthest that is seen
    std::map<SceneLighting const*, SceneLighting> lightings;
    std::vector<Owner> owners;
    std::vector<SortedPiece> pieces;

    // The line that is being drawn, as far as its pieces follow one another.
    double dashesLeft = MostDashes;
    std::vector<Point> linePoints;
    std::uint32_t lineOwner = 0;
    bool hasRoundEnd = false; // at a point of the line, not where a surface cuts it
};

SortedDrawing::SortedDrawing(Scene const& scene, SceneView const& view, Graphics& graphics)
    : scene(scene), view(view), graphics(graphics), eye(view.eye())
{
    std::array<double, 4> const &depth = view.toPicture[2], &divisor = view.toPicture[3];
    for (const auto& [limit, side] : {std::pair(view.nearDepth, 1.0), std::pair(view.farDepth, -1.0)}) {
        const auto part = [&](std::size_t i) { return side * (depth[i] - limit * divisor[i]); };
        SpaceGeometry::PlaneEquation plane;
        if (plane.set(part(0), part(1), part(2), part(3)))
            range.push_back(plane);
    }
}

std::uint32_t SortedDrawing::addOwner(Owner::Kind kind, std::uint32_t style)
{
    owners.push_back({kind, style});
    return std::uint32_t(owners.size() - 1);
}

SceneLighting const& SortedDrawing::lightingOf(SurfaceStyle const& style)
{
    const auto [place, isNew] = lightings.try_emplace(style.lighting.get());
    if (isNew)
        place->second = PlaceLights(style.lighting ? *style.lighting : view.lighting, view);
    return place->second;
}

int SortedDrawing::pointsAround(Vector3 const& center, double radius) const
{
    const Vector3 direction = eye.directionFrom(center);
    const Vector3 aside =
        Normalized(Cross(std::abs(direction.z) < 0.9 ? Vector3{0, 0, 1} : Vector3{1, 0, 0}, direction));
    const Vector3 a = view.toPicture.mapPoint(center), b = view.toPicture.mapPoint(center + aside * radius);
    const double inPoints = std::hypot(b.x - a.x, b.y - a.y);
    return PointsAroundCircle(std::isfinite(inPoints) ? inPoints : 1000, roundness);
}

void SortedDrawing::addPiece(SortedPiece piece)
{
    SortedPiece inside, outside;
    for (SpaceGeometry::PlaneEquation const& plane : range) {
        CutPiece(piece, plane, inside, outside);
        if (inside.corners.empty())
            return;
        std::swap(piece, inside);
    }
    pieces.push_back(std::move(piece));
}

// Light falls on the side that is seen.
void SortedDrawing::addPolygon(std::span<SurfaceCorner const> corners, std::span<bool const> isOutline,
                               std::uint32_t owner)
{
    Vector3 normal;
    for (std::size_t i = 1; i + 1 < corners.size(); ++i)
        normal = normal + Cross(corners[i].place - corners[0].place, corners[i + 1].place - corners[0].place);
    SortedPiece piece;
    piece.owner = owner;
    if (!piece.plane.set(normal, corners[0].place))
        return;
    SurfaceStyle const& style = scene.surfaces[owners[owner].style];
    const bool showsFront = eye.isBefore(normal, corners[0].place);
    const bool isDrawn = (showsFront ? style.front : style.back).isDrawn;
    if (!isDrawn && !style.edges)
        return;
    SceneLighting const& lighting = lightingOf(style);
    for (std::size_t i = 0; i < corners.size(); ++i) {
        SurfaceCorner const& corner = corners[i];
        SurfaceStyle const& own = corner.vertex ? scene.surfaces[corner.vertex->style] : style;
        SurfaceLook look = showsFront ? own.front : own.back;
        if (corner.vertex && corner.vertex->hasColor) {
            std::array<std::uint8_t, 4> const& color = corner.vertex->color;
            const double opacity = look.opacity * color[3] / 255;
            look = {};
            look.color = SceneColor(color[0], color[1], color[2]) * (1 / 255.0f);
            look.opacity = opacity;
            look.isLit = true;
        }
        const Vector3 towardsEye = Normalized(showsFront ? corner.normal : -corner.normal);
        piece.corners.push_back({corner.place, LightSurface(look, lighting, corner.place, towardsEye, eye),
                                 isDrawn ? float(look.opacity) : 0, isOutline[i]});
    }
    addPiece(std::move(piece));
}

// Neighbours that make a convex polygon together become one piece.
void SortedDrawing::addTriangles(std::span<std::array<Scene::Index, 3> const> triangles,
                                 std::span<std::uint8_t const> outlines, std::uint32_t style,
                                 std::function<SurfaceCorner(Scene::Index)> const& cornerAt)
{
    constexpr double flatness = 1e-5;
    const std::uint32_t owner = addOwner(Owner::Surface, style);
    std::vector<SurfaceCorner> corners;
    const auto isOutlineAt = [&](std::size_t triangle, int side) {
        return triangle < outlines.size() && (outlines[triangle] >> side & 1);
    };
    for (std::size_t i = 0; i < triangles.size();) {
        std::array<Scene::Index, 3> const& first = triangles[i];
        corners = {cornerAt(first[0]), cornerAt(first[1]), cornerAt(first[2])};
        std::vector<char> outline = {isOutlineAt(i, 0), isOutlineAt(i, 1), isOutlineAt(i, 2)};
        const Vector3 normal =
            Normalized(Cross(corners[1].place - corners[0].place, corners[2].place - corners[0].place));
        for (++i; i < triangles.size(); ++i) {
            if (triangles[i][0] != first[0] || triangles[i][1] != triangles[i - 1][2])
                break;
            const SurfaceCorner next = cornerAt(triangles[i][2]);
            Vector3 const &last = corners.back().place, &before = corners[corners.size() - 2].place;
            const Vector3 side = next.place - corners[0].place;
            if (std::abs(Dot(side, normal)) > flatness * Length(side) ||
                Dot(Cross(last - before, next.place - last), normal) < 0 ||
                Dot(Cross(corners[0].place - next.place, corners[1].place - corners[0].place), normal) < 0)
                break;
            outline.back() = isOutlineAt(i, 1);
            outline.push_back(isOutlineAt(i, 2));
            corners.push_back(next);
        }
        const auto flags = std::make_unique<bool[]>(outline.size());
        std::ranges::copy(outline, flags.get());
        addPolygon(corners, std::span(flags.get(), outline.size()), owner);
    }
}

void SortedDrawing::addMesh(RoundMesh const& mesh, Matrix4 const& place, std::uint32_t style)
{
    const Matrix4 forNormals = place.forNormals();
    std::vector<std::array<Scene::Index, 3>> triangles;
    for (std::array<int, 3> const& triangle : mesh.triangles)
        triangles.push_back(
            {Scene::Index(triangle[0]), Scene::Index(triangle[1]), Scene::Index(triangle[2])});
    addTriangles(triangles, {}, style, [&](Scene::Index i) {
        return SurfaceCorner{place.mapPoint(mesh.places[i]), forNormals.mapVector(mesh.normals[i])};
    });
}

void SortedDrawing::addBall(Scene::Ball const& ball)
{
    const Vector3 center = toVector(ball.center);
    const int around = std::min(pointsAround(center, ball.radius), scene.spherePoints[0]);
    const double radius = ball.radius;
    Matrix4 place;
    place.rows = {
        {{radius, 0, 0, center.x}, {0, radius, 0, center.y}, {0, 0, radius, center.z}, {0, 0, 0, 1}}};
    addMesh(MakeBallMesh(around, std::clamp(around * 3 / 4, 4, scene.spherePoints[1])), place, ball.style);
}

void SortedDrawing::addTube(Scene::Tube const& tube)
{
    const Vector3 start = toVector(tube.start), end = toVector(tube.end);
    const int around = std::min(pointsAround(start, tube.radius), scene.cylinderPoints[0]);
    addMesh(MakeTubeMesh(around, scene.cylinderPoints[1]), PlaceTube(start, end, tube.radius), tube.style);
}

void SortedDrawing::addLine(std::span<Scene::Position const> points, std::uint32_t owner)
{
    const auto add = [&](Vector3 const& start, Vector3 const& end) {
        SortedPiece piece;
        piece.owner = owner;
        piece.corners = {{movedNearer(start), {}, 1, true}, {movedNearer(end), {}, 1, true}};
        addPiece(std::move(piece));
    };
    LineStyle const& style = lineStyleOf(owner);
    if (style.dashing.empty()) {
        for (std::size_t i = 0; i + 1 < points.size(); ++i)
            add(toVector(points[i]), toVector(points[i + 1]));
        return;
    }
    Rect seen;
    GraphicsState const& state = *graphics.getState();
    Transform2D::mapRect(seen, state.transform.inverse(), state.clipBounds);
    const FloatRect area = {FixCoordToPoints(seen.left), FixCoordToPoints(seen.right),
                            FixCoordToPoints(seen.bottom), FixCoordToPoints(seen.top)};
    CutIntoDashes(points, style.dashing, view, area, dashesLeft,
                  [&](LinePart const& part) { add(part.start, part.end); });
}

void SortedDrawing::beginStroke(SceneColor const& color, double opacity, SceneLength const& width)
{
    graphics.setForeground(color.toRGBColor());
    graphics.setOpacity(opacity);
    graphics.setLineWidth(std::max(PointsToFixCoord(view.toPoints(width)), 1));
}

void SortedDrawing::endLine()
{
    if (linePoints.size() < 2)
        return;
    LineStyle const& style = lineStyleOf(lineOwner);
    graphics.setAntialiasing(style.antialiasing);
    graphics.setLineCap(style.dashing.empty() && hasRoundEnd ? LineCap::Round : LineCap::Butt);
    beginStroke(style.color, style.opacity, style.thickness);
    graphics.polyLine(linePoints);
    linePoints.clear();
}

void SortedDrawing::addToLine(SortedPiece const& piece)
{
    const Point start = project(piece.corners[0].place), end = project(piece.corners[1].place);
    if (linePoints.empty() || lineOwner != piece.owner || linePoints.back() != start) {
        endLine();
        linePoints = {start};
        lineOwner = piece.owner;
        hasRoundEnd = piece.corners[0].isOutline;
    }
    linePoints.push_back(end);
    hasRoundEnd = hasRoundEnd || piece.corners[1].isOutline;
}

void SortedDrawing::drawSurface(SortedPiece const& piece, SurfaceStyle const& style)
{
    graphics.setAntialiasing(style.antialiasing);
    std::vector<Point> points;
    std::vector<ShadedCorner> shaded;
    SceneColor sum;
    float opacity = 0;
    for (Corner const& corner : piece.corners) {
        points.push_back(project(corner.place));
        shaded.push_back({points.back(), corner.color.toRGBColor(), corner.opacity});
        sum = sum + corner.color;
        opacity += corner.opacity;
    }
    const auto count = float(piece.corners.size());
    const SceneColor mean = sum * (1 / count);
    opacity /= count;
    const auto isAlike = [&](Corner const& corner) {
        constexpr float visible = 1.5f / 255;
        return std::abs(corner.color.red - mean.red) < visible &&
               std::abs(corner.color.green - mean.green) < visible &&
               std::abs(corner.color.blue - mean.blue) < visible &&
               std::abs(corner.opacity - opacity) < visible;
    };
    const bool isOpaque = opacity > 0.999f, isPlain = std::ranges::all_of(piece.corners, isAlike);
    const RGBColor color = mean.toRGBColor();
    if (isOpaque) {
        graphics.setForeground(color);
        graphics.setOpacity(1);
        // None where it would cover lines: along those of the piece, and close beside them where it was cut.
        const auto hasSeam = [&style](Corner const& corner) {
            return !corner.isBesideRest && !(corner.isOutline && style.edges);
        };
        graphics.setLineWidth(seamWidth);
        graphics.setLineCap(LineCap::Butt);
        if (std::ranges::all_of(piece.corners, hasSeam)) {
            graphics.frameAndFillPolygon(points, &color);
        } else {
            graphics.fillPolygon(points, &color);
            drawEdges(piece, hasSeam);
        }
    } else if (isPlain) {
        graphics.setOpacity(opacity);
        graphics.fillPolygon(points, &color);
    }
    if (isPlain)
        return;
    graphics.setOpacity(1);
    for (std::size_t i = 1; i + 1 < shaded.size(); ++i)
        FillInPlainPieces(graphics, {shaded[0], shaded[i], shaded[i + 1]});
}

void SortedDrawing::drawEdges(SortedPiece const& piece, std::function<bool(Corner const&)> const& isDrawn)
{
    const std::size_t count = piece.corners.size();
    const auto isDrawnFrom = [&](std::size_t i) { return isDrawn(piece.corners[i % count]); };
    std::size_t start = 0;
    while (start < count && isDrawnFrom(start))
        ++start;
    std::vector<Point> points;
    if (start == count) {
        for (Corner const& corner : piece.corners)
            points.push_back(project(corner.place));
        graphics.framePolygon(points);
    }
    // From the first edge that is none, round once.
    for (std::size_t i = start + 1; start < count && i <= start + count; ++i) {
        if (isDrawnFrom(i)) {
            if (points.empty())
                points.push_back(project(piece.corners[i % count].place));
            points.push_back(project(piece.corners[(i + 1) % count].place));
        } else if (!points.empty()) {
            graphics.polyLine(points);
            points.clear();
        }
    }
}

void SortedDrawing::drawPiece(SortedPiece const& piece)
{
    Owner const& owner = owners[piece.owner];
    if (owner.kind == Owner::Line || owner.kind == Owner::DashedEdge)
        return addToLine(piece);
    endLine();
    if (owner.kind == Owner::Dot) {
        DotStyle const& style = scene.dotStyles[owner.style];
        graphics.setAntialiasing(style.antialiasing);
        beginStroke(style.color, style.opacity, style.diameter);
        const Point place = project(piece.corners[0].place);
        const FixCoord size = std::max(PointsToFixCoord(view.toPoints(style.diameter)), 1);
        graphics.paintOval(
            {place.x - size / 2, place.y - size / 2, place.x - size / 2 + size, place.y - size / 2 + size});
        return;
    }
    SurfaceStyle const& style = scene.surfaces[owner.style];
    if (std::ranges::any_of(piece.corners, [](Corner const& corner) { return corner.opacity > 0; }))
        drawSurface(piece, style);
    if (style.edges && std::ranges::any_of(piece.corners, &Corner::isOutline)) {
        beginStroke(style.edges->color, style.edges->opacity, style.edges->thickness);
        graphics.setLineCap(LineCap::Round); // what was cut at a corner has no join there
        drawEdges(piece, [](Corner const& corner) { return corner.isOutline; });
    }
}

// Colours that differ are blended by halving triangles, down to a point or two.
double SortedDrawing::plainPieces(SortedPiece const& piece) const
{
    constexpr float visible = 1.0f / 32;
    constexpr double finest = 2;
    float difference = 0;
    double length = 0;
    for (Corner const& corner : piece.corners) {
        Corner const& first = piece.corners.front();
        difference = std::max({difference, std::abs(corner.color.red - first.color.red),
                               std::abs(corner.color.green - first.color.green),
                               std::abs(corner.color.blue - first.color.blue)});
        const Point from = project(first.place), to = project(corner.place);
        length =
            std::max(length, std::hypot(FixCoordToPoints(to.x - from.x), FixCoordToPoints(to.y - from.y)));
    }
    const double parts = std::min(double(difference / visible), length / finest);
    const double halvings = std::ceil(std::log2(std::max(parts, 1.0)));
    return 1 + std::pow(4, halvings) * double(piece.corners.size() - 2);
}

bool SortedDrawing::draw(DrawingOrder order, std::size_t mostPieces)
{
    for (Scene::Polygon const& polygon : scene.polygons) {
        // Where neighbours share an edge its dashes must agree, so they are lines of their own.
        std::optional<LineStyle> const& edges = scene.surfaces[polygon.style].edges;
        const bool isDashed = edges && !edges->dashing.empty();
        if (isDashed)
            for (std::vector<Scene::Position> const& outline : ListOutlines(scene, polygon))
                addLine(outline, addOwner(Owner::DashedEdge, polygon.style));
        const std::span outlines =
            std::span(scene.outlines).subspan(polygon.firstTriangle, polygon.triangleCount);
        addTriangles(std::span(scene.triangles).subspan(polygon.firstTriangle, polygon.triangleCount),
                     isDashed ? std::span<std::uint8_t const>() : outlines, polygon.style,
                     [&](Scene::Index i) {
                         Scene::Vertex const& vertex = scene.vertices[i];
                         std::array<std::int16_t, 4> const& normal = vertex.normal;
                         return SurfaceCorner{toVector(vertex.position),
                                              {double(normal[0]), double(normal[1]), double(normal[2])},
                                              &vertex};
                     });
    }
    std::ranges::for_each(scene.balls, [&](Scene::Ball const& ball) { addBall(ball); });
    std::ranges::for_each(scene.tubes, [&](Scene::Tube const& tube) { addTube(tube); });
    for (Scene::Line const& line : scene.lines)
        addLine(std::span(scene.linePoints).subspan(line.firstPoint, line.pointCount),
                addOwner(Owner::Line, line.style));
    for (Scene::Dot const& dot : scene.dots) {
        SortedPiece piece;
        piece.owner = addOwner(Owner::Dot, dot.style);
        piece.corners = {{movedNearer(toVector(dot.position)), {}, 1, false}};
        addPiece(std::move(piece));
    }

    const SortedPieces sorted = FromBackToFront(std::move(pieces), eye);
    double pieceCount = 0;
    for (SortedPiece const& piece : sorted.pieces)
        pieceCount += piece.corners.size() > 2 ? plainPieces(piece) : 1;
    if ((order == DrawingOrder::Exact && !sorted.isExact) || pieceCount > double(mostPieces))
        return false;
    graphics.gsave();
    graphics.setDashing({});
    graphics.setLineJoin(LineJoin::Round);
    for (SortedPiece const& piece : sorted.pieces)
        drawPiece(piece);
    endLine();
    graphics.grestore();
    return true;
}

}

bool DrawSorted(Scene const& scene, SceneView const& view, Graphics& graphics, DrawingOrder order,
                std::size_t mostPieces)
{
    return !view.isUsable() || SortedDrawing(scene, view, graphics).draw(order, mostPieces);
}
