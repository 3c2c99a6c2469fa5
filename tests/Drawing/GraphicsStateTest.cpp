#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/PostScript/PostScriptGraphics.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*allocated)(const volatile void*,
                                                                                         std::size_t),
                                                                       void (*freed)(const volatile void*));

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

constexpr Rect points(int left, int top, int right, int bottom)
{
    return {left * 16, top * 16, right * 16, bottom * 16};
}

Transform2D scaling(double factor)
{
    return {factor, 0, 0, factor, 0, 0};
}

}

TEST(GraphicsState, recordsOnlyWhatChanges)
{
    struct ChangeReader : MeasuringGraphics
    {
        using Graphics::takeStateChanges;
    } graphics;
    graphics.takeStateChanges();
    graphics.gsave();
    graphics.setLineWidth(16);
    graphics.setOpacity(1);
    graphics.setForeground({});
    graphics.setLineCap(LineCap::Square);
    graphics.setDashing({});
    graphics.concatTransform(Transform2D());
    EXPECT_EQ(graphics.takeStateChanges(), 0u);
    graphics.setLineWidth(32);
    graphics.setOpacity(0.5);
    EXPECT_EQ(graphics.takeStateChanges(), unsigned(StateLineWidth | StateOpacity));
    graphics.grestore();
    EXPECT_EQ(graphics.takeStateChanges(), unsigned(StateLineWidth | StateOpacity));
    EXPECT_EQ(graphics.getState()->userLineWidth(), 16);
}

TEST(GraphicsState, clampsWhatIsOutOfRange)
{
    NullGraphics graphics;
    for (auto [given, kept] : {std::pair(1.7, 1.0), {-0.2, 0.0}, {std::nan(""), 0.0}, {0.25, 0.25}}) {
        graphics.setOpacity(given);
        EXPECT_EQ(graphics.getState()->opacity, kept);
    }
    const FixCoord nothing[] = {0, 0};
    graphics.setDashing(nothing);
    EXPECT_FALSE(graphics.getState()->isDashed()) << "such dashes would never end";
}

TEST(GraphicsState, keepsThePenUnderALaterTransform)
{
    NullGraphics graphics;
    graphics.setLineWidth(16);
    const FixCoord dashes[] = {48, 16};
    graphics.setDashing(dashes);
    graphics.gsave();
    graphics.concatTransform(scaling(4));
    EXPECT_EQ(graphics.getState()->lineWidth, 1);
    EXPECT_EQ(graphics.getState()->userLineWidth(), 4);
    graphics.setLineWidth(16);
    EXPECT_EQ(graphics.getState()->lineWidth, 4);
    EXPECT_EQ(graphics.getState()->dashing, (std::vector<double>{3, 1}));
    Transform2D turned;
    turned.rotate(0.785);
    graphics.setTransform(turned);
    graphics.setLineWidth(16);
    EXPECT_NEAR(graphics.getState()->lineWidth, 1, 1e-9) << "a turned pen is no thinner";
    graphics.grestore();
    EXPECT_EQ(graphics.getState()->lineWidth, 1);
}

TEST(GraphicsState, clipsNarrowAndWiden)
{
    DumpGraphics graphics;
    const auto paint = [&] { graphics.paintRect(points(0, 0, 1, 1)); };
    graphics.gsave();
    graphics.clipToRect(points(0, 0, 100, 100), true);
    graphics.clipToRect(points(50, 50, 200, 200), true);
    paint();
    graphics.gsave();
    graphics.clipToRect(points(0, 0, 10, 10), false);
    paint();
    graphics.grestore();
    paint();
    graphics.concatTransform({0, 2, -2, 0, 300, 0});
    graphics.clipToRect(points(20, 100, 40, 120), true);
    paint();
    graphics.grestore();
    paint();
    EXPECT_EQ(graphics.getText(), "clip 50,50 50x50\npaint 0,0 1x1\n"
                                  "clip 0,0 10x10\npaint 0,0 1x1\n"
                                  "clip 50,50 50x50\npaint 0,0 1x1\n"
                                  "clip 60,50 40x30\npaint 298,0 2x2\n"
                                  "clip off\npaint 0,0 1x1\n");
}

TEST(GraphicsState, hidesWhatHasNoPlace)
{
    MeasuringGraphics graphics;
    for (double bad : {infinity, std::nan("")}) {
        graphics.gsave();
        graphics.concatTransform({1, 0, 0, 1, bad, 0});
        graphics.paintRect(points(0, 0, 10, 10));
        graphics.grestore();
        graphics.paintRectF({bad, bad, bad, bad});
    }
    graphics.concatTransform({0, 0, 0, 0, 5, 5});
    graphics.frameOval(points(0, 0, 10, 10), 0, 0);
    graphics.setLineWidth(16);
    EXPECT_TRUE(std::isfinite(graphics.getState()->lineWidth));
    EXPECT_LE(graphics.getBounds().right, CoordinateLimit * 16);
}

// Levels and rectangular clips come with every box.
TEST(GraphicsState, pushesLevelsWithoutMemory)
{
    if (!__sanitizer_install_malloc_and_free_hooks)
        GTEST_SKIP() << "only the address sanitizer counts";
    static int allocations;
    static const int isCounting = __sanitizer_install_malloc_and_free_hooks(
        [](const volatile void*, std::size_t) { ++allocations; }, [](const volatile void*) {});
    ASSERT_TRUE(isCounting);
    NullGraphics graphics;
    const auto useLevels = [&] {
        for (int i = 0; i < 100; ++i) {
            graphics.gsave();
            graphics.clipToRect(points(i, 0, 200, 200), true);
            graphics.setLineWidth(i);
        }
        for (int i = 0; i < 100; ++i)
            graphics.grestore();
    };
    useLevels();
    allocations = 0;
    useLevels();
    EXPECT_EQ(allocations, 0);
}

TEST(GraphicsState, survivesAGrestoreTooMany)
{
    NullGraphics graphics;
    graphics.setOpacity(0.5);
    graphics.grestore();
    EXPECT_EQ(graphics.getState()->opacity, 0.5);
}

TEST(DrawingCalls, composeShapes)
{
    DumpGraphics graphics;
    graphics.moveTo(160, 160);
    graphics.lineTo(176, 160);
    graphics.drawPath(PathPaint::Stroke);
    const Point line[] = {{176, 160}, {192, 176}};
    graphics.polyLine(line);
    const Point bezier[] = {{0, 0}, {16, 0}, {16, 16}, {0, 16}, {0, 0}};
    graphics.drawPolyBezier(bezier);
    PaintOval(graphics, points(0, 0, 10, 10), 90, 90);
    graphics.framePolygon({});
    const Point dot[] = {{32, 32}};
    graphics.drawPoints(dot, 32);
    EXPECT_EQ(graphics.getText(), "stroke path M 10,10 L 11,10\n"
                                  "line 11,10 12,11\n"
                                  "paint oval 0,0 10x10 from 90 to 90\n"
                                  "outline\n"
                                  "paint oval 1,1 2x2\n");
}
