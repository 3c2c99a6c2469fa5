#include "Graphics/Editing/GraphicsPoint.h"

#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Graphics/GraphEditRootBox.h"

GraphicsPoint GraphicsAt(Box& root, NPoint point)
{
    Box* const found = BoxFindEnclosingGraphic(const_cast<Box*>(root.boxAtPoint(point)));
    auto* const graphic = found ? dynamic_cast<GraphEditRootBox*>(found) : nullptr;
    return graphic ? PlaceInGraphic(*graphic, point) : GraphicsPoint();
}

GraphicsPoint PlaceInGraphic(GraphEditRootBox& graphic, NPoint point)
{
    DrawingWorld world;
    BoxComputeRootOffset(graphic.child(0), world);
    const FloatPoint place = {FixCoordToPoints(point.x), FixCoordToPoints(point.y)};
    const auto in = [&](CoordinateKind kind) {
        FloatPoint result;
        world.frame().inverseKind(kind).mapPoint(place, result);
        return result;
    };
    return {&graphic, in(CoordinateKind::Plain), in(CoordinateKind::Scaled), in(CoordinateKind::ImageScaled)};
}
