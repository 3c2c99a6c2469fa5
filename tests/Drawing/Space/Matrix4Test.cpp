#include "Drawing/Space/Matrix4.h"

#include "Drawing/Space/PlaneEquation.h"
#include "Expressions/ParseExpr.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

void expectNear(Vector3 const& found, Vector3 const& expected)
{
    EXPECT_NEAR(found.x, expected.x, 1e-12);
    EXPECT_NEAR(found.y, expected.y, 1e-12);
    EXPECT_NEAR(found.z, expected.z, 1e-12);
}

Matrix4 example()
{
    Matrix4 matrix;
    matrix.setRotation(0.7, {1, 2, 3});
    matrix.scaleRows(2, 3, 0.5);
    Matrix4 moved;
    moved.setTranslation(4, -5, 6);
    return moved * matrix;
}

}

TEST(Matrix4, MapsPointsByTheLastColumnAndDividesByTheLastRow)
{
    Matrix4 matrix;
    matrix.setPerspective(0.5, 90);
    expectNear(matrix.mapPoint({1, 2, 4}), {0.125, 0.25, 0.75});
    expectNear(matrix.mapPoint({1, 2, 0}), {0.5, 1, -1});
}

TEST(Matrix4, TurnsWhatItLooksAlongToTheNegativeZAxis)
{
    struct Case
    {
        Vector3 direction, turned;
    };
    for (Case const& each : {Case{{0, 0, 5}, {0, 0, -5}}, Case{{0, 0, 0}, {0, 0, 0}},
                             Case{{1, 2, 2}, {0, 0, -3}}, Case{{-3, 0, 4}, {0, 0, -5}}}) {
        Vector3 direction = each.direction;
        Matrix4 matrix;
        matrix.setLookAlong(direction);
        expectNear(direction, each.turned);
        expectNear(matrix.mapPoint(each.direction), each.turned);
    }
}

TEST(Matrix4, InvertsAllButFlatMaps)
{
    const Matrix4 matrix = example();
    Matrix4 inverse = matrix;
    ASSERT_TRUE(inverse.invert());
    expectNear(inverse.mapPoint(matrix.mapPoint({7, 8, 9})), {7, 8, 9});

    Matrix4 flat = matrix, before;
    flat.scaleRows(1, 0, 1);
    before = flat;
    EXPECT_FALSE(flat.invert());
    EXPECT_EQ(flat, before);
}

TEST(Matrix4, KeepsNormalsUprightOnWhatItMaps)
{
    Matrix4 mirrored = example(), tiny = example();
    mirrored.scaleRows(-1, 1, 1);
    tiny.scaleRows(1e-200, 1e-200, 1e-200);
    for (Matrix4 const& matrix : {example(), mirrored, tiny}) {
        const Vector3 along = {1, -2, 0.5}, across = {0, 1, 4}, normal = Cross(along, across);
        const Vector3 mapped = matrix.forNormals().mapVector(normal);
        EXPECT_NEAR(Dot(mapped, matrix.mapVector(along)), 0, 1e-9);
        EXPECT_NEAR(Dot(mapped, matrix.mapVector(across)), 0, 1e-9);
        EXPECT_GT(Dot(mapped, matrix.mapVector(normal)), 0);
    }
}

TEST(Matrix4, ReadsBackWhatItWrites)
{
    Matrix4 read;
    EXPECT_TRUE(Matrix4FromExpr(Matrix4ToExpr(example()).get(), read));
    EXPECT_EQ(read, example());
    EXPECT_FALSE(Matrix4FromExpr(ParseStringToExpr("{{1, 2}, {3, 4}}").get(), read));
    EXPECT_EQ(read, example());
}

TEST(ClipPlaneList, ReadsListsOfFourNumbers)
{
    struct Case
    {
        char const* value;
        bool isValid;
        std::vector<SpaceGeometry::PlaneEquation> planes;
    };
    const Case cases[] = {
        {"{{0, 0, 2, -1}}", true, {{0, 0, 1, -0.5}}},
        {"{{0, 0, 0, 3}, {-4, 0, 0, 2}}", true, {{-1, 0, 0, 0.5}}},
        {"None", true, {}},
        {"{{1, 2, 3}}", false, {}},
        {"{1, 2, 3, 4}", false, {}},
        {"x", false, {}},
    };
    ClipPlaneList list;
    for (Case const& each : cases) {
        const ExprRef value = ParseStringToExpr(each.value);
        EXPECT_EQ(list.set(value.get()), each.isValid) << each.value;
        EXPECT_EQ(list.set(value.get()), each.isValid) << each.value;
        EXPECT_EQ(list.getPlanes(), each.planes) << each.value;
    }
}
