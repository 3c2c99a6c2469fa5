// One line, or several.
#pragma once

#include "Graphics2D/PointsBox.h"

class LineBox final : public ConcreteBox<LineBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;

private:
    StyleOption lengthAround() const override;
};
