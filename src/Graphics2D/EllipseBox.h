// Circles and ellipses as lines, disks as areas; with a third argument only from one angle to another.
#pragma once

#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditBox.h"

#include <optional>

class BoxArguments;
struct ShapeEllipse;

class EllipseBox : public PrimitiveBox
{
public:
    using PrimitiveBox::PrimitiveBox;

    static BoxSlot read(BoxArguments& arguments);

    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<GraphCoordArray const*> places() const override { return {&center, &radius}; }
    void setPlaces(std::span<ExprRef const> places) override;
    bool isWay(int place) const override { return place == 1; }

protected:
    virtual CellStyleCommand lengthAround() const = 0;
    // None while the place is not known.
    std::optional<ShapeEllipse> ellipseIn(DrawingWorld const& world) const;

private:
    struct Angles
    {
        double start, end;
    };
    Angles angles() const;
    // The places on its outline that reach out furthest, as parts of the two radii.
    std::vector<FloatPoint> outermost() const;
    void update(FormatFrame& frame) override;
    int coordinateCharacters() const override { return 2; }

    GraphCoordArray center, radius;
    // As they are written; null for the radius 1, and for a whole turn.
    ExprRef radiusExpression, turn;
};

class CircleBox final : public ConcreteBox<CircleBox, EllipseBox>
{
public:
    using ConcreteBox::ConcreteBox;
    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;

private:
    CellStyleCommand lengthAround() const override;
};

class DiskBox final : public ConcreteBox<DiskBox, EllipseBox>
{
public:
    using ConcreteBox::ConcreteBox;
    void shape(DrawingWorld const& world, ShapeVisitor& visitor) const override;

private:
    CellStyleCommand lengthAround() const override;
};
