// The raster image that caches, bitmap cells, exports and raster primitives hold, and that every drawing
// object draws.
#pragma once

#include "Images/MacBitmap.h"

class NBitmap final : public FERefCountedObject
{
public:
    enum class Kind
    {
        Image,
        DrawingTarget,
        Placeholder, // has no pixels
        Blank        // was rendered, and nothing visible was drawn
    };

    // White and opaque, as large as the bounds but at least one pixel. `pixels` is null when there is no
    // memory for them.
    NBitmap(NRect const& bounds, bool alpha, Kind kind);
    // Null instead of a bitmap without pixels.
    static FERef<NBitmap> create(NRect const& bounds, bool alpha, Kind kind = Kind::Image);
    static FERef<NBitmap> create(int width, int height, bool alpha);
    static FERef<NBitmap> create(QImage const& image);
    // Takes the pixels as they are; null without any.
    static FERef<NBitmap> create(FERef<MacBitmap> pixels);

    NRect bounds;
    Kind kind;
    double scale = 1; // a drawing target's is the magnification of its cell
    FERef<MacBitmap> pixels;
};

FERef<NBitmap> NewPlaceholderBitmap();
bool BitmapHasAlpha(const NBitmap* bitmap);
// The size with its corner at the origin; EmptyRect without a bitmap.
NRect BitmapSizeRect(const NBitmap* bitmap);
