// Moves, turns, stretches what is in it.
#pragma once

#include "Boxes/CoordinateFrames.h"
#include "Foundation/Transform2D.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphicElement.h"

#include <optional>

class BoxArguments;

class GeometricTransformationBox final : public ConcreteBox<GeometricTransformationBox, ElementWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatPass& info) override;
    void pushTransform(CoordinateFrames& frames, Point) const override
    {
        frames.pushPlainTransform(transform);
    }
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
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
