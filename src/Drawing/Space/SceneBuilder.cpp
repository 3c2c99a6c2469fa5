#include "Drawing/Space/SceneBuilder.h"

#include "Drawing/Space/PolygonCutting.h"
#include "Drawing/Space/RoundMeshes.h"

#include <algorithm>
#include <numbers>
#include <utility>

namespace {

using Index = Scene::Index;

constexpr Index noVertex = Index(-1);
// What lies on a face of the plot's box belongs to it, whatever was rounded.
constexpr double boxTolerance = 1e-5;
constexpr double planeTolerance = 1e-9;
// Balls with fewer points than these are meant to have corners.
constexpr std::array<int, 2> roundBall = {24, 16};
// Nobody sees more than this of what is round, in box units.
constexpr double roundness = 2e-4;

Scene::Position toPosition(Vector3 const& place)
{
    return {float(place.x), float(place.y), float(place.z)};
}

// The number of a style equal to this one. Boxes that follow one another mostly share few.
template <class Style>
Index addStyle(std::vector<Style>& styles, Style const& style)
{
    constexpr std::size_t looked = 16;
    const std::size_t first = styles.size() - std::min(styles.size(), looked);
    for (std::size_t i = styles.size(); i > first; --i)
        if (styles[i - 1] == style)
            return Index(i - 1);
    styles.push_back(style);
    return Index(styles.size() - 1);
}

bool isTranslucent(SurfaceStyle const& style)
{
    const auto shows = [](SurfaceLook const& look) { return look.isDrawn && look.opacity < 1; };
    return shows(style.front) || shows(style.back) || (style.edges && style.edges->opacity < 1);
}

// A corner on its way into the scene, in box units.
struct Corner
{
    Vector3 place, normal;
    std::array<float, 4> color = {}; // with its opacity
    bool hasColor = false;
    Index style = 0;
};

Corner between(Corner const& a, Corner const& b, double part)
{
    Corner corner = part < 0.5 ? a : b;
    corner.place = a.place + (b.place - a.place) * part;
    corner.normal = Normalized(a.normal) + (Normalized(b.normal) - Normalized(a.normal)) * part;
    if (a.hasColor && b.hasColor)
        for (std::size_t i = 0; i < 4; ++i)
            corner.color[i] = a.color[i] + float(part) * (b.color[i] - a.color[i]);
    return corner;
}

}

Vector3 PlotBox::toBoxUnits(Vector3 const& place) const
{
    Vector3 mapped;
    for (int axis = 0; axis < 3; ++axis) {
        const double size = most[axis] - least[axis], ratio = ratios[axis];
        mapped[axis] = size > 0 && ratio > 0 ? ((place[axis] - least[axis]) / size - 0.5) * ratio : 0;
    }
    return mapped;
}

Vector3 PlotBox::toPlot(Vector3 const& place) const
{
    Vector3 mapped;
    for (int axis = 0; axis < 3; ++axis) {
        const double part = ratios[axis] > 0 ? place[axis] / ratios[axis] : 0;
        mapped[axis] = least[axis] + (part + 0.5) * (most[axis] - least[axis]);
    }
    return mapped;
}

class SceneBuilder::Work
{
public:
    explicit Work(PlotBox const& box, std::span<SpaceGeometry::PlaneEquation const> clipPlanes);

    void beginTransformation(Matrix4 const& transformation);
    void endTransformation();
    // Has the scene know the style that was set last.
    void useSurface();

    void addPolygon(std::span<Corner> outline, std::span<Index> known = {});
    void addLine(std::span<Vector3 const> points, LineStyle const& lineStyle);
    void addDot(Vector3 const& place);
    void addBall(Vector3 const& center, double radius);
    void addTube(Vector3 const& start, Vector3 const& end, double radius);

    Vector3 mapped(Vector3 const& place) const { return box.toBoxUnits(placement.mapPoint(place)); }
    Corner makeCorner(ScenePoints const& points, std::size_t i);
    void addSharedPolygon(int sharedPoints, std::span<int const> corners);

    PlotBox box;
    std::shared_ptr<Scene> scene = std::make_shared<Scene>();
    SceneSource source;
    SurfaceStyle surfaceStyle;
    bool isSurfaceNew = true;
    Index surface = 0;
    LineStyle line;
    Index lineStyle = 0, dotStyle = 0;
    std::vector<Corner> outline;

    // The vertices made so far of points that polygons share, for one surface and transformation.
    struct SharedPoints
    {
        ScenePoints points;
        std::vector<Index> vertices;
        unsigned madeFor = 0;
    };
    std::vector<SharedPoints> shared;

private:
    bool isInside(Vector3 const& place, double margin = 0) const;
    // Whether a disc across the axis, which is of length 1, lies inside.
    bool isDiscInside(Vector3 const& center, Vector3 const& axis, double radius) const;
    bool isOutside(Vector3 const& place, double margin) const;
    void placeNormals();
    // How much longer lengths become; nothing when that depends on their direction.
    std::optional<double> uniformScale() const;

    Index addVertex(Corner const& corner);
    void addTriangle(std::array<Index, 3> const& vertices, std::uint8_t outline);
    void addClippedTriangle(std::array<Corner, 3> const& triangle, std::uint8_t outline);
    void addMesh(RoundMesh const& mesh, Matrix4 const& place);
    void noteSurfaceShown() { scene->isTranslucent = scene->isTranslucent || isSurfaceTranslucent; }
    void beginPolygon();
    void endPolygon();

    std::vector<SpaceGeometry::PlaneEquation> planes; // in box units
    std::vector<Matrix4> placements;
    // The box's content in the plot; its directions, and its normals, in box units.
    Matrix4 placement, linear, normalPlacement;
    bool isMirrored = false;
    bool isSurfaceTranslucent = false;
    unsigned state = 1; // counts the changes of surface and transformation
    OutlineTriangles pieces;
    std::vector<Corner> corners;
    std::vector<Vector3> places;
    std::vector<Index> vertices, known;
};

SceneBuilder::Work::Work(PlotBox const& box, std::span<SpaceGeometry::PlaneEquation const> clipPlanes)
    : box(box)
{
    for (int axis = 0; axis < 3; ++axis)
        for (const double side : {1.0, -1.0}) {
            Vector3 normal;
            normal[axis] = side;
            const double half = std::max(box.ratios[axis], 0.0) / 2;
            planes.push_back({normal.x, normal.y, normal.z, half * (1 + 2 * boxTolerance) + planeTolerance});
        }
    const Vector3 middle = box.toPlot({});
    for (SpaceGeometry::PlaneEquation const& plane : clipPlanes) {
        Vector3 normal;
        for (int axis = 0; axis < 3; ++axis)
            if (box.ratios[axis] > 0)
                normal[axis] = plane.normal()[axis] * (box.most[axis] - box.least[axis]) / box.ratios[axis];
        SpaceGeometry::PlaneEquation inBox;
        if (inBox.set(normal.x, normal.y, normal.z, plane.distance(middle))) {
            inBox.d += planeTolerance;
            planes.push_back(inBox);
        }
    }
    placeNormals();
}

void SceneBuilder::Work::beginTransformation(Matrix4 const& transformation)
{
    placements.push_back(placement);
    placement.postMultiply(transformation);
    placeNormals();
}

void SceneBuilder::Work::endTransformation()
{
    if (placements.empty())
        return;
    placement = placements.back();
    placements.pop_back();
    placeNormals();
}

void SceneBuilder::Work::placeNormals()
{
    Vector3 scale;
    for (int axis = 0; axis < 3; ++axis) {
        const double size = box.most[axis] - box.least[axis];
        scale[axis] = size > 0 ? box.ratios[axis] / size : 0;
    }
    linear = placement;
    linear.scaleRows(scale.x, scale.y, scale.z);
    normalPlacement = linear.forNormals();
    isMirrored = placement.linearDeterminant() < 0;
    ++state;
}

std::optional<double> SceneBuilder::Work::uniformScale() const
{
    const Vector3 x = linear.mapVector({1, 0, 0}), y = linear.mapVector({0, 1, 0}),
                  z = linear.mapVector({0, 0, 1});
    const double size = Length(x), most = size * size * 1e-6;
    const bool isUniform = std::abs(Dot(y, y) - size * size) <= most &&
                           std::abs(Dot(z, z) - size * size) <= most && std::abs(Dot(x, y)) <= most &&
                           std::abs(Dot(y, z)) <= most && std::abs(Dot(z, x)) <= most;
    return isUniform ? std::optional(size) : std::nullopt;
}

void SceneBuilder::Work::useSurface()
{
    if (!std::exchange(isSurfaceNew, false))
        return;
    const Index before = surface;
    surface = addStyle(scene->surfaces, surfaceStyle);
    isSurfaceTranslucent = isTranslucent(surfaceStyle);
    if (surface != before)
        ++state;
}

bool SceneBuilder::Work::isInside(Vector3 const& place, double margin) const
{
    return std::ranges::all_of(planes, [&](auto const& plane) { return plane.distance(place) >= margin; });
}

bool SceneBuilder::Work::isDiscInside(Vector3 const& center, Vector3 const& axis, double radius) const
{
    return std::ranges::all_of(planes, [&](SpaceGeometry::PlaneEquation const& plane) {
        const double tilt = Dot(plane.normal(), axis);
        return plane.distance(center) >= radius * std::sqrt(std::max(1 - tilt * tilt, 0.0));
    });
}

bool SceneBuilder::Work::isOutside(Vector3 const& place, double margin) const
{
    return std::ranges::any_of(planes, [&](auto const& plane) { return plane.distance(place) < -margin; });
}

Corner SceneBuilder::Work::makeCorner(ScenePoints const& points, std::size_t i)
{
    Corner corner = {mapped(points.places[i]), {}};
    corner.style = surface;
    if (i < points.normals.size())
        corner.normal = normalPlacement.mapVector(points.normals[i]);
    if (i >= points.colors.size() || !points.colors[i].isColor())
        return corner;

    TypedColor const& color = points.colors[i];
    if (color.isSurface) {
        // It shines and glows in its own way.
        SurfaceStyle own = scene->surfaces[surface];
        for (SurfaceLook* look : {&own.front, &own.back}) {
            const SurfaceLook side = *look;
            *look = SurfaceLook(color, side.opacity * color.opacity / OpaqueColor);
            look->isDrawn = side.isDrawn;
        }
        corner.style = addStyle(scene->surfaces, own);
    } else {
        const SceneColor plain(TypedColorToRGBColor(color));
        corner.color = {plain.red, plain.green, plain.blue, float(color.opacity) / OpaqueColor};
        corner.hasColor = true;
    }
    scene->isTranslucent = scene->isTranslucent || color.opacity < OpaqueColor;
    return corner;
}

Index SceneBuilder::Work::addVertex(Corner const& corner)
{
    const auto byte = [](float value) { return std::uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    const auto part = [](double value) { return std::int16_t(std::lround(value * 32767)); };
    const Vector3 normal = Normalized(corner.normal);
    std::array<float, 4> const& color = corner.color;
    scene->vertices.push_back({toPosition(corner.place),
                               {part(normal.x), part(normal.y), part(normal.z), 0},
                               {byte(color[0]), byte(color[1]), byte(color[2]), byte(color[3])},
                               corner.style & 0x7FFFFFFF,
                               corner.hasColor});
    return Index(scene->vertices.size() - 1);
}

void SceneBuilder::Work::addTriangle(std::array<Index, 3> const& triangle, std::uint8_t outline)
{
    scene->triangles.push_back(triangle);
    scene->outlines.push_back(outline);
}

void SceneBuilder::Work::beginPolygon()
{
    scene->polygons.push_back({source, Index(scene->triangles.size()), 0, surface});
}

void SceneBuilder::Work::endPolygon()
{
    Scene::Polygon& polygon = scene->polygons.back();
    polygon.triangleCount = Index(scene->triangles.size()) - polygon.firstTriangle;
    if (polygon.triangleCount == 0)
        scene->polygons.pop_back();
    else
        noteSurfaceShown();
}

// The part inside all planes, which is convex. Edges made by cutting are no outline.
void SceneBuilder::Work::addClippedTriangle(std::array<Corner, 3> const& triangle, std::uint8_t outline)
{
    struct Piece
    {
        Corner corner;
        bool isOutline; // of the edge to the next
    };
    std::vector<Piece> piece, kept;
    for (std::size_t i = 0; i < 3; ++i)
        piece.push_back({triangle[i], (outline >> i & 1) != 0});
    for (SpaceGeometry::PlaneEquation const& plane : planes) {
        kept.clear();
        for (std::size_t i = 0; i < piece.size(); ++i) {
            Piece const &from = piece[i], &to = piece[(i + 1) % piece.size()];
            const double here = plane.distance(from.corner.place), there = plane.distance(to.corner.place);
            if (here >= 0)
                kept.push_back(from);
            if ((here >= 0) == (there >= 0))
                continue;
            const Corner cut = between(from.corner, to.corner, here / (here - there));
            kept.push_back({cut, there >= 0 && from.isOutline});
        }
        piece.swap(kept);
        if (piece.size() < 3)
            return;
    }
    const auto first = Index(scene->vertices.size());
    for (Piece const& each : piece) {
        if (!IsFinite(each.corner.place)) {
            scene->vertices.resize(first);
            return;
        }
        addVertex(each.corner);
    }
    const auto count = Index(piece.size());
    for (Index i = 1; i + 1 < count; ++i)
        addTriangle({first, first + i, first + i + 1},
                    std::uint8_t((i == 1 && piece[0].isOutline) | piece[i].isOutline << 1 |
                                 (i + 2 == count && piece[count - 1].isOutline) << 2));
}

// `known` has the vertices that corners have already, and gets those that they are given.
void SceneBuilder::Work::addPolygon(std::span<Corner> outline, std::span<Index> known)
{
    if (outline.size() < 3)
        return;
    if (isMirrored) {
        std::ranges::reverse(outline);
        std::ranges::reverse(known);
    }
    places.clear();
    for (Corner const& corner : outline)
        places.push_back(corner.place);
    if (!std::ranges::all_of(places, IsFinite))
        return;
    const Vector3 normal = PolygonNormal(places);
    if (normal == Vector3{})
        return;
    for (Corner& corner : outline)
        if (!(Length(corner.normal) > 0))
            corner.normal = normal;

    CutPolygon(places, normal, pieces);
    corners.assign(outline.begin(), outline.end());
    for (OutlineTriangles::Crossing const& crossing : pieces.crossings) {
        Corner blend;
        blend.style = surface;
        for (std::size_t i = 0; i < 4; ++i) {
            if (crossing.corners[i] < 0)
                continue;
            Corner const& corner = corners[std::size_t(crossing.corners[i])];
            const double weight = crossing.weights[i];
            blend.place = blend.place + corner.place * weight;
            blend.normal = blend.normal + Normalized(corner.normal) * weight;
            for (std::size_t j = 0; j < 4; ++j)
                blend.color[j] += float(weight) * corner.color[j];
            blend.hasColor = blend.hasColor || corner.hasColor;
        }
        corners.push_back(blend);
    }

    beginPolygon();
    const bool isWhole = std::ranges::all_of(places, [&](Vector3 const& place) { return isInside(place); });
    vertices.assign(corners.size(), noVertex);
    std::ranges::copy(known, vertices.begin());
    for (std::size_t i = 0; i < pieces.triangles.size(); ++i) {
        std::array<int, 3> const& triangle = pieces.triangles[i];
        const auto numbered = [&](std::size_t place) { return std::size_t(triangle[place]); };
        if (!isWhole) {
            addClippedTriangle({corners[numbered(0)], corners[numbered(1)], corners[numbered(2)]},
                               pieces.outlines[i]);
            continue;
        }
        for (const int corner : triangle)
            if (Index& vertex = vertices[std::size_t(corner)]; vertex == noVertex)
                vertex = addVertex(corners[std::size_t(corner)]);
        addTriangle({vertices[numbered(0)], vertices[numbered(1)], vertices[numbered(2)]},
                    pieces.outlines[i]);
    }
    endPolygon();
    std::copy_n(vertices.begin(), known.size(), known.begin());
    if (isMirrored)
        std::ranges::reverse(known);
}

void SceneBuilder::Work::addSharedPolygon(int number, std::span<int const> chosen)
{
    if (number < 0 || std::size_t(number) >= shared.size())
        return;
    SharedPoints& points = shared[std::size_t(number)];
    const auto isPoint = [&](int i) { return i >= 0 && std::size_t(i) < points.vertices.size(); };
    if (!std::ranges::all_of(chosen, isPoint))
        return;
    if (points.madeFor != state) {
        std::ranges::fill(points.vertices, noVertex);
        points.madeFor = state;
    }
    // Without a normal of their own corners take that of the polygon, and are nobody else's.
    std::span<Vector3 const> const normals = points.points.normals;
    const auto isSmooth = [&](int i) {
        return std::size_t(i) < normals.size() && Length(normals[std::size_t(i)]) > 0;
    };
    outline.clear();
    known.clear();
    for (const int i : chosen) {
        outline.push_back(makeCorner(points.points, std::size_t(i)));
        known.push_back(isSmooth(i) ? points.vertices[std::size_t(i)] : noVertex);
    }
    addPolygon(outline, known);
    for (std::size_t i = 0; i < chosen.size(); ++i)
        if (isSmooth(chosen[i]))
            points.vertices[std::size_t(chosen[i])] = known[i];
}

void SceneBuilder::Work::addLine(std::span<Vector3 const> points, LineStyle const& style)
{
    if (points.size() < 2)
        return;
    const Index number = addStyle(scene->lineStyles, style);
    scene->isTranslucent = scene->isTranslucent || style.opacity < 1;
    std::vector<Scene::Position>& written = scene->linePoints;
    Scene::Line piece;
    const auto begin = [&](Vector3 const& place, bool isCut) {
        piece = {source, Index(written.size()), 1, number, isCut, false};
        written.push_back(toPosition(place));
    };
    const auto end = [&](bool isCut) {
        piece.endsCut = isCut;
        piece.pointCount = Index(written.size()) - piece.firstPoint;
        if (piece.pointCount > 1)
            scene->lines.push_back(piece);
        else
            written.resize(piece.firstPoint);
        piece.pointCount = 0;
    };

    Vector3 from = mapped(points[0]);
    for (std::size_t i = 1; i < points.size(); ++i) {
        const Vector3 to = mapped(points[i]);
        double first = 0, last = 1;
        for (SpaceGeometry::PlaneEquation const& plane : planes) {
            const double here = plane.distance(from), there = plane.distance(to);
            if (here < 0 && there < 0)
                last = -1;
            else if (here < 0)
                first = std::max(first, here / (here - there));
            else if (there < 0)
                last = std::min(last, here / (here - there));
        }
        if (!(first <= last) || !IsFinite(from) || !IsFinite(to)) {
            if (piece.pointCount > 0)
                end(true);
        } else {
            if (piece.pointCount == 0)
                begin(first > 0 ? from + (to - from) * first : from, first > 0 || i > 1);
            written.push_back(toPosition(last < 1 ? from + (to - from) * last : to));
            if (last < 1)
                end(true);
        }
        from = to;
    }
    if (piece.pointCount > 0)
        end(false);
}

void SceneBuilder::Work::addDot(Vector3 const& point)
{
    const Vector3 place = mapped(point);
    if (!IsFinite(place) || !isInside(place))
        return;
    scene->dots.push_back({source, toPosition(place), dotStyle});
}

void SceneBuilder::Work::addMesh(RoundMesh const& mesh, Matrix4 const& place)
{
    const Matrix4 forNormals = place.forNormals();
    std::vector<Corner> points;
    std::vector<Index> made(mesh.places.size(), noVertex);
    for (std::size_t i = 0; i < mesh.places.size(); ++i) {
        Corner corner = {mapped(place.mapPoint(mesh.places[i])),
                         normalPlacement.mapVector(Normalized(forNormals.mapVector(mesh.normals[i])))};
        corner.style = surface;
        points.push_back(corner);
    }
    beginPolygon();
    for (std::array<int, 3> triangle : mesh.triangles) {
        if (isMirrored)
            std::swap(triangle[1], triangle[2]);
        const std::array<std::size_t, 3> at = {std::size_t(triangle[0]), std::size_t(triangle[1]),
                                               std::size_t(triangle[2])};
        if (!std::ranges::all_of(at, [&](std::size_t i) { return isInside(points[i].place); })) {
            addClippedTriangle({points[at[0]], points[at[1]], points[at[2]]}, 0);
            continue;
        }
        for (const std::size_t i : at)
            if (made[i] == noVertex)
                made[i] = addVertex(points[i]);
        addTriangle({made[at[0]], made[at[1]], made[at[2]]}, 0);
    }
    endPolygon();
}

void SceneBuilder::Work::addBall(Vector3 const& center, double radius)
{
    const Vector3 place = mapped(center);
    if (!(radius > 0) || !IsFinite(place))
        return;
    const auto [around, fromPoleToPole] = scene->spherePoints;
    const std::optional<double> scale = uniformScale();
    const double size = radius * scale.value_or(Length(linear.mapVector({1, 1, 1})));
    if (!std::isfinite(size) || isOutside(place, size))
        return;
    if (scale && isInside(place, size) && around >= roundBall[0] && fromPoleToPole >= roundBall[1]) {
        noteSurfaceShown();
        scene->balls.push_back({source, toPosition(place), float(size), surface});
        return;
    }
    const int most = PointsAroundCircle(size, roundness);
    Matrix4 at;
    at.setTranslation(center.x, center.y, center.z);
    at.postMultiply({{{{radius, 0, 0, 0}, {0, radius, 0, 0}, {0, 0, radius, 0}, {0, 0, 0, 1}}}});
    addMesh(MakeBallMesh(std::min(around, most), std::min(fromPoleToPole, most)), at);
}

void SceneBuilder::Work::addTube(Vector3 const& start, Vector3 const& end, double radius)
{
    const Vector3 from = mapped(start), to = mapped(end);
    if (!(radius > 0) || !(Distance(start, end) > 0) || !IsFinite(from) || !IsFinite(to))
        return;
    const std::optional<double> scale = uniformScale();
    const double size = radius * scale.value_or(Length(linear.mapVector({1, 1, 1})));
    if (!std::isfinite(size))
        return;
    const auto [around, along] = scene->cylinderPoints;
    const int shown = std::min(around, PointsAroundCircle(size, roundness));
    const Matrix4 place = PlaceTube(start, end, radius);
    const Vector3 axis = Normalized(to - from);
    if (scale && isDiscInside(from, axis, size) && isDiscInside(to, axis, size)) {
        noteSurfaceShown();
        scene->tubes.push_back({source, toPosition(from), toPosition(to), float(size), surface});
    } else {
        addMesh(MakeTubeMesh(shown, along), place);
    }

    std::optional<LineStyle> const edges = scene->surfaces[surface].edges;
    if (!edges)
        return;
    for (const double z : {0.0, 1.0}) {
        std::vector<Vector3> rim;
        for (int i = 0; i <= shown; ++i) {
            const double angle = 2 * std::numbers::pi * (i % shown) / shown;
            rim.push_back(place.mapPoint({std::cos(angle), std::sin(angle), z}));
        }
        addLine(rim, *edges);
    }
}

SceneBuilder::SceneBuilder(PlotBox const& box, std::span<SpaceGeometry::PlaneEquation const> clipPlanes)
    : work(std::make_unique<Work>(box, clipPlanes))
{
    setDot({});
}

SceneBuilder::~SceneBuilder() = default;

void SceneBuilder::setSpherePoints(int around, int fromPoleToPole)
{
    work->scene->spherePoints = {std::max(around, 3), std::max(fromPoleToPole, 3)};
}

void SceneBuilder::setCylinderPoints(int around, int along)
{
    work->scene->cylinderPoints = {std::max(around, 3), std::clamp(along, 2, 100)};
}

PlotBox const& SceneBuilder::getBox() const
{
    return work->box;
}

void SceneBuilder::beginNextBox()
{
    beginBox(work->source.box + 1);
}

void SceneBuilder::beginBox(int number)
{
    work->source = {number, -1};
}

void SceneBuilder::beginTransformation(Matrix4 const& transformation)
{
    work->beginTransformation(transformation);
}

void SceneBuilder::endTransformation()
{
    work->endTransformation();
}

void SceneBuilder::setSurface(SurfaceStyle const& style)
{
    work->surfaceStyle = style;
    work->isSurfaceNew = true;
}

void SceneBuilder::setLine(LineStyle const& style)
{
    work->line = style;
}

void SceneBuilder::setDot(DotStyle const& style)
{
    work->dotStyle = addStyle(work->scene->dotStyles, style);
}

void SceneBuilder::addPolygon(ScenePoints const& points)
{
    work->useSurface();
    ++work->source.element;
    work->outline.clear();
    for (std::size_t i = 0; i < points.places.size(); ++i)
        work->outline.push_back(work->makeCorner(points, i));
    work->addPolygon(work->outline);
}

int SceneBuilder::addSharedPoints(ScenePoints const& points)
{
    work->shared.push_back({points, std::vector<Index>(points.places.size(), noVertex)});
    return int(work->shared.size()) - 1;
}

void SceneBuilder::addPolygon(int sharedPoints, std::span<int const> corners)
{
    work->useSurface();
    ++work->source.element;
    work->addSharedPolygon(sharedPoints, corners);
}

void SceneBuilder::addLine(std::span<Vector3 const> points)
{
    ++work->source.element;
    work->addLine(points, work->line);
}

void SceneBuilder::addDot(Vector3 const& place)
{
    ++work->source.element;
    work->addDot(place);
}

void SceneBuilder::addBall(Vector3 const& center, double radius)
{
    work->useSurface();
    ++work->source.element;
    work->addBall(center, radius);
}

void SceneBuilder::addTube(Vector3 const& start, Vector3 const& end, double radius)
{
    work->useSurface();
    ++work->source.element;
    work->addTube(start, end, radius);
}

void SceneBuilder::addCuboid(Vector3 const& corner, Vector3 const& opposite)
{
    work->useSurface();
    Vector3 least, most;
    for (int axis = 0; axis < 3; ++axis) {
        least[axis] = std::min(corner[axis], opposite[axis]);
        most[axis] = std::max(corner[axis], opposite[axis]);
    }
    // Bit i of a corner tells on which side it lies along axis i.
    constexpr int faces[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 4, 6, 2},
                                 {1, 3, 7, 5}, {0, 1, 5, 4}, {2, 6, 7, 3}};
    ++work->source.element;
    for (auto const& face : faces) {
        std::array<Vector3, 4> places;
        for (std::size_t i = 0; i < 4; ++i)
            for (int axis = 0; axis < 3; ++axis)
                places[i][axis] = (face[i] >> axis & 1) ? most[axis] : least[axis];
        work->outline.clear();
        for (std::size_t i = 0; i < 4; ++i)
            work->outline.push_back(work->makeCorner({.places = places}, i));
        work->addPolygon(work->outline);
    }
}

std::shared_ptr<Scene const> SceneBuilder::finish()
{
    return std::move(work->scene);
}
