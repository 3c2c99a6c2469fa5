// Paths and shapes: every default ends in `drawPath_` or `fillPolygon`.
#include "Drawing/BitmapPixels.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Drawing/Highlight.h"
#include "Drawing/ShadedTriangles.h"
#include "Foundation/Assertions.h"
#include "Options/Font.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace {

constexpr RGBColor white{0xFFFF, 0xFFFF, 0xFFFF};

using Corners = std::array<Point, 4>;

Corners cornersOf(Rect const& rect)
{
    return {
        {{rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}}};
}

// None when a side is no number.
std::optional<FloatRect> withinLimits(FloatRect rect)
{
    for (const double side : {rect.left, rect.top, rect.right, rect.bottom})
        if (std::isnan(side))
            return std::nullopt;
    ClampRectToCoordinateLimits(rect.left, rect.top, rect.right, rect.bottom);
    return rect;
}

RGBColor highlightColor()
{
    TypedColor highlight;
    highlight.parts[0].type = ColorType::System;
    highlight.systemName = "Highlight";
    return TypedColorToRGBColor(highlight);
}

// The corners of a rectangle from the upper left one on, the upper or lower two rounded by four points.
void appendRoundedCorners(Array<Point>& points, Rect const& rect, RoundSides round)
{
    const FixCoord corner = std::min({4 * FixCoordsPerPoint, rect.width() / 2, rect.height() / 2});
    const auto add = [&](bool isRound, Point const& tip, int inwardX, int inwardY, double start) {
        if (!isRound) {
            points.add(tip);
            return;
        }
        const Point center{tip.x + inwardX * corner, tip.y + inwardY * corner};
        GraphicsPath arc;
        arc.addArc({center.x - corner, center.y - corner, center.x + corner, center.y + corner}, start,
                   start + 90);
        Array<int> starts;
        arc.flatten(points, starts);
    };
    add(round.top, {rect.right, rect.top}, -1, 1, 0);
    add(round.top, {rect.left, rect.top}, 1, 1, 90);
    add(round.bottom, {rect.left, rect.bottom}, 1, -1, 180);
    add(round.bottom, {rect.right, rect.bottom}, -1, -1, 270);
}

}

GraphicsPath& Graphics::currentPath()
{
    if (!path)
        newPath({});
    return *path;
}

// The path object serves again when nobody else holds it.
void Graphics::newPath(Point const& start)
{
    if (!path || path->getRefCount() > 1)
        path = CountedRef<GraphicsPath>::make(this);
    path->clear();
    path->moveTo(start);
}

Point Graphics::currentPoint()
{
    return currentPath().currentPoint();
}

void Graphics::moveTo(Point const& point)
{
    currentPath().moveTo(point);
}

void Graphics::lineTo(Point const& point)
{
    currentPath().lineTo(point);
}

void Graphics::curveTo(std::span<Point const, 3> points)
{
    currentPath().curveTo(points);
}

void Graphics::arcTo(Point const& corner, Point const& end, FixCoord radius)
{
    currentPath().arcTo(corner, end, radius);
}

void Graphics::addRoundRect(Rect const& rect, FixCoord ovalWidth, FixCoord ovalHeight)
{
    const FixCoord width = std::clamp(ovalWidth, 0, rect.width());
    const FixCoord height = std::clamp(ovalHeight, 0, rect.height());
    const auto ovalAt = [&](bool atRight, bool atBottom) {
        const FixCoord left = atRight ? rect.right - width : rect.left;
        const FixCoord top = atBottom ? rect.bottom - height : rect.top;
        return Rect{left, top, left + width, top + height};
    };
    moveTo(rect.right, rect.top + height / 2);
    addArc(ovalAt(true, false), 0, 90);
    addArc(ovalAt(false, false), 90, 180);
    addArc(ovalAt(false, true), 180, 270);
    addArc(ovalAt(true, true), 270, 360);
    closePath();
}

void Graphics::addArc(Rect const& oval, double start, double end)
{
    currentPath().addArc(oval, start, end);
}

void Graphics::addWedge(Rect const& oval, double start, double end)
{
    currentPath().addWedge(oval, start, end);
}

void Graphics::addOval(Rect const& oval)
{
    currentPath().addOval(oval);
}

void Graphics::closePath()
{
    if (path)
        path->closePath();
}

void Graphics::drawPath(PathPaint paint)
{
    const Point end = currentPath().currentPoint();
    drawPath_(*path, paint);
    newPath(end);
}

void Graphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    Array<Point> points;
    Array<int> starts;
    path.flatten(points, starts);
    if (Fills(paint)) {
        // Every contour returns to the very first point, so that one even-odd fill leaves holes open.
        Array<Point> outline(points.getSize() + 2 * starts.getSize());
        const Transform2D toUser = state->transform.inverse();
        for (int i = 0; i < starts.getSize(); ++i) {
            const int end = i + 1 < starts.getSize() ? starts[i + 1] : points.getSize();
            for (int j = starts[i]; j < end; ++j)
                outline.add(toUser.mapFixPoint(points[j]));
            outline.add(toUser.mapFixPoint(points[starts[i]]));
            outline.add(toUser.mapFixPoint(points[0]));
        }
        fillPolygon(outline, nullptr);
    }
    if (!Strokes(paint))
        return;
    for (int i = 0; i < starts.getSize(); ++i) {
        const int end = i + 1 < starts.getSize() ? starts[i + 1] : points.getSize();
        for (int j = starts[i] + 1; j < end; ++j)
            drawLine_(points[j - 1], points[j]);
    }
}

void Graphics::drawLine_(Point const& start, Point const& end)
{
    const double length = PointDistance(start, end), half = state->lineWidth / 2;
    if (length == 0)
        return;
    const FixCoord alongX = PointsToFixCoord(FixCoordToPoints(end.x - start.x) / length * half);
    const FixCoord alongY = PointsToFixCoord(FixCoordToPoints(end.y - start.y) / length * half);
    std::array<Point, 4> corners{{{start.x - alongY, start.y + alongX},
                                  {end.x - alongY, end.y + alongX},
                                  {end.x + alongY, end.y - alongX},
                                  {start.x + alongY, start.y - alongX}}};
    for (Point& corner : corners)
        corner = state->transform.inverse().mapFixPoint(corner);
    fillPolygon(corners, nullptr);
}

void Graphics::polyLine(std::span<Point const> points)
{
    if (points.empty())
        return;
    newPath(points[0]);
    for (Point const& point : points.subspan(1))
        lineTo(point);
    drawPath(PathPaint::Stroke);
}

void Graphics::framePolygon(std::span<Point const> points)
{
    if (points.empty())
        return;
    newPath(points[0]);
    for (Point const& point : points.subspan(1))
        lineTo(point);
    closePath();
    drawPath(PathPaint::Stroke);
}

void Graphics::drawPolyBezier(std::span<Point const> points)
{
    const std::size_t numPoints = points.size();
    if (!CheckThat(numPoints % 3 == 1))
        return;
    newPath(points[0]);
    for (std::size_t i = 1; i < numPoints; i += 3)
        curveTo(points.subspan(i).first<3>());
    drawPath(PathPaint::Stroke);
}

void Graphics::drawPoints(std::span<Point const> points, FixCoord size)
{
    const FixCoord half = size / 2;
    for (Point const& point : points) {
        const FixCoord left = point.x - half, top = point.y - half;
        paintOval({left, top, left + size, top + size});
    }
}

void Graphics::frameRect(Rect const& rect)
{
    framePolygon(cornersOf(rect));
}

void Graphics::paintRectF(FloatRect const& rect)
{
    if (const std::optional<FloatRect> bounded = withinLimits(rect))
        paintRect_(*bounded);
}

void Graphics::drawBitmapF(Bitmap* bitmap, FloatRect const& rect)
{
    if (const std::optional<FloatRect> bounded = withinLimits(rect))
        drawBitmap_(bitmap, *bounded);
}

void Graphics::paintRect_(FloatRect const& rect)
{
    fillPolygon(cornersOf(FloatRectToRect(rect)), nullptr);
}

bool Graphics::newOvalPath(Rect const& oval, double start, double end, OvalPart part)
{
    if (start > end)
        end += 360;
    const bool isWhole = (start == 0 && end == 0) || end - start >= 360;
    if (!isWhole && !(end > start))
        return false;
    // An arc on an empty path begins it.
    newPath({});
    path->clear();
    if (isWhole)
        addOval(oval);
    else if (part == OvalPart::Arc)
        addArc(oval, start, end);
    else
        addWedge(oval, start, end);
    return true;
}

void Graphics::frameOval(Rect const& oval, double start, double end)
{
    const bool isWhole = (start == 0 && end == 0) || end - start >= 360;
    const FixCoord width = state->userLineWidth();
    // The pen leaves no hole in so small an oval.
    if (isWhole && std::min(oval.width(), oval.height()) < width && !state->isDashed()) {
        Rect covered = oval;
        InsetRect(covered, -width / 2, -width / 2);
        paintOval(covered);
        return;
    }
    if (newOvalPath(oval, start, end, OvalPart::Arc))
        drawPath(PathPaint::Stroke);
}

void Graphics::paintOval(Rect const& oval, double start, double end)
{
    if (newOvalPath(oval, start, end, OvalPart::Wedge))
        drawPath(PathPaint::Fill);
}

void Graphics::frameAndFillPolygon(std::span<Point const> points, RGBColor const* color)
{
    fillPolygon(points, color);
    framePolygon(points);
}

void Graphics::shadeTriangles(std::span<ShadedCorner const> corners)
{
    const PictureOfTriangles picture =
        PaintTriangles(TrianglesOnDevice(corners, *state), getPixelDensity(), shownArea());
    if (!picture.bitmap)
        return;
    gsave();
    setTransform(Transform2D());
    setOpacity(1);
    drawBitmapF(picture.bitmap.get(), picture.place);
    grestore();
}

void Graphics::eraseRect(Rect const& rect, int)
{
    gsave();
    setForeground(white);
    setOpacity(1);
    paintRect(rect);
    grestore();
}

void Graphics::fillBackgroundRect(Rect const& rect, TypedColor const& color, WindowFrame frame)
{
    // Only windows have a background of their own; documents let what they stand on show through.
    if (!color.isColor() && GetDrawingPurpose() != DrawingPurpose::Screen)
        return;
    const RGBColor background = color.isColor() ? TypedColorToRGBColor(color) : windowBackgroundColor(frame);
    gsave();
    setForeground(background);
    setOpacity(color.opacity / double(OpaqueColor));
    setAntialiasing(false); // backgrounds beside each other have one edge
    paintRect(rect);
    grestore();
}

bool Graphics::togglePolygon_(std::span<Point const>, RGBColor const&)
{
    return false;
}

void Graphics::invertPolygon(std::span<Point const> points)
{
    if (!points.empty())
        togglePolygon_(points, white);
}

void Graphics::invertRect(Rect const& rect)
{
    invertPolygon(cornersOf(rect));
}

void Graphics::highlightOval(Rect const& oval)
{
    GraphicsPath path;
    path.addOval(oval);
    Array<Point> points;
    Array<int> starts;
    path.flatten(points, starts);
    invertPolygon(points);
}

Highlight HighlightOf(GraphicsState const& state, Rect const& rect, RoundSides round)
{
    Highlight highlight;
    highlight.ground = white;
    highlight.full = highlightColor();
    appendRoundedCorners(highlight.shape, rect, round);
    if (Font* const font = state.font)
        GetFontBackground(font, highlight.ground);
    constexpr double strength = 0.3;
    const auto tinted = [](int behind, int full) {
        return std::uint16_t(behind + (full - behind) * strength);
    };
    RGBColor const &ground = highlight.ground, &full = highlight.full;
    highlight.tinted = {tinted(ground.red, full.red), tinted(ground.green, full.green),
                        tinted(ground.blue, full.blue)};
    return highlight;
}

// Where there are no pixels, the highlight is laid over.
void Graphics::highlightRect(Rect const& rect, RoundSides round)
{
    const Highlight highlight = HighlightOf(*state, rect, round);
    gsave();
    setOpacity(0.4);
    fillPolygon(highlight.shape, &highlight.full);
    grestore();
}

// An outline of one point inside the rectangle.
void Graphics::highlightFrame(Rect const& rect)
{
    constexpr FixCoord line = FixCoordsPerPoint;
    const FixCoord top = rect.top + line, bottom = std::max(rect.bottom - line, top);
    const FixCoord left = rect.left + line, right = std::max(rect.right - line, left);
    // No two of them overlap, or they would undo each other.
    const Rect sides[] = {{rect.left, rect.top, rect.right, top},
                          {rect.left, bottom, rect.right, rect.bottom},
                          {rect.left, top, left, bottom},
                          {right, top, rect.right, bottom}};
    for (Rect const& side : sides)
        if (!side.isEmpty())
            invertRect(side);
}

// Each row's runs of one colour as rectangles: right everywhere, and fast nowhere.
void Graphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap || !bitmap->pixels)
        return;
    const int width = bitmap->pixels->width(), height = bitmap->pixels->height();
    const double pixelWidth = (rect.right - rect.left) / width,
                 pixelHeight = (rect.bottom - rect.top) / height;
    const double opacity = state->opacity;
    gsave();
    setAntialiasing(false);
    for (int y = 0; y < height; ++y)
        for (int x = 0, end; x < width; x = end) {
            const PixelColor color = PixelColor::of(*bitmap, x, y);
            for (end = x + 1; end < width && PixelColor::of(*bitmap, end, y) == color;)
                ++end;
            if (color.opacity == 0)
                continue;
            setForeground(color.color);
            setOpacity(opacity * color.opacity);
            paintRectF({rect.left + x * pixelWidth, rect.left + end * pixelWidth,
                        rect.top + (y + 1) * pixelHeight, rect.top + y * pixelHeight});
        }
    grestore();
}

Rect Graphics::scrollRect(Rect const& rect, FixCoord dx, FixCoord dy)
{
    Rect both = rect;
    OffsetRect(both, dx, dy);
    both.unionWith(rect);
    return both;
}

Rect Graphics::frameInsets()
{
    return {0, 0, FixCoordsPerPoint, FixCoordsPerPoint};
}
