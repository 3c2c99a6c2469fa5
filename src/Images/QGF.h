// The program's own raster format, QGF: a short header with the pixel format, then the rows from the bottom
// up, plain or as runs.
#pragma once

#include "Images/Bitmap.h"
#include "Images/ByteBlocks.h"
#include "Images/PixelRows.h"

#include <array>
#include <vector>

// The pixel format of an image or of a bitmap.
struct PixelFormat
{
    enum Components : std::uint8_t
    {
        Grey = 1,
        GreyAlpha,
        RGB,
        RGBAlpha
    };

    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint8_t depth = 32;
    std::uint8_t components = RGB;
    bool isIndexed = false; // pixels are places in the palette; otherwise the masks find their colours
    bool isRunLength = true;
    bool isInverted = false;
    std::vector<std::array<std::uint8_t, 3>> palette; // red, green, blue
    // Of red, green and blue; a grey image has one mask three times.
    std::array<std::uint32_t, 3> masks{};

    int unitBytes() const { return (depth + 7) / 8; }
    int pixelsPerUnit() const { return depth < 8 ? 8 / depth : 1; }
    std::uint32_t pixelMask() const { return ~std::uint32_t(0) >> (32 - depth); }
    // Whether pixels can be stored as they are read.
    bool hasSamePixels(PixelFormat const& other) const;
};

PixelFormat PixelFormatOfBitmap(const Bitmap* bitmap);
PixelRows RowsOfBitmap(PixelBuffer& pixels);

// False for a bitmap without pixels.
bool WriteQGF(ByteSink sink, const Bitmap* bitmap);
// On any thread.
bool WriteQGFRows(ByteSink sink, PixelFormat const& info, PixelRows const& rows);

class RowDecoder;

// Where the pixels of an image go. On another thread they may go into a bitmap of the main thread, which may
// let go of it.
struct PixelTarget
{
    explicit PixelTarget(Bitmap const& bitmap);

    std::shared_ptr<void const> pixels; // keeps them
    PixelFormat info;
    PixelRows rows;
};

// Reads an image a few rows at a time. Rows that the data lack stay white.
class QGFReader
{
public:
    explicit QGFReader(ByteSource source);
    ~QGFReader();
    QGFReader(QGFReader const&) = delete;
    QGFReader& operator=(QGFReader const&) = delete;

    bool isImage() const { return isKnown; }
    int width() const { return int(file.width); }
    int height() const { return int(file.height); }
    bool hasAlpha() const { return file.components == PixelFormat::RGBAlpha; }
    // Before the first row. Otherwise they go into a bitmap of its own.
    void readInto(PixelTarget const& target);
    // So many rows more; false once there are no others.
    bool read(int count);
    // The data are far too short for the size that they claim.
    bool isRefused() const;
    // Null when the header is damaged or asks for more than a bitmap can be.
    CountedRef<Bitmap> takeBitmap();

private:
    bool start();

    ByteReader in;
    PixelFormat file;
    bool isKnown = false;
    CountedRef<Bitmap> bitmap;
    PixelRows rows;
    std::unique_ptr<RowDecoder> decoder;
};
