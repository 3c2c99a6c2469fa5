#include "Cells/Pictures/PictureOfCell.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Transform2D.h"
#include "Options/NoteFont.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr std::string_view PictureFormats[] = {
    "Bitmap", "BitmapConditional", "Metafile",       "PostScript", "PDF",
    "PICT",   "PICTBitmap",        "PICTEmbeddedPS", "QuickTime"};

FERef<NBitmap> draw(cellRecord& cell, NRect const& content)
{
    constexpr int pixelsPerPoint = 2;
    FERef<NBitmap> bitmap = NBitmap::create(
        (content.width() + FixCoordsPerPoint - 1) / FixCoordsPerPoint * pixelsPerPoint,
        (content.height() + FixCoordsPerPoint - 1) / FixCoordsPerPoint * pixelsPerPoint, false);
    if (!bitmap)
        return nullptr;
    bitmap->pixels->getGWorld()->setScale(pixelsPerPoint);
    const std::unique_ptr<NGraphics> graphics = CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
    const PortScope port(*graphics);
    Transform2D placement;
    placement.translate(-FixCoordToPoints(content.left), -FixCoordToPoints(content.top));
    graphics->concatTransform(placement);
    const CellScope scope(cell);
    scope.shown().draw(*graphics, content, nullptr);
    graphics->flush();
    return bitmap;
}

// As large as it is now, whatever its pixels.
void setImageOptions(cellRecord& picture, NRect const& content)
{
    const double ratio = GetNoteFontMagnificationRatio(picture.effectiveStyle->font);
    const auto points = [=](FixCoord length) { return std::to_string(FixCoordToPoints(length) / ratio); };
    const ExprRef options =
        ParseStringToExpr("{ImageSize -> {" + points(content.width()) + ", " + points(content.height()) +
                          "}, ImageMargins -> 0, ImageRegion -> {{0, 1}, {0, 1}}, "
                          "Evaluatable -> False}");
    ExprObject const* const rules = options.get();
    StyleReading reading;
    reading.notebook = &picture.notebook();
    if (sCellStyle* const style = ReadCellStyleFromExprs({&rules, 1}, picture.cellStyle, reading))
        picture.cellStyle = style;
    picture.styleGeneration = 0;
}

bool holdsWhatIsLive(cellRecord& cell)
{
    const CellScope scope(cell);
    CellContent const* const content = scope.native();
    const auto isLive = [](Box const& box) {
        return box.is(BoxFlag::Control) || box.is(BoxTypeNumber::DynamicModuleBox);
    };
    Box* box = content ? content->boxTree() : nullptr;
    while (box && !isLive(*box))
        box = BoxNextInTree(box);
    return box != nullptr;
}

CellHandle bitmapOfCell(cellRecord& cell)
{
    LayoutCell(cell);
    NRect content = CellContentBounds(cell);
    content.right = content.left + std::max(cell.measures.contentWidth, FixCoordsPerPoint);
    content.bottom = std::max(content.bottom, content.top + FixCoordsPerPoint); // a closed cell shows nothing
    const FERef<NBitmap> bitmap = draw(cell, content);
    if (!bitmap)
        return nullptr;
    CellHandle picture = MakePictureCell(bitmap, cell.notebook());
    if (!picture)
        return nullptr;
    picture->styleName = cell.styleName;
    picture->cellStyle = cell.cellStyle;
    picture->tags = cell.tags;
    picture->cellID = cell.cellID;
    CellFullFormQuery(*picture);
    setImageOptions(*picture, content);
    return picture;
}

}

bool IsPictureFormat(std::string_view format)
{
    return std::ranges::find(PictureFormats, format) != std::end(PictureFormats);
}

bool CanMakePicture(std::string_view format)
{
    return format == "Bitmap" || format == "BitmapConditional";
}

CellHandle PictureOfCell(cellRecord& cell, std::string_view format)
{
    const bool isConditional = format == "BitmapConditional";
    if (!CanMakePicture(format) || IsGraphicsType(cell.type) || (isConditional && holdsWhatIsLive(cell)))
        return nullptr;
    CellHandle picture = bitmapOfCell(cell);
    // Only where the file does not grow for it.
    const bool isTooLong =
        isConditional && picture && WriteCellText(*picture).size() >= 2 * WriteCellText(cell).size();
    return isTooLong ? nullptr : std::move(picture);
}
