#include "Graphics2D/LineBox.h"

#include "Graphics/ShapeVisitor.h"
#include "Options/StyleOptionNumbers.h"

void LineBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    forEachRun(world, visitor.finest(),
               [&](std::span<FloatPoint const> line) { visitor.line(line, false, ShapePart::Line); });
}

CellStyleCommand LineBox::lengthAround() const
{
    return CellStyleCommand::Thickness;
}
