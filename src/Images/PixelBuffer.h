// Pixel memory that the program's own code and the platform's painter both draw into.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

#include <cstddef>
#include <memory>

class DrawingSurface;
class QImage;

// Rows stand from top to bottom, each a multiple of 4 bytes long. A 32-bit pixel is one word 0xAARRGGBB whose
// colours are multiplied by alpha; an 8-bit pixel is a grey.
class PixelBuffer final : public CountedObject
{
public:
    // The longest side, and the most bytes, that a bitmap may have.
    static constexpr int LongestSide = 32767;
    static constexpr std::int64_t MostBytes = std::int64_t(1) << 30;

    // Null when the size is out of these bounds or there is no memory for it.
    static CountedRef<PixelBuffer> create(int width, int height, bool hasAlpha);
    static CountedRef<PixelBuffer> createGrey(int width, int height);
    static CountedRef<PixelBuffer> create(QImage const& image);
    ~PixelBuffer() override;

    void clear(RGBColor const& color, double alpha);

    int width() const;
    int height() const;
    bool is32Bit() const;
    bool hasAlpha() const;
    std::size_t stride() const;

    // The first byte of a row. Reading does not copy pixels that a copied image shares; writing does.
    const std::uint8_t* row(int y) const;
    std::uint8_t* row(int y);

    // The surface of drawing objects that draw into the bitmap.
    DrawingSurface* drawingSurface();

    // For the platform's own code: shares the pixels until either side changes them.
    QImage const& image() const;
    QImage& image();

private:
    explicit PixelBuffer(QImage image);
    static CountedRef<PixelBuffer> createOf(QImage image);

    std::unique_ptr<QImage> image_;
    std::unique_ptr<DrawingSurface> surface_;
};
