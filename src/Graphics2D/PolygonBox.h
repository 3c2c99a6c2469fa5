// One area between points, or several. What lies inside an even number of times is none of it.
#pragma once

#include "Graphics2D/PointsBox.h"

class PolygonBox final : public ConcreteBox<PolygonBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;

private:
    CellStyleCommand lengthAround() const override;
    // The line back to the first point can be selected, too.
    int coordinateCharacters() const override { return coordinates().characterCount(); }
};
