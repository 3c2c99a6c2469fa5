// The values of rasters as pixels, row by row from the lowest.
#include "Graphics2D/RasterColors.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

std::vector<std::uint32_t> pixelsOf(ExprRef const& array, RasterColoring const& coloring,
                                    RasterEvaluation const& evaluate)
{
    const RasterShape shape = ShapeOfRaster(array.get());
    std::vector<std::uint32_t> pixels(std::size_t(shape.rows * shape.columns));
    ColorCells(
        *array, shape, coloring, [&](int row) { return pixels.data() + row * shape.columns; }, evaluate);
    return pixels;
}

struct Case
{
    char const *array, *function;
    std::vector<std::uint32_t> pixels;
    RasterColoring range = {};
};

TEST(RasterColors, FollowTheColorFunction)
{
    test::loadBoxes();
    constexpr char palette[] = "Apply[RGBColor, Part[{RGBColor[1, 0, 0], RGBColor[0, 0, 1]}, #]] &";
    const RasterColoring toTwo = {{}, true, 0, 2}, toByte = {{}, true, 0, 255};
    const Case cases[] = {
        {"{{0, 1}, {0.5, -3}}", "Automatic", {0xFF000000, 0xFFFFFFFF, 0xFF7F7F7F, 0xFF000000}},
        {"{{0, 1}}", "Automatic", {0xFF000000, 0xFF7F7F7F}, toTwo},
        {"{{0, 128, 255}}", "GrayLevel", {0xFF000000, 0xFF808080, 0xFFFFFFFF}, toByte},
        {"{{{1, 0, 0}, {0, 0.5, 1}}}", "Automatic", {0xFFFF0000, 0xFF007FFF}},
        // Colours are multiplied by their opacity.
        {"{{{1., 0., 0., 0.5}}}", "RGBColor", {0x7F7F0000}},
        {"{{{1., 0.5}}}", "GrayLevel", {0x7F7F7F7F}},
        {"{{0., 0.5}}", "Hue", {0xFFFF0000, 0xFF00FFFF}},
        {"{{{0., 1., 1., 0.}}}", "CMYKColor", {0xFFFF0000}},
        {"{{0, 1, 2, 3}}", palette, {0, 0xFFFF0000, 0xFF0000FF, 0}},
        {"{{0.5, x, {1, 0.5}, {1, 0, 0}}}", "Automatic", {0xFF7F7F7F, 0, 0x7F7F7F7F, 0}},
        {"{{0., 1.}}", "Blend[{RGBColor[1,1,1],RGBColor[0,0,1]},#]&", {0xFFFFFFFF, 0xFF0000FF}},
    };
    for (Case const& row : cases) {
        RasterColoring coloring = row.range;
        coloring.function = ParseStringToExpr(row.function);
        const auto nobody = [](ExprRef const&) -> ExprRef { return nullptr; };
        EXPECT_EQ(pixelsOf(ParseStringToExpr(row.array), coloring, nobody), row.pixels)
            << row.array << " " << row.function;
    }
}

TEST(RasterColors, AreAskedOfAKernel)
{
    test::loadBoxes();
    const ExprRef array = ParseStringToExpr("{{1, 2}}");
    const RasterColoring coloring = {ParseStringToExpr("f"), true, 1, 3};
    const std::vector<std::uint32_t> white(2, 0xFFFFFFFF);
    ExprRef asked;
    const auto answer = [&](char const* text) {
        return [&asked, text](ExprRef const& call) {
            asked = call;
            return ParseStringToExpr(text);
        };
    };
    EXPECT_EQ(pixelsOf(array, coloring, answer("{{{1, 0, 0}, {0, 2, 0}}}")),
              (std::vector<std::uint32_t>{0xFFFF0000, 0xFF00FF00}));
    EXPECT_EQ(asked->part(3), ParseStringToExpr("Clip -> {1., 3.}"));
    EXPECT_EQ(pixelsOf(array, coloring, answer("$Aborted")), white);
    EXPECT_EQ(pixelsOf(array, coloring, answer("{{{1, 0, 0}}}")), white);
}

}
