#include "Graphics/Editing/GraphicsPoint.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Graphics/GraphicRoot.h"

GraphicsPoint GraphicsAt(Box& root, Point point)
{
    Box* const found = FindEnclosingGraphic(const_cast<Box*>(root.boxAtPoint(point)));
    auto* const graphic = found ? dynamic_cast<GraphicRoot*>(found) : nullptr;
    return graphic ? PlaceInGraphic(*graphic, point) : GraphicsPoint();
}

GraphicsPoint PlaceInGraphic(GraphicRoot& graphic, Point point)
{
    CoordinateFrames frames;
    BoxComputeRootOffset(graphic.child(0), frames);
    const FloatPoint place = {FixCoordToPoints(point.x), FixCoordToPoints(point.y)};
    const auto in = [&](CoordinateKind kind) {
        FloatPoint result;
        frames.frame().inverseKind(kind).mapPoint(place, result);
        return result;
    };
    return {&graphic, in(CoordinateKind::Plain), in(CoordinateKind::Scaled), in(CoordinateKind::ImageScaled)};
}
