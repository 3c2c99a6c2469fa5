#include "Drawing/BackEnds/SurfaceGraphics.h"

#include "Drawing/BackEnds/SurfacePainter.h"
#include "Drawing/DrawingLimit.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Highlight.h"
#include "Drawing/WindowArea.h"
#include "Foundation/ClipPolygon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <QImage>
#include <QRegion>

namespace {

// Around the ink of a text, without a look at every character where the font's own measures will do.
Rect roughInk(Font* font, std::u16string_view characters)
{
    MeasuredFont const& metrics = MeasurementsOf(font);
    const FixCoord margin = (metrics.ascent + metrics.descent) / 2;
    return {-margin, -metrics.ascent - margin, GetWidthOfString(font, characters) + margin,
            metrics.descent + margin};
}

}

SurfaceGraphics::SurfaceGraphics(DesktopWindow* window, DrawingSurface& surface, bool wholePoints)
    : Graphics(window),
      painter(std::make_unique<SurfacePainter>(surface, !surface.image() ? PixelAlignment::Exact
                                                        : wholePoints    ? PixelAlignment::WholePoints
                                                                         : PixelAlignment::Sharp))
{}

SurfaceGraphics::~SurfaceGraphics() = default;

bool SurfaceGraphics::keepsToWholePoints() const
{
    return painter->getAlignment() == PixelAlignment::WholePoints;
}

bool SurfaceGraphics::hasPixels() const
{
    return painter->getSurface().image() != nullptr;
}

double SurfaceGraphics::getPixelDensity() const
{
    return hasPixels() ? painter->getSurface().scale() : Graphics::getPixelDensity();
}

void SurfaceGraphics::flush()
{
    painter->getSurface().flush();
    const Rect area = touched.bounds();
    touched.reset();
    if (getWindow() && area != EmptyRect)
        getWindow()->showSurface(ToWindowArea(*getWindow(), area));
}

SurfacePainter* SurfaceGraphics::readyPainter()
{
    if (getState()->isClippedAway() || DrawingLimit::isReached())
        return nullptr;
    painter->update(*getState(), takeStateChanges());
    return painter.get();
}

SurfacePainter* SurfaceGraphics::beginElement(Rect const& rect)
{
    touched.add(*getState(), rect);
    return readyPainter();
}

Rect SurfaceGraphics::shownArea() const
{
    QImage const* const image = painter->getSurface().image();
    if (!image)
        return Graphics::shownArea();
    const double scale = painter->getSurface().scale();
    const Rect all = {0, 0, PointsToFixCoord(std::ceil(image->width() / scale)),
                      PointsToFixCoord(std::ceil(image->height() / scale))};
    Rect shown;
    return IntersectRects(all, Graphics::shownArea(), shown) ? shown : EmptyRect;
}

void SurfaceGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    touched.addText(*getState(), roughInk(getState()->font, characters), textPlacement(point));
    if (SurfacePainter* ready = readyPainter())
        ready->drawText(*getState(), characters, point);
}

void SurfaceGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    touched.addPath(*getState(), path, Strokes(paint));
    if (SurfacePainter* ready = readyPainter())
        ready->drawPath(path, paint);
}

void SurfaceGraphics::strokeLines(std::span<Point const> points, bool isClosed)
{
    if (points.empty())
        return;
    touched.addLines(*getState(), points, isClosed);
    if (SurfacePainter* ready = readyPainter())
        ready->strokeLines(*getState(), points, isClosed);
}

void SurfaceGraphics::polyLine(std::span<Point const> points)
{
    strokeLines(points, false);
}

void SurfaceGraphics::framePolygon(std::span<Point const> points)
{
    strokeLines(points, true);
}

void SurfaceGraphics::drawPoints(std::span<Point const> points, FixCoord size)
{
    constexpr std::size_t few = 1000;
    if (points.size() > few && hasPixels()) {
        Rect around = BoundsOfPoints(points);
        InsetRect(around, -size, -size);
        SurfacePainter* const ready = beginElement(around);
        if (!ready || ready->stampDots(*getState(), points, size))
            return;
    }
    Graphics::drawPoints(points, size);
}

void SurfaceGraphics::paintRect_(FloatRect const& rect)
{
    if (SurfacePainter* ready = beginElement(FloatRectToRect(rect)))
        ready->fillRect(*getState(), rect);
}

void SurfaceGraphics::fillPolygon(std::span<Point const> points, RGBColor const* color)
{
    if (points.empty())
        return;
    if (SurfacePainter* ready = beginElement(BoundsOfPoints(points)))
        ready->fillPolygon(*getState(), points, color);
}

void SurfaceGraphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap)
        return;
    if (SurfacePainter* ready = beginElement(FloatRectToRect(rect)))
        ready->drawBitmap(*getState(), *bitmap, rect);
}

namespace {

// The device pixels of a polygon as far as the clip lets them through.
QRegion pixelsOf(GraphicsState const& state, std::span<Point const> points, double scale)
{
    const auto toPixels = [&](std::span<Point const> corners) {
        QPolygon polygon;
        for (Point const& corner : corners)
            polygon.append(QPoint(int(std::lround(FixCoordToPoints(corner.x) * scale)),
                                  int(std::lround(FixCoordToPoints(corner.y) * scale))));
        return QRegion(polygon, Qt::OddEvenFill);
    };
    ClipPolygon shape, clip, common;
    shape.setPoints(points, state.transform);
    if (state.isClipRect())
        return shape.clipToRect(state.clipBounds, common) ? toPixels(common.getPoints()) : QRegion();
    state.getClip(clip);
    return ClipPolygon::intersect(clip, shape, common) ? toPixels(common.getPoints()) : QRegion();
}

QRect pixelRect(Rect const& rect, double scale)
{
    const auto toPixel = [&](FixCoord coordinate) {
        return int(std::lround(FixCoordToPoints(coordinate) * scale));
    };
    const int left = toPixel(rect.left), top = toPixel(rect.top);
    return {left, top, toPixel(rect.right) - left, toPixel(rect.bottom) - top};
}

}

template <class Change>
bool SurfaceGraphics::changePixels(std::span<Point const> points, Change&& change)
{
    DrawingSurface& surface = painter->getSurface();
    QImage* image = surface.image();
    if (!image || image->depth() != 32)
        return false;
    if (getState()->isClippedAway())
        return true;
    touched.add(*getState(), points);
    for (QRect const& run : pixelsOf(*getState(), points, surface.scale()) & QRegion(image->rect()))
        for (int y = run.top(); y <= run.bottom(); ++y) {
            QRgb* row = reinterpret_cast<QRgb*>(image->scanLine(y));
            for (int x = run.left(); x <= run.right(); ++x)
                row[x] = change(row[x]);
        }
    return true;
}

bool SurfaceGraphics::togglePolygon_(std::span<Point const> points, RGBColor const& mask)
{
    const QRgb bits = qRgba(mask.red >> 8, mask.green >> 8, mask.blue >> 8, 0);
    return changePixels(points, [bits](QRgb pixel) { return pixel ^ bits; });
}

namespace {

using Levels = std::array<std::uint8_t, 256>;

// One colour of all pixels: that of the ground changes most, and black or white, whichever is further from it
// on the way, not at all.
Levels tintedLevels(int ground, int tinted)
{
    Levels levels{};
    for (int level = 0; level < 256; ++level) {
        const int value = tinted <= ground ? (ground ? level * tinted / ground : 0)
                                           : 255 - (255 - level) * (255 - tinted) / (255 - ground);
        levels[std::size_t(level)] = std::uint8_t(std::clamp(value, 0, 255));
    }
    return levels;
}

}

// Letters on the tinted ground stay as dark or light as they are.
void SurfaceGraphics::highlightRect(Rect const& rect, RoundSides round)
{
    const Highlight highlight = HighlightOf(*getState(), rect, round);
    RGBColor const &ground = highlight.ground, &tinted = highlight.tinted;
    const Levels red = tintedLevels(ground.red >> 8, tinted.red >> 8),
                 green = tintedLevels(ground.green >> 8, tinted.green >> 8),
                 blue = tintedLevels(ground.blue >> 8, tinted.blue >> 8);
    const auto tint = [&](QRgb pixel) {
        return qRgba(red[std::size_t(qRed(pixel))], green[std::size_t(qGreen(pixel))],
                     blue[std::size_t(qBlue(pixel))], qAlpha(pixel));
    };
    if (!changePixels(highlight.shape, tint))
        Graphics::highlightRect(rect, round);
}

namespace {

// Moves what stays inside the area. Rows go from the side to which they move, so that none is overwritten
// before it was read.
void movePixels(QImage& image, QRect const& area, QPoint const& way)
{
    const QRect target = area.translated(way) & area;
    if (target.isEmpty())
        return;
    for (int i = 0; i < target.height(); ++i) {
        const int y = way.y() > 0 ? target.bottom() - i : target.top() + i;
        uchar const* source = image.constScanLine(y - way.y()) + (target.left() - way.x()) * 4;
        std::memmove(image.scanLine(y) + target.left() * 4, source, std::size_t(target.width()) * 4);
    }
}

// The strip that a move along one axis uncovers.
Rect uncoveredStrip(Rect const& rect, FixCoord dx, FixCoord dy)
{
    Rect strip = rect;
    if (dx > 0)
        strip.right = std::min(rect.right, rect.left + dx);
    else if (dx < 0)
        strip.left = std::max(rect.left, rect.right + dx);
    else if (dy > 0)
        strip.bottom = std::min(rect.bottom, rect.top + dy);
    else
        strip.top = std::max(rect.top, rect.bottom + dy);
    return strip;
}

}

// Pixels move when the way is one of whole pixels; else all has to be drawn anew.
Rect SurfaceGraphics::scrollRect(Rect const& rect, FixCoord dx, FixCoord dy)
{
    DrawingSurface& surface = painter->getSurface();
    QImage* image = surface.image();
    const double wayX = FixCoordToPoints(dx) * surface.scale(), wayY = FixCoordToPoints(dy) * surface.scale();
    const bool isWhole = wayX == std::floor(wayX) && wayY == std::floor(wayY);
    const bool isMovable = image && image->depth() == 32 && !getState()->transform.hasLinearPart();
    if (!getWindow() || !isWhole || !isMovable)
        return Graphics::scrollRect(rect, dx, dy);
    if (dx == 0 && dy == 0)
        return EmptyRect;

    Rect device;
    Transform2D::mapRect(device, getState()->transform, rect);
    IntersectRects(device, getState()->clipBounds, device);
    movePixels(*image, pixelRect(device, surface.scale()) & image->rect(), {int(wayX), int(wayY)});
    touched.addDeviceRect(*getState(), device);
    // What still has to be drawn moves along.
    Rect stale;
    if (IntersectRects(FromWindowArea(*getWindow(), getWindow()->invalidBounds()), device, stale)) {
        OffsetRect(stale, dx, dy);
        getWindow()->invalidate(ToWindowArea(*getWindow(), stale));
    }
    return dx != 0 && dy != 0 ? rect : uncoveredStrip(rect, dx, dy);
}
