#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/GraphicsPath.h"

#include <gtest/gtest.h>

namespace {

using Kind = GraphicsPath::OperationKind;

constexpr Rect square{0, 0, 160, 160};

std::string describe(GraphicsPath const& path)
{
    std::string text;
    for (GraphicsPath::Operation const& operation : path.getOperations())
        text += "MLCZ"[int(operation.kind)] + std::to_string(PointsToFixCoord(operation.end().x)) + ',' +
                std::to_string(PointsToFixCoord(operation.end().y)) + ' ';
    return text;
}

CountedRef<GraphicsPath> triangle()
{
    auto path = CountedRef<GraphicsPath>::make();
    path->moveTo(0, 0);
    path->lineTo(160, 0);
    path->curveTo(std::array<Point, 3>{{{160, 80}, {80, 160}, {0, 160}}});
    path->closePath();
    return path;
}

}

TEST(Paths, arcsGoCounterClockwiseFromTheRight)
{
    struct Case
    {
        double start, end;
        char const* operations;
    };
    for (Case const& c : {Case{0, 90, "M160,80 C80,0 "}, Case{90, 180, "M80,0 C0,80 "},
                          Case{270, 0, "M80,160 C160,80 "}, Case{0, 180, "M160,80 C80,0 C0,80 "}}) {
        GraphicsPath path;
        path.addArc(square, c.start, c.end);
        EXPECT_EQ(describe(path), c.operations) << c.start << " to " << c.end;
    }
    GraphicsPath wedge;
    wedge.addWedge(square, 0, 90);
    EXPECT_EQ(describe(wedge), "M80,80 L160,80 C80,0 Z80,80 ");
    GraphicsPath corner;
    corner.moveTo(0, 0);
    corner.arcTo({160, 0}, {160, 160}, 48);
    EXPECT_EQ(describe(corner), "M0,0 L112,0 C160,48 ");
    GraphicsPath endless;
    endless.addArc(square, 0, 1e300);
    endless.addArc(square, 0, std::nan(""));
    EXPECT_LT(endless.getOperations().getSize(), 10);
}

TEST(Paths, turnAroundAndMove)
{
    const CountedRef<GraphicsPath> path = triangle();
    EXPECT_TRUE(path->isPositive());
    const CountedRef<GraphicsPath> back = path->reversed();
    EXPECT_EQ(describe(*back), "M0,160 C160,0 L0,0 Z0,160 ");
    EXPECT_FALSE(back->isPositive());
    EXPECT_EQ(describe(*back->reversed()->translated(16, -16)), "M16,-16 L176,-16 C16,144 Z16,-16 ");
    int segments = 0;
    path->walkSegments([&](auto const&, auto const&, int) { return ++segments, false; });
    EXPECT_EQ(segments, 2) << "the line and the closing one";
}

TEST(Paths, flattenWithinAPoint)
{
    GraphicsPath path;
    path.addOval({0, 0, 16000, 16000});
    Array<Point> outline;
    Array<int> starts;
    path.flatten(outline, starts);
    ASSERT_EQ(starts.getSize(), 1);
    EXPECT_LT(outline.getSize(), 200);
    for (Point const& point : outline)
        EXPECT_NEAR(PointDistance(point, {8000, 8000}), 500, 1);
}

// A path holds device points, so a transform that comes later does not move what is there.
TEST(Paths, standWhereTheyWereBuilt)
{
    MeasuringGraphics graphics;
    graphics.newPath({0, 0});
    graphics.lineTo(160, 0);
    graphics.concatTransform({2, 0, 0, 2, 0, 0});
    EXPECT_EQ(graphics.currentPoint(), (Point{80, 0}));
    graphics.lineTo(160, 160);
    graphics.drawPath(PathPaint::Fill);
    EXPECT_EQ(graphics.getBounds(), (Rect{0, 0, 320, 320}));
}

TEST(DrawnBounds, holdWhatIsTouched)
{
    const Rect clip{160, 160, 320, 320};
    MeasuringGraphics graphics;
    graphics.clipToRect(clip, true);
    const Point across[] = {{0, 0}, {480, 480}};
    graphics.polyLine(across);
    EXPECT_EQ(graphics.getBounds(), clip) << "both ends of the line lie outside";
    graphics.resetBounds();
    graphics.paintRect({0, 0, 100, 100});
    EXPECT_EQ(graphics.getBounds(), EmptyRect);
    graphics.setLineWidth(48);
    graphics.frameRect({200, 200, 220, 220});
    EXPECT_EQ(graphics.getBounds(), (Rect{176, 176, 244, 244}));
    EXPECT_EQ(graphics.scrollRect(clip, 16, 0), UnboundedRect);
}

TEST(DrawnBounds, holdTipsAndCorners)
{
    const auto boundsOf = [](std::span<Point const> line, LineCap cap, LineJoin join) {
        MeasuringGraphics graphics;
        graphics.setLineWidth(128);
        graphics.setLineCap(cap);
        graphics.setLineJoin(join);
        graphics.polyLine(line);
        const Rect bounds = graphics.getBounds();
        graphics.resetBounds();
        graphics.newPath(line[0]);
        for (Point const& point : line.subspan(1))
            graphics.lineTo(point);
        graphics.drawPath(PathPaint::Stroke);
        EXPECT_EQ(bounds, graphics.getBounds());
        return bounds;
    };
    const Point wedge[] = {{320, 640}, {1600, 800}, {320, 960}};
    EXPECT_EQ(boundsOf(wedge, LineCap::Butt, LineJoin::Bevel).right, 1664);
    EXPECT_NEAR(boundsOf(wedge, LineCap::Butt, LineJoin::Miter).right, 132.2 * 16, 4);
    const Point slope[] = {{800, 800}, {1600, 1600}};
    EXPECT_EQ(boundsOf(slope, LineCap::Butt, LineJoin::Miter), (Rect{736, 736, 1664, 1664}));
    EXPECT_NEAR(boundsOf(slope, LineCap::Square, LineJoin::Miter).right, 1600 + 64 * 1.414, 1);
}
