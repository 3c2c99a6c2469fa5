// Lists of what is drawn in the plane, and the empty primitive.
#pragma once

#include "Graphics/GraphicList.h"

class ListBox final : public ConcreteBox<ListBox, GraphicList>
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

    void shape(CoordinateFrames const&, ShapeVisitor&) const override {}
    bool isEmpty() const override { return true; }

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    void update(FormatFrame&) override {}
    int coordinateCharacters() const override { return 0; }
};
