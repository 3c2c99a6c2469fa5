// Points that the primitives in it share, and name by their numbers.
#pragma once

#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditBox.h"

class BoxArguments;

class ComplexBox : public ChildedPrimitiveBox
{
public:
    using ChildedPrimitiveBox::ChildedPrimitiveBox;

    static BoxSlot read(BoxArguments& arguments);

    GraphCoordArray const& sharedPoints() const { return points; }
    // The option VertexColors: a list, when there are any.
    ExprObject const* vertexColors() const;
    std::vector<GraphCoordArray const*> places() const override { return {&points}; }
    void setPlaces(std::span<ExprRef const> places) override;
    std::vector<ExprRef> writtenArguments() const override { return {points.written()}; }

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    // Before what is in it has its layout.
    virtual void updatePlaces() {}

    GraphCoordArray points;
};

// The complex in the plane in which the box stands, and its points; null outside of one.
ComplexBox const* ComplexAround(Box const& box);
GraphCoordArray const* SharedPointsFor(Box const& box);
