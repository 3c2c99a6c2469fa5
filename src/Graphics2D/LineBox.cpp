#include "Graphics2D/LineBox.h"

#include "Graphics/ShapeVisitor.h"
#include "Options/StyleOptionNumbers.h"

void LineBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    forEachRun(frames, visitor.finest(),
               [&](std::span<FloatPoint const> line) { visitor.line(line, false, ShapePart::Line); });
}

StyleOption LineBox::lengthAround() const
{
    return StyleOption::Thickness;
}
