#include "Drawing/BackEnds/MeasuringGraphics.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/ShadedTriangles.h"

void MeasuringGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    area.addText(*getState(), GetUnicodeTextBounds(getState()->font, characters), textPlacement(point));
}

void MeasuringGraphics::polyLine(std::span<Point const> points)
{
    area.addLines(*getState(), points, false);
}

void MeasuringGraphics::framePolygon(std::span<Point const> points)
{
    area.addLines(*getState(), points, true);
}

void MeasuringGraphics::paintRect_(FloatRect const& rect)
{
    area.add(*getState(), FloatRectToRect(rect));
}

void MeasuringGraphics::paintOval(Rect const& oval, double, double)
{
    area.add(*getState(), oval);
}

void MeasuringGraphics::fillPolygon(std::span<Point const> points, RGBColor const*)
{
    area.add(*getState(), points);
}

void MeasuringGraphics::shadeTriangles(std::span<ShadedCorner const> corners)
{
    area.add(*getState(), BoundsOfTriangles(corners));
}

void MeasuringGraphics::drawBitmap_(Bitmap*, FloatRect const& rect)
{
    area.add(*getState(), FloatRectToRect(rect));
}

Rect MeasuringGraphics::scrollRect(Rect const&, FixCoord, FixCoord)
{
    return UnboundedRect;
}

void MeasuringGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    area.addPath(*getState(), path, Strokes(paint));
}

bool MeasuringGraphics::togglePolygon_(std::span<Point const> points, RGBColor const&)
{
    area.add(*getState(), points);
    return true;
}

void NullGraphics::drawText_(std::u16string_view, Point const&)
{}
void NullGraphics::fillPolygon(std::span<Point const>, RGBColor const*)
{}
void NullGraphics::shadeTriangles(std::span<ShadedCorner const>)
{}
void NullGraphics::drawBitmap_(Bitmap*, FloatRect const&)
{}
void NullGraphics::drawPath_(GraphicsPath const&, PathPaint)
{}
