#include "Drawing/Space/Matrix4.h"

#include "Expressions/ExprObject.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"

#include <algorithm>
#include <numbers>

Matrix4 operator*(Matrix4 const& a, Matrix4 const& b)
{
    Matrix4 product;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            double sum = 0;
            for (int k = 0; k < 4; ++k)
                sum += a[i][std::size_t(k)] * b[k][std::size_t(j)];
            product[i][std::size_t(j)] = sum;
        }
    return product;
}

void Matrix4::setTranslation(double x, double y, double z)
{
    rows = {{{1, 0, 0, x}, {0, 1, 0, y}, {0, 0, 1, z}, {0, 0, 0, 1}}};
}

void Matrix4::setRotationX(double cosine, double sine)
{
    rows = {{{1, 0, 0, 0}, {0, cosine, -sine, 0}, {0, sine, cosine, 0}, {0, 0, 0, 1}}};
}

void Matrix4::setRotationZ(double cosine, double sine)
{
    rows = {{{cosine, -sine, 0, 0}, {sine, cosine, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

void Matrix4::setRotation(double radians, Vector3 const& axis)
{
    setIdentity();
    if (Length(axis) == 0)
        return;
    const auto [x, y, z] = Normalized(axis);
    const double c = std::cos(radians), s = std::sin(radians), t = 1 - c;
    rows = {{{t * x * x + c, t * x * y - z * s, t * x * z + y * s, 0},
             {t * x * y + z * s, t * y * y + c, t * y * z - x * s, 0},
             {t * x * z - y * s, t * y * z + x * s, t * z * z + c, 0},
             {0, 0, 0, 1}}};
}

void Matrix4::setAlignXYToY(double x, double y)
{
    const double length = std::hypot(x, y);
    if (length == 0)
        setIdentity();
    else
        setRotationZ(y / length, x / length);
}

void Matrix4::setAlignYZToMinusZ(double y, double z)
{
    const double length = std::hypot(y, z);
    if (length == 0)
        setIdentity();
    else
        setRotationX(-z / length, -y / length);
}

void Matrix4::setLookAlong(Vector3& direction)
{
    Matrix4 aboutZ;
    aboutZ.setAlignXYToY(direction.x, direction.y);
    direction = aboutZ.mapPoint(direction);
    setAlignYZToMinusZ(direction.y, direction.z);
    direction = mapPoint(direction);
    postMultiply(aboutZ);
}

void Matrix4::setPerspective(double reach, double degrees)
{
    const double scale = reach / std::tan(degrees * std::numbers::pi / 360);
    rows = {{{scale, 0, 0, 0}, {0, scale, 0, 0}, {0, 0, 2 * scale, -1}, {0, 0, 1, 0}}};
}

void Matrix4::setPlaneTransform(Transform2D const& t)
{
    rows = {{{t.a, t.c, 0, t.tx}, {t.b, t.d, 0, t.ty}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

void Matrix4::scaleRows(double x, double y, double z)
{
    for (std::size_t i = 0; i < 4; ++i)
        rows[0][i] *= x, rows[1][i] *= y, rows[2][i] *= z;
}

Vector3 Matrix4::mapPoint(Vector3 const& point) const
{
    const Vector3 mapped = {apply(0, point), apply(1, point), apply(2, point)};
    const double w = apply(3, point);
    return w == 0 || w == 1 ? mapped : Vector3{mapped.x / w, mapped.y / w, mapped.z / w};
}

// The cofactors are the inverse transpose but for its length, and there are some for flat maps, too.
Matrix4 Matrix4::forNormals() const
{
    // That of normals does not matter, but products must not leave the range of numbers.
    double largest = 0;
    for (std::size_t i = 0; i < 3; ++i)
        for (std::size_t j = 0; j < 3; ++j)
            largest = std::max(largest, std::abs(rows[i][j]));
    const double unit = largest > 0 && std::isfinite(largest) ? largest : 1;
    const auto row = [&](std::size_t i) {
        return Vector3{rows[i][0] / unit, rows[i][1] / unit, rows[i][2] / unit};
    };
    const Vector3 x = row(0), y = row(1), z = row(2);
    const double side = Dot(x, Cross(y, z)) < 0 ? -1 : 1;
    const Vector3 a = Cross(y, z) * side, b = Cross(z, x) * side, c = Cross(x, y) * side;
    return {{{{a.x, a.y, a.z, 0}, {b.x, b.y, b.z, 0}, {c.x, c.y, c.z, 0}, {0, 0, 0, 1}}}};
}

double Matrix4::linearDeterminant() const
{
    return Dot({rows[0][0], rows[0][1], rows[0][2]},
               Cross({rows[1][0], rows[1][1], rows[1][2]}, {rows[2][0], rows[2][1], rows[2][2]}));
}

bool Matrix4::invert()
{
    Matrix4 left = *this, right;
    for (int column = 0; column < 4; ++column) {
        const auto place = std::size_t(column);
        int pivot = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::abs(left[row][place]) > std::abs(left[pivot][place]))
                pivot = row;
        const double value = left[pivot][place];
        if (value == 0 || !std::isfinite(value))
            return false;
        std::swap(left[column], left[pivot]);
        std::swap(right[column], right[pivot]);
        for (int row = 0; row < 4; ++row) {
            const double factor = row == column ? 0 : left[row][place] / value;
            if (factor == 0)
                continue;
            for (std::size_t i = 0; i < 4; ++i) {
                left[row][i] -= factor * left[column][i];
                right[row][i] -= factor * right[column][i];
            }
        }
    }
    for (int row = 0; row < 4; ++row)
        for (double& element : right[row])
            element /= left[row][std::size_t(row)];
    *this = right;
    return true;
}

bool Matrix4FromExpr(ExprObject const* expression, Matrix4& matrix)
{
    if (!expression || !expression->isMatrix(4, 4))
        return false;
    Matrix4 read;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            bool isKnown = false;
            const double element = expression->partReal(i + 1, j + 1, &isKnown);
            if (!isKnown || !std::isfinite(element))
                return false;
            read[i][std::size_t(j)] = element;
        }
    matrix = read;
    return true;
}

ExprRef Matrix4ToExpr(Matrix4 const& matrix)
{
    std::array<ExprRef, 4> rows;
    for (int i = 0; i < 4; ++i)
        rows[std::size_t(i)] = MakeListExpr(std::span<double const>(matrix[i]));
    return MakeListExpr(std::span<ExprRef const>(rows));
}
