// Dots as large as the style's PointSize.
#pragma once

#include "Graphics2D/PointsBox.h"

class PointBox final : public ConcreteBox<PointBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;

private:
    StyleOption lengthAround() const override;
};
