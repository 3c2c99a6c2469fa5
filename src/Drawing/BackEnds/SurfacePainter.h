// Puts shapes, text and pictures on a surface with its painter: what the screen, bitmaps, paper and PDF pages
// have in common. Everything is painted in device coordinates; only text and pictures under a transform that
// turns or scales get the painter's own.
#pragma once

#include "Drawing/GraphicsPath.h"
#include "Drawing/GraphicsState.h"

#include <QPainter>
#include <span>

class DrawingSurface;
class Bitmap;

// Where lines and text go.
enum class PixelAlignment : uint8_t
{
    Exact,      // where they are, on pages
    Sharp,      // a line of a point on whole points fills the pixels below and to the right
    WholePoints // nothing lies between the points, and nothing is antialiased
};

class SurfacePainter
{
public:
    SurfacePainter(DrawingSurface& surface, PixelAlignment alignment)
        : surface(&surface), alignment(alignment)
    {}

    PixelAlignment getAlignment() const { return alignment; }
    DrawingSurface& getSurface() const { return *surface; }

    // Gives the painter the attributes that changed. Comes before everything else.
    void update(GraphicsState const& state, unsigned changes);

    void drawPath(GraphicsPath const& path, PathPaint paint);
    void strokeLines(GraphicsState const& state, std::span<Point const> points, bool close);
    void fillPolygon(GraphicsState const& state, std::span<Point const> points, RGBColor const* color);
    void fillRect(GraphicsState const& state, FloatRect const& rect);
    // Round dots of one size, under a transform that neither turns nor scales.
    void drawDots(GraphicsState const& state, std::span<Point const> centers, FixCoord size);
    // The same for many on pixels. False when they cannot be stamped: each is a shape then.
    bool stampDots(GraphicsState const& state, std::span<Point const> centers, FixCoord size);
    void drawText(GraphicsState const& state, std::u16string_view characters, Point const& point);
    void drawBitmap(GraphicsState const& state, Bitmap& bitmap, FloatRect const& rect);

private:
    QPainter& painter() const;
    QPointF placeOfStroke(QPointF const& point) const;
    // A line in device coordinates.
    void strokeLine(std::span<QPointF const> line, bool isClosed);
    void strokePoint(QPointF const& point);
    bool isDashed() const { return pen.style() != Qt::SolidLine; }
    bool goesInPieces(qsizetype points, double length) const;
    void strokePieces(QPainter& painter, std::span<QPointF const> line, bool isClosed) const;
    void strokeOnLayer(std::span<QPointF const> line, bool isClosed);
    void fillOutline(QPainterPath const& outline, QColor const& fillColor);
    QRect shownPixels() const;
    void updateClip(GraphicsState const& state);
    void updatePen(GraphicsState const& state);

    DrawingSurface* surface;
    PixelAlignment alignment;
    QColor color;
    QPen pen;
};
