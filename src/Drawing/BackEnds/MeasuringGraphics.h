// Draws nothing, and tells which area the drawing would have touched.
#pragma once

#include "Drawing/DrawnArea.h"
#include "Drawing/Graphics.h"

class MeasuringGraphics : public Graphics
{
public:
    using Graphics::Graphics;

    // In device coordinates; EmptyRect while nothing was drawn.
    Rect const& getBounds() const { return area.bounds(); }
    void resetBounds() { area.reset(); }

    bool needsPictureOf(BlendedContent const&) override { return false; }
    void polyLine(std::span<Point const> points) override;
    void framePolygon(std::span<Point const> points) override;
    void paintOval(Rect const& oval, double start, double end) override;
    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void shadeTriangles(std::span<ShadedCorner const> corners) override;
    Rect scrollRect(Rect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;
    bool togglePolygon_(std::span<Point const> points, RGBColor const& mask) override;

private:
    DrawnArea area;
};

// Swallows everything.
class NullGraphics final : public Graphics
{
public:
    using Graphics::Graphics;

    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void shadeTriangles(std::span<ShadedCorner const> corners) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;
};
