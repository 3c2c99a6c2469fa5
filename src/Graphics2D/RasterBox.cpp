#include "Graphics2D/RasterBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Drawing/NGraphics.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/ShapeVisitor.h"
#include "Images/PixelAccess.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

// Its colours: gray, red green blue, each with an opacity behind.
struct Cell
{
    double channels[4];
    int count;
};

std::uint32_t pixelOf(Cell const& cell, double least, double span)
{
    const auto channel = [&](int i) {
        const double value = (cell.channels[i] - least) / span;
        return std::isnan(value) ? 255U : std::uint32_t(std::clamp(value, 0.0, 1.0) * 65535) >> 8;
    };
    const bool isGray = cell.count < 3;
    const std::uint32_t red = channel(0), green = isGray ? red : channel(1), blue = isGray ? red : channel(2);
    const std::uint32_t opacity = cell.count == 2 ? channel(1) : cell.count == 4 ? channel(3) : 255;
    return opacity << 24 | red << 16 | green << 8 | blue;
}

Cell cellOf(ExprObject const& element)
{
    Cell cell{{}, element.isList() ? std::min(element.length(), 4) : 1};
    for (int i = 0; i < cell.count; ++i)
        cell.channels[i] = element.isList() ? element.partReal(i + 1) : element.realValue();
    return cell;
}

}

BoxSlot RasterBox::read(BoxArguments& given)
{
    given.require(1);
    constexpr std::size_t most = 3;
    std::vector<ExprRef> arguments;
    while (given.count() > 0 && arguments.size() < most && !given.isAtRule())
        arguments.push_back(given.readExpr());
    BoxSlot box = CreateBox(given.type().number, {}, given.readOptions());
    auto& raster = static_cast<RasterBox&>(*box);
    ExprObject const& array = *arguments.front();
    ExprObject const* const firstRow = array.isList() || array.isPackedArray() ? array.part(1) : nullptr;
    raster.rows = firstRow ? array.length() : 0;
    raster.columns = firstRow ? firstRow->length() : 0;
    ExprObject const* const rectangle = arguments.size() > 1 ? arguments[1].get() : nullptr;
    const bool isGiven = rectangle && rectangle->isListOf(2);
    raster.setCorners(isGiven ? ExprRef(rectangle->part(1)) : MakeListExpr({0, 0}),
                      isGiven ? ExprRef(rectangle->part(2)) : MakeListExpr({raster.columns, raster.rows}));
    raster.arguments = std::move(arguments);
    return box;
}

std::vector<ExprRef> RasterBox::writtenArguments() const
{
    return arguments;
}

void RasterBox::setPlaces(std::span<ExprRef const> places)
{
    setCorners(places[0], places[1]);
    arguments.resize(std::max(arguments.size(), std::size_t(2)));
    arguments[1] = MakeListExpr(places[0], places[1]);
}

void RasterBox::update(FormatFrame& frame)
{
    CornersBox::update(frame);
    if (!picture)
        picture = makePicture();
}

FERef<NBitmap> RasterBox::makePicture() const
{
    constexpr int largest = 16374;
    if (rows <= 0 || columns <= 0 || rows > largest || columns > largest)
        return nullptr;
    FERef<NBitmap> made = NBitmap::create(columns, rows, true);
    if (!made)
        return nullptr;
    ExprObject const* const range = arguments.size() > 2 ? arguments[2].get() : nullptr;
    const bool isScaled = range && range->isVector(2) && range->partReal(1) != range->partReal(2);
    const double least = isScaled ? range->partReal(1) : 0, span = isScaled ? range->partReal(2) - least : 1;
    ExprObject const& array = *arguments.front();
    for (int row = 0; row < rows; ++row) {
        const ExprRef line(array.part(row + 1));
        for (int column = 0; column < std::min(columns, line->length()); ++column)
            SetBitmapPixel(made.get(), std::uint32_t(column), std::uint32_t(rows - 1 - row),
                           pixelOf(cellOf(*line->part(column + 1)), least, span));
    }
    return made;
}

void RasterBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    if (const auto outline = cornersIn(world))
        visitor.area(*outline);
}

// Large cells have sharp borders; small ones are a picture.
bool RasterBox::drawFunc(int, int, int, DrawData& data)
{
    const auto outline = cornersIn(*data.world);
    if (!outline || !picture || !GetCellStyleBool(cstyle, CellStyleCommand::ShowContents))
        return false;
    auto const& [start, across, end, up] = *outline;
    NGraphics& graphics = data.graphics;
    graphics.gsave();
    // A cell is one unit wide and high, the first one at the lower left.
    graphics.concatTransform(Transform2D((across.x - start.x) / columns, (across.y - start.y) / columns,
                                         (start.x - up.x) / rows, (start.y - up.y) / rows, up.x, up.y));
    const double opacity = GetCellStyleDouble(cstyle, CellStyleCommand::Opacity);
    constexpr double largeCell = 10;
    const double cellSize = std::max(std::hypot(across.x - start.x, across.y - start.y) / columns,
                                     std::hypot(up.x - start.x, up.y - start.y) / rows);
    if (cellSize <= largeCell) {
        graphics.setOpacity(opacity);
        graphics.drawBitmapF(picture.get(), FloatRect{.right = double(columns), .bottom = double(rows)});
    } else {
        graphics.setAntialiasing(false);
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                const std::uint32_t pixel =
                    GetBitmapPixel(picture.get(), std::uint32_t(column), std::uint32_t(row));
                const auto part = [pixel](int shift) { return std::uint16_t((pixel >> shift & 0xFF) * 257); };
                graphics.setOpacity(opacity * (pixel >> 24) / 255);
                graphics.setForeground({part(16), part(8), part(0)});
                graphics.paintRectF(
                    FloatRect{double(column), double(column + 1), double(row + 1), double(row)});
            }
    }
    graphics.grestore();
    return false;
}
