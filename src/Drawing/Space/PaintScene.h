// The three ways to look at a scene: as pixels, as drawing calls, and by a point of its picture.
#pragma once

#include "Drawing/Space/Scene.h"
#include "Drawing/Space/SceneView.h"
#include "Foundation/CountedObject.h"

#include <limits>

class Bitmap;
class Graphics;

// Transparent where nothing is. Null when no driver can do it; DrawSorted always can.
CountedRef<Bitmap> PaintScene(Scene const& scene, SceneView const& view, PictureWish const& wish);

// Draws from back to front, for documents. Bodies that pierce one another in too many places are drawn in
// nearly that order or, where this is asked for, not at all: the answer is false then. So it is where blended
// colours would come to more plain pieces than that.
enum class DrawingOrder
{
    Exact,
    Nearly
};
bool DrawSorted(Scene const& scene, SceneView const& view, Graphics& graphics,
                DrawingOrder order = DrawingOrder::Nearly,
                std::size_t mostPieces = std::numeric_limits<std::size_t>::max());

struct SceneHit
{
    SceneSource source; // its box is -1 where nothing lies
    Vector3 place;      // in box units
    double depth = 0;
};

// What shows at a point of the picture: a dot or a line near it, else what lies nearest to the eye.
SceneHit HitScene(Scene const& scene, SceneView const& view, FloatPoint point);
