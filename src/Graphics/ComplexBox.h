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
    std::vector<GraphCoordArray const*> places() const override { return {&points}; }
    void setPlaces(std::span<ExprRef const> places) override;

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    // Before what is in it has its layout.
    virtual void updatePlaces() {}

    GraphCoordArray points;
};

// The points of the complex in the plane in which the box stands; null outside of one.
GraphCoordArray const* SharedPointsFor(Box const& box);
