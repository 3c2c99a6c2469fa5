#include "Cells/Pictures/PictureContent.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageWidths.h"
#include "Cells/Pictures/EPSCell.h"
#include "Cells/Pictures/ExtractedPictures.h"
#include "Cells/Pictures/PictureCoordinates.h"
#include "Cells/Pictures/PictureQueue.h"
#include "Cells/Pictures/PictureSounds.h"
#include "Cells/Pictures/PictureText.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/BitmapPicture.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Drawing/Pictures/PhotographPicture.h"
#include "Drawing/Pictures/PictureFormats.h"
#include "Drawing/Pictures/StoredBitmap.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/FileThread.h"
#include "Files/TrustedPlaces.h"
#include "Files/WritingOptions.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Streams/SixBitText.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/Text/QuotedBytes.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsTools.h"
#include "Images/BitmapText.h"
#include "Images/ImageFiles.h"
#include "Images/Photographs.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"
#include "Platform/Sound/SoundOutput.h"
#include "Resources/FileFormats.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr char const* DataHead = "GraphicsData";
constexpr std::string_view Plain = "Bitmap", Compressed = "CompressedBitmap", Photograph = "PDF";

bool isPictureData(ExprObject const* data)
{
    return data->isCallOf(DataHead) && data->length() >= 2 && data->part(1)->isString() &&
           data->part(2)->isString();
}

// Null for other forms, and for data that came to harm.
CountedRef<Bitmap> bitmapOf(ExprObject const* data)
{
    if (!isPictureData(data))
        return nullptr;
    const std::string_view form = data->text(1);
    if (form != Plain && form != Compressed)
        return nullptr;
    return BitmapFromText(data->text(2), form == Compressed);
}

// Movies stand in files as text of six bits, the others byte by byte.
std::string bytesOf(PictureFormat const& format, char const* text)
{
    if (!format.opensLate)
        return LinkTextToBytes(text);
    const ByteArray encoded{std::string_view(text)};
    return std::string(DecodeSixBitText(&encoded)->text());
}

CountedRef<Picture> pictureOf(ExprObject const* data, bool isTrusted)
{
    if (!isPictureData(data))
        return nullptr;
    if (const std::string_view form = data->text(1); form == Plain || form == Compressed)
        return OpenStoredBitmap(DataLiteralOf(data->text(2)), form == Compressed);
    PictureFormat const* const format = FindPictureFormat(data->text(1));
    const bool opens = format && (isTrusted || !format->opensLate);
    return opens ? OpenPicture(format, bytesOf(*format, data->text(2))) : CountedRef<Picture>();
}

FloatPoint sizeInPoints(Bitmap const& picture)
{
    const Rect bounds = BitmapSizeRect(&picture);
    return {FixCoordToPoints(bounds.right), FixCoordToPoints(bounds.bottom)};
}

FloatPoint sizeInPoints(Rect const& place)
{
    return {FixCoordToPoints(place.width()), FixCoordToPoints(place.height())};
}

// Of what is no picture for this program.
constexpr FloatPoint EmptySize{64, 39};

// Of a known format, whether or not it can be decoded here. Objects of other programs and applets have a room
// for what they would show.
bool isShownAsPicture(ExprObject const* data)
{
    if (data->hasHead("OLEData") || data->hasHead("JavaApplet"))
        return true;
    if (!isPictureData(data))
        return false;
    const std::string_view form = data->text(1);
    return form == Plain || form == Compressed || FindPictureFormat(form);
}

// A frame with the sign of players, for a movie that nobody has seen yet.
void drawMovieSign(Graphics& graphics, Rect const& place)
{
    constexpr std::uint16_t gray = 0x8888;
    const Point middle = {place.left + place.width() / 2, place.top + place.height() / 2};
    const FixCoord size = std::min({place.width(), place.height(), 60 * FixCoordsPerPoint}) / 4;
    graphics.gsave();
    graphics.setForeground({gray, gray, gray});
    graphics.setLineWidth(FixCoordsPerPoint);
    graphics.frameRect(place);
    graphics.fillPolygon(std::array{Point{middle.x - size, middle.y - size}, Point{middle.x + size, middle.y},
                                    Point{middle.x - size, middle.y + size}},
                         nullptr);
    graphics.grestore();
}

// A loudspeaker with the length of what it plays.
void drawSoundSign(Graphics& graphics, Rect const& place, std::vector<CountedRef<Sound>> const& sounds,
                   Font* font)
{
    constexpr std::uint16_t gray = 0x7777;
    const FixCoord size = std::min(place.width(), place.height()) / 6, x = place.left + 2 * size,
                   y = place.top + 3 * size;
    graphics.gsave();
    graphics.setForeground({gray, gray, gray});
    graphics.setLineWidth(size / 4);
    graphics.fillPolygon(std::array{Point{x - size, y - size / 2}, Point{x - size / 3, y - size / 2},
                                    Point{x + size / 2, y - size * 5 / 4},
                                    Point{x + size / 2, y + size * 5 / 4}, Point{x - size / 3, y + size / 2},
                                    Point{x - size, y + size / 2}},
                         nullptr);
    for (const FixCoord wave : {size, size * 7 / 4}) {
        constexpr double half = 45; // of its angle
        graphics.frameOval({x - wave + size / 2, y - wave, x + wave + size / 2, y + wave}, -half, half);
    }
    double seconds = 0;
    for (CountedRef<Sound> const& sound : sounds)
        seconds += sound->rate > 0 ? double(sound->length) / sound->rate : 0;
    char length[40];
    std::snprintf(length, sizeof length, seconds < 9.95 ? "%.1f s" : "%.0f s", seconds);
    graphics.setFont(font);
    graphics.drawUnicodeTextAtPoint(FromUTF8(length), {x - size, place.bottom - size / 2});
    graphics.grestore();
}

// That of the notebook's letters, which grow with the zoom, too.
double magnificationOf(Cell const& cell)
{
    Font* const font = cell.style()->font;
    return GetFontExactMagnification(font) * GetFontMagnificationRatio(font);
}

// Notebooks come from anywhere.
Rect marginsOf(Cell const& cell)
{
    const Rect margins = ScaledSides(cell.style(), StyleOption::ImageMargins);
    return {std::max(margins.left, 0), std::max(margins.top, 0), 0, std::max(margins.bottom, 0)};
}

}

// The style keeps what it does not know itself.
CountedRef<Bitmap> CachedPictureOf(Cell const& cell)
{
    ExprObject const* const picture = UnknownRuleValue(cell.ownStyle(), "ImageCache");
    const bool holds = picture && cell.isOn(StyleOption::ImageCacheValid);
    return holds ? bitmapOf(picture) : nullptr;
}

void KeepPictureOf(Cell& cell, CountedRef<Bitmap> const& picture)
{
    const ExprRef data = PictureDataExpression(picture);
    if (!data)
        return;
    const ExprRef rule = MakeRuleExpr(MakeSymbolExpr("ImageCache"), data);
    ExprObject const* const rules[] = {rule.get()};
    if (CellStyle* const style = ReadCellStyleFromExprs(rules, cell.ownStyle(), {cell}))
        cell.setOwnStyle(style);
}

Point SizeOfPicture(FloatPoint const& natural, Cell const& cell, ContentFormat const& format,
                    FixCoord mostHeight)
{
    const Point fallback = GetCellStylePoint(cell.style(), StyleOption::ImageSize);
    const Point asked = CellStyleSetsOption(cell.ownStyle(), StyleOption::ImageSize)
                            ? GetCellStylePoint(cell.ownStyle(), StyleOption::ImageSize)
                            : Point{};
    const bool hasSize = natural.x > 0 && natural.y > 0;
    const double ratio = hasSize ? natural.y / natural.x : natural.y > 0 ? natural.y : 1;
    const double own = hasSize          ? natural.x * FixCoordsPerPoint
                       : fallback.x > 0 ? fallback.x
                                        : EmptySize.x * FixCoordsPerPoint;
    double width = asked.x > 0 ? asked.x : asked.y > 0 ? asked.y / ratio : own;
    double height = asked.y > 0 ? asked.y : width * ratio;
    // A negative height asks for the area of such a rectangle.
    if (asked.x > 0 && asked.y < 0 && asked.y > OptionCode::ScaledSize) {
        width = std::sqrt(asked.x * -double(asked.y) / ratio);
        height = width * ratio;
    }
    const double magnification = GetFontMagnificationRatio(format.style->font);
    width *= magnification;
    height *= magnification;
    const double scale =
        std::min({1.0, format.width == UnboundedWidth ? 1 : format.width / width, mostHeight / height});
    width *= scale;
    height *= scale;
    return {BoundedFixCoord(std::lround(width)), BoundedFixCoord(std::lround(height))};
}

Point SizeOfPicture(Bitmap const& picture, Cell const& cell, ContentFormat const& format)
{
    return SizeOfPicture(sizeInPoints(picture), cell, format, MostPictureSize(cell).y);
}

PictureContent::PictureContent(Cell& cell, ExprRef expression, CountedRef<Picture> picture)
    : ExpressionContent(cell, expression,
                        picture || isShownAsPicture(expression.get()) ? std::optional(std::u16string())
                                                                      : std::nullopt),
      picture(std::move(picture))
{}

PictureContent::PictureContent(Cell& cell, std::string_view form, DataLiteral string,
                               CountedRef<Picture> picture)
    : ExpressionContent(cell, ExprRef(), std::u16string()), form(form), string(std::move(string)),
      picture(std::move(picture))
{}

PictureContent::~PictureContent()
{
    stopPlaying();
}

bool PictureContent::isBeingCompressed(double seconds) const
{
    return string.valid() && !IsReady(string, std::chrono::duration<double>(seconds));
}

static PictureContent const* findUnwrittenIn(Cell const& cell)
{
    if (cell.stored || !cell.content)
        return nullptr;
    if (HasPictureText(cell.type)) {
        auto const* const picture = dynamic_cast<PictureContent const*>(cell.content.get());
        return picture && picture->isBeingCompressed() ? picture : nullptr;
    }
    if (cell.type == CellType::Text)
        for (Cell const* const inside : cell.content->inlineCells())
            if (PictureContent const* const picture = findUnwrittenIn(*inside))
                return picture;
    return nullptr;
}

PictureContent const* FindUnwrittenPicture(Notebook const& notebook)
{
    for (Cell const& cell : notebook.cells)
        if (PictureContent const* const picture = findUnwrittenIn(cell))
            return picture;
    return nullptr;
}

ExprObject const& PictureContent::data() const
{
    if (string.valid() && !parsedString)
        parsedString = MakeFunctionExpr(DataHead, MakeStringExpr(form),
                                        ParseStringToExpr('"' + *string.get() + '"', TextEncoding::Bytes));
    return string.valid() ? *parsedString : *expression;
}

std::size_t PictureContent::dataSize() const
{
    // Until it is compressed it takes what its pixels do.
    if (!string.valid())
        return ExpressionContent::dataSize();
    constexpr double bytesOfPixel = 4;
    return isBeingCompressed() ? std::size_t(picture->size().x * picture->size().y * bytesOfPixel)
                               : string.get()->size();
}

static void writeRaw(TextStream* stream, std::string_view text)
{
    WriteRawBytesToTextStream(stream, text.data(), int(text.size()));
}

// The bytes of a document, which would take a name each. Nothing for one in plain letters.
static std::optional<std::string> stringOfDocument(ExprObject const* data)
{
    PictureFormat const* const format =
        isPictureData(data) && data->length() == 2 ? FindPictureFormat(data->text(1)) : nullptr;
    if (!format || format->opensLate)
        return std::nullopt;
    const std::u16string characters = LinkTextToUnicode(data->text(2));
    constexpr char16_t lastLetter = 0x7F, lastByte = 0xFF;
    const char16_t highest = characters.empty() ? 0 : std::ranges::max(characters);
    if (highest <= lastLetter || highest > lastByte)
        return std::nullopt;
    return QuoteBytes(std::string(characters.begin(), characters.end()));
}

void PictureContent::write(StreamOrLink& target, WritingOptions const& options) const
{
    std::shared_ptr<std::string const> written = string.valid() ? string.get() : nullptr;
    if (!written && target.theStream)
        if (std::optional<std::string> document = stringOfDocument(expression.get()))
            written = std::make_shared<std::string const>(std::move(*document));
    if (!written)
        return ExpressionContent::write(target, options);
    if (target.theStream) {
        WriteStringToTextStream(target.theStream,
                                "GraphicsData[\"" + (string.valid() ? form : expression->text(1)) + "\", ");
        writeRaw(target.theStream, "\\\n\"");
        WriteLongTextToTextStream(target.theStream, written);
        writeRaw(target.theStream, "\"");
        WriteStringToTextStream(target.theStream, "]");
    }
    if (target.theLink)
        data().putToLink(target.theLink);
}

bool PictureContent::playSounds(SoundMode mode) const
{
    stopSounds();
    played = sounds();
    if (!played.empty())
        SoundOutput::shared().play(played, mode);
    return !played.empty();
}

void PictureContent::stopPlaying() const
{
    movie.reset();
    stopSounds();
}

void PictureContent::stopSounds() const
{
    for (CountedRef<Sound> const& sound : std::exchange(played, {}))
        SoundOutput::shared().remove(*sound);
}

std::unique_ptr<CellContent> PictureContent::read(Cell& cell, SYLink* link)
{
    const ExprRef expression = ReadExprFromLink(link);
    if (!expression)
        return nullptr;
    const std::optional<SharedText> apart = ExtractedPictures::take(cell, *expression);
    return apart ? readStored(cell, *apart) : std::make_unique<PictureContent>(cell, expression);
}

std::unique_ptr<CellContent> PictureContent::readStored(Cell& cell, SharedText const& stored)
{
    constexpr std::size_t longestAtOnce = 1 << 20;
    const std::optional<PictureText> found = ReadPictureText(stored.text);
    if (!found || found->length != stored.text.size())
        return nullptr;
    const std::string_view text = found->string;
    if (text.size() <= longestAtOnce)
        return std::make_unique<PictureContent>(cell, found->form, DataLiteralOf(std::string(text)));
    const DataLiteral copy =
        WorkOnThread([whole = stored.whole, text] { return std::make_shared<std::string const>(text); });
    return std::make_unique<PictureContent>(cell, found->form, copy,
                                            found->form == Compressed
                                                ? OpenStoredBitmap(copy, true, text)
                                                : OpenStoredPhotograph(stored.whole, text));
}

std::unique_ptr<CellContent> PictureContent::makeEmpty(Cell& cell)
{
    return std::make_unique<PictureContent>(cell, MakeStringExpr(""));
}

std::unique_ptr<CellContent> PictureContent::duplicate(Cell& target) const
{
    return string.valid() ? std::make_unique<PictureContent>(target, form, string, picture)
                          : std::make_unique<PictureContent>(target, expression, picture);
}

std::string PictureContent::bytes() const
{
    if (string.valid())
        return form == Compressed ? std::string() : UnquoteBytes(*string.get()).value_or("");
    PictureFormat const* const format =
        isPictureData(expression.get()) ? FindPictureFormat(expression->text(1)) : nullptr;
    return format ? bytesOf(*format, expression->text(2)) : std::string();
}

void PictureContent::openPicture()
{
    if (std::exchange(isOpened, true))
        return;
    if (!picture)
        picture = !string.valid()
                      ? pictureOf(expression.get(), isWanted || IsFromTrustedPlace(cell.notebook()))
                  : form == Compressed ? OpenStoredBitmap(string, true)
                                       : OpenStoredPhotograph(string.get(), *string.get());
    if (picture && !dynamic_cast<BitmapPicture*>(picture.get()))
        queued = std::make_unique<QueuedPicture>(
            picture, [this] { return cell.style(); },
            [this] {
                cell.notebook().invalidate(cell, pictureFrame());
                layOutKnownSize();
            });
    isPicture = picture || string.valid() || isShownAsPicture(expression.get()) || keptPicture();
}

void PictureContent::openMovie()
{
    openPicture();
    if (picture || std::exchange(isWanted, true))
        return;
    isOpened = false;
    openPicture();
    CellChanged(cell, CellChange::Layout);
}

void PictureContent::layOutKnownSize()
{
    if (picture && picture->size() != laidOutSize)
        CellChanged(cell, CellChange::Layout);
}

void AwaitPictures(Cell& cell)
{
    std::vector<CountedRef<Picture const>> pictures;
    std::vector<LiveRef<Cell>> cells;
    const auto add = [&](Cell& shown) {
        auto* const content = dynamic_cast<PictureContent*>(CellScope(shown).native());
        if (Picture const* const picture = content ? content->getPicture() : nullptr) {
            pictures.emplace_back(picture);
            cells.emplace_back(shown);
        }
    };
    if (IsGraphicsType(cell.type))
        add(cell);
    else
        for (Cell* const inside : CellScope(cell).shown().inlineCells())
            add(*inside);
    for (CountedRef<Picture const> const& picture : pictures)
        picture->await();
    for (LiveRef<Cell> const& shown : cells)
        if (auto* const content = shown ? dynamic_cast<PictureContent*>(CellScope(*shown).native()) : nullptr)
            content->layOutKnownSize();
    LayoutCell(cell);
}

Bitmap* PictureContent::keptPicture() const
{
    if (!std::exchange(isKeptRead, true))
        kept = CachedPictureOf(cell);
    return kept.get();
}

void PictureContent::format(ContentFormat const& format)
{
    openPicture();
    if (!isPicture)
        return ExpressionContent::format(format);
    const Rect margins = marginsOf(cell);
    ContentFormat inside = format;
    inside.width = std::max(format.width - margins.left, FixCoordsPerPoint);
    laidOutSize = picture ? picture->size() : keptPicture() ? sizeInPoints(*keptPicture()) : EmptySize;
    const FixCoord most = std::max(MostPictureSize(cell).y - margins.top - margins.bottom, FixCoordsPerPoint);
    const Point size = SizeOfPicture(laidOutSize, cell, inside, most);
    frame = {margins.left, margins.top, margins.left + size.x, margins.top + size.y};
    below = margins.bottom;
}

Rect PictureContent::pictureFrame() const
{
    Rect shown = frame;
    OffsetRect(shown, place.x, place.y);
    return shown;
}

// The option names its sides in parts of the frame, upwards from below.
Rect PictureContent::wholePicture() const
{
    const Rect shown = pictureFrame();
    const FloatRect region = GetCellStyleFloatRect(cell.style(), StyleOption::ImageRegion);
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
    return isPicture ? std::vector<FixCoord>() : ExpressionContent::pageBreaks();
}

void PictureContent::draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const
{
    if (!isPicture)
        return ExpressionContent::draw(graphics, area, selection);
    const ClipScope clip(graphics, pictureFrame());
    const Rect place = wholePicture();
    if (graphics.getWindow())
        playMovie(cell.isOn(StyleOption::AnimationRunning));
    if (movieFrame && graphics.getWindow()) {
        graphics.drawBitmap(movieFrame.get(), place);
    } else if (queued && graphics.getWindow()) {
        double across, down;
        graphics.getState()->transform.scaleFactors(across, down);
        Bitmap* const ready = queued->look(sizeInPoints(place), magnificationOf(cell),
                                           graphics.getPixelDensity() * std::max(across, down));
        const bool isKeptBetter = (!ready || queued->isMissing()) && keptPicture();
        if (Bitmap* const shown = isKeptBetter ? keptPicture() : ready)
            graphics.drawBitmap(shown, place);
    } else if (picture) {
        drawWhole(graphics, place);
    } else if (keptPicture()) {
        graphics.drawBitmap(keptPicture(), place);
    } else if (cell.type == CellType::Movie) {
        drawMovieSign(graphics, place);
    } else if (std::vector<CountedRef<Sound>> const heard = sounds(); !heard.empty()) {
        drawSoundSign(graphics, place, heard, cell.style()->font);
    } else if (string.valid() || (isPictureData(expression.get()) && *expression->text(2))) {
        DrawPicturePlaceholder(graphics, RectToFloatRect(place), {});
        tellLeftOut();
    }
    DrawPictureMarks(cell, graphics);
}

void PictureContent::playMovie(bool plays) const
{
    if (plays == bool(movie) || !picture)
        return;
    movie = plays ? picture->play() : nullptr;
    if (!movie)
        return;
    movie->onFrame = [this](CountedRef<Bitmap> frame) {
        // At its end it shows the last one.
        if (!frame)
            return;
        movieFrame = std::move(frame);
        cell.notebook().invalidate(cell, pictureFrame());
    };
    movie->start();
}

static int LeftOutPictures = 0;

int CountOfLeftOutPictures()
{
    return LeftOutPictures;
}

// For documents and paper. What can't be drawn gives way to what was kept of it.
void PictureContent::drawWhole(Graphics& graphics, Rect const& place) const
{
    const double magnification = magnificationOf(cell);
    Transform2D magnified;
    magnified.scale(magnification, magnification);
    FloatRect natural = RectToFloatRect(place);
    for (double* side : {&natural.left, &natural.right, &natural.bottom, &natural.top})
        *side /= magnification;
    graphics.gsave();
    graphics.concatTransform(magnified);
    bool isDrawn;
    {
        const std::unique_ptr<PictureRun> run = picture->draw(graphics, natural, cell.style());
        isDrawn = run->goOn(PictureRun::WholeRun) && !run->isMissing();
        if (!isDrawn && !keptPicture())
            run->drawPlaceholder();
    }
    graphics.grestore();
    if (isDrawn)
        return;
    if (keptPicture())
        return graphics.drawBitmap(keptPicture(), place);
    if (cell.type == CellType::Movie)
        drawMovieSign(graphics, place);
    tellLeftOut();
}

// Once for each document, which may draw it several times.
void PictureContent::tellLeftOut() const
{
    const bool isWanted =
        cell.type != CellType::PostScript || !cell.isOn(StyleOption::RenderingOptionsDrawDummyGraphics);
    if (!isWanted)
        return;
    ++LeftOutPictures;
    if (!std::exchange(isToldLeftOut, true))
        ReportError(TextResource::pictureLeftOut);
}

std::optional<PicturePart> PictureContent::plotAt(FloatPoint const& at) const
{
    const std::vector<PicturePart> parts = this->parts();
    const auto part = std::find_if(parts.rbegin(), parts.rend(), [&](PicturePart const& each) {
        return at.x >= each.place.left && at.x <= each.place.right && at.y >= each.place.top &&
               at.y <= each.place.bottom;
    });
    return part == parts.rend() ? std::nullopt : std::optional(*part);
}

FloatPoint PictureContent::inPicture(Point point) const
{
    const Rect place = wholePicture();
    const double magnification = magnificationOf(cell);
    return {FixCoordToPoints(point.x - place.left) / magnification,
            FixCoordToPoints(point.y - place.top) / magnification};
}

CountedRef<Sound> PictureContent::soundAt(Point point) const
{
    const std::optional<PicturePart> plot = isPicture ? plotAt(inPicture(point)) : std::nullopt;
    return plot && plot->sound && !plot->sound->isEmpty() ? plot->sound : CountedRef<Sound>();
}

std::optional<FloatPoint> PictureContent::coordinatesAt(Point point) const
{
    if (!isPicture)
        return std::nullopt;
    const FloatPoint at = inPicture(point);
    const double up = FixCoordToPoints(wholePicture().height()) / magnificationOf(cell) - at.y;
    const std::optional<PicturePart> plot = plotAt(at);
    return plot ? FloatPoint{plot->origin.x + at.x * plot->scale.x, plot->origin.y + up * plot->scale.y}
                : FloatPoint{at.x, up};
}

// With the Command key a function that the cell names gets the coordinates. False where there is none.
bool PictureContent::tellDisplayFunction(FloatPoint const& at) const
{
    ExprObject const* const function = GetCellStyleExpr(cell.style(), StyleOption::CoordinateDisplayFunction);
    if (!function || function == BuiltinSymbol(Symbol::Automatic) || !(GetCurrentModifiers() & CtrlKey))
        return false;
    EvaluationServices const& services = GetEvaluationServices();
    if (!services.hasRunningEvaluation(cell.notebook()))
        services.runAction(
            EvaluationContext(cell), MakeFunctionExpr(function, MakeRealExpr(at.x), MakeRealExpr(at.y)).get(),
            CodeAuthor::Document, {.evaluator = GetCellStyleString(cell.style(), StyleOption::Evaluator)});
    return true;
}

// Plots tell their coordinates.
PointedContent PictureContent::pointAt(Point point) const
{
    PointedContent pointed;
    const bool isMarking = CurrentGraphicsTool(Tools2D) == GraphicsTool::GetCoordinates;
    const bool isInPlot = queued && plotAt(inPicture(point));
    if (!isPicture || !(isMarking || isInPlot || GetCurrentModifiers() & CtrlKey))
        return pointed;
    const FloatPoint at = *coordinatesAt(point);
    if (tellDisplayFunction(at))
        return pointed;
    char text[80];
    std::snprintf(text, sizeof text, "{%.4g, %.4g}", at.x, at.y);
    pointed.status = FromUTF8(text);
    if (isMarking) {
        pointed.cursor = MouseCursor::GetCoordinates;
        pointed.tooltip = MakeStringExpr(text);
        pointed.tooltipFollows = true;
    }
    return pointed;
}

bool PictureContent::isDrawn() const
{
    return !queued || !queued->isWaiting();
}

void PictureContent::prepare()
{
    LayoutCell(cell);
    DesktopWindow* const window = cell.notebook().window();
    if (DrawingSurface const* const surface = window ? window->surface() : nullptr; surface && queued)
        queued->expect(sizeInPoints(wholePicture()), magnificationOf(cell), surface->scale());
}

void PictureContent::showUnfinished()
{
    if (queued) {
        queued->showUnfinished();
        cell.notebook().invalidate(cell, pictureFrame());
    }
}

void PictureContent::finishPicture()
{
    LayoutCell(cell);
    if (!queued)
        return;
    queued->look(sizeInPoints(frame), 1, 1);
    queued->finish();
}

std::vector<ExprRef> PictureContent::keptLooks() const
{
    std::vector<ExprRef> rules;
    const auto add = [&](char const* option, ExprRef value) {
        if (value && !UnknownRuleValue(cell.ownStyle(), option))
            rules.push_back(MakeRuleExpr(MakeSymbolExpr(option), std::move(value)));
    };
    const bool isKept = cell.type == CellType::PostScript || cell.type == CellType::Movie;
    if (!isKept || !queued || queued->isWaiting())
        return rules;
    if (!queued->isMissing())
        add("ImageCache", PictureDataExpression(CountedRef<Bitmap>(queued->latest())));
    std::vector<ExprRef> ranges, sounds;
    for (PicturePart const& part : queued->parts()) {
        const FloatRect& at = part.place;
        const ExprRef place = MakeListExpr(MakeListExpr(MakeRealExpr(at.left), MakeRealExpr(at.right)),
                                           MakeListExpr(MakeRealExpr(at.bottom), MakeRealExpr(at.top)));
        const bool tellsPlaces =
            part.origin.x != 0 || part.origin.y != 0 || part.scale.x != 1 || part.scale.y != 1;
        if (tellsPlaces)
            ranges.push_back(
                MakeRuleExpr(place, MakeListExpr(MakeRealExpr(part.origin.x), MakeRealExpr(part.origin.y),
                                                 MakeRealExpr(part.scale.x), MakeRealExpr(part.scale.y))));
        if (part.sound && !part.sound->isEmpty())
            sounds.push_back(MakeRuleExpr(
                place, MakeFunctionExpr(DataHead, MakeStringExpr(SoundForm), TextOfSound(*part.sound))));
    }
    if (!ranges.empty())
        add("ImageRangeCache", MakeListExpr(std::span(ranges)));
    if (!sounds.empty())
        add("ImageSoundCache", MakeListExpr(std::span(sounds)));
    return rules;
}

// The plots in a picture that files tell of: {{{left, right}, {bottom, top}} -> …, …}, or All for the whole.
template <class Visit>
static void forEachKeptRange(Cell const& cell, char const* option, Visit visit)
{
    ExprObject const* const ranges = UnknownRuleValue(cell.ownStyle(), option);
    for (int i = 1; ranges && ranges->isList() && i <= ranges->length(); ++i) {
        ExprObject const* const rule = ranges->part(i);
        if (!rule->isRule())
            return;
        constexpr double everything = 1e6;
        FloatRect place{-everything, everything, everything, -everything};
        if (ExprObject const* const range = rule->part(1); range->isMatrix(2, 2))
            place = {range->partReal(1, 1), range->partReal(1, 2), range->partReal(2, 1),
                     range->partReal(2, 2)};
        else if (!range->isSymbol() || std::string_view(range->text()) != "All")
            return;
        visit(place, *rule->part(2));
    }
}

std::vector<PicturePart> PictureContent::parts() const
{
    if (queued && !queued->parts().empty())
        return queued->parts();
    std::vector<PicturePart> kept;
    forEachKeptRange(cell, "ImageRangeCache", [&](FloatRect const& place, ExprObject const& numbers) {
        if (numbers.isVector(4))
            kept.push_back({.place = place,
                            .origin = {numbers.partReal(1), numbers.partReal(2)},
                            .scale = {numbers.partReal(3), numbers.partReal(4)}});
    });
    return kept;
}

std::vector<CountedRef<Sound>> PictureContent::sounds() const
{
    std::vector<CountedRef<Sound>> sounds;
    const auto add = [&](CountedRef<Sound> sound) {
        if (sound && !sound->isEmpty())
            sounds.push_back(std::move(sound));
    };
    if (!string.valid())
        add(SoundInData(*expression));
    if (queued)
        for (PicturePart const& part : queued->parts())
            add(part.sound);
    if (sounds.empty())
        forEachKeptRange(cell, "ImageSoundCache", [&](FloatRect const&, ExprObject const& sound) {
            if (isPictureData(&sound) && sound.text(1) == SoundForm)
                add(SoundFromText(sound.text(2)));
        });
    return sounds;
}

// Compressed where that can be done. Null for a picture that can't be written.
ExprRef PictureDataExpression(CountedRef<Bitmap> const& picture)
{
    if (!picture)
        return nullptr;
    constexpr int lineWidth = 60;
    for (const std::string_view form : {Compressed, Plain})
        if (const std::unique_ptr<ByteArray> text =
                BitmapToText(picture.get(), lineWidth, form == Compressed);
            text && !text->isEmpty())
            return MakeFunctionExpr(DataHead, MakeStringExpr(form), MakeStringExpr(text->text()));
    return nullptr;
}

ExprRef PictureDataExpression(std::string_view format, std::string_view bytes)
{
    PictureFormat const* const row = FindPictureFormat(format);
    const ByteArray data(bytes);
    const std::string text = row && row->opensLate ? std::string(EncodeAsSixBitText(&data)->text())
                                                   : BytesToLinkText(bytes.data(), int(bytes.size()));
    return MakeFunctionExpr(DataHead, MakeStringExpr(format), MakeStringExpr(text));
}

// On a thread where that takes long. Null for none, and when the user gives up.
static CountedRef<Bitmap> pixelsOf(std::string_view bytes)
{
    constexpr std::int64_t mostPixelsAtOnce = 1 << 20;
    if (PixelsOfImage(bytes) <= mostPixelsAtOnce)
        return DecodeImage(bytes)();
    const auto decoded = CallOnFileThread(TextResource::readingFileProgress,
                                          [bytes = std::string(bytes)] { return DecodeImage(bytes); });
    return decoded ? (*decoded)() : nullptr;
}

static Point sizeOnPage(Bitmap const& picture)
{
    const Rect size = BitmapSizeRect(&picture);
    const double density = PixelsPerPoint(picture);
    return {FixCoord(size.right / density), FixCoord(size.bottom / density)};
}

ExprRef PictureCellExpression(std::string_view bytes)
{
    const CountedRef<Bitmap> picture = DecodeImage(bytes)();
    ExprRef data = picture && IsPhotograph(bytes)
                       ? PictureDataExpression(Photograph, PageOfPhotograph(bytes, sizeInPoints(*picture)))
                       : PictureDataExpression(picture);
    if (!data)
        return nullptr;
    const FloatPoint size = sizeInPoints(*picture);
    const ExprRef points = MakeListExpr({int(size.x), int(size.y)});
    return MakeFunctionExpr("Cell", std::move(data), MakeStringExpr("Graphics"),
                            MakeRuleExpr(MakeSymbolExpr("ImageSize"), points));
}

CellOwner NewPictureCell(CellType type, Notebook& notebook)
{
    using enum StyleOption;
    CellOwner cell = CellOwner::make(notebook, InternText("Graphics"), type);
    cell->setOwnStyle(SetCellStyleGrouping(
        SetCellStyleBool(SetCellStyleBool(cell->ownStyle(), CellAutoOverwrite, false), GeneratedCell, false),
        CellGroupingRules, {GroupingRule::NormalGrouping, 0}));
    return cell;
}

CellOwner MakePictureCell(CountedRef<Bitmap> const& picture, Notebook& notebook)
{
    if (!picture || !picture->pixels)
        return nullptr;
    CellOwner cell = NewPictureCell(CellType::Bitmap, notebook);
    cell->setOwnStyle(SetCellStylePoint(cell->ownStyle(), StyleOption::ImageSize, sizeOnPage(*picture)));
    cell->content = std::make_unique<PictureContent>(*cell, Compressed, CompressInThread(*picture),
                                                     CountedRef<BitmapPicture>::make(picture));
    return cell;
}

// Of a format whose bytes notebooks keep.
static CellOwner makeCellOfDocument(PictureFormat const& format, std::string_view bytes, Notebook& notebook)
{
    CountedRef<Picture> picture = OpenPicture(&format, bytes);
    if (!picture)
        return nullptr;
    CellOwner cell = NewPictureCell(CellTypeFromGraphicsFormat(format.dataName), notebook);
    cell->content = std::make_unique<PictureContent>(*cell, PictureDataExpression(format.dataName, bytes),
                                                     std::move(picture));
    return cell;
}

static CellOwner makeCellOfPhotograph(std::string_view bytes, CountedRef<Bitmap> const& pixels,
                                      Notebook& notebook)
{
    const auto file = std::make_shared<std::string const>(bytes);
    const Point size = sizeOnPage(*pixels);
    const FloatPoint points{FixCoordToPoints(size.x), FixCoordToPoints(size.y)};
    const DataLiteral page = WorkOnThread([file, points] {
        return std::make_shared<std::string const>(QuoteBytes(PageOfPhotograph(*file, points)));
    });
    CellOwner cell = NewPictureCell(CellType::PDF, notebook);
    cell->setOwnStyle(SetCellStylePoint(cell->ownStyle(), StyleOption::ImageSize, size));
    cell->content = std::make_unique<PictureContent>(*cell, Photograph, page,
                                                     CountedRef<PhotographPicture>::make(
                                                         points, [file] { return *file; }, pixels));
    return cell;
}

CellOwner MakePictureCell(FileFormat named, std::string_view bytes, Notebook& notebook)
{
    const FileFormat format = FormatOfPicture(bytes, named);
    if (format == FileFormat::EPS)
        return MakeCellFromEPS(bytes, notebook);
    PictureFormat const* const row = FindPictureFormat(format);
    if (!row || !row->dataName.empty())
        return row ? makeCellOfDocument(*row, bytes, notebook) : nullptr;
    const CountedRef<Bitmap> pixels = pixelsOf(bytes);
    return pixels && IsPhotograph(bytes) ? makeCellOfPhotograph(bytes, pixels, notebook)
                                         : MakePictureCell(pixels, notebook);
}
