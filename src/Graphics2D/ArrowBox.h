// A line with heads on it, as the style's Arrowheads say.
#pragma once

#include "Graphics2D/PointsBox.h"

class ArrowBox final : public ConcreteBox<ArrowBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void findImageRange(ImageRangeProbe& probe) const override;
    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;
    std::vector<ExprRef> writtenArguments() const override;

private:
    CellStyleCommand lengthAround() const override;

    ExprRef setback; // how far it stays off its ends, in units of the plot; a number or a pair
};
