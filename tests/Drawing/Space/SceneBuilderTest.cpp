#include "Drawing/Space/SceneBuilder.h"

#include "SampleViews.h"

#include <gtest/gtest.h>

namespace {

Vector3 toVector(Scene::Position const& place)
{
    return {place[0], place[1], place[2]};
}

// Twice the area of all triangles, by the side that sees them counter-clockwise.
Vector3 areaOf(Scene const& scene)
{
    Vector3 sum;
    for (auto const& triangle : scene.triangles) {
        const Vector3 a = toVector(scene.vertices[triangle[0]].position);
        sum = sum + Cross(toVector(scene.vertices[triangle[1]].position) - a,
                          toVector(scene.vertices[triangle[2]].position) - a);
    }
    return sum;
}

double outlineLength(Scene const& scene)
{
    double length = 0;
    for (Scene::Polygon const& polygon : scene.polygons)
        for (auto const& outline : ListOutlines(scene, polygon))
            for (std::size_t i = 1; i < outline.size(); ++i)
                length += Distance(toVector(outline[i - 1]), toVector(outline[i]));
    return length;
}

using Points = std::vector<Vector3>;

}

// In box units, which are half as long as plot coordinates here.
TEST(SceneBuilder, CutsPolygonsIntoTriangles)
{
    struct Case
    {
        char const* name;
        Points corners;
        double area, outline;
    };
    const Case cases[] = {
        {"triangle", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, 0.25, (2 + std::sqrt(2)) / 2},
        {"an L", {{0, 0, 0}, {1, 0, 0}, {1, 0.5, 0}, {0.5, 0.5, 0}, {0.5, 1, 0}, {0, 1, 0}}, 0.375, 2},
        {"a bow tie", {{-1, -1, 0}, {1, 1, 0}, {1, -1, 0}, {-1, 1, 0}}, 1, 2 + 2 * std::sqrt(2)},
        {"on one line", {{0, 0, 0}, {0.5, 0, 0}, {1, 0, 0}}, 0, 0},
        {"beyond the box", {{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}}, 2, 0},
        {"partly beyond it", {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}}, 0.5, 1.5},
        {"tiny", {{0, 0, 0}, {1e-9, 0, 0}, {0, 1e-9, 0}}, 0.25e-18, 1.7071e-9},
        {"with an endless corner", {{0, 0, 0}, {INFINITY, 0, 0}, {0, 1, 0}}, 0, 0},
        {"with a hole, joined by a seam",
         {{-1, -1, 0},
          {1, -1, 0},
          {1, 1, 0},
          {-1, 1, 0},
          {-1, -1, 0},
          {-0.5, -0.5, 0},
          {-0.5, 0.5, 0},
          {0.5, 0.5, 0},
          {0.5, -0.5, 0},
          {-0.5, -0.5, 0}},
         1.5,
         6},
    };
    for (Case const& each : cases) {
        SceneBuilder builder(unitBox);
        builder.addPolygon({each.corners});
        const std::shared_ptr<Scene const> scene = builder.finish();
        EXPECT_NEAR(std::abs(areaOf(*scene).z), each.area, each.area * 1e-4) << each.name;
        EXPECT_NEAR(outlineLength(*scene), each.outline, each.outline * 1e-4) << each.name;
    }
}

TEST(SceneBuilder, TransformsPlacesAndKeepsFrontsInFront)
{
    Matrix4 moved, mirrored;
    moved.setTranslation(0.5, 0, 0);
    mirrored.scaleRows(-1, 1, 1);
    SceneBuilder builder(unitBox);
    builder.beginTransformation(moved);
    builder.beginTransformation(mirrored);
    builder.addCuboid({0, 0, 0}, {0.5, 0.5, 0.5});
    builder.endTransformation();
    builder.endTransformation();
    const std::shared_ptr<Scene const> scene = builder.finish();
    ASSERT_EQ(scene->triangles.size(), 12u);
    const Vector3 middle = {0.125, 0.125, 0.125};
    for (auto const& triangle : scene->triangles) {
        const Vector3 a = toVector(scene->vertices[triangle[0]].position),
                      b = toVector(scene->vertices[triangle[1]].position),
                      c = toVector(scene->vertices[triangle[2]].position);
        const Vector3 normal = Cross(b - a, c - a);
        EXPECT_GT(Dot(normal, a - middle), 0);
        auto const& stored = scene->vertices[triangle[0]].normal;
        EXPECT_GT(Dot(normal, {double(stored[0]), double(stored[1]), double(stored[2])}), 0);
    }
}

TEST(SceneBuilder, SharesVerticesAmongSmoothPolygonsAlone)
{
    const Points places = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, up(4, {0, 0, 1});
    for (const bool isSmooth : {true, false}) {
        SceneBuilder builder(unitBox);
        const int points = builder.addSharedPoints({places, isSmooth ? std::span(up) : std::span<Vector3>()});
        builder.addPolygon(points, std::array{0, 1, 2});
        builder.addPolygon(points, std::array{0, 2, 3});
        builder.addPolygon(points, std::array{0, 2, 4});
        EXPECT_EQ(builder.finish()->vertices.size(), isSmooth ? 4u : 6u);
    }
}

TEST(SceneBuilder, CutsLinesAndDotsAtTheBoxAndAtClipPlanes)
{
    SpaceGeometry::PlaneEquation lowerHalf;
    ASSERT_TRUE(lowerHalf.set({0, 0, -1}, {0, 0, 0}));
    SceneBuilder builder(unitBox, std::span(&lowerHalf, 1));
    builder.beginBox(7);
    builder.addLine(Points{{-1, 0, -0.5}, {0, 0, 0.5}, {1, 0, -0.5}, {3, 0, -0.5}, {0.5, 0, -1}});
    builder.addDot({0, 0, 0.5});
    builder.addDot({0, 0, -0.5});
    const std::shared_ptr<Scene const> scene = builder.finish();
    ASSERT_EQ(scene->lines.size(), 3u);
    const bool cuts[][2] = {{false, true}, {true, true}, {true, false}};
    for (std::size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(scene->lines[i].startsCut, cuts[i][0]) << i;
        EXPECT_EQ(scene->lines[i].endsCut, cuts[i][1]) << i;
    }
    EXPECT_NEAR(scene->linePoints[1][0], -0.25, 1e-6);
    ASSERT_EQ(scene->dots.size(), 1u);
    EXPECT_EQ(scene->dots[0].source, (SceneSource{7, 2}));
}

TEST(SceneBuilder, KeepsRoundShapesUnlessTheyAreStretchedOrCut)
{
    struct Case
    {
        char const* name;
        PlotBox box;
        Vector3 center;
        std::size_t balls, tubes;
    };
    const Case cases[] = {
        {"inside", unitBox, {0, 0, 0}, 1, 1},
        {"in a flat box", {{-1, -1, -1}, {1, 1, 1}, {1, 1, 0.4}}, {0, 0, 0}, 0, 0},
        {"at a face", unitBox, {0.9, 0, 0}, 0, 0},
        {"outside", unitBox, {3, 0, 0}, 0, 0},
    };
    for (Case const& each : cases) {
        SceneBuilder builder(each.box);
        builder.addBall(each.center, 0.5);
        builder.addTube(each.center, each.center + Vector3{0, 0, 0.5}, 0.25);
        const std::shared_ptr<Scene const> scene = builder.finish();
        EXPECT_EQ(scene->balls.size(), each.balls) << each.name;
        EXPECT_EQ(scene->tubes.size(), each.tubes) << each.name;
        EXPECT_EQ(scene->triangles.empty(), each.balls > 0 || each.center.x > 2) << each.name;
    }
}

TEST(SceneBuilder, TakesAnyNumbers)
{
    const double values[] = {0, 1e-300, -1e-300, 1e300, -1e300, NAN, INFINITY, 1};
    const PlotBox boxes[] = {
        unitBox,
        {{0, 0, 0}, {1e-300, 1e300, 0}, {1, 1, 0}},
        {{-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300}, {1, 1, 1}},
        {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}},
    };
    unsigned seed = 1;
    const auto any = [&] { return values[(seed = seed * 1103515245 + 12345) >> 16 & 7]; };
    const auto point = [&] { return Vector3{any(), any(), any()}; };
    for (PlotBox const& box : boxes) {
        SceneBuilder builder(box);
        builder.setSpherePoints(1'000'000, 1'000'000);
        builder.setCylinderPoints(1'000'000, -1);
        for (int i = 0; i < 300; ++i) {
            builder.addPolygon({Points{point(), point(), point(), point()}});
            builder.addLine(Points{point(), point(), point()});
            builder.addDot(point());
            builder.addCuboid(point(), point());
            if (i % 30 == 0) {
                builder.addBall(point(), any());
                builder.addTube(point(), point(), any());
            }
        }
        const std::shared_ptr<Scene const> scene = builder.finish();
        for (Scene::Vertex const& vertex : scene->vertices)
            for (const float coordinate : vertex.position)
                ASSERT_LE(std::abs(coordinate), 0.51f);
    }
}
