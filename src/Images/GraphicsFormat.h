// The program's own raster format, QGF: a short header with the pixel format, then the rows from the bottom
// up, plain or as runs.
#pragma once

#include "Images/ByteBlocks.h"
#include "Images/NBitmap.h"
#include "Images/PixelRows.h"

#include <array>
#include <vector>

// The pixel format of an image or of a bitmap.
struct GraphicsFormatInfo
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
    bool hasSamePixels(GraphicsFormatInfo const& other) const;
};

GraphicsFormatInfo GetBitmapFormatInfo(const NBitmap* bitmap);
PixelRows RowsOfBitmap(MacBitmap& pixels);

// False for a bitmap without pixels.
bool WriteGraphicsFormatBitmap(ByteSink sink, const NBitmap* bitmap);
// On any thread.
bool WriteGraphicsFormatRows(ByteSink sink, GraphicsFormatInfo const& info, PixelRows const& rows);

class RowDecoder;

// Where the pixels of an image go. On another thread they may go into a bitmap of the main thread, which may
// let go of it.
struct PixelTarget
{
    explicit PixelTarget(NBitmap const& bitmap);

    std::shared_ptr<void const> pixels; // keeps them
    GraphicsFormatInfo info;
    PixelRows rows;
};

// Reads an image a few rows at a time. Rows that the data lack stay white.
class GraphicsFormatReader
{
public:
    explicit GraphicsFormatReader(ByteSource source);
    ~GraphicsFormatReader();
    GraphicsFormatReader(GraphicsFormatReader const&) = delete;
    GraphicsFormatReader& operator=(GraphicsFormatReader const&) = delete;

    bool isImage() const { return isKnown; }
    int width() const { return int(file.width); }
    int height() const { return int(file.height); }
    bool hasAlpha() const { return file.components == GraphicsFormatInfo::RGBAlpha; }
    // Before the first row. Otherwise they go into a bitmap of its own.
    void readInto(PixelTarget const& target);
    // So many rows more; false once there are no others.
    bool read(int count);
    // The data are far too short for the size that they claim.
    bool isRefused() const;
    // Null when the header is damaged or asks for more than a bitmap can be.
    FERef<NBitmap> takeBitmap();

private:
    bool start();

    ByteReader in;
    GraphicsFormatInfo file;
    bool isKnown = false;
    FERef<NBitmap> bitmap;
    PixelRows rows;
    std::unique_ptr<RowDecoder> decoder;
};
