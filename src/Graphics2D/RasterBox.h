// An array of numbers or colours, each a cell between two corners. The first row is the lowest one.
#pragma once

#include "Foundation/Transform2D.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics2D/CornersBox.h"
#include "Graphics2D/RasterColors.h"
#include "Images/Bitmap.h"

#include <vector>

class RasterBox final : public ConcreteBox<RasterBox, CornersBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<CoordinateArray const*> places() const override { return {&corners[0], &corners[1]}; }
    void setPlaces(std::span<ExprRef const> places) override;

private:
    // Of a sparse array: where the cells stand that have a value of their own.
    struct Place
    {
        int row, column;
        friend auto operator<=>(Place const&, Place const&) = default;
    };

    void update(FormatFrame& frame) override;
    void updateCorners();
    RasterColoring coloring() const;
    void reportMisfit(ExprObject const* function) const;
    void makePicture(RasterEvaluation const& evaluate);
    bool makeSparseColors(RasterEvaluation const& evaluate);
    void drawCells(DrawingWalk& data, Transform2D const& toDrawing, double opacity) const;
    // The picture itself, or a smaller one where several cells fall on a pixel.
    Bitmap* pictureOfSize(double width, double height);

    EvaluatedArgument array, rectangle, range;
    RasterShape cells;
    // What the colours were made from; null while they are not as they should be.
    ExprRef shownArray;
    RasterColoring shownColoring;
    CountedRef<Bitmap> picture; // a pixel for each cell
    CountedRef<Bitmap> reduced; // null until it is needed
    std::vector<Place> sparsePlaces;
    std::vector<std::uint32_t> sparseColors; // that of all other cells, then one for each place
};
