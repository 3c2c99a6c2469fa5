#include "Graphics2D/PolygonBox.h"

#include "Graphics/ShapeTools.h"
#include "Options/StyleOptionNumbers.h"

void PolygonBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    forEachRun(world, [&](std::span<FloatPoint const> corners) { ShowArea(corners, cstyle, visitor); });
}

CellStyleCommand PolygonBox::lengthAround() const
{
    return CellStyleCommand::EdgeThickness;
}
