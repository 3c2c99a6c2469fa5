#include "Images/RowEncoders.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr int LongestRecord = 255;
constexpr int Stretch = 16;

// Compares a stretch of 32-bit pixels, four at once.
class Words
{
public:
    static bool allSame(const std::uint8_t* a, const std::uint8_t* b)
    {
        Four same = at(a, 0) == at(b, 0);
        for (int i = 4; i < Stretch; i += 4)
            same &= at(a, i) == at(b, i);
        const auto [low, high] = std::bit_cast<std::array<std::int64_t, 2>>(same);
        return (low & high) == -1;
    }
    static bool noneSame(const std::uint8_t* a, const std::uint8_t* b)
    {
        Four same = at(a, 0) == at(b, 0);
        for (int i = 4; i < Stretch; i += 4)
            same |= at(a, i) == at(b, i);
        const auto [low, high] = std::bit_cast<std::array<std::int64_t, 2>>(same);
        return (low | high) == 0;
    }

private:
    using Four [[gnu::vector_size(16)]] = std::int32_t;

    static Four at(const std::uint8_t* pixels, int index)
    {
        Four four;
        std::memcpy(&four, pixels + 4 * index, sizeof four);
        return four;
    }
};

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

    // Whether a stretch of pixels all do so, or none of them.
    static bool allRepeat(const std::uint8_t* row, int x)
    {
        if constexpr (Layout::Bytes == 4)
            return Words::allSame(row + 4 * x, row + 4 * x + 4);
        for (int i = 0; i < Stretch; ++i)
            if (!repeats(row, x + i))
                return false;
        return true;
    }
    static bool noneRepeats(const std::uint8_t* row, int x)
    {
        if constexpr (Layout::Bytes == 4)
            return Words::noneSame(row + 4 * x, row + 4 * x + 4);
        for (int i = 0; i < Stretch; ++i)
            if (repeats(row, x + i))
                return false;
        return true;
    }

    int writeRun(const std::uint8_t* row, int x)
    {
        int last = x; // of those that are repeated
        while (last + Stretch + PerByte < width_ && allRepeat(row, last))
            last += Stretch;
        while (last + PerByte < width_ && repeats(row, last))
            ++last;
        const int end = last + PerByte;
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
        int end = std::min(x + 3, width_ - PerByte);
        while (end + Stretch + PerByte < width_ && noneRepeats(row, end))
            end += Stretch;
        while (end + PerByte < width_ && !repeats(row, end))
            ++end;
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
