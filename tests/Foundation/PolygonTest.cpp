#include "Foundation/ClipPolygon.h"
#include "Foundation/Transform2D.h"

#include <gtest/gtest.h>

namespace {

Point pixel(int x, int y)
{
    return {x * 16, y * 16};
}

// Of points in pixels.
ClipPolygon polygon(std::initializer_list<Point> pixels)
{
    Array<Point> points;
    for (Point const point : pixels)
        points.add(pixel(point.x, point.y));
    ClipPolygon result;
    result.setPoints(points, Transform2D());
    return result;
}

Rect pixels(int left, int top, int right, int bottom)
{
    return {left * 16, top * 16, right * 16, bottom * 16};
}

TEST(Polygon, KnowsItsShape)
{
    const ClipPolygon square = polygon({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    EXPECT_TRUE(square.isRect());
    EXPECT_EQ(square.area(), 100);
    EXPECT_EQ(square.getBounds(), pixels(0, 0, 10, 10));
    EXPECT_TRUE(square.isConvex());
    EXPECT_FALSE(polygon({{0, 0}, {10, 0}, {3, 3}, {0, 10}}).isConvex());
    EXPECT_FALSE(polygon({{0, 0}, {10, 0}}).isConvex());
}

TEST(Polygon, ClipsToRectangles)
{
    const ClipPolygon triangle = polygon({{0, 0}, {20, 0}, {0, 20}});
    ClipPolygon result;
    ASSERT_TRUE(triangle.clipToRect(pixels(0, 0, 10, 10), result));
    EXPECT_TRUE(result.isRect());
    EXPECT_EQ(result.area(), 100);
    ASSERT_TRUE(triangle.clipToRect(pixels(5, 5, 30, 30), result));
    EXPECT_NEAR(result.area(), 50, 0.5);
    EXPECT_EQ(result.getBounds(), pixels(5, 5, 15, 15));

    EXPECT_FALSE(triangle.clipToRect(pixels(30, 30, 40, 40), result));
    EXPECT_EQ(result.getPoints().size(), 3u);
    EXPECT_FALSE(triangle.clipToRect(InvertedRect, result));

    const ClipPolygon square = polygon({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    ASSERT_TRUE(square.clipToRect(pixels(3, 4, 50, 50), result));
    EXPECT_TRUE(result.isRect());
    EXPECT_EQ(result.getBounds(), pixels(3, 4, 10, 10));
    result.setRect(InvertedRect, Transform2D());
    EXPECT_FALSE(result.clipToRect(pixels(0, 0, 5, 5), result));
}

TEST(Polygon, IntersectsWithConvexOnes)
{
    // The first three points of the clip polygon lie on one line, in both directions.
    const ClipPolygon subject = polygon({{0, 10}, {10, 0}, {20, 10}, {10, 20}});
    for (ClipPolygon const& clip :
         {polygon({{10, 0}, {10, 5}, {10, 30}, {40, 15}}), polygon({{40, 15}, {10, 30}, {10, 5}, {10, 0}})}) {
        ClipPolygon result;
        ASSERT_TRUE(ClipPolygon::intersect(clip, subject, result));
        EXPECT_NEAR(result.area(), 100, 1);
        EXPECT_GE(result.getBounds().left, pixel(10, 0).x);
    }
}

TEST(Polygon, LinesMeet)
{
    Point point;
    EXPECT_TRUE(
        ClipPolygon::getLineIntersection({pixel(0, 5), pixel(1, 5)}, {pixel(3, 0), pixel(3, 1)}, point));
    EXPECT_EQ(point, pixel(3, 5));
    EXPECT_TRUE(
        ClipPolygon::getLineIntersection({pixel(0, 0), pixel(4, 4)}, {pixel(0, 8), pixel(8, 0)}, point));
    EXPECT_EQ(point, pixel(4, 4));
    EXPECT_FALSE(
        ClipPolygon::getLineIntersection({pixel(0, 0), pixel(4, 4)}, {pixel(1, 0), pixel(5, 4)}, point));
}

}
