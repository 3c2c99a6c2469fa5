#include "Drawing/BackEnds/SVGGraphics.h"

#include "Drawing/BitmapPixels.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Fonts/TextPen.h"
#include "Foundation/ByteArray.h"
#include "Foundation/ClipPolygon.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"
#include "Images/ImageFiles.h"
#include "Options/Font.h"

#include <cmath>
#include <QByteArray>
#include <QImage>

namespace {

constexpr double PixelsToPoint = 4;

std::string escapedForXML(std::string_view text)
{
    std::string escaped;
    for (char c : text) {
        switch (c) {
        case '&':
            escaped += "&amp;";
            break;
        case '<':
            escaped += "&lt;";
            break;
        case '>':
            escaped += "&gt;";
            break;
        case '\'':
            escaped += "&#39;";
            break;
        case '"':
            escaped += "&quot;";
            break;
        default:
            if (static_cast<unsigned char>(c) >= ' ' || c == '\t' || c == '\n')
                escaped += c;
        }
    }
    return escaped;
}

// Without the two codes that are no characters, which XML forbids, and those that only our fonts leave blank.
std::string characterText(std::u16string_view characters)
{
    std::u16string text(characters);
    std::erase_if(text, [](char16_t c) {
        return c >= 0xFFFE || (c >= ImplicitTimesCharacter && c <= InvisibleQuoteCharacter);
    });
    return escapedForXML(ToUTF8(text));
}

}

bool SVGGraphics::needsPictureOf(BlendedContent const&)
{
    return false;
}

// Enough for screens, where all pictures of a long page are open at once.
double SVGGraphics::getPixelDensity() const
{
    return PixelsToPoint;
}

void SVGGraphics::startPage(Rect const& page, int index)
{
    DocumentGraphics::startPage(page, index);
    const double width = FixCoordToPoints(page.width()), height = FixCoordToPoints(page.height());
    if (output.view().empty())
        output.put("<!DOCTYPE svg PUBLIC \"-//W3C//DTD SVG 1.1//EN\" "
                   "\"http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd\">\n",
                   "<svg version='1.1' xmlns='http://www.w3.org/2000/svg' "
                   "xmlns:xlink='http://www.w3.org/1999/xlink' width='",
                   width, "pt' height='", height, "pt' viewBox='0 0 ", width, ' ', height, "'>\n");
    shapesPlace = shapesPlace == 0 ? output.view().size() : shapesPlace;
    output.put("<g transform='translate(", -FixCoordToPoints(page.left), ", ", -FixCoordToPoints(page.top),
               ")'>\n");
}

void SVGGraphics::endPage(int index)
{
    closeClipGroup();
    output.put("</g>\n");
    DocumentGraphics::endPage(index);
}

void SVGGraphics::endDocument(int pages)
{
    std::string document = output.take();
    if (!letters.empty())
        document.insert(shapesPlace, "<defs>\n" + letterShapes.take() + "</defs>\n");
    output.put(document, "</svg>\n");
    DocumentGraphics::endDocument(pages);
}

// Two hyphens would end the comment.
void SVGGraphics::includeCommentText(std::string_view data, char const*)
{
    closeClipGroup();
    output.put("<!--");
    char last = '-';
    for (char c : data) {
        if (c == '-' && last == '-')
            output.put(' ');
        const bool isForbidden = static_cast<unsigned char>(c) < ' ' && c != '\t' && c != '\n' && c != '\r';
        output.put(last = isForbidden ? ' ' : c);
    }
    output.put(last == '-' ? " -->\n" : "-->\n");
}

void SVGGraphics::closeClipGroup()
{
    if (isGroupOpen)
        output.put("</g>\n");
    isGroupOpen = false;
    groupClip = LargeRect;
    forgetStateTaken();
}

void SVGGraphics::openClipGroup()
{
    GraphicsState const& state = *getState();
    if (!(takeStateChanges() & StateClip) || (state.isClipRect() && state.clipBounds == groupClip))
        return;
    closeClipGroup();
    takeStateChanges();
    if (state.isClipRect() && state.clipBounds == LargeRect)
        return;
    ++clipCount;
    output.put("<clipPath id='cp", clipCount, "'><polygon points='");
    ClipPolygon clip;
    state.getClip(clip);
    for (Point const& corner : clip.getPoints())
        output.put(corner, ' ');
    output.put("' /></clipPath>\n<g clip-path='url(#cp", clipCount, ")'>\n");
    isGroupOpen = true;
    groupClip = state.isClipRect() ? state.clipBounds : EmptyRect;
}

namespace {

void putColor(DocumentText& output, RGBColor const& color)
{
    const auto percent = [](std::uint16_t component) { return 100 * component / 65535.0; };
    output.put("rgb(", percent(color.red), "%,", percent(color.green), "%,", percent(color.blue), "%)");
}

}

void SVGGraphics::putFill(RGBColor const& color, double opacity)
{
    output.put(" fill='");
    putColor(output, color);
    output.put('\'');
    if (opacity < 1)
        output.put(" fill-opacity='", opacity, '\'');
    if (!getState()->antialiasing)
        output.put(" shape-rendering='crispEdges'");
}

void SVGGraphics::putStroke()
{
    GraphicsState const& state = *getState();
    constexpr char const* caps[] = {"butt", "round", "square"};
    constexpr char const* joins[] = {"miter", "round", "bevel"};
    output.put(" stroke='");
    putColor(output, TypedColorToRGBColor(state.color));
    // Elsewhere no width means the thinnest line that there is.
    constexpr double hairline = 0.25;
    const double width = state.lineWidth > 0 ? state.lineWidth : hairline;
    output.put("' stroke-width='", width, "' stroke-linecap='", caps[int(state.lineCap)],
               "' stroke-linejoin='", joins[int(state.lineJoin)], "' stroke-miterlimit='", state.miterLimit,
               '\'');
    if (state.opacity < 1)
        output.put(" stroke-opacity='", state.opacity, '\'');
    if (!state.isDashed())
        return;
    output.put(" stroke-dasharray='");
    for (double length : state.dashing)
        output.put(length, ' ');
    output.put('\'');
}

void SVGGraphics::putTransform(Transform2D const& transform)
{
    output.put(" transform='matrix(", transform.a, ' ', transform.b, ' ', transform.c, ' ', transform.d, ' ',
               transform.tx, ' ', transform.ty, ")'");
}

int SVGGraphics::letterOf(PlatformFont const& face, int code, GraphicsPath const& outline)
{
    const auto [place, isNew] =
        letters.try_emplace({face.postScriptName(), face.size(), code}, int(letters.size()));
    if (isNew)
        letterShapes.put("<path id='l", place->second, "' d='").putPath(outline).put("'/>\n");
    return place->second;
}

void SVGGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    if (!beginText(characters, point))
        return;
    openClipGroup();
    output.put("<g");
    putTransform(textPlacement(point));
    putFill(TypedColorToRGBColor(getState()->color), getState()->opacity);
    if (hasTextCharacters(getState()->font))
        output.put(" aria-label='", characterText(characters), '\'');
    output.put('>');
    MeasuredFont& font = MeasurementsOf(getState()->font);
    TextPen pen(getState()->font);
    ForEachCharacter(characters, [&](char32_t character, int) {
        const FixCoord x = pen.place(character);
        pen.leaveRoom(ExtraGlyphSpacing);
        const CharacterGlyph glyph = font.glyph(character);
        PlatformFont& face = font.component(glyph.component);
        if (const CountedRef<GraphicsPath> outline = face.outline(glyph.code); outline && !outline->isEmpty())
            output.put("<use xlink:href='#l", letterOf(face, int(glyph.code), *outline), "' x='",
                       FixCoordToPoints(x), "'/>");
    });
    output.put("</g>\n");
}

void SVGGraphics::paintRect_(FloatRect const& rect)
{
    if (!getState()->transform.keepsAxes())
        return Graphics::paintRect_(rect);
    if (!beginElement(FloatRectToRect(rect)))
        return;
    openClipGroup();
    FloatPoint a{rect.left, rect.top}, b{rect.right, rect.bottom};
    getState()->transform.mapPoint(a, a);
    getState()->transform.mapPoint(b, b);
    output.put("<rect x='", std::min(a.x, b.x), "' y='", std::min(a.y, b.y), "' width='", std::abs(b.x - a.x),
               "' height='", std::abs(b.y - a.y), '\'');
    putFill(TypedColorToRGBColor(getState()->color), getState()->opacity);
    output.put(" />\n");
}

// What all dots have in common is said once.
void SVGGraphics::drawPoints(std::span<Point const> points, FixCoord size)
{
    Rect around = points.empty() ? EmptyRect : BoundsOfPoints(points);
    InsetRect(around, -size / 2, -size / 2);
    if (!beginElement(around))
        return;
    openClipGroup();
    output.put("<g");
    putFill(TypedColorToRGBColor(getState()->color), getState()->opacity);
    output.put(">\n");
    const double radius = FixCoordToPoints(getState()->transform.mapLength(size)) / 2;
    for (Point const& point : points) {
        const Point center = getState()->transform.mapFixPoint(point);
        output.put("<circle cx='", FixCoordToPoints(center.x), "' cy='", FixCoordToPoints(center.y), "' r='",
                   radius, "'/>\n");
    }
    output.put("</g>\n");
}

void SVGGraphics::fillPolygon(std::span<Point const> points, RGBColor const* color)
{
    putPolygon(points, color, false);
}

void SVGGraphics::frameAndFillPolygon(std::span<Point const> points, RGBColor const* color)
{
    putPolygon(points, color, true);
}

void SVGGraphics::putPolygon(std::span<Point const> points, RGBColor const* color, bool hasFrame)
{
    if (!beginElement(points))
        return;
    openClipGroup();
    output.put("<polygon fill-rule='evenodd'");
    putFill(color ? *color : TypedColorToRGBColor(getState()->color), getState()->opacity);
    if (hasFrame)
        putStroke();
    output.put(" points='");
    for (Point const& point : points)
        output.put(getState()->transform.mapFixPoint(point), ' ');
    output.put("' />\n");
}

void SVGGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    if (!beginElement(path, Strokes(paint)))
        return;
    openClipGroup();
    if (Fills(paint)) {
        output.put("<path fill-rule='evenodd'");
        putFill(TypedColorToRGBColor(getState()->color), getState()->opacity);
        output.put(" d='").putPath(path).put("' />\n");
    }
    if (Strokes(paint)) {
        output.put("<path fill='none'");
        putStroke();
        output.put(" d='").putPath(path).put("' />\n");
    }
}

namespace {

// Many viewers blend the pixels of a picture that they enlarge, whatever they are told. Blocks of pixels keep
// their edges.
CountedRef<Bitmap> withSharpPixels(Bitmap const& bitmap, FloatRect const& rect)
{
    constexpr int longestSide = 2048;
    const int width = bitmap.pixels->width(), height = bitmap.pixels->height();
    const double length = std::max((rect.right - rect.left) / width, (rect.bottom - rect.top) / height);
    const int factor = std::min(int(std::min(length * PixelsToPoint, double(longestSide))),
                                longestSide / std::max(width, height));
    if (factor <= 1)
        return {};
    return Bitmap::create(bitmap.pixels->image().scaled(width * factor, height * factor));
}

}

void SVGGraphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap || !bitmap->pixels || !beginElement(FloatRectToRect(rect)))
        return;
    const bool isEnlarged = !IsBitmapReduced(*bitmap, *getState(), rect);
    const CountedRef<Bitmap> sharp = isEnlarged ? withSharpPixels(*bitmap, rect) : CountedRef<Bitmap>();
    const std::unique_ptr<ByteArray> png = ExportBitmapToData(sharp ? sharp.get() : bitmap, FileFormat::PNG);
    if (!png)
        return Graphics::drawBitmap_(bitmap, rect);
    openClipGroup();
    output.put("<image preserveAspectRatio='none' x='", rect.left, "' y='", rect.top, "' width='",
               rect.right - rect.left, "' height='", rect.bottom - rect.top, '\'');
    if (!getState()->transform.isIdentity())
        putTransform(getState()->transform);
    if (isEnlarged)
        output.put(" image-rendering='optimizeSpeed'");
    if (getState()->opacity < 1)
        output.put(" opacity='", getState()->opacity, '\'');
    const QByteArray encoded = QByteArray::fromRawData(png->data(), png->getSize()).toBase64();
    output.put(" xlink:href='data:image/png;base64,",
               std::string_view(encoded.constData(), std::size_t(encoded.size())), "' />\n");
}
