#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"

#include <gtest/gtest.h>
#include <limits>
#include <numbers>

namespace {

constexpr FixCoord most = std::numeric_limits<FixCoord>::max();

void expectNear(FloatPoint const& a, FloatPoint const& b)
{
    EXPECT_NEAR(a.x, b.x, 1e-9);
    EXPECT_NEAR(a.y, b.y, 1e-9);
}

FloatPoint mapped(Transform2D const& transform, FloatPoint const& point)
{
    FloatPoint out;
    transform.mapPoint(point, out);
    return out;
}

TEST(Geometry, UnitsRoundAndClamp)
{
    // Half a unit rounds away from zero.
    EXPECT_EQ(PointsToFixCoord(2.5 / 16), 3);
    EXPECT_EQ(PointsToFixCoord(-2.5 / 16), -3);
    EXPECT_EQ(PointsToFixCoord(1e300), 1 << 30);
    EXPECT_EQ(PointsToFixCoord(-std::numeric_limits<double>::infinity()), -(1 << 30));
    EXPECT_EQ(PointsToFixCoord(std::numeric_limits<double>::quiet_NaN()), 0);
    EXPECT_EQ(FixCoordToShort(-1), -1);
    EXPECT_EQ(FixCoordToShort(most), 16374);
    EXPECT_EQ(FloorToPoint(-1), -16);
    EXPECT_EQ(CeilToPoint(1), 16);
    EXPECT_EQ(CeilToPoint(most), most & ~15);
    EXPECT_EQ(RoundToPoint(-8), 0);
    EXPECT_EQ(RoundToPoint(-9), -16);
}

TEST(Geometry, UnionsAndIntersections)
{
    const Rect a{0, 0, 10, 10}, b{5, 5, 20, 20}, apart{10, 0, 20, 10}, inverted{30, 30, -30, -30};
    Rect out;
    EXPECT_TRUE(IntersectRects(a, b, out));
    EXPECT_EQ(out, (Rect{5, 5, 10, 10}));
    EXPECT_FALSE(IntersectRects(a, apart, out));
    EXPECT_EQ(out, EmptyRect);
    UniteRects(out, a, b);
    EXPECT_EQ(out, (Rect{0, 0, 20, 20}));
    UniteRects(out, inverted, b);
    EXPECT_EQ(out, b);
    UniteRects(out, inverted, EmptyRect);
    EXPECT_EQ(out, EmptyRect);

    out = UnboundedRect;
    InsetRect(out, -most, -most);
    EXPECT_EQ(out.left, std::numeric_limits<FixCoord>::min());
    EXPECT_EQ(out.right, most);
    EXPECT_EQ(RectHandlePoint({0, 0, 15, 9}, 0), (Point{7, 4}));
    EXPECT_EQ(RectHandlePoint({0, 0, 15, 9}, int(RectHandle::Bottom)), (Point{7, 9}));
}

TEST(Transform2D, KnowsItsKind)
{
    EXPECT_TRUE(Transform2D().isIdentity());
    EXPECT_FALSE(Transform2D(1, 0, 0, 1, 3, 0).hasLinearPart());
    Transform2D turned;
    turned.rotate(std::numbers::pi / 6);
    EXPECT_FALSE(turned.keepsAxes());
    turned.rotate(-std::numbers::pi / 6);
    EXPECT_NEAR(turned.a, 1, 1e-12);
    EXPECT_TRUE(Transform2D(0, 1, -1, 0, 5, 5).keepsAxes());
}

TEST(Transform2D, ActsInTheRightOrder)
{
    Transform2D transform;
    transform.translate(10, 0);
    transform.scale(2, 3);
    expectNear(mapped(transform, {1, 1}), {12, 3});

    transform.concat(Transform2D(1, 0, 0, 1, 100, 0));
    expectNear(mapped(transform, {1, 1}), {112, 3});
    transform.multiply(Transform2D(1, 0, 0, 1, 100, 0));
    expectNear(mapped(transform, {1, 1}), {312, 3});

    Transform2D quarter;
    quarter.rotateAbout(std::numbers::pi / 2, 5, 5);
    expectNear(mapped(quarter, {6, 5}), {5, 6});

    Transform2D moved = quarter;
    moved.conjugate(Transform2D(1, 0, 0, 1, 10, 10));
    expectNear(mapped(moved, {16, 15}), {15, 16});
}

TEST(Transform2D, MovingAloneRoundsLikeTheWholeMap)
{
    for (double const distance : {0.0, 12.5, -0.0625, 0.03, -7.99, 1e9}) {
        Transform2D shift, whole;
        shift.translate(distance, -distance);
        whole = shift;
        whole.scale(1, 1);
        ASSERT_TRUE(whole.hasLinearPart());
        for (FixCoord const x : {0, 1, -1, 12345, -(1 << 30), 1 << 30})
            EXPECT_EQ(shift.mapFixPoint({x, -x}), whole.mapFixPoint({x, -x})) << distance << ' ' << x;
    }
}

TEST(Transform2D, InverseUndoes)
{
    const Transform2D transform(2, 1, -1, 3, 7, -4);
    expectNear(transform.inverseMapPoint(mapped(transform, {3, 5})), {3, 5});
    EXPECT_EQ(transform.inverseMapFixPoint(transform.mapFixPoint({160, -320})), (Point{160, -320}));

    Transform2D inverse;
    Transform2D(1, 2, 2, 4, 0, 0).invert(inverse);
    EXPECT_EQ(inverse.a, 0x1p23);
    EXPECT_EQ(inverse.b, 0);
    Transform2D(1e-200, 0, 0, 1e-200, 0, 0).invert(inverse);
    EXPECT_TRUE(std::isfinite(inverse.a));
}

TEST(Transform2D, LengthsDoNotDependOnTheDirection)
{
    Transform2D transform(2, 0, 0, 8, 0, 0);
    for (int turns = 0; turns < 8; ++turns) {
        EXPECT_EQ(transform.mapLength(16), 64);
        transform.rotate(std::numbers::pi / 4);
    }
    EXPECT_EQ(Transform2D().mapLength(16), 16);
}

}
