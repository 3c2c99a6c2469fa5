#include "Cells/Pictures/PictureContent.h"

#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/NData.h"
#include "Images/BitmapText.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr char const* DataHead = "GraphicsData";
constexpr std::string_view Plain = "Bitmap", Compressed = "CompressedBitmap";

// Null for other forms, and for data that came to harm.
FERef<NBitmap> bitmapOf(ExprObject const* data)
{
    if (!data->isCallOf(DataHead) || data->length() < 2 || !data->part(1)->isString() ||
        !data->part(2)->isString())
        return nullptr;
    const std::string_view form = data->text(1);
    if (form != Plain && form != Compressed)
        return nullptr;
    return BitmapFromText(data->text(2), form == Compressed);
}

NPoint sizeInPoints(NBitmap const& picture)
{
    const NRect bounds = BitmapSizeRect(&picture);
    return {bounds.right, bounds.bottom};
}

}

// The style keeps what it does not know itself.
FERef<NBitmap> CachedPictureOf(cellRecord const& cell)
{
    ExprObject const* const picture = UnknownRuleValue(cell.cellStyle, "ImageCache");
    const bool holds = picture && GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::ImageCacheValid);
    return holds ? bitmapOf(picture) : nullptr;
}

NPoint SizeOfPicture(NBitmap const& picture, cellRecord const& cell, ContentFormat const& format)
{
    const NPoint natural = sizeInPoints(picture);
    const NPoint asked = CellStyleSetsOption(cell.cellStyle, CellStyleCommand::ImageSize)
                             ? GetCellStylePoint(cell.cellStyle, CellStyleCommand::ImageSize)
                             : NPoint{};
    const double ratio = double(natural.y) / std::max(natural.x, 1);
    double width = asked.x > 0 ? asked.x : asked.y > 0 ? asked.y / ratio : natural.x;
    double height = asked.y > 0 ? asked.y : width * ratio;
    const double magnification = GetNoteFontExactMagnification(format.style->font);
    width *= magnification;
    height *= magnification;
    if (format.width != UnboundedWidth && width > format.width) {
        height *= format.width / width;
        width = format.width;
    }
    return {FixCoord(std::lround(width)), FixCoord(std::lround(height))};
}

PictureContent::PictureContent(cellRecord& cell, ExprRef expression, FERef<NBitmap> picture)
    : KeptContent(cell, std::move(expression), picture ? std::optional(std::u16string()) : std::nullopt),
      picture(std::move(picture))
{}

std::unique_ptr<CellContent> PictureContent::read(cellRecord& cell, SYLink* link)
{
    const ExprRef expression = ReadExprFromLink(link);
    return expression ? std::make_unique<PictureContent>(cell, expression, bitmapOf(expression.get()))
                      : nullptr;
}

std::unique_ptr<CellContent> PictureContent::makeEmpty(cellRecord& cell)
{
    return std::make_unique<PictureContent>(cell, MakeStringExpr(""), nullptr);
}

std::unique_ptr<CellContent> PictureContent::duplicate(cellRecord& target) const
{
    return std::make_unique<PictureContent>(target, expression, picture);
}

void PictureContent::format(ContentFormat const& format)
{
    if (!picture && !std::exchange(isCacheRead, true))
        picture = CachedPictureOf(cell);
    if (picture)
        size = SizeOfPicture(*picture, cell, format);
    else
        KeptContent::format(format);
}

std::vector<FixCoord> PictureContent::pageBreaks() const
{
    return picture ? std::vector<FixCoord>() : KeptContent::pageBreaks();
}

void PictureContent::draw(NRect const& area, ContentSelection const* selection) const
{
    if (picture)
        GFXDrawBitmap(GetCurrentGraphics(), picture.get(),
                      NRect{place.x, place.y, place.x + size.x, place.y + size.y});
    else
        KeptContent::draw(area, selection);
}

// Compressed where that can be done. Null for a picture that can't be written.
static ExprRef dataOf(NBitmap const& picture)
{
    constexpr int lineWidth = 60;
    for (const std::string_view form : {Compressed, Plain})
        if (const std::unique_ptr<NData> text = BitmapToText(&picture, lineWidth, form == Compressed);
            text && !text->isEmpty())
            return MakeFunctionExpr(DataHead, MakeStringExpr(form), MakeStringExpr(text->text()));
    return nullptr;
}

ExprRef PictureCellExpression(FERef<NBitmap> const& picture)
{
    ExprRef data = picture ? dataOf(*picture) : nullptr;
    if (!data)
        return nullptr;
    const NPoint size = sizeInPoints(*picture);
    const ExprRef points = MakeListExpr({int(FixCoordToPoints(size.x)), int(FixCoordToPoints(size.y))});
    return MakeFunctionExpr("Cell", std::move(data), MakeStringExpr("Graphics"),
                            MakeRuleExpr(MakeSymbolExpr("ImageSize"), points));
}

CellHandle MakePictureCell(FERef<NBitmap> const& picture, Notebook& notebook)
{
    const ExprRef data = picture ? dataOf(*picture) : nullptr;
    if (!data)
        return nullptr;
    CellHandle cell = CellHandle::make(notebook, InternCString("Graphics"), CellType::Bitmap);
    cell->cellStyle = SetCellStylePoint(cell->cellStyle, CellStyleCommand::ImageSize, sizeInPoints(*picture));
    cell->content = std::make_unique<PictureContent>(*cell, data, picture);
    return cell;
}
