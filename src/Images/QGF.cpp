#include "Images/QGF.h"

#include "Images/RowDecoders.h"
#include "Images/RowEncoders.h"

#include <QImage>
#include <string_view>

namespace {

constexpr std::string_view Magic = "Quorvelline Graphics Format";
constexpr std::uint8_t MajorVersion = 3;
constexpr std::uint8_t MinorVersion = 1;

enum ExtensionTag : std::uint8_t
{
    EndOfExtensions = 0,
    Inverted = 1
};

void writeHeader(ByteWriter& out, PixelFormat const& info)
{
    for (const char byte : Magic)
        out.put(std::uint8_t(byte));
    out.put({MajorVersion, MinorVersion});
    out.putNumber(info.width, 4);
    out.putNumber(info.height, 4);
    out.put({info.depth, info.isIndexed, info.components, info.isRunLength});
    if (info.isInverted)
        out.put({Inverted, 0, 0, 0, 1, 1});
    out.put(EndOfExtensions);

    const int unit = info.unitBytes();
    out.putNumber(info.masks[0], unit);
    if (info.components >= PixelFormat::RGB) {
        out.putNumber(info.masks[1], unit);
        out.putNumber(info.masks[2], unit);
    }
    if (info.components % 2 == 0)
        out.putNumber(0, unit); // alpha has no mask of its own
}

// Reads a header; whatever it claims is checked before it counts.
class HeaderReader
{
public:
    explicit HeaderReader(ByteReader& in) : in_(in) {}

    bool read(PixelFormat& info)
    {
        if (!readMagic())
            return false;
        info.width = number(4);
        info.height = number(4);
        info.depth = std::uint8_t(number(1));
        info.isIndexed = number(1) != 0;
        info.components = std::uint8_t(number(1));
        info.isRunLength = number(1) != 0;
        if (info.depth < 1 || info.depth > 32 || info.components < PixelFormat::Grey ||
            info.components > PixelFormat::RGBAlpha || !readExtensions(info))
            return false;
        return (info.isIndexed ? readPalette(info) : readMasks(info)) && !isShort_;
    }

private:
    std::uint32_t number(int bytes)
    {
        std::uint32_t value = 0;
        for (int i = 0; i < bytes; ++i) {
            const int byte = in_.get();
            isShort_ |= byte < 0;
            value = value << 8 | std::uint8_t(byte);
        }
        return value;
    }

    bool readMagic()
    {
        for (const char byte : Magic)
            if (in_.get() != byte)
                return false;
        return in_.get() == MajorVersion && in_.get() == MinorVersion;
    }

    bool readExtensions(PixelFormat& info)
    {
        while (!isShort_) {
            const std::uint32_t tag = number(1);
            if (tag == EndOfExtensions)
                return !isShort_;
            const std::uint32_t length = number(4);
            if (tag == Inverted && length == 1)
                info.isInverted = number(1) != 0;
            else if (!in_.skip(length))
                return false;
        }
        return false;
    }

    bool readPalette(PixelFormat& info)
    {
        constexpr int DeepestPalette = 16;
        const std::uint64_t most = std::uint64_t(1) << std::min<int>(info.depth, DeepestPalette);
        const std::uint32_t written = number(4);
        const std::uint64_t count = written ? written : most;
        if (count > most || isShort_)
            return false;
        const bool isGrey = info.components < PixelFormat::RGB;
        while (info.palette.size() < count && !isShort_) {
            const auto red = std::uint8_t(number(1));
            const std::uint8_t green = isGrey ? red : std::uint8_t(number(1));
            const std::uint8_t blue = isGrey ? red : std::uint8_t(number(1));
            info.palette.push_back({red, green, blue});
            if (info.components % 2 == 0)
                number(1);
        }
        return !isShort_;
    }

    bool readMasks(PixelFormat& info)
    {
        const int unit = info.unitBytes();
        const bool isGrey = info.components < PixelFormat::RGB;
        info.masks.fill(number(unit));
        if (!isGrey) {
            info.masks[1] = number(unit);
            info.masks[2] = number(unit);
        }
        if (info.components % 2 == 0)
            number(unit);
        return info.masks[0] && info.masks[1] && info.masks[2];
    }

    ByteReader& in_;
    bool isShort_ = false;
};

}

bool PixelFormat::hasSamePixels(PixelFormat const& other) const
{
    return depth == other.depth && isIndexed == other.isIndexed && components == other.components &&
           (isIndexed ? palette == other.palette : masks == other.masks);
}

PixelFormat PixelFormatOfBitmap(const Bitmap* bitmap)
{
    PixelFormat info;
    PixelBuffer const& pixels = *bitmap->pixels;
    info.width = std::uint32_t(pixels.width());
    info.height = std::uint32_t(pixels.height());
    if (pixels.is32Bit()) {
        info.components = pixels.hasAlpha() ? PixelFormat::RGBAlpha : PixelFormat::RGB;
        info.masks = {0xFF0000, 0xFF00, 0xFF};
    } else {
        info.depth = 8;
        info.components = PixelFormat::Grey;
        info.masks = {0xFF, 0xFF, 0xFF};
    }
    return info;
}

PixelRows RowsOfBitmap(PixelBuffer& pixels)
{
    return {pixels.row(0), pixels.stride(), pixels.width(), pixels.height(), pixels.is32Bit() ? 32 : 8};
}

bool WriteQGF(ByteSink sink, const Bitmap* bitmap)
{
    return bitmap && bitmap->pixels &&
           WriteQGFRows(std::move(sink), PixelFormatOfBitmap(bitmap), RowsOfBitmap(*bitmap->pixels));
}

bool WriteQGFRows(ByteSink sink, PixelFormat const& info, PixelRows const& rows)
{
    ByteWriter out(std::move(sink));
    writeHeader(out, info);
    return EncodeRunLengthRows(out, rows);
}

QGFReader::QGFReader(ByteSource source) : in(std::move(source))
{
    isKnown = HeaderReader(in).read(file) && file.width <= PixelBuffer::LongestSide &&
              file.height <= PixelBuffer::LongestSide;
}

QGFReader::~QGFReader() = default;

PixelTarget::PixelTarget(Bitmap const& bitmap)
    : info(PixelFormatOfBitmap(&bitmap)), rows(RowsOfBitmap(*bitmap.pixels))
{
    pixels = std::make_shared<QImage const>(std::as_const(*bitmap.pixels).image());
}

void QGFReader::readInto(PixelTarget const& target)
{
    rows = target.rows;
    rows.width = int(file.width);
    rows.height = int(file.height);
    if (isKnown)
        decoder = MakeRowDecoder(in, rows, file, target.info);
}

// The decoder sets every pixel, so that none need be set before.
bool QGFReader::start()
{
    bitmap = Bitmap::create(
        PixelBuffer::create(std::max(1, int(file.width)), std::max(1, int(file.height)), hasAlpha()));
    if (!bitmap)
        return false;
    if (file.width == 0 || file.height == 0)
        bitmap->pixels->clear({65535, 65535, 65535}, 1);
    readInto(PixelTarget(*bitmap));
    return true;
}

bool QGFReader::read(int count)
{
    if (!isKnown || (!decoder && !start()))
        return false;
    return decoder->decode(count);
}

bool QGFReader::isRefused() const
{
    return decoder && decoder->isRefused();
}

CountedRef<Bitmap> QGFReader::takeBitmap()
{
    return isRefused() ? nullptr : std::move(bitmap);
}
