// Lists of what is drawn in the plane, and the empty primitive.
#pragma once

#include "Graphics/GraphEditNaryBox.h"

class ListBox final : public ConcreteBox<ListBox, GraphEditNaryBox>
{
public:
    using ConcreteBox::ConcreteBox;
};

// Stands where nothing is drawn but a box is required: behind directives at the end of a list, in the axes of
// a graphic without axes.
class DummyPrimitiveBox final : public ConcreteBox<DummyPrimitiveBox, PrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(DrawingWorld const&, ShapeVisitor&) const override {}
    bool isEmpty() const override { return true; }

    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    void update(FormatFrame&) override {}
    int coordinateCharacters() const override { return 0; }
};
