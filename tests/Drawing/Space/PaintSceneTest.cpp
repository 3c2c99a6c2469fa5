#include "Drawing/Space/PaintScene.h"

#include "Drawing/Space/Dashes.h"
#include "Images/Bitmap.h"
#include "SampleViews.h"

#include <gtest/gtest.h>

#include <functional>
#include <numbers>

namespace {

using Points = std::vector<Vector3>;

constexpr int size = 100;

PictureWish software(double density = 1)
{
    return {{0, 0, size * FixCoordsPerPoint, size * FixCoordsPerPoint}, density, SceneDriver::Software};
}

std::uint32_t pixelAt(Bitmap const& bitmap, int x, int y)
{
    return reinterpret_cast<std::uint32_t const*>(bitmap.pixels->row(y))[x];
}

// Each component within a few steps.
void expectColor(std::uint32_t found, std::uint32_t expected)
{
    for (int shift = 0; shift < 32; shift += 8)
        EXPECT_NEAR(int(found >> shift & 0xFF), int(expected >> shift & 0xFF), 3)
            << std::hex << found << " for " << expected;
}

Points square(double side, double x)
{
    return {{x, -side, -side}, {x, side, -side}, {x, side, side}, {x, -side, side}};
}

int redPixelsOf(SceneBuilder& builder, SceneView const& view)
{
    const CountedRef<Bitmap> picture = PaintScene(*builder.finish(), view, software());
    int count = 0;
    for (int y = 0; picture && y < size; ++y)
        for (int x = 0; x < size; ++x)
            count += (pixelAt(*picture, x, y) >> 16 & 0xFF) > 0x80;
    return count;
}

}

TEST(PaintScene, ShowsTheSideThatTheEyeSees)
{
    SurfaceStyle style = PlainSurface({1, 0, 0});
    style.back.color = {0, 0, 1};
    SceneBuilder builder(unitBox);
    builder.setSurface(style);
    builder.addPolygon({square(0.5, 0)});
    const std::shared_ptr<Scene const> scene = builder.finish();
    struct Case
    {
        SceneView view;
        std::uint32_t middle;
    };
    for (Case const& each :
         {Case{LookFrom({3, 0, 0}, size), 0xFFFF0000}, Case{LookFrom({-3, 0, 0}, size), 0xFF0000FF},
          Case{LookAlong({1, 0, 0}, size), 0xFFFF0000}, Case{LookAlong({-1, 0, 0}, size), 0xFF0000FF}}) {
        const CountedRef<Bitmap> picture = PaintScene(*scene, each.view, software());
        ASSERT_TRUE(picture);
        EXPECT_EQ(pixelAt(*picture, size / 2, size / 2), each.middle);
        EXPECT_EQ(pixelAt(*picture, 1, 1), 0u);
    }
}

TEST(PaintScene, BlendsWhatIsTranslucentFromBackToFront)
{
    SceneBuilder builder(unitBox);
    builder.setSurface(PlainSurface({1, 0, 0}, 0.5));
    builder.addPolygon({square(0.5, 0.5)});
    builder.setSurface(PlainSurface({0, 0, 1}, 0.5));
    builder.addPolygon({square(0.5, -0.5)});
    builder.setSurface(PlainSurface({0, 1, 0}));
    builder.addPolygon({Points{{0, 0, -0.5}, {0, 0.5, -0.5}, {0, 0.5, 0.5}, {0, 0, 0.5}}});
    const std::shared_ptr<Scene const> scene = builder.finish();

    const CountedRef<Bitmap> front = PaintScene(*scene, LookFrom({3, 0, 0}, size), software());
    const CountedRef<Bitmap> back = PaintScene(*scene, LookFrom({-3, 0, 0}, size), software());
    ASSERT_TRUE(front && back);
    // Without the green square between them, and with it.
    expectColor(pixelAt(*front, 45, 50), 0xBF800040);
    expectColor(pixelAt(*front, 55, 50), 0xFF808000);
    expectColor(pixelAt(*back, 55, 50), 0xBF400080);
    expectColor(pixelAt(*back, 45, 50), 0xFF008080);
}

TEST(PaintScene, CountsATranslucentLineOnce)
{
    SceneBuilder builder(unitBox);
    builder.setLine({{1, 0, 0}, 0.5, {20}});
    builder.addLine(Points{{0, -0.5, 0}, {0, 0, 0}, {0, 0.1, 0.05}, {0, -0.5, 0.01}});
    const CountedRef<Bitmap> picture = PaintScene(*builder.finish(), LookFrom({3, 0, 0}, size), software());
    ASSERT_TRUE(picture);
    expectColor(pixelAt(*picture, 45, 50), 0x80800000);
}

TEST(PaintScene, LightsWhatFacesTheLight)
{
    SceneBuilder builder(unitBox);
    builder.setSurface(LitSurface({1, 1, 1}));
    builder.addBall({0, 0, 0}, 0.8);
    const std::shared_ptr<Scene const> scene = builder.finish();
    SceneView view = LookFrom({3, 0, 0}, size);
    const CountedRef<Bitmap> fromViewer = PaintScene(*scene, view, software());
    view.lighting.lights = {{.kind = SceneLight::Kind::Point, .diffuse = {1, 1, 1}, .position = {0, 0, 5}}};
    const CountedRef<Bitmap> fromAbove = PaintScene(*scene, view, software());
    ASSERT_TRUE(fromViewer && fromAbove);
    expectColor(pixelAt(*fromViewer, 50, 50), 0xFFFFFFFF);
    EXPECT_GT(pixelAt(*fromAbove, 50, 35) & 0xFF, pixelAt(*fromAbove, 50, 50) & 0xFF);
    expectColor(pixelAt(*fromAbove, 50, 65), 0xFF333333);
}

TEST(PaintScene, PaintsLargePicturesInPartsThatFit)
{
    SceneBuilder builder(unitBox);
    builder.setSurface(PlainSurface({1, 0, 0}, 0.5));
    builder.addPolygon({square(1, 0)});
    const CountedRef<Bitmap> picture =
        PaintScene(*builder.finish(), LookFrom({2, 0, 0}, size, 20), software(11));
    ASSERT_TRUE(picture);
    ASSERT_EQ(picture->pixels->width(), 1100);
    for (const int i : {5, 999, 1000, 1095})
        expectColor(pixelAt(*picture, i, i), 0x80800000);
}

TEST(PaintScene, LooksFromAnywhere)
{
    SceneBuilder builder(unitBox);
    builder.setSurface(LitSurface({1, 1, 1}, 0.5));
    builder.addBall({0, 0, 0}, 0.5);
    builder.addCuboid({-1, -1, -1}, {0, 0, 0});
    builder.setLine({{}, 1, {3}, {{2}}});
    builder.addLine(Points{{-1, -1, -1}, {1, 1, 1}});
    builder.setDot({{}, 1, {5}});
    builder.addDot({0, 0, 0});
    const std::shared_ptr<Scene const> scene = builder.finish();

    SceneView flat = LookFrom({3, 0, 0}, size), endless = flat;
    flat.toPicture.scaleRows(0, 1, 1);
    endless.toPicture[0][0] = NAN;
    SceneView crowded = LookFrom({3, 0, 0}, size);
    crowded.lighting.lights.assign(1000, crowded.lighting.lights[0]);
    const SceneView views[] = {LookFrom({0.1, 0.1, 0.1}, size),
                               LookFrom({1e-9, 0, 0}, size),
                               LookFrom({1e6, 0, 0}, size, 0.001),
                               flat,
                               endless,
                               crowded};
    for (SceneView const& view : views)
        EXPECT_TRUE(PaintScene(*scene, view, software()));

    PictureWish tooLarge = software(1e6);
    EXPECT_FALSE(PaintScene(*scene, views[0], tooLarge));
}

TEST(HitScene, FindsWhatIsSeenFirst)
{
    SurfaceStyle onlyBack = PlainSurface({1, 0, 0});
    onlyBack.front.isDrawn = false;
    SceneBuilder builder(unitBox);
    builder.beginBox(1);
    builder.setSurface(PlainSurface({1, 1, 1}));
    builder.addPolygon({square(0.9, -0.5)});
    builder.addPolygon({Points{{0, 0, 0}, {0, 0.8, 0}, {0, 0.8, 0.8}, {0, 0, 0.8}}});
    builder.beginBox(2);
    builder.addBall({0.2, -0.4, -0.4}, 0.2);
    builder.addTube({-0.2, 0.4, -0.6}, {-0.2, 0.4, -0.2}, 0.1);
    builder.beginBox(3);
    builder.addLine(Points{{0, 0.1, 0.5}, {0, 0.7, 0.5}});
    builder.addDot({-0.9, 0.4, 0.2});
    builder.beginBox(4);
    builder.setSurface(onlyBack);
    builder.addPolygon({square(1, 0.8)});
    const std::shared_ptr<Scene const> scene = builder.finish();

    // The eye looks along x: y goes to the right, z up.
    const SceneView view = LookAlong({1, 0, 0}, size);
    struct Case
    {
        char const* name;
        double y, z;
        SceneSource source;
    };
    const Case cases[] = {
        {"nothing", 1.5, 0, {}},
        {"the square behind", -0.5, 0.5, {1, 0}},
        {"the one before it", 0.6, 0.7, {1, 1}},
        {"a ball", -0.4, -0.4, {2, 0}},
        {"beside it", -0.65, -0.4, {1, 0}},
        {"a tube", 0.4, -0.4, {2, 1}},
        {"a line on a surface", 0.4, 0.5, {3, 0}},
        {"a dot, though it is hidden", 0.4, 0.2, {3, 1}},
    };
    for (Case const& each : cases) {
        const Vector3 place = view.toPicture.mapPoint({0, each.y / 2, each.z / 2});
        EXPECT_EQ(HitScene(*scene, view, {place.x, place.y}).source, each.source) << each.name;
    }
}

// On a surface that is seen at a slant, too.
TEST(PaintScene, ShowsWideMarksWhole)
{
    const SceneView view = LookFrom({2, 0, 2}, size);
    const auto redPixels = [&view](std::function<void(SceneBuilder&)> const& addMark) {
        SceneBuilder builder(unitBox);
        builder.setSurface(PlainSurface({0, 0, 1}));
        builder.addPolygon({square(0.5, 0)});
        addMark(builder);
        return redPixelsOf(builder, view);
    };
    constexpr int width = 12;
    EXPECT_NEAR(redPixels([](SceneBuilder& builder) {
                    builder.setDot({{1, 0, 0}, 1, {width}});
                    builder.addDot({0, 0, 0});
                }),
                std::numbers::pi * width * width / 4, 10);
    const int line = redPixels([](SceneBuilder& builder) {
        builder.setLine({{1, 0, 0}, 1, {width}});
        builder.addLine(Points{{0, -0.4, 0}, {0, 0.4, 0}});
    });
    EXPECT_GT(line, 28 * width);
}

TEST(PaintScene, ShowsNothingBeyondTheView)
{
    SceneBuilder builder(unitBox);
    builder.setSurface(PlainSurface({1, 0, 0}));
    builder.addBall({0, 0, 0}, 0.5);
    const std::shared_ptr<Scene const> scene = builder.finish();
    SceneView view = LookFrom({3, 0, 0}, size);
    EXPECT_NE(pixelAt(*PaintScene(*scene, view, software()), size / 2, size / 2), 0u);
    view.farDepth = view.nearDepth + (view.farDepth - view.nearDepth) / 1000;
    EXPECT_EQ(pixelAt(*PaintScene(*scene, view, software()), size / 2, size / 2), 0u);
}

TEST(PaintScene, ShowsTheLaterOfSurfacesInOnePlane)
{
    const auto inPlane = [](double side) {
        Points corners;
        for (auto const& [x, y] : {std::pair(-side, -side), {side, -side}, {side, side}, {-side, side}})
            corners.push_back({x, y, 0.3 * x + 0.7 * y});
        return corners;
    };
    for (Vector3 const& eye : {Vector3{1, -2, 2}, {-2, 0.7, 1.9}, {0.3, 2.1, -2}, {2.3, 1.1, 0.4}}) {
        const SceneView view = LookFrom(eye, size);
        const auto redPixels = [&](bool hasGround) {
            SceneBuilder builder(unitBox);
            if (hasGround) {
                builder.setSurface(PlainSurface({0, 0, 1}));
                builder.addPolygon({inPlane(0.9)});
            }
            builder.setSurface(PlainSurface({1, 0, 0}));
            builder.addPolygon({inPlane(0.45)});
            return redPixelsOf(builder, view);
        };
        const int alone = redPixels(false);
        EXPECT_GT(alone, 50);
        EXPECT_NEAR(redPixels(true), alone, 3);
    }
}

// Its author could have filled the memory with them.
TEST(PaintScene, DrawsLinesWholeThatHaveTooManyDashes)
{
    constexpr int bends = 3000;
    std::vector<Scene::Position> zigzag;
    for (int i = 0; i <= bends; ++i)
        zigzag.push_back({0, i % 2 ? -0.9F : 0.9F, -0.9F + 1.8F * float(i) / bends});
    const SceneLength dashing[] = {{0.1}};
    double dashesLeft = MostDashes;
    int parts = 0;
    CutIntoDashes(zigzag, dashing, LookAlong({1, 0, 0}, size), {0, size, size, 0}, dashesLeft,
                  [&parts](LinePart const&) { ++parts; });
    EXPECT_GT(parts, bends);
    EXPECT_LT(parts, 1.2 * MostDashes);
}
