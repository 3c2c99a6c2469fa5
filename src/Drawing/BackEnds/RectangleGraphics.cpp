#include "Drawing/BackEnds/RectangleGraphics.h"

#include "Drawing/Fonts/TextDrawing.h"

void RectangleGraphics::drawText_(std::u16string_view characters, NPoint const& point)
{
    area.addText(*getState(), GetUnicodeTextBounds(getState()->getFont(), characters), textPlacement(point));
}

void RectangleGraphics::polyLine(std::span<NPoint const> points)
{
    area.add(*getState(), points, true);
}

void RectangleGraphics::framePolygon(std::span<NPoint const> points)
{
    area.add(*getState(), points, true);
}

void RectangleGraphics::frameRect(NRect const& rect)
{
    area.add(*getState(), rect, true);
}

void RectangleGraphics::frameOval(NRect const& oval, double, double)
{
    area.add(*getState(), oval, true);
}

void RectangleGraphics::paintRectF(FloatRect const& rect)
{
    area.add(*getState(), FloatRectToNRect(rect));
}

void RectangleGraphics::paintOval(NRect const& oval, double, double)
{
    area.add(*getState(), oval);
}

void RectangleGraphics::fillPolygon(std::span<NPoint const> points, RGBColor const*)
{
    area.add(*getState(), points);
}

void RectangleGraphics::fillTriangleMesh(std::span<NPoint const, 3> points, std::span<RGBColor const, 3>,
                                         std::span<float const, 3>)
{
    area.add(*getState(), points);
}

void RectangleGraphics::drawBitmapF(NBitmap*, FloatRect const& rect)
{
    area.add(*getState(), FloatRectToNRect(rect));
}

NRect RectangleGraphics::scrollRect(NRect const&, FixCoord, FixCoord)
{
    return UnboundedNRect;
}

void RectangleGraphics::drawPath_(NGConcretePath const& path, bool stroke, bool)
{
    area.addDeviceRect(*getState(), path.getBounds(), stroke);
}

bool RectangleGraphics::togglePolygon_(std::span<NPoint const> points, RGBColor const&)
{
    area.add(*getState(), points);
    return true;
}

void NullGraphics::drawText_(std::u16string_view, NPoint const&)
{}
void NullGraphics::fillPolygon(std::span<NPoint const>, RGBColor const*)
{}
void NullGraphics::drawBitmapF(NBitmap*, FloatRect const&)
{}
void NullGraphics::drawPath_(NGConcretePath const&, bool, bool)
{}
