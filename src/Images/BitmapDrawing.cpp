#include "Images/BitmapDrawing.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Foundation/Transform2D.h"

namespace {

constexpr int LongestSide = 16374;

CountedRef<Bitmap> makeDrawingBitmap(Rect const& area, bool alpha)
{
    if (area.width() / FixCoordsPerPoint > LongestSide || area.height() / FixCoordsPerPoint > LongestSide)
        return nullptr;
    return Bitmap::create(area, alpha, Bitmap::Kind::DrawingTarget);
}

}

BitmapDrawing::BitmapDrawing() = default;
BitmapDrawing::~BitmapDrawing() = default;

bool BeginDrawingToBitmap(BitmapDrawing& drawing, Rect const& area, bool alpha, Bitmap* existing)
{
    drawing.bitmapArea = area;
    drawing.targetBitmap =
        existing && existing->pixels ? CountedRef<Bitmap>(existing) : makeDrawingBitmap(area, alpha);
    if (!drawing.targetBitmap)
        return false;
    drawing.targetBitmap->scale = drawing.magnification;
    drawing.targetGraphics =
        CreateGraphics(drawing.coordinateWindow, drawing.targetBitmap->pixels->drawingSurface(), true);
    Transform2D toBitmap;
    toBitmap.translate(-FixCoordToPoints(area.left), -FixCoordToPoints(area.top));
    drawing.targetGraphics->concatTransform(toBitmap);
    return true;
}

void EndDrawingToBitmap(BitmapDrawing& drawing)
{
    if (drawing.targetGraphics)
        drawing.targetGraphics->flush();
    drawing.targetGraphics.reset();
}
