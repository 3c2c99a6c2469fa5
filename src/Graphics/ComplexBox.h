// Points that the primitives in it share, and name by their numbers.
#pragma once

#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicElement.h"

class BoxArguments;

class ComplexBox : public ElementWithContent
{
public:
    using ElementWithContent::ElementWithContent;

    static BoxSlot read(BoxArguments& arguments);

    CoordinateArray const& sharedPoints() const { return points; }
    // The option VertexColors: a list, when there are any.
    ExprObject const* vertexColors() const;
    std::vector<CoordinateArray const*> places() const override { return {&points}; }
    void setPlaces(std::span<ExprRef const> places) override;
    std::vector<ExprRef> writtenArguments() const override { return {points.written()}; }

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    // Before what is in it has its layout.
    virtual void updatePlaces() {}

    CoordinateArray points;
};

// The complex in the plane in which the box stands, and its points; null outside of one.
ComplexBox const* ComplexAround(Box const& box);
CoordinateArray const* SharedPointsFor(Box const& box);
