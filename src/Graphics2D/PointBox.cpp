#include "Graphics2D/PointBox.h"

#include "Graphics/ShapeVisitor.h"
#include "Options/StyleOptionNumbers.h"

void PointBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    forEachRun(world, visitor.finest() == ShapeVisitor::OnlyBounds ? ShapeVisitor::OnlyBounds : 0,
               [&](std::span<FloatPoint const> dots) { visitor.dots(dots); });
}

CellStyleCommand PointBox::lengthAround() const
{
    return CellStyleCommand::PointSize;
}
