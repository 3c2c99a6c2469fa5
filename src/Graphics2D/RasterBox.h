// An array of numbers or colours, each a cell between two corners. The first row is the lowest one.
#pragma once

#include "Graphics2D/CornersBox.h"
#include "Images/NBitmap.h"

class RasterBox final : public ConcreteBox<RasterBox, CornersBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<GraphCoordArray const*> places() const override { return {&corners[0], &corners[1]}; }
    void setPlaces(std::span<ExprRef const> places) override;

private:
    void update(FormatFrame& frame) override;
    FERef<NBitmap> makePicture() const;

    std::vector<ExprRef> arguments; // the array, the rectangle, the range of values
    int columns = 0, rows = 0;
    FERef<NBitmap> picture; // a pixel for each cell
};
