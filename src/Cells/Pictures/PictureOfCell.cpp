#include "Cells/Pictures/PictureOfCell.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/EPSCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureSounds.h"
#include "Drawing/BackEnds/InputFormGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/Pictures/PICTFile.h"
#include "Drawing/Pictures/PICTPicture.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Files/WriteCell.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/Transform2D.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "PostScript/EPSHeader.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr std::string_view PictureFormats[] = {
    "Bitmap", "BitmapConditional", "Metafile",       "PostScript", "PDF",
    "PICT",   "PICTBitmap",        "PICTEmbeddedPS", "QuickTime"};

// With which a picture can become what it was made of. Pictures of pictures have none.
std::string carriedCell(Cell& cell)
{
    return IsGraphicsType(cell.type) ? std::string() : WriteCellText(cell);
}

// Its content, with the corner at the origin.
void drawContent(Graphics& graphics, Cell& cell, Rect const& content)
{
    Transform2D placement;
    placement.translate(-FixCoordToPoints(content.left), -FixCoordToPoints(content.top));
    graphics.concatTransform(placement);
    const CellScope scope(cell);
    scope.shown().draw(graphics, content, nullptr);
}

CountedRef<Bitmap> drawBitmap(Cell& cell, Rect const& content, int pixelsPerPoint)
{
    CountedRef<Bitmap> bitmap = Bitmap::create(
        (content.width() + FixCoordsPerPoint - 1) / FixCoordsPerPoint * pixelsPerPoint,
        (content.height() + FixCoordsPerPoint - 1) / FixCoordsPerPoint * pixelsPerPoint, false);
    if (!bitmap)
        return nullptr;
    bitmap->pixels->drawingSurface()->setScale(pixelsPerPoint);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    const GraphicsScope port(*graphics);
    drawContent(*graphics, cell, content);
    graphics->flush();
    return bitmap;
}

constexpr int PixelsPerPoint = 2;

ExprRef bitmapOf(Cell& cell, Rect const& content)
{
    return PictureDataExpression(drawBitmap(cell, content, PixelsPerPoint));
}

template <class Graphics, class... Kind>
std::string documentOf(Cell& cell, Rect const& content, Kind... kind)
{
    Graphics graphics(nullptr, kind...);
    const GraphicsScope port(graphics);
    graphics.startDocument();
    graphics.startPage({0, 0, content.width(), content.height()}, 1);
    if (const std::string text = carriedCell(cell); !text.empty())
        graphics.includeCommentText(text, CarriedCellName);
    drawContent(graphics, cell, content);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

ExprRef pdfOf(Cell& cell, Rect const& content)
{
    return PictureDataExpression("PDF", documentOf<PDFGraphics>(cell, content));
}

std::string postScriptTextOf(Cell& cell, Rect const& content)
{
    return documentOf<PostScriptGraphics>(cell, content, PostScriptOutput::Picture);
}

ExprRef postScriptOf(Cell& cell, Rect const& content)
{
    return PictureDataExpression("PostScript", postScriptTextOf(cell, content));
}

ExprRef pictData(std::string const& picture)
{
    return picture.empty() ? ExprRef() : PictureDataExpression("PICT", picture);
}

template <bool hasPostScript>
ExprRef pictOf(Cell& cell, Rect const& content)
{
    const CountedRef<Bitmap> bitmap = drawBitmap(cell, content, PixelsPerPoint);
    const std::string carried = carriedCell(cell),
                      postScript = hasPostScript ? postScriptTextOf(cell, content) : std::string();
    return bitmap ? pictData(WritePICT(*bitmap, PixelsPerPoint, {carried, postScript})) : ExprRef();
}

struct Conversion
{
    std::string_view format;
    CellType type;
    ExprRef (*draw)(Cell& cell, Rect const& content);
};
constexpr Conversion Conversions[] = {{"Bitmap", CellType::Bitmap, bitmapOf},
                                      {"BitmapConditional", CellType::Bitmap, bitmapOf},
                                      {"PDF", CellType::PDF, pdfOf},
                                      {"PostScript", CellType::PostScript, postScriptOf},
                                      {"PICT", CellType::PICT, pictOf<false>},
                                      {"PICTBitmap", CellType::PICT, pictOf<false>},
                                      {"PICTEmbeddedPS", CellType::PICT, pictOf<true>}};

Conversion const* conversionTo(std::string_view format)
{
    auto const found = std::ranges::find(Conversions, format, &Conversion::format);
    return found == std::end(Conversions) ? nullptr : found;
}

// As large as it is now, whatever its pixels.
void setImageOptions(Cell& picture, Rect const& content)
{
    const double ratio = GetFontMagnificationRatio(picture.style()->font);
    const auto points = [=](FixCoord length) { return std::to_string(FixCoordToPoints(length) / ratio); };
    const ExprRef options =
        ParseStringToExpr("{ImageSize -> {" + points(content.width()) + ", " + points(content.height()) +
                          "}, ImageMargins -> 0, ImageRegion -> {{0, 1}, {0, 1}}, "
                          "Evaluatable -> False}");
    ExprObject const* const rules = options.get();
    if (CellStyle* const style =
            ReadCellStyleFromExprs({&rules, 1}, picture.ownStyle(), {picture.notebook()}))
        picture.setOwnStyle(style);
}

// A picture shows all of the cell, also while that is closed.
class OpenedCell
{
public:
    explicit OpenedCell(Cell& cell) : cell(cell)
    {
        LayoutCell(cell);
        if (!CellIsClosed(cell))
            return;
        closedStyle = cell.ownStyle();
        cell.setOwnStyle(SetCellStyleBool(closedStyle, StyleOption::CellOpen, true));
        InvalidateCellLayout(cell);
        LayoutCell(cell);
    }
    ~OpenedCell()
    {
        if (!closedStyle)
            return;
        cell.setOwnStyle(closedStyle);
        InvalidateCellLayout(cell);
    }
    OpenedCell(OpenedCell const&) = delete;
    OpenedCell& operator=(OpenedCell const&) = delete;

    Rect content() const
    {
        Rect content = cell.frame.content;
        content.right = content.left + std::max(cell.measures.contentWidth, FixCoordsPerPoint);
        return content;
    }

private:
    Cell& cell;
    CellStyle* closedStyle = nullptr;
};

std::vector<CountedRef<Sound>> soundsOf(Cell& cell)
{
    const CellScope scope(cell);
    auto const* const picture = dynamic_cast<PictureContent const*>(&scope.shown());
    return picture ? picture->sounds() : std::vector<CountedRef<Sound>>();
}

// Holds that data, and is otherwise as the cell.
CellOwner pictureInPlaceOf(Cell& cell, Rect const& content, CellType type, ExprRef const& data)
{
    if (!data)
        return nullptr;
    CellOwner picture = CellOwner::make(cell.notebook(), cell.styleName, type);
    picture->content = std::make_unique<PictureContent>(*picture, data);
    picture->setOwnStyle(cell.ownStyle());
    picture->tags = cell.tags;
    picture->cellID = cell.cellID;
    setImageOptions(*picture, content);
    return picture;
}

}

bool HoldsDynamicContent(Cell& cell)
{
    const CellScope scope(cell);
    CellContent const* const content = scope.native();
    const auto isLive = [](Box const& box) {
        return box.is(BoxFlag::Control) || box.is(BoxTypeNumber::DynamicModuleBox);
    };
    return content && FindInTree(content->boxTree(), isLive);
}

bool IsPictureFormat(std::string_view format)
{
    return std::ranges::find(PictureFormats, format) != std::end(PictureFormats);
}

bool CanMakePicture(std::string_view format)
{
    return format == "QuickTime" || conversionTo(format);
}

CellOwner PictureOfCell(Cell& cell, std::string_view format)
{
    const bool isConditional = format == "BitmapConditional";
    Conversion const* const conversion = conversionTo(format);
    if (!conversion || cell.type == conversion->type || (isConditional && HoldsDynamicContent(cell)))
        return nullptr;
    const OpenedCell open(cell);
    const Rect content = open.content();
    ExprRef data = conversion->draw(cell, content);
    if (const CountedRef<Sound> sound = JoinSounds(soundsOf(cell)))
        data = DataWithSound(data, conversion->type, *sound);
    CellOwner picture = pictureInPlaceOf(cell, content, conversion->type, data);
    // Only where the file does not grow for it.
    const bool isTooLong =
        isConditional && picture && WriteCellText(*picture).size() >= 2 * WriteCellText(cell).size();
    return isTooLong ? nullptr : std::move(picture);
}

static CellOwner inputOf(std::u16string_view text, Notebook& notebook)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    MakeFunctionExpr("Cell", MakeStringExprFromUnicode(WithSpelledOperators(text)), MakeStringExpr("Input"))
        ->putToLink(link.get());
    return text.empty() ? nullptr : ReadCellFromExpression(link.get(), notebook);
}

CellOwner CellOfPicture(Cell& picture)
{
    std::string bytes;
    std::u16string text;
    {
        const CellScope scope(picture);
        auto* const content = dynamic_cast<PictureContent*>(scope.native());
        if (!content)
            return nullptr;
        bytes = content->bytes();
        if (auto const* const page = dynamic_cast<PDFPicture const*>(content->getPicture()))
            text = page->getText();
    }
    const std::string carried = picture.type == CellType::PostScript
                                    ? EmbeddedPostScriptComment(bytes, CarriedCellName)
                                : picture.type == CellType::PICT ? CellsInPICT(bytes)
                                                                 : std::string();
    if (CellOwner cell = ReadCarriedCell(carried, picture.notebook()))
        return cell;
    if (text.empty())
        text = FromUTF8(documentOf<InputFormGraphics>(picture, OpenedCell(picture).content(), false));
    return inputOf(text, picture.notebook());
}

CellOwner MovieOfCells(std::span<Cell* const> cells)
{
    constexpr double shortest = 0.01;
    Rect largest{0, 0, 0, 0};
    for (Cell* const cell : cells) {
        const Rect content = OpenedCell(*cell).content();
        largest.right = std::max(largest.right, content.width());
        largest.bottom = std::max(largest.bottom, content.height());
    }
    std::vector<CountedRef<Bitmap>> frames;
    for (Cell* const cell : cells) {
        const OpenedCell open(*cell);
        Rect content = open.content();
        content.right = content.left + largest.right;
        content.bottom = content.top + largest.bottom;
        frames.push_back(drawBitmap(*cell, content, 1));
        if (!frames.back())
            return nullptr;
    }
    if (frames.empty())
        return nullptr;
    Cell& first = *cells.front();
    const double time = GetCellStyleDouble(first.style(), StyleOption::AnimationDisplayTime);
    const std::string movie = WriteMovie(frames, 1 / std::max(time, shortest));
    CellOwner cell = movie.empty() ? nullptr
                                   : pictureInPlaceOf(first, largest, CellType::Movie,
                                                      PictureDataExpression("QuickTime", movie));
    // The first of them shows where no movie may be opened.
    if (cell)
        KeepPictureOf(*cell, frames.front());
    return cell;
}

std::vector<CellOwner> PicturesOfMovie(Cell& cell)
{
    constexpr std::size_t mostPictures = 10'000;
    std::unique_ptr<MoviePlayer> player;
    {
        const CellScope scope(cell);
        auto* const content = dynamic_cast<PictureContent*>(scope.native());
        Picture const* const movie = content ? content->getPicture() : nullptr;
        player = movie ? movie->play() : nullptr;
    }
    std::vector<CellOwner> pictures;
    const Rect content = OpenedCell(cell).content();
    for (double time = 0; player && time >= 0 && pictures.size() < mostPictures;
         time = player->nextFrameTime()) {
        player->seek(time);
        const CountedRef<Bitmap> frame = player->frame();
        CellOwner picture = pictureInPlaceOf(cell, content, CellType::PICT,
                                             frame ? pictData(WritePICT(*frame, 1)) : ExprRef());
        if (!picture)
            return {};
        if (!pictures.empty())
            picture->cellID = 0;
        pictures.push_back(std::move(picture));
    }
    return pictures;
}
