// Circles and ellipses as lines, disks as areas; with a third argument only from one angle to another.
#pragma once

#include "Foundation/Transform2D.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphicElement.h"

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
    std::vector<CoordinateArray const*> places() const override { return {&center, &radius}; }
    void setPlaces(std::span<ExprRef const> places) override;
    bool isWay(int place) const override { return place == 1; }
    EvaluatedArgument const* angles() const override { return &turn; }
    void setAngles(ExprRef angles) override { turn.setWritten(std::move(angles)); }

protected:
    virtual StyleOption lengthAround() const = 0;
    // None while the place is not known.
    std::optional<ShapeEllipse> ellipseIn(CoordinateFrames const& frames) const;

private:
    struct Angles
    {
        double start, end;
    };
    Angles shownAngles() const;
    // The places on its outline that reach out furthest once it is transformed, as parts of the two radii.
    std::vector<FloatPoint> outermost(Transform2D const& transform, FloatPoint const& radii) const;
    // What is filled reaches to the centre.
    virtual bool holdsCenter() const { return false; }
    void update(FormatFrame& frame) override;
    int coordinateCharacters() const override { return 2; }

    CoordinateArray center, radius = CoordinateArray::ofLengths();
    ExprRef radiusExpression; // as it is written; null for the radius 1
    EvaluatedArgument turn;   // from one angle to another; without it all around
};

class CircleBox final : public ConcreteBox<CircleBox, EllipseBox>
{
public:
    using ConcreteBox::ConcreteBox;
    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;

private:
    StyleOption lengthAround() const override;
};

class DiskBox final : public ConcreteBox<DiskBox, EllipseBox>
{
public:
    using ConcreteBox::ConcreteBox;
    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;

private:
    bool holdsCenter() const override;
    StyleOption lengthAround() const override;
};
