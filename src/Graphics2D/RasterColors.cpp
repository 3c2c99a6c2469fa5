#include "Graphics2D/RasterColors.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Options/TypedColor.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <system_error>
#include <thread>
#include <vector>

namespace {

enum class Space : std::uint8_t
{
    Gray,
    RGB,
    Hue,
    CMYK,
    Palette, // the values are numbers of colours
    Function // only a kernel can say
};

// To a part of 1. What is no number counts as the highest.
struct Scale
{
    double least = 0, factor = 1;

    double operator()(double value) const
    {
        value = (value - least) * factor;
        value = value < 1 ? value : 1;
        return value > 0 ? value : 0;
    }
};

std::uint16_t component(double part)
{
    return std::uint16_t(part * 65535);
}
std::uint32_t level(double part)
{
    return std::uint32_t(int(part * 65535)) >> 8;
}

std::uint32_t pixel(std::uint32_t red, std::uint32_t green, std::uint32_t blue, std::uint32_t opacity)
{
    const auto shown = [opacity](std::uint32_t part) { return (part * opacity + 127) / 255; };
    return opacity << 24 | shown(red) << 16 | shown(green) << 8 | shown(blue);
}
std::uint32_t pixel(TypedColor const& color)
{
    const RGBColor shown = TypedColorToRGBColor(color);
    return pixel(shown.red >> 8, shown.green >> 8, shown.blue >> 8, color.opacity >> 8);
}

constexpr std::uint32_t opaqueWhite = 0xFFFFFFFF;

struct ColorList
{
    std::vector<std::uint32_t> colors;

    std::uint32_t operator()(double number) const
    {
        const bool isThere = number >= 1 && number < double(colors.size()) + 1;
        return isThere ? colors[std::size_t(number) - 1] : 0;
    }
};

// Apply[RGBColor, {colour, colour, …}[[#1]]] &
std::optional<ColorList> readPalette(ExprObject const& function)
{
    ExprObject const* const body = function.isCallOf(Symbol::Function, 1) ? function.part(1) : nullptr;
    if (!body || !body->isCallOf(Symbol::Apply, 2) ||
        !(body->part(1) == BuiltinSymbol(Symbol::RGBColor) ||
          body->part(1) == BuiltinSymbol(Symbol::GrayLevel)))
        return std::nullopt;
    ExprObject const* const chosen = body->part(2);
    if (!chosen->isCallOf(Symbol::Part, 2) || !chosen->part(1)->isList() ||
        chosen->part(2) != SharedExprs().slotOne)
        return std::nullopt;
    ColorList palette;
    for (int i = 1; i <= chosen->part(1)->length(); ++i) {
        TypedColor color;
        if (!ReadTypedColor(chosen->part(1, i), color))
            return std::nullopt;
        palette.colors.push_back(pixel(color));
    }
    return palette;
}

Space spaceFor(ExprObject const* function, int values)
{
    const auto is = [function](Symbol symbol) { return function == BuiltinSymbol(symbol); };
    if (is(Symbol::Automatic) || is(Symbol::RGBColor))
        return values > 2 ? Space::RGB : Space::Gray;
    if (is(Symbol::GrayLevel))
        return Space::Gray;
    if (is(Symbol::Hue))
        return Space::Hue;
    if (is(Symbol::CMYKColor))
        return values > 3 ? Space::CMYK : Space::Gray;
    return Space::Function;
}

class CellColors
{
public:
    CellColors(Space space, Scale const& scale, ColorList palette)
        : space(space), scale(scale), palette(std::move(palette))
    {}

    // Its values; those behind what the space takes do not count.
    std::uint32_t colorOf(std::span<double const> cell) const;
    // Cells of the same number of values, one after the other.
    void colorRow(std::span<double const> values, int perCell, std::uint32_t* colors) const;
    // An element of its own kind; what is no colour shows nothing.
    std::uint32_t colorOf(ExprObject const& element) const;

private:
    std::uint32_t typed(ColorType type, std::span<double const> cell, std::size_t opacityPlace) const;

    Space space;
    Scale scale;
    ColorList palette;
};

std::uint32_t CellColors::typed(ColorType type, std::span<double const> cell, std::size_t opacityPlace) const
{
    TypedColor color;
    color.parts[0].type = type;
    for (std::size_t i = 0; i < std::min(opacityPlace, cell.size()); ++i)
        color.parts[0].components[i] = component(scale(cell[i]));
    if (cell.size() == opacityPlace + 1)
        color.opacity = component(scale(cell[opacityPlace]));
    return pixel(color);
}

std::uint32_t CellColors::colorOf(std::span<double const> cell) const
{
    const auto part = [&](std::size_t i) { return level(scale(cell[i])); };
    switch (space) {
    case Space::RGB:
        return pixel(part(0), part(1), part(2), cell.size() == 4 ? part(3) : 255);
    case Space::Hue:
        return typed(cell.size() == 1   ? ColorType::HueOnly
                     : cell.size() == 2 ? ColorType::HueSaturation
                                        : ColorType::Hue,
                     cell, 3);
    case Space::CMYK:
        return typed(ColorType::CMYK, cell, 4);
    case Space::Palette:
        return palette(cell[0]);
    default:
        return pixel(part(0), part(0), part(0), cell.size() == 2 ? part(1) : 255);
    }
}

void CellColors::colorRow(std::span<double const> values, int perCell, std::uint32_t* colors) const
{
    const std::size_t count = values.size() / std::size_t(perCell);
    for (std::size_t i = 0; i < count; ++i)
        colors[i] = colorOf(values.subspan(i * std::size_t(perCell), std::size_t(perCell)));
}

std::uint32_t CellColors::colorOf(ExprObject const& element) const
{
    const int count = element.isList() ? element.length() : 0;
    const bool isFitting = space == Space::RGB    ? count == 3 || count == 4
                           : space == Space::CMYK ? count == 4 || count == 5
                           : space == Space::Gray ? count == 0 || count == 2
                                                  : count == 0;
    if (!isFitting || !(count == 0 ? element.fitsMachineNumber() : element.isVector(count)))
        return 0;
    std::array<double, 5> values = {element.realValue()};
    for (int i = 0; i < count; ++i)
        values[std::size_t(i)] = element.partReal(i + 1);
    return colorOf(std::span(values).first(std::size_t(std::max(count, 1))));
}

// Each part in a thread of its own, the last one in this.
void inParts(int count, std::function<void(int first, int end)> const& work)
{
    constexpr int parts = 4;
    std::vector<std::jthread> threads;
    int first = 0;
    for (int i = 1; i < parts; ++i) {
        const int end = count * i / parts;
        try {
            threads.emplace_back([&work, first, end] { work(first, end); });
        } catch (std::system_error const&) {
            break; // no more threads to have
        }
        first = end;
    }
    work(first, count);
}

// The numbers of an array, row by row, as they lie or in a buffer.
class NumberRows
{
public:
    NumberRows(ExprObject const& array, int columns, int perCell)
        : array(array), perCell(perCell), length(std::size_t(columns) * std::size_t(perCell))
    {}

    std::span<double const> row(int number)
    {
        const std::size_t start = std::size_t(number) * length;
        if (const auto reals = array.packedReals(); !reals.empty())
            return reals.subspan(start, length);
        if (const auto integers = array.packedIntegers(); !integers.empty())
            return copied(integers.subspan(start, length));
        if (const auto bytes = array.packedBytes(); !bytes.empty())
            return copied(bytes.subspan(start, length));
        buffer.clear();
        const ExprRef line(array.part(number + 1));
        for (int column = 1; column <= line->length(); ++column)
            for (int i = 1; i <= perCell; ++i)
                buffer.push_back(perCell == 1 ? line->partReal(column) : line->partReal(column, i));
        return buffer;
    }

private:
    template <class Number>
    std::span<double const> copied(std::span<Number const> numbers)
    {
        buffer.assign(numbers.begin(), numbers.end());
        return buffer;
    }

    ExprObject const& array;
    int const perCell;
    std::size_t const length;
    std::vector<double> buffer;
};

// Other expressions than packed arrays count who holds them, so one thread alone reads them.
void forEachRow(ExprObject const& array, RasterShape const& shape,
                std::function<void(int row, std::span<double const> values)> const& use)
{
    const auto visit = [&](int first, int end) {
        NumberRows numbers(array, shape.columns, shape.values);
        for (int row = first; row < end; ++row)
            use(row, numbers.row(row));
    };
    constexpr std::int64_t many = 1 << 20;
    if (array.isPackedArray() && std::int64_t(shape.rows) * shape.columns >= many)
        inParts(shape.rows, visit);
    else
        visit(0, shape.rows);
}

Scale scaleFor(RasterColoring const& coloring)
{
    const double span = coloring.most - coloring.least;
    return coloring.isScaled ? Scale{coloring.least, 1 / (span == 0 ? 1 : span)} : Scale();
}

// The usual colour function, from white to blue, needs no kernel.
bool isWhiteToBlue(ExprObject const* function)
{
    static const ExprRef known = ParseStringToExpr("Blend[{RGBColor[1,1,1],RGBColor[0,0,1]},#]&");
    return known == function;
}

ExprRef askForColors(ExprObject const& array, RasterColoring const& coloring,
                     RasterEvaluation const& evaluate)
{
    const auto rule = [](char const* name, ExprRef value) {
        return MakeRuleExpr(MakeSymbolExpr(name), std::move(value));
    };
    const ExprRef isScaled = coloring.isScaled ? Symbol::True : Symbol::False;
    return evaluate(MakeFunctionExpr(
        "Internal`ApplyColorFunction", coloring.function, ExprRef(&array),
        rule("Clip", coloring.isScaled ? MakeListExpr({coloring.least, coloring.most}) : isScaled),
        rule("ColorFunctionScaling", isScaled),
        rule("Method",
             MakeListExpr(MakeRuleExpr(MakeStringExpr("MessagesHead"), MakeSymbolExpr("Raster"))))));
}

}

RasterShape ShapeOfRaster(ExprObject const* array)
{
    int sizes[3] = {};
    if (!array)
        return {};
    if (array->arrayShape(2, ElementTest::Number, sizes))
        return {sizes[0], sizes[1]};
    if (array->arrayShape(3, ElementTest::Number, sizes) && sizes[2] > 0)
        return {sizes[0], sizes[1], sizes[2]};
    if (array->arrayShape(2, ElementTest::Any, sizes))
        return {sizes[0], sizes[1], 1, false};
    return {};
}

bool ColorCells(ExprObject const& array, RasterShape const& shape, RasterColoring const& coloring,
                RasterRows const& rows, RasterEvaluation const& evaluate)
{
    const Scale scale = scaleFor(coloring);
    Space space = spaceFor(coloring.function.get(), shape.values);
    std::optional<ColorList> palette;
    if (space == Space::Function && (palette = readPalette(*coloring.function)))
        space = Space::Palette;

    if (space == Space::Function && shape.values == 1 && shape.isNumeric &&
        isWhiteToBlue(coloring.function.get())) {
        NumberRows numbers(array, shape.columns, 1);
        for (int row = 0; row < shape.rows; ++row) {
            std::uint32_t* colors = rows(row);
            for (const double value : numbers.row(row)) {
                const std::uint32_t white = std::uint32_t((1 - scale(value)) * 255);
                *colors++ = 0xFF0000FF | white << 16 | white << 8;
            }
        }
        return true;
    }
    if (space == Space::Function) {
        const ExprRef answer = askForColors(array, coloring, evaluate);
        const RasterShape given = ShapeOfRaster(answer.get());
        const bool isAnswered = given.rows == shape.rows && given.columns == shape.columns &&
                                (given.values == 3 || given.values == 4);
        if (isAnswered)
            return ColorCells(*answer, given, {.function = Symbol::RGBColor}, rows, evaluate);
        for (int row = 0; row < shape.rows; ++row)
            std::fill_n(rows(row), shape.columns, opaqueWhite);
        return false;
    }

    const CellColors cells(space, scale, palette ? std::move(*palette) : ColorList());
    if (shape.isNumeric) {
        std::vector<std::uint32_t*> colors;
        for (int row = 0; row < shape.rows; ++row)
            colors.push_back(rows(row));
        forEachRow(array, shape, [&](int row, std::span<double const> values) {
            cells.colorRow(values, shape.values, colors[std::size_t(row)]);
        });
        return true;
    }
    for (int row = 0; row < shape.rows; ++row) {
        const ExprRef line(array.part(row + 1));
        std::uint32_t* const colors = rows(row);
        for (int column = 0; column < shape.columns; ++column)
            colors[column] = cells.colorOf(*line->part(column + 1));
    }
    return true;
}

bool AreCellsGray(RasterShape const& shape, RasterColoring const& coloring)
{
    return shape.isNumeric && shape.values == 1 && spaceFor(coloring.function.get(), 1) == Space::Gray;
}

void GrayCells(ExprObject const& array, RasterShape const& shape, RasterColoring const& coloring,
               std::function<std::uint8_t*(int row)> const& rows)
{
    const Scale scale = scaleFor(coloring);
    std::vector<std::uint8_t*> grays;
    for (int row = 0; row < shape.rows; ++row)
        grays.push_back(rows(row));
    forEachRow(array, shape, [&](int row, std::span<double const> values) {
        std::ranges::transform(values, grays[std::size_t(row)],
                               [&scale](double value) { return std::uint8_t(level(scale(value))); });
    });
}

CountedRef<PixelBuffer> ReducedPixels(PixelBuffer const& pixels, int width, int height)
{
    const std::size_t channels = pixels.is32Bit() ? 4 : 1;
    CountedRef<PixelBuffer> reduced = pixels.is32Bit() ? PixelBuffer::create(width, height, pixels.hasAlpha())
                                                       : PixelBuffer::createGrey(width, height);
    if (!reduced)
        return nullptr;
    std::vector<std::uint8_t*> rows;
    for (int y = 0; y < height; ++y)
        rows.push_back(reduced->row(y));
    const auto startOf = [](int place, int whole, int parts) {
        return std::size_t(std::int64_t(place) * whole / parts);
    };
    inParts(height, [&](int first, int end) {
        std::vector<std::uint32_t> column(std::size_t(pixels.width()) * channels);
        for (int y = first; y < end; ++y) {
            const std::size_t top = startOf(y, pixels.height(), height),
                              bottom = startOf(y + 1, pixels.height(), height);
            std::ranges::fill(column, 0);
            for (std::size_t row = top; row < bottom; ++row)
                std::ranges::transform(column, std::span(pixels.row(int(row)), column.size()), column.begin(),
                                       std::plus<std::uint32_t>());
            std::uint8_t* next = rows[std::size_t(y)];
            for (int x = 0; x < width; ++x) {
                const std::size_t left = startOf(x, pixels.width(), width),
                                  right = startOf(x + 1, pixels.width(), width);
                const std::size_t count = (right - left) * (bottom - top);
                for (std::size_t channel = 0; channel < channels; ++channel) {
                    std::size_t sum = count / 2;
                    for (std::size_t i = left; i < right; ++i)
                        sum += column[i * channels + channel];
                    *next++ = std::uint8_t(sum / count);
                }
            }
        }
    });
    return reduced;
}
