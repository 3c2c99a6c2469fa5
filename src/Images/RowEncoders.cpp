#include "Images/RowEncoders.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr int LongestRecord = 255;

// Whether the next one repeats each of so many 32-bit pixels, or none of them; four are compared at once.
template <bool areRepeated, int count>
bool AreAlike(const std::uint8_t* pixels)
{
    using Four [[gnu::vector_size(16)]] = std::int32_t;
    Four exceptions = {};
    for (int i = 0; i < count; i += 4) {
        Four each, next;
        std::memcpy(&each, pixels + 4 * i, sizeof each);
        std::memcpy(&next, pixels + 4 * i + 4, sizeof next);
        exceptions |= areRepeated ? each ^ next : each == next;
    }
    const auto [first, last] = std::bit_cast<std::array<std::int64_t, 2>>(exceptions);
    return (first | last) == 0;
}

template <class Layout>
class RowEncoder
{
public:
    RowEncoder(ByteWriter& out, int width) : out_(out), width_(width) {}

    void writeRunLengthRow(const std::uint8_t* row)
    {
        int x = 0;
        while (x + PerByte < width_)
            x += repeats(row, x) ? writeRun(row, x) : writeLiteralStretch(row, x);
        if (x < width_)
            writeLiteral(row, x, width_ - x);
        out_.put({0, 0});
    }

private:
    static constexpr int PerByte = Layout::PerByte;
    static constexpr int PixelsInBlock = 512; // fills whole bytes at every depth

    // Whether the pixel at x is repeated by the next group of pixels; from 8 bits on a group is one pixel.
    static bool repeats(const std::uint8_t* row, int x)
    {
        return Layout::get(row, x) == Layout::get(row, x + PerByte);
    }

    // The end of the pixels from x on that are all repeated, or not.
    template <bool areRepeated>
    int endOfAlike(const std::uint8_t* row, int x) const
    {
        if constexpr (Layout::Bytes == 4) {
            while (x + 16 < width_ && AreAlike<areRepeated, 16>(row + 4 * x))
                x += 16;
            while (x + 4 < width_ && AreAlike<areRepeated, 4>(row + 4 * x))
                x += 4;
        }
        while (x + PerByte < width_ && repeats(row, x) == areRepeated)
            ++x;
        return x;
    }

    int writeRun(const std::uint8_t* row, int x)
    {
        const int end = endOfAlike<true>(row, x) + PerByte;
        // Readers begin every run with the first pixel of its group.
        const int longest = isUniformGroup(row, x) ? LongestRecord : LongestRecord / PerByte * PerByte;
        for (int at = x; at < end; at += longest) {
            out_.put(std::uint8_t(std::min(longest, end - at)));
            writePixels(row, x, PerByte);
        }
        return end - x;
    }

    static bool isUniformGroup(const std::uint8_t* row, int x)
    {
        for (int i = 1; i < PerByte; ++i)
            if (Layout::get(row, x + i) != Layout::get(row, x))
                return false;
        return true;
    }

    // Up to the next repetition, but at least three pixels where the row has them.
    int writeLiteralStretch(const std::uint8_t* row, int x)
    {
        const int end = endOfAlike<false>(row, std::min(x + 3, width_ - PerByte));
        for (int at = x; at < end; at += LongestRecord)
            writeLiteral(row, at, std::min(LongestRecord, end - at));
        return end - x;
    }

    // One or two pixels are runs: as literals their counts would be escapes.
    void writeLiteral(const std::uint8_t* row, int x, int count)
    {
        if (count < 3) {
            for (int i = 0; i < count; ++i) {
                out_.put(1);
                writePixels(row, x + i, 1);
            }
            return;
        }
        out_.put({0, std::uint8_t(count)});
        writePixels(row, x, count);
        if (LiteralHasPad(count, PerByte))
            out_.put(0);
    }

    // As many bytes as the pixels fill, at most PixelsInBlock pixels.
    void writePixels(const std::uint8_t* row, int x, int count)
    {
        std::uint8_t* out = out_.room(PixelsInBlock * Layout::Bytes);
        if constexpr (Layout::Bytes == 4) {
            CopyBigEndianWords(out, row + 4 * x, count);
            out += 4 * count;
        } else if constexpr (PerByte > 1) {
            for (int i = 0; i < count; i += PerByte)
                *out++ = packedGroup(row, x + i, std::min(PerByte, count - i));
        } else {
            for (int i = 0; i < count; ++i, out += Layout::Bytes)
                Layout::put(out, 0, Layout::get(row, x + i));
        }
        out_.wrote(out);
    }

    static std::uint8_t packedGroup(const std::uint8_t* row, int x, int count)
    {
        std::uint8_t byte = 0;
        for (int i = 0; i < count; ++i)
            Layout::put(&byte, i, Layout::get(row, x + i));
        return byte;
    }

    ByteWriter& out_;
    const int width_;
};

}

std::uint32_t RowPadBytes(std::uint32_t width, int depth)
{
    const std::uint64_t bits = std::uint64_t(width) * std::uint64_t(depth);
    return std::uint32_t(((bits + 31) / 32 * 4) - (bits + 7) / 8);
}

bool EncodeRunLengthRows(ByteWriter& out, PixelRows const& rows)
{
    return WithPixelLayout(rows.depth, [&](auto layout) {
        RowEncoder<decltype(layout)> encoder(out, rows.width);
        for (int y = rows.height; y-- > 0;)
            encoder.writeRunLengthRow(rows.row(y));
        out.put({0, 1});
    });
}
