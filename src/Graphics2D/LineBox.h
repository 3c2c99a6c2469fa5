// One line, or several.
#pragma once

#include "Graphics2D/PointsBox.h"

class LineBox final : public ConcreteBox<LineBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;

private:
    CellStyleCommand lengthAround() const override;
};
