// One line, or several.
#pragma once

#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditBox.h"

class BoxArguments;

class LineBox final : public ConcreteBox<LineBox, PrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    GraphCoordArray const& coordinates() const { return points; }
    void setCoordinates(ExprRef expression);

    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    std::vector<ExprRef> writtenArguments() const override;

private:
    void update(FormatFrame& frame) override;
    int coordinateCharacters() const override { return std::max(points.characterCount() - 1, 0); }

    GraphCoordArray points;
};
