#include "Foundation/Transform2D.h"

namespace {

double determinant(Transform2D const& t)
{
    return t.a * t.d - t.b * t.c;
}

bool isSingular(Transform2D const& t)
{
    return !std::isfinite(1 / determinant(t));
}

}

FixCoord Transform2D::mapLength(FixCoord width) const
{
    return PointsToFixCoord(std::abs(FixCoordToPoints(width)) * lengthScale());
}

double Transform2D::lengthScale() const
{
    return hasLinearPart() ? std::sqrt(std::abs(determinant(*this))) : 1;
}

void Transform2D::mapRect(Rect& out, Transform2D const& transform, Rect const& rect)
{
    const Point corners[] = {
        {rect.left, rect.top}, {rect.right, rect.top}, {rect.left, rect.bottom}, {rect.right, rect.bottom}};
    Rect around = InvertedRect;
    for (Point const& corner : corners)
        around.unionWithPoint(transform.mapFixPoint(corner));
    out = around;
}

Transform2D Transform2D::inverse() const
{
    Transform2D regular = *this;
    regular.fixSingular();
    const double scale = determinant(regular);
    Transform2D result;
    result.a = regular.d / scale;
    result.b = -regular.b / scale;
    result.c = -regular.c / scale;
    result.d = regular.a / scale;
    result.tx = -(result.a * regular.tx + result.c * regular.ty);
    result.ty = -(result.b * regular.tx + result.d * regular.ty);
    result.flags = flags;
    result.updateOffset();
    return result;
}

FloatPoint Transform2D::inverseMapPoint(FloatPoint const& point) const
{
    FloatPoint mapped;
    inverse().mapPoint(point, mapped);
    return mapped;
}

FloatPoint Transform2D::inverseMapVector(FloatPoint const& vector) const
{
    FloatPoint mapped;
    inverse().mapVector(vector, mapped);
    return mapped;
}

Transform2D Transform2D::multiply(Transform2D const& last, Transform2D const& first)
{
    Transform2D product;
    product.a = last.a * first.a + last.c * first.b;
    product.b = last.b * first.a + last.d * first.b;
    product.c = last.a * first.c + last.c * first.d;
    product.d = last.b * first.c + last.d * first.d;
    product.tx = last.a * first.tx + last.c * first.ty + last.tx;
    product.ty = last.b * first.tx + last.d * first.ty + last.ty;
    product.flags = last.flags | first.flags;
    product.updateOffset();
    return product;
}

void Transform2D::conjugate(Transform2D const& other)
{
    *this = multiply(multiply(other, *this), other.inverse());
}

void Transform2D::translate(double dx, double dy)
{
    tx += dx * a + dy * c;
    ty += dx * b + dy * d;
    flags |= Translation;
    updateOffset();
}

void Transform2D::scale(double sx, double sy)
{
    a *= sx;
    b *= sx;
    c *= sy;
    d *= sy;
    flags |= LinearPart;
    updateOffset();
}

void Transform2D::rotate(double radians)
{
    const double cosine = std::cos(radians), sine = std::sin(radians);
    const Transform2D turned = multiply(*this, Transform2D(cosine, sine, -sine, cosine, 0, 0));
    setMatrix(turned.a, turned.b, turned.c, turned.d, turned.tx, turned.ty);
}

void Transform2D::rotateAbout(double radians, double centerX, double centerY)
{
    translate(centerX, centerY);
    rotate(radians);
    translate(-centerX, -centerY);
    setMatrix(a, b, c, d, tx, ty);
}

void Transform2D::scaleFactors(double& sx, double& sy) const
{
    sx = std::hypot(a, b);
    sy = std::hypot(c, d);
}

void Transform2D::normalizeAxes()
{
    double sx, sy;
    scaleFactors(sx, sy);
    scale(sx > 0 ? 1 / sx : 1, sy > 0 ? 1 / sy : 1);
}

void Transform2D::fixSingular()
{
    if (!isSingular(*this))
        return;
    a = d = 0x1p-23;
    b = c = 0;
    flags |= LinearPart;
    updateOffset();
}
