#include "Graphics2D/RasterBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/ShapeVisitor.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

// The numbers of values that a colour function takes for a cell.
struct Expectation
{
    Symbol function;
    int fewest, most;
    MessageNumber forOne, forMore;
};

}

BoxSlot RasterBox::read(BoxArguments& given)
{
    given.require(1);
    BoxSlot box = CreateBox(given.type().number, {});
    auto& raster = static_cast<RasterBox&>(*box);
    raster.array.setWritten(given.readExpr());
    for (EvaluatedArgument* const argument : {&raster.rectangle, &raster.range})
        if (given.count() > 0 && !given.isAtRule())
            argument->setWritten(given.readExpr());
    raster.setOptionValues(given.readOptions());
    raster.set(BoxMark::NeedsFormat);
    return box;
}

std::vector<ExprRef> RasterBox::writtenArguments() const
{
    std::vector<ExprRef> written;
    for (EvaluatedArgument const* const argument : {&array, &rectangle, &range})
        if (argument->written())
            written.emplace_back(argument->written());
    return written;
}

void RasterBox::setPlaces(std::span<ExprRef const> places)
{
    rectangle.setWritten(MakeListExpr(places[0], places[1]));
}

// Layout.

void RasterBox::update(FormatFrame& frame)
{
    FormatPass const& info = frame.info();
    const bool isNew = array.update(*this, info) || !shownArray;
    cells = ShapeOfRaster(array.value());
    rectangle.update(*this, info);
    updateCorners();
    CornersBox::update(frame);
    range.update(*this, info);

    ExprObject const* const function =
        optionValues()->indexedOption(RasterBoxOption::ColorFunction)->display();
    if (isNew)
        reportMisfit(function);
    RasterColoring asked = coloring();
    if (shownArray && shownArray == array.value() && shownColoring == asked)
        return;
    shownArray = array.value();
    shownColoring = std::move(asked);
    makePicture([&](ExprRef const& call) {
        EvaluationContext context(info.place.at(*this));
        return EvaluateForOption(context, call.get());
    });
}

void RasterBox::updateCorners()
{
    ExprObject const* const given = rectangle.value();
    if (given && given->isListOf(2)) {
        for (int i = 0; i < 2; ++i)
            if (corners[i].written() != given->part(i + 1))
                corners[i].setWritten(ExprRef(given->part(i + 1)));
        return;
    }
    if (given && given != BuiltinSymbol(Symbol::Automatic))
        ReportAboutExpression(TextResource::GERasterBadDestinationRect, given);
    corners[0].setWritten(MakeListExpr({0, 0}));
    corners[1].setWritten(MakeListExpr({cells.columns, cells.rows}));
}

RasterColoring RasterBox::coloring() const
{
    RasterColoring result;
    result.function = optionValues()->indexedOption(RasterBoxOption::ColorFunction)->display();
    ExprObject const* const given = range.value();
    if (!given || !optionValues()->indexedOption(RasterBoxOption::ColorFunctionScaling)->boolValue())
        return result;
    if (!given->isListOf(2)) {
        ReportAboutExpression(TextResource::GERasterBadRange, given);
        return result;
    }
    const auto end = [given](int i) {
        ExprObject const* const value = given->part(i);
        if (!value->fitsMachineNumber())
            ReportErrorOfObject(TextResource::GERasterBadRangeValue, ExprToUnicode(value).toUTF8(),
                                ExprToUnicode(given).toUTF8());
        return value->fitsMachineNumber() ? value->realValue() : 0.0;
    };
    result.isScaled = true;
    result.least = end(1);
    result.most = end(2);
    if (result.least == result.most && given->isVector(2))
        ReportAboutExpression(TextResource::GERasterNullRange, given);
    return result;
}

void RasterBox::reportMisfit(ExprObject const* function) const
{
    static const Expectation expectations[] = {
        {Symbol::Automatic, 1, 4, TextResource::GERasterBadDataAutomaticSingular,
         TextResource::GERasterBadDataAutomaticPlural},
        {Symbol::GrayLevel, 1, 2, TextResource::GERasterBadDataGrayLevelSingular,
         TextResource::GERasterBadDataGrayLevelPlural},
        {Symbol::RGBColor, 3, 4, TextResource::GERasterBadDataRGBColorSingular,
         TextResource::GERasterBadDataRGBColorPlural},
        {Symbol::Hue, 1, 4, TextResource::GERasterBadDataHueSingular, TextResource::GERasterBadDataHuePlural},
        {Symbol::CMYKColor, 4, 5, TextResource::GEBadRasterDataCMYKColorSingular,
         TextResource::GEBadRasterDataCMYKColorPlural},
    };
    for (Expectation const& row : expectations)
        if (BuiltinSymbol(row.function) == function && (cells.values < row.fewest || cells.values > row.most))
            ReportErrorOfObject(cells.values == 1 ? row.forOne : row.forMore, cells.values);
}

void RasterBox::makePicture(RasterEvaluation const& evaluate)
{
    picture = reduced = nullptr;
    sparsePlaces.clear();
    sparseColors.clear();
    if (cells.rows == 0 || cells.columns == 0)
        return;
    bool isDone = true;
    if (shownArray->isSparseArray()) {
        isDone = makeSparseColors(evaluate);
    } else {
        const bool isGray = AreCellsGray(cells, shownColoring);
        CountedRef<PixelBuffer> pixels = isGray ? PixelBuffer::createGrey(cells.columns, cells.rows)
                                                : PixelBuffer::create(cells.columns, cells.rows, true);
        const auto rowAt = [&](int row) { return pixels->row(cells.rows - 1 - row); };
        if (pixels && isGray)
            GrayCells(*shownArray, cells, shownColoring, rowAt);
        else if (pixels)
            isDone = ColorCells(
                *shownArray, cells, shownColoring,
                [&](int row) { return reinterpret_cast<std::uint32_t*>(rowAt(row)); }, evaluate);
        if (pixels)
            picture = Bitmap::create(std::move(pixels));
    }
    // The next layout asks the kernel again.
    if (!isDone)
        shownArray = nullptr;
}

// The value of all other cells and those that stand in the array make one row.
bool RasterBox::makeSparseColors(RasterEvaluation const& evaluate)
{
    const std::vector<int> positions = shownArray->storedPositions();
    ExprObject const* const entries = shownArray->storedEntries();
    const auto rank = std::size_t(shownArray->rank());
    std::vector<std::size_t> order(positions.size() / rank);
    for (std::size_t i = 0; i < order.size(); ++i)
        order[i] = i;
    const auto placeOf = [&](std::size_t entry) {
        return Place{positions[entry * rank] - 1, positions[entry * rank + 1] - 1};
    };
    std::ranges::stable_sort(order, {}, placeOf);

    const std::vector<ExprRef> usual(std::size_t(cells.values), ExprRef(shownArray->defaultValue()));
    const auto cellOf = [](std::vector<ExprRef> const& values) {
        return values.size() == 1 ? values.front() : MakeListExpr(std::span(values));
    };
    std::vector<ExprRef> row = {cellOf(usual)};
    std::vector<ExprRef> values;
    for (const std::size_t entry : order) {
        if (sparsePlaces.empty() || sparsePlaces.back() != placeOf(entry)) {
            sparsePlaces.push_back(placeOf(entry));
            values = usual;
            row.emplace_back();
        }
        const std::size_t channel = rank > 2 ? std::size_t(positions[entry * rank + 2]) - 1 : 0;
        values[channel] = entries->part(int(entry) + 1);
        row.back() = cellOf(values);
    }
    const ExprRef matrix = MakeListExpr(MakeListExpr(std::span<ExprRef const>(row)));
    sparseColors.resize(row.size());
    return ColorCells(
        *matrix, ShapeOfRaster(matrix.get()), shownColoring, [this](int) { return sparseColors.data(); },
        evaluate);
}

// Drawing.

void RasterBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    if (const auto outline = cornersIn(frames))
        visitor.area(*outline);
}

// Large cells have sharp borders; small ones are a picture.
bool RasterBox::draw(int, int, int, DrawingWalk& data)
{
    const auto outline = cornersIn(*data.frames);
    if (!outline || (!picture && sparseColors.empty()) ||
        !GetCellStyleBool(resolvedStyle, StyleOption::ShowContents))
        return false;
    auto const& [start, across, end, up] = *outline;
    // A cell is one unit wide and high, the first one at the lower left.
    const Transform2D toDrawing((across.x - start.x) / cells.columns, (across.y - start.y) / cells.columns,
                                (start.x - up.x) / cells.rows, (start.y - up.y) / cells.rows, up.x, up.y);
    Graphics& graphics = data.graphics;
    graphics.gsave();
    graphics.concatTransform(toDrawing);
    const double opacity = GetCellStyleDouble(resolvedStyle, StyleOption::Opacity);
    const double largeCell = GetFontType(resolvedStyle->font) == FontType::Bitmap ? 10 : 50;
    double width = 0, height = 0;
    toDrawing.scaleFactors(width, height);
    if (picture && std::max(std::abs(width), std::abs(height)) <= largeCell) {
        graphics.setOpacity(opacity);
        const double density = graphics.hasPixels() ? graphics.getPixelDensity() : 0;
        graphics.drawBitmapF(density > 0 ? pictureOfSize(std::abs(width) * cells.columns * density,
                                                         std::abs(height) * cells.rows * density)
                                         : picture.get(),
                             FloatRect{.right = double(cells.columns), .bottom = double(cells.rows)});
    } else {
        graphics.setAntialiasing(false);
        drawCells(data, toDrawing, opacity);
    }
    graphics.grestore();
    return false;
}

Bitmap* RasterBox::pictureOfSize(double width, double height)
{
    const auto lengthFor = [](double shown, int cells) {
        return shown * 2 < cells ? std::max(int(std::ceil(shown)), 1) : cells;
    };
    const int across = lengthFor(width, cells.columns), up = lengthFor(height, cells.rows);
    if (across == cells.columns && up == cells.rows)
        return picture.get();
    if (!reduced || reduced->pixels->width() != across || reduced->pixels->height() != up) {
        CountedRef<PixelBuffer> pixels = ReducedPixels(*picture->pixels, across, up);
        reduced = pixels ? Bitmap::create(std::move(pixels)) : nullptr;
    }
    return reduced ? reduced.get() : picture.get();
}

void RasterBox::drawCells(DrawingWalk& data, Transform2D const& toDrawing, double opacity) const
{
    Graphics& graphics = data.graphics;
    const auto paint = [&](std::uint32_t pixel, FloatRect const& rect) {
        const std::uint32_t alpha = pixel >> 24;
        if (alpha == 0)
            return;
        const auto part = [&](int shift) {
            return std::uint16_t(std::min((pixel >> shift & 0xFF) * 65535 / alpha, 65535U));
        };
        graphics.setOpacity(opacity * alpha / 255);
        graphics.setForeground({part(16), part(8), part(0)});
        graphics.paintRectF(rect);
    };
    if (!picture) {
        // Single cells are at least a point wide and high.
        double width = 1, height = 1;
        toDrawing.scaleFactors(width, height);
        const double across = std::max(1 / std::abs(width), 1.0), up = std::max(1 / std::abs(height), 1.0);
        paint(sparseColors.front(), FloatRect{0, double(cells.columns), double(cells.rows), 0});
        for (std::size_t i = 0; i < sparsePlaces.size(); ++i) {
            const double left = sparsePlaces[i].column, bottom = cells.rows - sparsePlaces[i].row;
            paint(sparseColors[i + 1], FloatRect{left, left + across, bottom, bottom - up});
        }
        return;
    }
    // Only those that are seen.
    int left = 0, right = cells.columns, top = 0, bottom = cells.rows;
    if (data.clip) {
        Rect seen;
        Transform2D::mapRect(seen, toDrawing.inverse(), *data.clip);
        left = std::clamp(seen.left / FixCoordsPerPoint - 1, 0, right);
        right = std::clamp(seen.right / FixCoordsPerPoint + 2, left, right);
        top = std::clamp(seen.top / FixCoordsPerPoint - 1, 0, bottom);
        bottom = std::clamp(seen.bottom / FixCoordsPerPoint + 2, top, bottom);
    }
    const bool isGray = !picture->pixels->is32Bit();
    for (int row = top; row < bottom; ++row) {
        std::uint8_t const* const pixels = std::as_const(*picture->pixels).row(row);
        for (int column = left; column < right; ++column)
            paint(isGray ? 0xFF000000 | pixels[column] * 0x010101U
                         : reinterpret_cast<std::uint32_t const*>(pixels)[column],
                  FloatRect{double(column), double(column + 1), double(row + 1), double(row)});
    }
}
