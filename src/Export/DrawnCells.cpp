#include "Export/DrawnCells.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/Wrappers/TagBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Drawing/BackEnds/DocumentGraphics.h"
#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Drawing/PageFile.h"
#include "Expressions/MakeExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Temporarily.h"
#include "Images/Bitmap.h"
#include "Platform/UserInterrupt.h"

namespace {

Rect atOrigin(Rect const& area)
{
    return {0, 0, area.width(), area.height()};
}

int pixels(FixCoord length)
{
    return CeilToPoint(length) / FixCoordsPerPoint;
}

}

DrawnCells::DrawnCells(Notebook& notebook, ExportSettings const& settings)
    : settings(settings), copy(notebook, settings.look)
{
    if (copy.notebook())
        sheet.emplace(copy.notebook()->cells, settings.showsBrackets);
}

Rect DrawnCells::area() const
{
    if (settings.bounds)
        return *settings.bounds;
    return settings.area == ExportSettings::Cells      ? sheet->cells
           : settings.area == ExportSettings::Elements ? sheet->elements
                                                       : sheet->contents;
}

DrawnCells::Ink DrawnCells::ink() const
{
    Ink ink;
    if (isEmpty())
        return ink;
    const Rect shown = area();
    const FloatPoint corner = {FixCoordToPoints(shown.left), FixCoordToPoints(shown.top)};
    MeasuringGraphics graphics;
    // Boxes know their places in their cell.
    const Temporarily collecting(CurrentAnnotationCollector(), [&](ExprRef annotation) {
        ExprObject const* const sides = annotation->part(2);
        const auto onPage = [&](int place) {
            FloatPoint point;
            graphics.getState()->transform.mapPoint({sides->partReal(1, place), sides->partReal(2, place)},
                                                    point);
            return FloatPoint{point.x + corner.x, point.y + corner.y};
        };
        const FloatPoint bottomLeft = onPage(1), topRight = onPage(2);
        ink.regions.push_back(
            MakeListExpr(annotation->part(1), MakeListExpr(MakeListExpr({bottomLeft.x, topRight.x}),
                                                           MakeListExpr({bottomLeft.y, topRight.y}))));
    });
    const DrawingPurposeScope purpose(DrawingPurpose::CellPDF);
    sheet->draw(graphics, area());
    ink.bounds = graphics.getBounds();
    OffsetRect(ink.bounds, shown.left, shown.top);
    return ink;
}

void DrawnCells::draw(Graphics& graphics) const
{
    const Rect shown = area();
    FillPage(graphics, *copy.notebook(), {0, 0, CeilToPoint(shown.width()), CeilToPoint(shown.height())});
    sheet->draw(graphics, shown);
}

// Pictures show controls as the screen does, unless these are made for something dark.
DrawingPurpose DrawnCells::pixelPurpose() const
{
    return settings.hasAlpha || copy.isFromDarkScreen() ? DrawingPurpose::CellPDF : DrawingPurpose::Screen;
}

std::string DrawnCells::document(FileFormat format) const
{
    if (isEmpty())
        return {};
    const DrawingPurposeScope purpose(format == FileFormat::PNG ? pixelPurpose() : DrawingPurpose::CellPDF);
    return WholeOrNothing(
        [&] { return DrawPage(format, atOrigin(area()), [this](Graphics& graphics) { draw(graphics); }); });
}

std::string DrawnCells::writtenBy(DocumentGraphics&& graphics, char const* cellName) const
{
    if (isEmpty())
        return {};
    const DrawingPurposeScope purpose(DrawingPurpose::CellPostScript);
    return WholeOrNothing([&] {
        return DrawDocument(graphics, atOrigin(area()), [&](Graphics& onto) {
            if (const std::string cell = cellName ? carriedCell() : std::string(); !cell.empty())
                onto.includeCommentText(cell, cellName);
            draw(onto);
        });
    });
}

std::string DrawnCells::carriedCell() const
{
    Cell& cell = firstCell();
    return copy.notebook()->cells.size() == 1 && !IsGraphicsType(cell.type) ? WriteCellText(cell)
                                                                            : std::string();
}

CountedRef<Bitmap> DrawnCells::bitmap() const
{
    const Rect shown = area();
    const CountedRef<Bitmap> bitmap =
        isEmpty() ? nullptr
                  : Bitmap::create(pixels(shown.width()), pixels(shown.height()), settings.hasAlpha);
    if (!bitmap)
        return nullptr;
    if (settings.hasAlpha)
        bitmap->pixels->clear({}, 0);
    const DrawingPurposeScope purpose(pixelPurpose());
    return WholeOrNothing([&] {
        const std::unique_ptr<Graphics> graphics =
            CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
        draw(*graphics);
        graphics->flush();
        return bitmap;
    });
}

// Pixels of its own, such as a photograph, or the surfaces of something in space.
static bool holdsPixels(Cell& cell)
{
    const CellScope scope(cell);
    BoxDataBox* const root = scope.shown().boxTree();
    const auto hasPixels = [](Box& box) {
        return box.is(BoxTypeNumber::RasterBox) || box.is(BoxTypeNumber::Graphics3DBox);
    };
    return root ? FindInTree(root, hasPixels) != nullptr
                : cell.type != CellType::PDF && cell.type != CellType::PostScript;
}

std::function<std::string()> PictureOfCellContent(Cell& cell, FixCoord top, FixCoord bottom)
{
    const PlacedCells sheet(cell);
    const Rect area = {sheet.contents.left, top, sheet.contents.right, bottom};
    if (area.isEmpty())
        return nullptr;
    constexpr double ofPrinters = 300.0 / 72;
    PictureQuality quality = {.hasGround = false};
    if (!holdsPixels(cell)) // letters and lines take little room at any density
        quality.pixelsPerPoint = ofPrinters;
    return DrawPicture(
        atOrigin(area), [&](Graphics& graphics) { sheet.draw(graphics, area); }, quality);
}
