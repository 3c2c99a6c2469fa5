// The raster image that caches, bitmap cells, exports and raster primitives hold, and that every drawing
// object draws.
#pragma once

#include "Images/PixelBuffer.h"

class Bitmap final : public CountedObject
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
    Bitmap(Rect const& bounds, bool alpha, Kind kind);
    // Null instead of a bitmap without pixels.
    static CountedRef<Bitmap> create(Rect const& bounds, bool alpha, Kind kind = Kind::Image);
    static CountedRef<Bitmap> create(int width, int height, bool alpha);
    static CountedRef<Bitmap> create(QImage const& image);
    // Takes the pixels as they are; null without any.
    static CountedRef<Bitmap> create(CountedRef<PixelBuffer> pixels);

    Rect bounds;
    Kind kind;
    double scale = 1; // a drawing target's is the magnification of its cell
    CountedRef<PixelBuffer> pixels;
};

CountedRef<Bitmap> NewPlaceholderBitmap();
bool BitmapHasAlpha(const Bitmap* bitmap);
// The size with its corner at the origin; EmptyRect without a bitmap.
Rect BitmapSizeRect(const Bitmap* bitmap);
