#include "Graphics2D/PointBox.h"

#include "Graphics/ShapeVisitor.h"
#include "Options/StyleOptionNumbers.h"

void PointBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    forEachRun(frames, visitor.finest() == ShapeVisitor::OnlyBounds ? ShapeVisitor::OnlyBounds : 0,
               [&](std::span<FloatPoint const> dots) { visitor.dots(dots); });
}

StyleOption PointBox::lengthAround() const
{
    return StyleOption::PointSize;
}
