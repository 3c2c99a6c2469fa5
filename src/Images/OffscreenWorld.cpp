#include "Images/OffscreenWorld.h"

#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Foundation/Transform2D.h"

namespace {

constexpr int LongestSide = 16374;

FERef<NBitmap> makeDrawingBitmap(NRect const& area, bool alpha)
{
    if (area.width() / FixCoordsPerPoint > LongestSide || area.height() / FixCoordsPerPoint > LongestSide)
        return nullptr;
    return NBitmap::create(area, alpha, NBitmap::Kind::DrawingTarget);
}

}

OffscreenWorld::OffscreenWorld() = default;
OffscreenWorld::~OffscreenWorld() = default;

bool BeginDrawingToBitmap(OffscreenWorld& world, NRect const& area, bool alpha, NBitmap* existing)
{
    world.bitmapArea = area;
    world.targetBitmap =
        existing && existing->pixels ? FERef<NBitmap>(existing) : makeDrawingBitmap(area, alpha);
    if (!world.targetBitmap)
        return false;
    world.targetBitmap->scale = world.magnification;
    world.targetGraphics = CreateGraphics(world.portWindow, world.targetBitmap->pixels->getGWorld(), true);
    Transform2D toBitmap;
    toBitmap.translate(-FixCoordToPoints(area.left), -FixCoordToPoints(area.top));
    world.targetGraphics->concatTransform(toBitmap);
    return true;
}

void EndDrawingToBitmap(OffscreenWorld& world)
{
    if (world.targetGraphics)
        world.targetGraphics->flush();
    world.targetGraphics.reset();
}
