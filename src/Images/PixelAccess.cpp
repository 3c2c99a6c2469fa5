#include "Images/PixelAccess.h"

#include "Images/QGF.h"

namespace {

template <class Layout>
std::uint32_t getPixel(const Bitmap* bitmap, std::uint32_t x, std::uint32_t y)
{
    const PixelBuffer& pixels = *bitmap->pixels;
    return Layout::get(pixels.row(int(y)), x);
}

template <class Layout>
void putPixel(Bitmap* bitmap, std::uint32_t x, std::uint32_t y, std::uint32_t value)
{
    Layout::put(bitmap->pixels->row(int(y)), x, value);
}

}

PixelGetter PixelGetterForBitmap(const Bitmap* bitmap)
{
    return bitmap->pixels->is32Bit() ? getPixel<PixelLayout<32>> : getPixel<PixelLayout<8>>;
}

PixelPutter PixelPutterForBitmap(const Bitmap* bitmap)
{
    return bitmap->pixels->is32Bit() ? putPixel<PixelLayout<32>> : putPixel<PixelLayout<8>>;
}

std::uint32_t GetBitmapPixel(const Bitmap* bitmap, std::uint32_t x, std::uint32_t y)
{
    return PixelGetterForBitmap(bitmap)(bitmap, x, y);
}

void SetBitmapPixel(Bitmap* bitmap, std::uint32_t x, std::uint32_t y, std::uint32_t value)
{
    PixelPutterForBitmap(bitmap)(bitmap, x, y, value);
}
