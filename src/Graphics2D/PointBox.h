// Dots as large as the style's PointSize.
#pragma once

#include "Graphics2D/PointsBox.h"

class PointBox final : public ConcreteBox<PointBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;

private:
    CellStyleCommand lengthAround() const override;
};
