#include "Cells/Pictures/PictureContent.h"

#include "Cells/Layout/CellLengths.h"
#include "Drawing/NGraphics.h"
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

// Notebooks come from anywhere.
NRect marginsOf(cellRecord const& cell)
{
    const NRect margins = ScaledSides(cell.effectiveStyle, CellStyleCommand::ImageMargins);
    return {std::max(margins.left, 0), std::max(margins.top, 0), 0, std::max(margins.bottom, 0)};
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
    if (!picture)
        return KeptContent::format(format);
    const NRect margins = marginsOf(cell);
    ContentFormat inside = format;
    inside.width = std::max(format.width - margins.left, FixCoordsPerPoint);
    const NPoint size = SizeOfPicture(*picture, cell, inside);
    frame = {margins.left, margins.top, margins.left + size.x, margins.top + size.y};
    below = margins.bottom;
}

NRect PictureContent::pictureFrame() const
{
    NRect shown = frame;
    OffsetNRect(shown, place.x, place.y);
    return shown;
}

// The option names its sides in parts of the frame, upwards from below.
NRect PictureContent::wholePicture() const
{
    const NRect shown = pictureFrame();
    const FloatRect region = GetCellStyleFloatRect(cell.effectiveStyle, CellStyleCommand::ImageRegion);
    if (!(region.right > region.left && region.top > region.bottom))
        return shown;
    const auto along = [](FixCoord start, double part, FixCoord length) {
        return BoundedFixCoord(std::int64_t(std::clamp(start + part * length, -1e9, 1e9)));
    };
    return {along(shown.left, region.left, shown.width()), along(shown.bottom, -region.top, shown.height()),
            along(shown.left, region.right, shown.width()),
            along(shown.bottom, -region.bottom, shown.height())};
}

std::vector<FixCoord> PictureContent::pageBreaks() const
{
    return picture ? std::vector<FixCoord>() : KeptContent::pageBreaks();
}

void PictureContent::draw(NGraphics& graphics, NRect const& area, ContentSelection const* selection) const
{
    if (!picture)
        return KeptContent::draw(graphics, area, selection);
    const ClipScope clip(graphics, pictureFrame());
    graphics.drawBitmap(picture.get(), wholePicture());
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
