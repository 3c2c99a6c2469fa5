#include "Drawing/BackEnds/RectangleGraphics.h"

#include "Drawing/Fonts/TextDrawing.h"

void RectangleGraphics::drawText_(std::u16string_view characters, NPoint const& point)
{
    area.addText(*getState(), GetUnicodeTextBounds(getState()->getFont(), characters), textPlacement(point));
}

void RectangleGraphics::polyLine(std::span<NPoint const> points)
{
    area.addLines(*getState(), points, false);
}

void RectangleGraphics::framePolygon(std::span<NPoint const> points)
{
    area.addLines(*getState(), points, true);
}

void RectangleGraphics::paintRect_(FloatRect const& rect)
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

void RectangleGraphics::drawBitmap_(NBitmap*, FloatRect const& rect)
{
    area.add(*getState(), FloatRectToNRect(rect));
}

NRect RectangleGraphics::scrollRect(NRect const&, FixCoord, FixCoord)
{
    return UnboundedNRect;
}

void RectangleGraphics::drawPath_(NGConcretePath const& path, bool stroke, bool)
{
    area.addPath(*getState(), path, stroke);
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
void NullGraphics::drawBitmap_(NBitmap*, FloatRect const&)
{}
void NullGraphics::drawPath_(NGConcretePath const&, bool, bool)
{}
