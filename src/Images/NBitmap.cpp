#include "Images/NBitmap.h"

namespace {

constexpr RGBColor White{65535, 65535, 65535};

int pixelsFor(FixCoord from, FixCoord to)
{
    const std::int64_t points = (std::int64_t(to) - from + FixCoordsPerPoint - 1) / FixCoordsPerPoint;
    return int(std::clamp<std::int64_t>(points, 1, MacBitmap::LongestSide + 1));
}

}

NBitmap::NBitmap(NRect const& bounds, bool alpha, Kind kind) : bounds(bounds), kind(kind)
{
    if (kind == Kind::Placeholder)
        return;
    pixels = MacBitmap::create(pixelsFor(bounds.left, bounds.right), pixelsFor(bounds.top, bounds.bottom),
                               true, alpha);
    if (pixels)
        pixels->clear(White, 1);
}

FERef<NBitmap> NBitmap::create(NRect const& bounds, bool alpha, Kind kind)
{
    auto bitmap = FERef<NBitmap>::make(bounds, alpha, kind);
    return bitmap->pixels ? bitmap : nullptr;
}

FERef<NBitmap> NBitmap::create(int width, int height, bool alpha)
{
    if (width > MacBitmap::LongestSide || height > MacBitmap::LongestSide)
        return nullptr;
    return create({0, 0, width * FixCoordsPerPoint, height * FixCoordsPerPoint}, alpha);
}

FERef<NBitmap> NBitmap::create(QImage const& image)
{
    return create(MacBitmap::create(image));
}

FERef<NBitmap> NBitmap::create(FERef<MacBitmap> pixels)
{
    if (!pixels)
        return nullptr;
    FERef<NBitmap> bitmap = NewPlaceholderBitmap();
    bitmap->kind = Kind::Image;
    bitmap->bounds = {0, 0, pixels->width() * FixCoordsPerPoint, pixels->height() * FixCoordsPerPoint};
    bitmap->pixels = std::move(pixels);
    return bitmap;
}

FERef<NBitmap> NewPlaceholderBitmap()
{
    return FERef<NBitmap>::make(EmptyRect, false, NBitmap::Kind::Placeholder);
}

bool BitmapHasAlpha(const NBitmap* bitmap)
{
    return bitmap && bitmap->pixels && bitmap->pixels->hasAlpha();
}

NRect BitmapSizeRect(const NBitmap* bitmap)
{
    return bitmap ? NRect{0, 0, bitmap->bounds.width(), bitmap->bounds.height()} : EmptyRect;
}
