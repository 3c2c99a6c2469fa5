#include "Images/PixelBytes.h"

#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

struct Pixel
{
    int red, green, blue, alpha;
};

// Colours are stored multiplied by alpha.
Pixel pixelAt(Bitmap const& bitmap, int x, int y)
{
    const std::uint32_t word = GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y));
    const int alpha = BitmapHasAlpha(&bitmap) ? int(word >> 24) : 255;
    const auto channel = [&](int shift) {
        const int stored = int(word >> shift & 255);
        return alpha == 0 ? 0 : std::min(stored * 255 / alpha, 255);
    };
    return {channel(16), channel(8), channel(0), alpha};
}

int grayOf(Pixel const& pixel)
{
    if (pixel.red == pixel.green && pixel.green == pixel.blue)
        return pixel.red;
    // In one rounding each, so that every colour has the same grey everywhere.
    return int(std::fma(0.11, pixel.blue, std::fma(0.3, pixel.red, 0.59 * pixel.green)));
}

std::array<int, 3> hueOf(Pixel const& pixel)
{
    const int most = std::max({pixel.red, pixel.green, pixel.blue});
    const int spread = most - std::min({pixel.red, pixel.green, pixel.blue});
    if (spread == 0)
        return {0, 0, most};
    const double sixth = most == pixel.red     ? double(pixel.green - pixel.blue) / spread
                         : most == pixel.green ? double(pixel.blue - pixel.red) / spread + 2
                                               : double(pixel.red - pixel.green) / spread + 4;
    return {int((sixth < 0 ? sixth + 6 : sixth) / 6 * 255), spread * 255 / most, most};
}

void append(std::string& bytes, std::initializer_list<int> values)
{
    for (const int value : values)
        bytes += char(value);
}

void append(std::string& bytes, Pixel const& pixel, PixelColors colors)
{
    switch (colors) {
    case PixelColors::RGB:
        return append(bytes, {pixel.red, pixel.green, pixel.blue});
    case PixelColors::Hue: {
        auto const [hue, saturation, brightness] = hueOf(pixel);
        return append(bytes, {hue, saturation, brightness});
    }
    case PixelColors::CMYK: {
        const int most = std::max({pixel.red, pixel.green, pixel.blue});
        return append(bytes, {most - pixel.red, most - pixel.green, most - pixel.blue, 255 - most});
    }
    case PixelColors::Gray:
        return append(bytes, {grayOf(pixel)});
    }
}

}

int PixelChannels(PixelColors colors, bool withAlpha)
{
    const int channels = colors == PixelColors::CMYK ? 4 : colors == PixelColors::Gray ? 1 : 3;
    return channels + withAlpha;
}

std::string PixelBytes(Bitmap const& bitmap, PixelColors colors, bool withAlpha)
{
    const int width = bitmap.pixels->width(), height = bitmap.pixels->height();
    std::string bytes;
    bytes.reserve(std::size_t(width) * std::size_t(height) * std::size_t(PixelChannels(colors, withAlpha)));
    for (int y = height; y-- > 0;)
        for (int x = 0; x < width; ++x) {
            const Pixel pixel = pixelAt(bitmap, x, y);
            append(bytes, pixel, colors);
            if (withAlpha)
                append(bytes, {pixel.alpha});
        }
    return bytes;
}

std::string PortablePixmap(Bitmap const& bitmap, bool isGray)
{
    const int width = bitmap.pixels->width(), height = bitmap.pixels->height();
    std::string file =
        (isGray ? "P5\n" : "P6\n") + std::to_string(width) + '\n' + std::to_string(height) + "\n255\n";
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            append(file, pixelAt(bitmap, x, y), isGray ? PixelColors::Gray : PixelColors::RGB);
    return file;
}
