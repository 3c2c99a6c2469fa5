#include "Drawing/BackEnds/InputFormGraphics.h"

#include "Drawing/BitmapPixels.h"
#include "Drawing/ShadedTriangles.h"
#include "Foundation/ClipPolygon.h"
#include "Foundation/Text/UTF8.h"
#include "Options/Font.h"

#include <cmath>
#include <vector>

const InputFormGraphics::Head InputFormGraphics::graphics{"Graphics", "GraphicsBox"};
const InputFormGraphics::Head InputFormGraphics::line{"Line", "LineBox"};
const InputFormGraphics::Head InputFormGraphics::polygon{"Polygon", "PolygonBox"};
const InputFormGraphics::Head InputFormGraphics::disk{"Disk", "DiskBox"};
const InputFormGraphics::Head InputFormGraphics::circle{"Circle", "CircleBox"};
const InputFormGraphics::Head InputFormGraphics::raster{"Raster", "RasterBox"};
const InputFormGraphics::Head InputFormGraphics::text{"Text", "InsetBox"};

namespace {

// A string literal of the program's language, its characters as escapes where they are not plain.
std::string quoted(std::u16string_view characters)
{
    std::string literal = "\"";
    for (char16_t c : characters) {
        char escape[8];
        if (c == '"' || c == '\\') {
            literal += {'\\', char(c)};
        } else if (c >= ' ' && c < 0x7F) {
            literal += char(c);
        } else {
            std::snprintf(escape, sizeof escape, "\\:%04x", unsigned(c));
            literal += escape;
        }
    }
    return literal + '"';
}

std::string quoted(std::string_view text)
{
    return quoted(FromUTF8(text));
}

// The part of a segment that lies inside a convex polygon; false when none does.
bool cutToClip(ClipPolygon const& clip, Point& start, Point& end)
{
    std::span const corners = clip.getPoints();
    const Point from = start, way{end.x - start.x, end.y - start.y};
    double first = 0, last = 1;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Point a = corners[i], b = corners[(i + 1) % corners.size()];
        const auto side = [&](Point const& point) {
            return (double(b.x) - a.x) * (double(point.y) - a.y) -
                   (double(b.y) - a.y) * (double(point.x) - a.x);
        };
        // The opposite corner tells where the inside is.
        const double inward = side(corners[(i + 2) % corners.size()]) < 0 ? -1 : 1;
        const double atStart = side(start) * inward, atEnd = side(end) * inward;
        if (atStart < 0 && atEnd < 0)
            return false;
        if (atStart < 0)
            first = std::max(first, atStart / (atStart - atEnd));
        else if (atEnd < 0)
            last = std::min(last, atStart / (atStart - atEnd));
    }
    if (first > last)
        return false;
    const auto at = [&](double part) {
        return Point{from.x + FixCoord(std::lround(way.x * part)),
                     from.y + FixCoord(std::lround(way.y * part))};
    };
    if (last < 1)
        end = at(last);
    if (first > 0)
        start = at(first);
    return true;
}

// What a convex polygon leaves of a line.
std::vector<std::vector<Point>> partsInside(ClipPolygon const& clip, std::span<Point const> line)
{
    std::vector<std::vector<Point>> parts;
    for (std::size_t i = 1; i < line.size(); ++i) {
        Point start = line[i - 1], end = line[i];
        if (!cutToClip(clip, start, end))
            continue;
        if (parts.empty() || parts.back().back() != start)
            parts.push_back({start});
        parts.back().push_back(end);
    }
    return parts;
}

}

InputFormGraphics::InputFormGraphics(DesktopWindow* window, bool boxForms)
    : DocumentGraphics(window), boxForms(boxForms)
{}

void InputFormGraphics::startPage(Rect const& page, int index)
{
    DocumentGraphics::startPage(page, index);
    output.put(boxForms ? graphics.box : graphics.name, "[{");
    isFirst = true;
    writtenColor.reset();
    writtenOpacity = 1;
    writtenThickness = -1;
}

void InputFormGraphics::endPage(int index)
{
    const double width = FixCoordToPoints(pageRect().width()), height = FixCoordToPoints(pageRect().height());
    output.put("}, PlotRange -> {{0, ", width, "}, {0, ", height, "}}, ImageSize -> {", width, ", ", height,
               "}]");
    DocumentGraphics::endPage(index);
}

void InputFormGraphics::beginPrimitive(Head const& head)
{
    output.put(isFirst ? "" : ",\n", boxForms ? head.box : head.name, '[');
    isFirst = false;
}

// Plain digits: the language writes exponents in a way of its own.
void InputFormGraphics::putNumber(double number)
{
    constexpr double fourPlaces = 10000;
    output.put(std::round(number * fourPlaces) / fourPlaces);
}

void InputFormGraphics::putColorDirective(RGBColor const& color, double opacity)
{
    if (writtenColor != color) {
        output.put(isFirst ? "" : ",\n", "RGBColor[");
        putNumber(color.red / 65535.0);
        output.put(", ");
        putNumber(color.green / 65535.0);
        output.put(", ");
        putNumber(color.blue / 65535.0);
        output.put(']');
        isFirst = false;
        writtenColor = color;
    }
    if (writtenOpacity == opacity)
        return;
    output.put(",\nOpacity[");
    putNumber(opacity);
    output.put(']');
    writtenOpacity = opacity;
}

void InputFormGraphics::putThickness()
{
    const double thickness = getState()->lineWidth;
    if (writtenThickness == thickness)
        return;
    output.put(",\nAbsoluteThickness[");
    putNumber(thickness);
    output.put(']');
    writtenThickness = thickness;
}

// From the lower left corner of the page, y upward.
void InputFormGraphics::putPlace(Point const& devicePoint)
{
    output.put('{');
    putNumber(FixCoordToPoints(devicePoint.x - pageRect().left));
    output.put(", ");
    putNumber(FixCoordToPoints(pageRect().bottom - devicePoint.y));
    output.put('}');
}

void InputFormGraphics::putPlaces(std::span<Point const> devicePoints)
{
    output.put('{');
    for (Point const& point : devicePoints) {
        if (&point != devicePoints.data())
            output.put(", ");
        putPlace(point);
    }
    output.put('}');
}

void InputFormGraphics::fillPolygon(std::span<Point const> points, RGBColor const* color)
{
    if (!beginElement(points))
        return;
    ClipPolygon shape, clip, visible;
    shape.setPoints(points, getState()->transform);
    getState()->getClip(clip);
    if (!ClipPolygon::intersect(clip, shape, visible))
        return;
    putColorDirective(color ? *color : TypedColorToRGBColor(getState()->color), getState()->opacity);
    beginPrimitive(polygon);
    putPlaces(visible.getPoints());
    output.put(']');
}

void InputFormGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    if (Fills(paint))
        Graphics::drawPath_(path, PathPaint::Fill);
    if (!Strokes(paint) || !beginElement(path, true))
        return;
    Array<Point> points;
    Array<int> starts;
    path.flatten(points, starts);
    putColorDirective(TypedColorToRGBColor(getState()->color), getState()->opacity);
    putThickness();
    ClipPolygon clip;
    getState()->getClip(clip);
    for (int i = 0; i < starts.getSize(); ++i) {
        const int end = i + 1 < starts.getSize() ? starts[i + 1] : points.getSize();
        const std::span contour =
            std::span(points).subspan(std::size_t(starts[i]), std::size_t(end - starts[i]));
        for (std::vector<Point> const& part : partsInside(clip, contour)) {
            beginPrimitive(line);
            putPlaces(part);
            output.put(']');
        }
    }
}

bool InputFormGraphics::isWhole(Rect const& deviceRect) const
{
    Rect visible;
    return getState()->isClipRect() && IntersectRects(deviceRect, getState()->clipBounds, visible) &&
           visible == deviceRect;
}

bool InputFormGraphics::drawWholeOval(Head const& head, Rect const& oval, double start, double end,
                                      bool stroked)
{
    const bool isOval = (start == 0 && end == 0) || end - start >= 360;
    if (!isOval || !getState()->transform.keepsAxes())
        return false;
    Rect device;
    Transform2D::mapRect(device, getState()->transform, oval);
    if (!isWhole(device))
        return false;
    if (!beginElement(oval))
        return true;
    putColorDirective(TypedColorToRGBColor(getState()->color), getState()->opacity);
    if (stroked)
        putThickness();
    beginPrimitive(head);
    putPlace({device.left + device.width() / 2, device.top + device.height() / 2});
    output.put(", {");
    putNumber(FixCoordToPoints(device.width()) / 2);
    output.put(", ");
    putNumber(FixCoordToPoints(device.height()) / 2);
    output.put("}]");
    return true;
}

void InputFormGraphics::frameOval(Rect const& oval, double start, double end)
{
    if (!drawWholeOval(circle, oval, start, end, true))
        Graphics::frameOval(oval, start, end);
}

void InputFormGraphics::paintOval(Rect const& oval, double start, double end)
{
    if (!drawWholeOval(disk, oval, start, end, false))
        Graphics::paintOval(oval, start, end);
}

void InputFormGraphics::shadeTriangles(std::span<ShadedCorner const> corners)
{
    const std::vector<ShadedCorner> onPage = TrianglesOnDevice(corners, *getState());
    if (!isWhole(BoundsOfTriangles(onPage)))
        return Graphics::shadeTriangles(corners);
    if (!beginElement(BoundsOfTriangles(corners)))
        return;
    for (std::size_t i = 0; i < onPage.size(); i += 3) {
        beginPrimitive(polygon);
        putPlaces(std::array{onPage[i].point, onPage[i + 1].point, onPage[i + 2].point});
        output.put(", VertexColors -> {");
        for (std::size_t corner = i; corner < i + 3; ++corner) {
            output.put(corner > i ? ", {" : "{");
            RGBColor const& color = onPage[corner].color;
            for (std::uint16_t component : {color.red, color.green, color.blue}) {
                putNumber(component / 65535.0);
                output.put(", ");
            }
            putNumber(onPage[corner].opacity);
            output.put('}');
        }
        output.put("}]");
    }
}

void InputFormGraphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    const Rect place = FloatRectToRect(rect);
    if (!bitmap || !bitmap->pixels || !beginElement(place))
        return;
    beginPrimitive(raster);
    output.put('{');
    for (int y = bitmap->pixels->height() - 1; y >= 0; --y) {
        output.put('{');
        for (int x = 0; x < bitmap->pixels->width(); ++x) {
            const PixelColor pixel = PixelColor::of(*bitmap, x, y);
            output.put(x ? ", {" : "{");
            for (std::uint16_t component : {pixel.color.red, pixel.color.green, pixel.color.blue}) {
                putNumber(component / 65535.0);
                output.put(", ");
            }
            putNumber(pixel.opacity);
            output.put('}');
        }
        output.put(y ? "}, " : "}");
    }
    output.put("}, {");
    putPlace(getState()->transform.mapFixPoint({place.left, place.bottom}));
    output.put(", ");
    putPlace(getState()->transform.mapFixPoint({place.right, place.top}));
    output.put("}]");
}

void InputFormGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    Font const* font = getState()->font;
    if (!hasTextCharacters(font))
        return Graphics::drawText_(characters, point);
    if (!beginText(characters, point))
        return;
    putColorDirective(TypedColorToRGBColor(getState()->color), getState()->opacity);
    beginPrimitive(text);
    output.put(boxForms ? "StyleBox[" : "Style[", quoted(characters), ", FontFamily -> ",
               quoted(GetFontFamily(font)), ", FontSize -> ");
    putNumber(FixCoordToPoints(GetFontSize(font)) * GetFontMagnificationRatio(font));
    if (IsBoldFontWeight(GetFontWeight(font)))
        output.put(", FontWeight -> \"Bold\"");
    if (GetFontSlant(font) != PlainFontSlant)
        output.put(", FontSlant -> \"Italic\"");
    output.put("], ");
    putPlace(getState()->transform.mapFixPoint(point));
    output.put(", {Left, Baseline}]");
}
