// What back ends ask of the bitmaps that they draw.
#pragma once

#include "Drawing/GraphicsState.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"

// Whether drawing into the rectangle leaves the bitmap fewer device pixels than it has, or turns it; only
// then are its pixels blended.
inline bool IsBitmapReduced(Bitmap const& bitmap, GraphicsState const& state, FloatRect const& rect,
                            double devicePixelsToPoint = 1)
{
    if (!state.transform.keepsAxes())
        return true;
    double width, height;
    state.transform.mapVector(rect.right - rect.left, rect.bottom - rect.top, width, height);
    return std::abs(width) * devicePixelsToPoint < bitmap.pixels->width() ||
           std::abs(height) * devicePixelsToPoint < bitmap.pixels->height();
}

// What a pixel looks like, whatever the bitmap's depth.
struct PixelColor
{
    // Memory holds colours multiplied by their opacity.
    static PixelColor of(Bitmap const& bitmap, int x, int y)
    {
        const std::uint32_t pixel = GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y));
        if (!bitmap.pixels->is32Bit()) {
            const auto gray = std::uint16_t(pixel * 257);
            return {{gray, gray, gray}, 1};
        }
        const std::uint32_t alpha = bitmap.pixels->hasAlpha() ? pixel >> 24 : 0xFF;
        if (alpha == 0)
            return {{}, 0};
        const auto component = [&](int shift) {
            return std::uint16_t(std::min((pixel >> shift & 0xFF) * 65535 / alpha, 65535u));
        };
        return {{component(16), component(8), component(0)}, alpha / 255.0};
    }

    friend bool operator==(PixelColor const&, PixelColor const&) = default;

    RGBColor color;
    double opacity = 1;
};
