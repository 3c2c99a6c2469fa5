// Points that the primitives in it share, and name by their numbers.
#pragma once

#include "Drawing/Space/SceneBuilder.h"
#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditBox.h"

class BoxArguments;

class GraphicsComplex3DBox final : public ConcreteBox<GraphicsComplex3DBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // Numbers from 0.
    int pointCount() const { return points.listCount() > 0 ? points.pointCount(0) : 0; }
    GTVector place(int number, PlotBox const& box) const;
    // Their name for the scene that is being made.
    int sharedPoints() const { return shared; }

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void addTo(SceneBuilder& builder) const override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    GraphCoordArray points{3};
    std::vector<GraphCoordinate> places;
    mutable int shared = -1;
};
