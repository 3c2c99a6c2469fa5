// The values of rasters as pixels, row by row from the lowest.
#include "Graphics2D/RasterColors.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"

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

TEST(RasterColors, OfGreysAreBytesWithTheSameLooks)
{
    const ExprRef array = ParseStringToExpr("{{0, 0.25, 0.5}, {2, 1, -1}}");
    const RasterShape shape = ShapeOfRaster(array.get());
    const RasterColoring coloring = {Symbol::Automatic, true, 0, 0.5};
    ASSERT_TRUE(AreCellsGray(shape, coloring));
    std::vector<std::uint8_t> bytes(6);
    GrayCells(*array, shape, coloring, [&](int row) { return bytes.data() + 3 * row; });
    const std::vector<std::uint32_t> pixels = pixelsOf(array, coloring, {});
    for (std::size_t i = 0; i < bytes.size(); ++i)
        EXPECT_EQ(0xFF000000 | bytes[i] * 0x010101U, pixels[i]) << i;
}

TEST(RasterColors, AreAveragedWhereSeveralFallOnAPixel)
{
    for (const bool isColored : {false, true}) {
        const CountedRef<PixelBuffer> pixels =
            isColored ? PixelBuffer::create(5, 4, true) : PixelBuffer::createGrey(5, 4);
        const std::size_t channels = isColored ? 4 : 1;
        for (int y = 0; y < 4; ++y)
            for (std::size_t i = 0; i < 5 * channels; ++i)
                pixels->row(y)[i] = std::uint8_t(10 * (i / channels) + std::size_t(y));
        const CountedRef<PixelBuffer> reduced = ReducedPixels(*pixels, 2, 2);
        // Columns 0 and 1, then 2 to 4; rows 0 and 1, then 2 and 3.
        const std::uint8_t means[2][2] = {{6, 31}, {8, 33}};
        for (int y = 0; y < 2; ++y)
            for (std::size_t i = 0; i < 2 * channels; ++i)
                EXPECT_EQ(reduced->row(y)[i], means[y][i / channels]) << y << " " << i;
    }
}

TEST(RasterColors, AreAskedOfAKernel)
{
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
