#include "Images/Bitmap.h"

namespace {

constexpr RGBColor White{65535, 65535, 65535};

int pixelsFor(FixCoord from, FixCoord to)
{
    const std::int64_t points = (std::int64_t(to) - from + FixCoordsPerPoint - 1) / FixCoordsPerPoint;
    return int(std::clamp<std::int64_t>(points, 1, PixelBuffer::LongestSide + 1));
}

}

Bitmap::Bitmap(Rect const& bounds, bool alpha, Kind kind) : bounds(bounds), kind(kind)
{
    if (kind == Kind::Placeholder)
        return;
    pixels = PixelBuffer::create(pixelsFor(bounds.left, bounds.right), pixelsFor(bounds.top, bounds.bottom),
                                 alpha);
    if (pixels)
        pixels->clear(White, 1);
}

CountedRef<Bitmap> Bitmap::create(Rect const& bounds, bool alpha, Kind kind)
{
    auto bitmap = CountedRef<Bitmap>::make(bounds, alpha, kind);
    return bitmap->pixels ? bitmap : nullptr;
}

CountedRef<Bitmap> Bitmap::create(int width, int height, bool alpha)
{
    if (width > PixelBuffer::LongestSide || height > PixelBuffer::LongestSide)
        return nullptr;
    return create({0, 0, width * FixCoordsPerPoint, height * FixCoordsPerPoint}, alpha);
}

CountedRef<Bitmap> Bitmap::create(QImage const& image)
{
    return create(PixelBuffer::create(image));
}

CountedRef<Bitmap> Bitmap::create(CountedRef<PixelBuffer> pixels)
{
    if (!pixels)
        return nullptr;
    CountedRef<Bitmap> bitmap = NewPlaceholderBitmap();
    bitmap->kind = Kind::Image;
    bitmap->bounds = {0, 0, pixels->width() * FixCoordsPerPoint, pixels->height() * FixCoordsPerPoint};
    bitmap->pixels = std::move(pixels);
    return bitmap;
}

CountedRef<Bitmap> NewPlaceholderBitmap()
{
    return CountedRef<Bitmap>::make(EmptyRect, false, Bitmap::Kind::Placeholder);
}

bool BitmapHasAlpha(const Bitmap* bitmap)
{
    return bitmap && bitmap->pixels && bitmap->pixels->hasAlpha();
}

Rect BitmapSizeRect(const Bitmap* bitmap)
{
    return bitmap ? Rect{0, 0, bitmap->bounds.width(), bitmap->bounds.height()} : EmptyRect;
}
