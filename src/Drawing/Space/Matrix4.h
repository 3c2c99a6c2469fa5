// Points and maps of graphics in space, in double precision.
#pragma once

#include "Foundation/Transform2D.h"

#include <array>
#include <cmath>

class ExprObject;
class ExprRef;

// A point or a direction.
struct Vector3
{
    double x = 0, y = 0, z = 0;

    constexpr double& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    friend constexpr Vector3 operator+(Vector3 const& a, Vector3 const& b)
    {
        return {a.x + b.x, a.y + b.y, a.z + b.z};
    }
    friend constexpr Vector3 operator-(Vector3 const& a, Vector3 const& b)
    {
        return {a.x - b.x, a.y - b.y, a.z - b.z};
    }
    friend constexpr Vector3 operator-(Vector3 const& a) { return {-a.x, -a.y, -a.z}; }
    friend constexpr Vector3 operator*(Vector3 const& a, double factor)
    {
        return {a.x * factor, a.y * factor, a.z * factor};
    }
    friend constexpr Vector3 operator*(double factor, Vector3 const& a) { return a * factor; }
    friend constexpr bool operator==(Vector3 const&, Vector3 const&) = default;
};

constexpr double Dot(Vector3 const& a, Vector3 const& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

constexpr Vector3 Cross(Vector3 const& a, Vector3 const& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline double Length(Vector3 const& a)
{
    return std::hypot(a.x, a.y, a.z);
}

inline double Distance(Vector3 const& a, Vector3 const& b)
{
    return Length(a - b);
}

// Of length 1; a vector without a direction stays as it is.
inline Vector3 Normalized(Vector3 const& a)
{
    const double length = Length(a);
    return length > 0 && std::isfinite(length) ? a * (1 / length) : a;
}

inline bool IsFinite(Vector3 const& a)
{
    return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z);
}

// A projective map of columns (x, y, z, 1), row by row. The product a * b maps by b first.
struct Matrix4
{
    std::array<std::array<double, 4>, 4> rows = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

    constexpr std::array<double, 4>& operator[](int row) { return rows[std::size_t(row)]; }
    constexpr std::array<double, 4> const& operator[](int row) const { return rows[std::size_t(row)]; }

    friend Matrix4 operator*(Matrix4 const& a, Matrix4 const& b);
    friend constexpr bool operator==(Matrix4 const&, Matrix4 const&) = default;

    void setIdentity() { *this = {}; }
    void setTranslation(double x, double y, double z);
    // By a cosine and a sine. About y a positive sine turns x towards z.
    void setRotationX(double cosine, double sine);
    void setRotationZ(double cosine, double sine);
    // Right-handed about the axis; the identity without one.
    void setRotation(double radians, Vector3 const& axis);
    // Turn a vector with these components so that one of them is 0: to the y axis, to the negative z axis.
    void setAlignXYToY(double x, double y);
    void setAlignYZToMinusZ(double y, double z);
    // Turns the direction to the negative z axis, first about z, then about x; that is what it is afterwards.
    void setLookAlong(Vector3& direction);
    // For an eye at the origin that looks along z: the cone of the view ends at x and y of ±`reach`.
    void setPerspective(double reach, double degrees);
    // An affine map of the plane, as one that leaves z alone.
    void setPlaneTransform(Transform2D const& transform);

    void preMultiply(Matrix4 const& last) { *this = last * *this; }
    void postMultiply(Matrix4 const& first) { *this = *this * first; }
    // Scale and mirror what the map gives.
    void scaleRows(double x, double y, double z);
    void negateRowZ() { scaleRows(1, 1, -1); }

    // The value of a row for a point; row 3 gives what the others are divided by.
    constexpr double apply(int row, Vector3 const& p) const
    {
        std::array<double, 4> const& r = rows[std::size_t(row)];
        return r[0] * p.x + r[1] * p.y + r[2] * p.z + r[3];
    }
    // Not divided where the divisor is 0.
    Vector3 mapPoint(Vector3 const& point) const;
    // By the linear part alone.
    constexpr Vector3 mapVector(Vector3 const& v) const
    {
        return {Dot({rows[0][0], rows[0][1], rows[0][2]}, v), Dot({rows[1][0], rows[1][1], rows[1][2]}, v),
                Dot({rows[2][0], rows[2][1], rows[2][2]}, v)};
    }
    // What normals of surfaces are mapped with, by its linear part: of any length, on the same side.
    Matrix4 forNormals() const;
    // The determinant of the linear part.
    double linearDeterminant() const;

    // False, and nothing changes, for a map without an inverse.
    bool invert();
};

// A list of four lists of four numbers. False, and nothing changes, for anything else.
bool Matrix4FromExpr(ExprObject const* expression, Matrix4& matrix);
ExprRef Matrix4ToExpr(Matrix4 const& matrix);
