#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Space/PaintScene.h"
#include "Images/Bitmap.h"
#include "SampleViews.h"

#include <gtest/gtest.h>

namespace {

constexpr int size = 150, density = 2, pixels = size * density;

// Numbers that are the same on every machine.
class Chance
{
public:
    explicit Chance(unsigned seed) : state(seed * 7919 + 1) {}
    double from(double least, double most) { return least + (most - least) * next() / 32768.0; }
    bool says() { return next() & 64; }
    Vector3 place(double reach = 0.9)
    {
        return {from(-reach, reach), from(-reach, reach), from(-reach, reach)};
    }
    SceneColor color() { return {float(from(0, 1)), float(from(0, 1)), float(from(0, 1))}; }

private:
    unsigned next() { return (state = state * 1103515245 + 12345) >> 16 & 32767; }
    unsigned state;
};

std::shared_ptr<Scene const> randomScene(Chance& chance)
{
    SceneBuilder builder(unitBox);
    for (int i = 0; i < 12; ++i) {
        SurfaceStyle style = chance.says() ? LitSurface(chance.color()) : PlainSurface(chance.color());
        style.back.color = chance.color();
        if (chance.says())
            style.edges = LineStyle{.thickness = {1}};
        builder.setSurface(style);
        const Vector3 place = chance.place();
        const std::vector<Vector3> corners = {place, place + chance.place(1), place + chance.place(1)};
        builder.addPolygon({corners});
        if (i % 4 == 0)
            builder.addBall(chance.place(0.6), chance.from(0.1, 0.4));
        if (i % 4 == 1)
            builder.addCuboid(chance.place(0.6), chance.place(0.6));
        if (i % 4 == 2)
            builder.addTube(chance.place(0.6), chance.place(0.6), chance.from(0.05, 0.3));
        builder.setLine({chance.color(), 1, {chance.from(1, 4)}});
        builder.addLine(std::vector{chance.place(), chance.place(), chance.place()});
        builder.setDot({chance.color(), 1, {chance.from(1, 12)}});
        builder.addDot(chance.place());
    }
    return builder.finish();
}

// The share of pixels that differ, also from all their neighbours: borders may lie a pixel aside.
double difference(Bitmap const& a, Bitmap const& b)
{
    const auto pixel = [](Bitmap const& bitmap, int x, int y) {
        return reinterpret_cast<std::uint32_t const*>(bitmap.pixels->row(y))[x];
    };
    const auto isAlike = [](std::uint32_t p, std::uint32_t q) {
        constexpr int tolerance = 24;
        for (int shift = 0; shift < 24; shift += 8)
            if (std::abs(int(p >> shift & 0xFF) - int(q >> shift & 0xFF)) > tolerance)
                return false;
        return true;
    };
    int differing = 0;
    for (int y = 1; y + 1 < pixels; ++y)
        for (int x = 1; x + 1 < pixels; ++x) {
            bool isFound = false;
            for (int i = 0; i < 9 && !isFound; ++i)
                isFound = isAlike(pixel(a, x, y), pixel(b, x + i % 3 - 1, y + i / 3 - 1));
            differing += !isFound;
        }
    return double(differing) / (pixels * pixels);
}

// How many dark pixels of the one have no dark neighbour in the other.
int countLostLines(Bitmap const& a, Bitmap const& b, int width)
{
    const auto isDark = [](Bitmap const& bitmap, int x, int y) {
        return (reinterpret_cast<std::uint32_t const*>(bitmap.pixels->row(y))[x] & 0xFF) < 100;
    };
    int lost = 0;
    for (int y = 1; y + 1 < width; ++y)
        for (int x = 1; x + 1 < width; ++x) {
            bool isFound = !isDark(a, x, y);
            for (int i = 0; i < 9 && !isFound; ++i)
                isFound = isDark(b, x + i % 3 - 1, y + i / 3 - 1);
            lost += !isFound;
        }
    return lost;
}

CountedRef<Bitmap> whitePage(int scale = density)
{
    CountedRef<Bitmap> page = Bitmap::create(size * scale, size * scale, true);
    page->pixels->drawingSurface()->setScale(scale);
    return page;
}

}

TEST(Scenes, LookAlikeAsPixelsAndAsDrawingCalls)
{
    const Rect area = {0, 0, size * FixCoordsPerPoint, size * FixCoordsPerPoint};
    for (unsigned seed = 0; seed < 6; ++seed) {
        Chance chance(seed);
        const std::shared_ptr<Scene const> scene = randomScene(chance);
        const SceneView view = LookFrom(chance.place(3) + Vector3{0, 0, 2.5}, size, 30);
        const CountedRef<Bitmap> picture = PaintScene(*scene, view, {area, density, SceneDriver::Software});
        ASSERT_TRUE(picture);
        const CountedRef<Bitmap> painted = whitePage(), drawn = whitePage();
        SurfaceGraphics(nullptr, *painted->pixels->drawingSurface()).drawBitmap(picture.get(), area);
        SurfaceGraphics graphics(nullptr, *drawn->pixels->drawingSurface());
        DrawSorted(*scene, view, graphics);
        EXPECT_LT(difference(*painted, *drawn), 0.02) << seed;
    }
}

// Surfaces are cut where the plane of one part goes through another. The lines upon them stay whole.
TEST(Scenes, KeepTheirLinesAsDrawingCalls)
{
    constexpr int count = 20;
    const auto onHill = [](int i, int j) {
        const double x = 2.0 * i / count - 1, y = 2.0 * j / count - 1;
        return Vector3{x, y, std::exp(-4 * (x * x + y * y)) - 0.5};
    };
    SceneBuilder builder(unitBox);
    SurfaceStyle style = PlainSurface({1, 1, 1});
    style.edges = LineStyle();
    builder.setSurface(style);
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < count; ++j)
            builder.addPolygon(
                {std::array{onHill(i, j), onHill(i + 1, j), onHill(i + 1, j + 1), onHill(i, j + 1)}});
    const std::shared_ptr<Scene const> scene = builder.finish();
    const Rect area = {0, 0, size * FixCoordsPerPoint, size * FixCoordsPerPoint};
    constexpr int fine = 6;
    for (const double side : {-0.5, 0.1, 0.4}) {
        const SceneView view = LookFrom({side, -1.6, 3.2}, size, 30);
        const CountedRef<Bitmap> picture = PaintScene(*scene, view, {area, fine, SceneDriver::Software});
        ASSERT_TRUE(picture);
        const CountedRef<Bitmap> painted = whitePage(fine), drawn = whitePage(fine);
        SurfaceGraphics(nullptr, *painted->pixels->drawingSurface()).drawBitmap(picture.get(), area);
        SurfaceGraphics graphics(nullptr, *drawn->pixels->drawingSurface());
        DrawSorted(*scene, view, graphics);
        EXPECT_LT(countLostLines(*painted, *drawn, size * fine), 300) << side;
    }
}

// Cutting all by all others would take minutes, and gigabytes.
TEST(Scenes, OfManyCrossingTrianglesAreNoDrawingCalls)
{
    Chance chance(1);
    SceneBuilder builder(unitBox);
    for (int i = 0; i < 1500; ++i)
        builder.addPolygon({std::array{chance.place(), chance.place(), chance.place()}});
    const std::shared_ptr<Scene const> scene = builder.finish();
    MeasuringGraphics graphics;
    const SceneView view = LookFrom({1.3, -2.4, 2}, size, 30);
    EXPECT_FALSE(DrawSorted(*scene, view, graphics, DrawingOrder::Exact));
    EXPECT_TRUE(DrawSorted(*scene, view, graphics));

    // Nor are colours that blend into one another everywhere.
    SceneBuilder ball(unitBox);
    ball.setSurface(LitSurface({1, 1, 1}));
    ball.addBall({0, 0, 0}, 1);
    EXPECT_FALSE(DrawSorted(*ball.finish(), view, graphics, DrawingOrder::Exact, 1000));
}
