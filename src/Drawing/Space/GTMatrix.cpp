#include "Drawing/Space/GTMatrix.h"

#include "Expressions/ExprObject.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"

#include <algorithm>
#include <numbers>

GTMatrix operator*(GTMatrix const& a, GTMatrix const& b)
{
    GTMatrix product;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            double sum = 0;
            for (int k = 0; k < 4; ++k)
                sum += a[i][std::size_t(k)] * b[k][std::size_t(j)];
            product[i][std::size_t(j)] = sum;
        }
    return product;
}

void GTMatrix::setTranslation(double x, double y, double z)
{
    rows = {{{1, 0, 0, x}, {0, 1, 0, y}, {0, 0, 1, z}, {0, 0, 0, 1}}};
}

void GTMatrix::setRotationX(double cosine, double sine)
{
    rows = {{{1, 0, 0, 0}, {0, cosine, -sine, 0}, {0, sine, cosine, 0}, {0, 0, 0, 1}}};
}

void GTMatrix::setRotationY(double cosine, double sine)
{
    rows = {{{cosine, 0, -sine, 0}, {0, 1, 0, 0}, {sine, 0, cosine, 0}, {0, 0, 0, 1}}};
}

void GTMatrix::setRotationZ(double cosine, double sine)
{
    rows = {{{cosine, -sine, 0, 0}, {sine, cosine, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

void GTMatrix::setRotation(double radians, GTVector const& axis)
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

void GTMatrix::setAlignXYToY(double x, double y)
{
    const double length = std::hypot(x, y);
    length == 0 ? setIdentity() : setRotationZ(y / length, x / length);
}

void GTMatrix::setAlignYZToMinusZ(double y, double z)
{
    const double length = std::hypot(y, z);
    length == 0 ? setIdentity() : setRotationX(-z / length, -y / length);
}

void GTMatrix::setLookAlong(GTVector& direction)
{
    GTMatrix aboutZ;
    aboutZ.setAlignXYToY(direction.x, direction.y);
    direction = aboutZ.mapPoint(direction);
    setAlignYZToMinusZ(direction.y, direction.z);
    direction = mapPoint(direction);
    postMultiply(aboutZ);
}

void GTMatrix::setPerspective(double reach, double degrees)
{
    const double scale = reach / std::tan(degrees * std::numbers::pi / 360);
    rows = {{{scale, 0, 0, 0}, {0, scale, 0, 0}, {0, 0, 2 * scale, -1}, {0, 0, 1, 0}}};
}

GTMatrix::Perspective GTMatrix::getPerspective() const
{
    const double distance = rows[2][2] / (-2 * rows[2][3]);
    return {rows[0][2], rows[1][2], distance, std::atan(distance / rows[0][0]) * 360 / std::numbers::pi};
}

void GTMatrix::setPlaneTransform(Transform2D const& t)
{
    rows = {{{t.a, t.c, 0, t.tx}, {t.b, t.d, 0, t.ty}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

void GTMatrix::scaleRows(double x, double y, double z)
{
    for (std::size_t i = 0; i < 4; ++i)
        rows[0][i] *= x, rows[1][i] *= y, rows[2][i] *= z;
}

GTVector GTMatrix::mapPoint(GTVector const& point) const
{
    const GTVector mapped = {apply(0, point), apply(1, point), apply(2, point)};
    const double w = apply(3, point);
    return w == 0 || w == 1 ? mapped : GTVector{mapped.x / w, mapped.y / w, mapped.z / w};
}

// The cofactors are the inverse transpose but for its length, and there are some for flat maps, too.
GTMatrix GTMatrix::forNormals() const
{
    // That of normals does not matter, but products must not leave the range of numbers.
    double largest = 0;
    for (std::size_t i = 0; i < 3; ++i)
        for (std::size_t j = 0; j < 3; ++j)
            largest = std::max(largest, std::abs(rows[i][j]));
    const double unit = largest > 0 && std::isfinite(largest) ? largest : 1;
    const auto row = [&](std::size_t i) {
        return GTVector{rows[i][0] / unit, rows[i][1] / unit, rows[i][2] / unit};
    };
    const GTVector x = row(0), y = row(1), z = row(2);
    const double side = Dot(x, Cross(y, z)) < 0 ? -1 : 1;
    const GTVector a = Cross(y, z) * side, b = Cross(z, x) * side, c = Cross(x, y) * side;
    return {{{{a.x, a.y, a.z, 0}, {b.x, b.y, b.z, 0}, {c.x, c.y, c.z, 0}, {0, 0, 0, 1}}}};
}

double GTMatrix::linearDeterminant() const
{
    return Dot({rows[0][0], rows[0][1], rows[0][2]},
               Cross({rows[1][0], rows[1][1], rows[1][2]}, {rows[2][0], rows[2][1], rows[2][2]}));
}

bool GTMatrix::invert()
{
    GTMatrix left = *this, right;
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

bool GTMatrix::decompose(Parts& parts) const
{
    const auto column = [&](std::size_t i) { return GTVector{rows[0][i], rows[1][i], rows[2][i]}; };
    GTVector x = column(0), y = column(1), z = column(2);
    parts.translation = column(3);

    parts.scale.x = Length(x);
    if (parts.scale.x == 0)
        return false;
    x = x * (1 / parts.scale.x);
    parts.shearXY = Dot(x, y);
    y = y - x * parts.shearXY;
    parts.scale.y = Length(y);
    if (parts.scale.y == 0)
        return false;
    y = y * (1 / parts.scale.y);
    parts.shearXY /= parts.scale.y;
    parts.shearXZ = Dot(x, z);
    z = z - x * parts.shearXZ;
    parts.shearYZ = Dot(y, z);
    z = z - y * parts.shearYZ;
    parts.scale.z = Length(z);
    if (parts.scale.z == 0)
        return false;
    z = z * (1 / parts.scale.z);
    parts.shearXZ /= parts.scale.z;
    parts.shearYZ /= parts.scale.z;

    if (Dot(x, Cross(y, z)) < 0) {
        parts.scale = -parts.scale;
        x = -x, y = -y, z = -z;
    }
    parts.angles.y = std::asin(-std::clamp(x.z, -1.0, 1.0));
    const bool isUpright = std::cos(parts.angles.y) == 0;
    parts.angles.x = isUpright ? std::atan2(y.x, y.y) : std::atan2(y.z, z.z);
    parts.angles.z = isUpright ? 0 : std::atan2(x.y, x.x);
    return true;
}

void GTMatrix::print() const
{
    for (int i = 0; i < 4; ++i)
        FEDebugPrintf("%s{%#12f, %#12f, %#12f, %#12f}%s\n", i == 0 ? "{" : " ", rows[i][0], rows[i][1],
                      rows[i][2], rows[i][3], i == 3 ? "}" : ",");
}

bool GTMatrixFromExpr(ExprObject const* expression, GTMatrix& matrix)
{
    if (!expression || !expression->isMatrix(4, 4))
        return false;
    GTMatrix read;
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

ExprRef GTMatrixToExpr(GTMatrix const& matrix)
{
    std::array<ExprRef, 4> rows;
    for (int i = 0; i < 4; ++i)
        rows[std::size_t(i)] = MakeListExpr(std::span<double const>(matrix[i]));
    return MakeListExpr(std::span<ExprRef const>(rows));
}
