// An affine map of points (x, y) to (a x + c y + tx, b x + d y + ty), in points. Drawing, hit testing and
// graphics coordinates use it. Most are the identity or a translation, and those cost next to nothing.
#pragma once

#include "Foundation/Geometry.h"

#include <array>

class Transform2D
{
public:
    // Which parts differ from the identity.
    enum Flag : std::uint16_t
    {
        Translation = 1,
        LinearPart = 2
    };

    constexpr Transform2D() = default;
    constexpr Transform2D(double a, double b, double c, double d, double tx, double ty)
    {
        setMatrix(a, b, c, d, tx, ty);
    }

    std::uint16_t flags = 0;
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    constexpr bool isIdentity() const { return flags == 0; }
    constexpr bool hasLinearPart() const { return flags & LinearPart; }
    // Whether rectangles stay upright.
    constexpr bool keepsAxes() const { return !hasLinearPart() || (b == 0 && c == 0) || (a == 0 && d == 0); }

    constexpr void setMatrix(double a, double b, double c, double d, double tx, double ty);

    // The results may stand in the arguments' place.
    constexpr void mapXY(double x, double y, double& outX, double& outY) const;
    constexpr void mapPoint(FloatPoint const& in, FloatPoint& out) const { mapXY(in.x, in.y, out.x, out.y); }
    constexpr Point mapFixPoint(Point point) const;

    // Without the translation.
    constexpr void mapVector(double u, double v, double& outU, double& outV) const;
    constexpr void mapVector(FloatPoint const& in, FloatPoint& out) const
    {
        mapVector(in.x, in.y, out.x, out.y);
    }
    // A line width or a dash length.
    FixCoord mapLength(FixCoord width) const;
    // What lengths are multiplied with, whatever their direction: the root of what areas are multiplied with.
    double lengthScale() const;

    // The upright rectangle around the mapped one.
    static void mapRect(Rect& out, Transform2D const& transform, Rect const& rect);

    // The inverse of a singular transform is that of what fixSingular makes of it.
    Transform2D inverse() const;
    void invert(Transform2D& out) const { out = inverse(); }
    FloatPoint inverseMapPoint(FloatPoint const& point) const;
    FloatPoint inverseMapVector(FloatPoint const& vector) const;
    Point inverseMapFixPoint(Point point) const { return inverse().mapFixPoint(point); }

    // concat: the other one acts after this; multiply: before it; conjugate: between `other` and its inverse.
    void concat(Transform2D const& other) { *this = multiply(other, *this); }
    void multiply(Transform2D const& other) { *this = multiply(*this, other); }
    static Transform2D multiply(Transform2D const& last, Transform2D const& first);
    void conjugate(Transform2D const& other);

    // These act before what is there.
    void translate(double dx, double dy);
    void scale(double sx, double sy);
    // A positive angle turns clockwise on the screen.
    void rotate(double radians);
    void rotateAbout(double radians, double centerX, double centerY);

    void scaleFactors(double& sx, double& sy) const;
    // Drops the scaling and leaves the directions of the axes.
    void normalizeAxes();
    // Gives a matrix that has no inverse a tiny one in its place.
    void fixSingular();

private:
    constexpr void updateOffset();

    // Nearly all transforms only move by whole coordinates, which takes two additions.
    bool isOffset = true;
    Point offset;
};

constexpr void Transform2D::setMatrix(double newA, double newB, double newC, double newD, double newTx,
                                      double newTy)
{
    a = newA, b = newB, c = newC, d = newD, tx = newTx, ty = newTy;
    const bool linear = a != 1 || b != 0 || c != 0 || d != 1;
    const bool translation = tx != 0 || ty != 0;
    flags = std::uint16_t((linear ? LinearPart : 0) | (translation ? Translation : 0));
    updateOffset();
}

constexpr void Transform2D::updateOffset()
{
    offset = {PointsToFixCoord(tx), PointsToFixCoord(ty)};
    isOffset = !hasLinearPart() && FixCoordToPoints(offset.x) == tx && FixCoordToPoints(offset.y) == ty;
}

constexpr void Transform2D::mapVector(double u, double v, double& outU, double& outV) const
{
    const bool linear = hasLinearPart();
    outU = linear ? a * u + c * v : u;
    outV = linear ? b * u + d * v : v;
}

constexpr void Transform2D::mapXY(double x, double y, double& outX, double& outY) const
{
    mapVector(x, y, outX, outY);
    if (flags & Translation) {
        outX += tx;
        outY += ty;
    }
}

constexpr Point Transform2D::mapFixPoint(Point point) const
{
    if (isIdentity())
        return point;
    if (isOffset)
        return {BoundedFixCoord(std::int64_t(point.x) + offset.x),
                BoundedFixCoord(std::int64_t(point.y) + offset.y)};
    FloatPoint mapped;
    mapXY(FixCoordToPoints(point.x), FixCoordToPoints(point.y), mapped.x, mapped.y);
    return {PointsToFixCoord(mapped.x), PointsToFixCoord(mapped.y)};
}
