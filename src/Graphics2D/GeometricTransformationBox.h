// Moves, turns, stretches what is in it.
#pragma once

#include "Boxes/DrawingWorld.h"
#include "Expressions/ExprObject.h"
#include "Foundation/Transform2D.h"
#include "Graphics/GraphEditBox.h"

class BoxArguments;

class GeometricTransformationBox final : public ConcreteBox<GeometricTransformationBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatInfo& info) override;
    void pushTransform(DrawingWorld& world, NPoint) const override { world.pushUserTransform(transform); }
    bool traverseChildren(int x, int y, int position, TraverseData& data) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    std::vector<ExprRef> writtenArguments() const override { return {written}; }

private:
    ExprRef written;
    Transform2D transform; // of the plot's coordinates
};
