// What lies between two opposite corners: rectangles, rasters.
#pragma once

#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicElement.h"

#include <array>
#include <optional>

class BoxArguments;

class CornersBox : public PrimitiveBox
{
public:
    using PrimitiveBox::PrimitiveBox;

    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;

protected:
    // In drawing coordinates: from the first corner along x, to the second, and back along the other side.
    // None while they have no place.
    std::optional<std::array<FloatPoint, 4>> cornersIn(CoordinateFrames const& frames) const;
    void setCorners(ExprRef first, ExprRef second);
    void update(FormatFrame& frame) override;
    int coordinateCharacters() const override { return 2; }

    CoordinateArray corners[2];
};

class RectangleBox final : public ConcreteBox<RectangleBox, CornersBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<CoordinateArray const*> places() const override;
    void setPlaces(std::span<ExprRef const> places) override { setCorners(places.front(), places.back()); }

private:
    void update(FormatFrame& frame) override;

    bool isUnitSquare = false; // only one corner is written
};
