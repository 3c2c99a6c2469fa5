// Moves, turns, stretches what is in it.
#pragma once

#include "Boxes/DrawingWorld.h"
#include "Foundation/Transform2D.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphEditBox.h"

#include <optional>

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
    std::vector<ExprRef> writtenArguments() const override { return {ExprRef(written.written())}; }

private:
    void readTransformation();
    // This point of the plot stays where it is.
    void fix(FloatPoint const& point);

    EvaluatedArgument written;
    Transform2D transform; // of the plot's coordinates
    // The point of the content that stays, as a part of its width and height from below; none where the
    // transformation says itself where it goes.
    std::optional<FloatPoint> center;
};
