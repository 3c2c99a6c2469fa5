// The rows of the raster format: the bytes that pixels give, the pixels that bytes give, and what damaged
// bytes must not do.
#include "Images/QGF.h"
#include "Images/RowDecoders.h"
#include "Images/RowEncoders.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

// Pixels of any depth in memory of their own, which the sanitizers watch to the byte.
class Pixels
{
public:
    Pixels(int depth, int width, int height, std::vector<std::uint32_t> const& values = {})
        : stride_((std::size_t(width) * std::size_t(depth) + 7) / 8),
          memory_(std::max<std::size_t>(1, stride_ * std::size_t(height)), 0)
    {
        rows = {memory_.data(), stride_, width, height, depth};
        for (std::size_t i = 0; i < values.size(); ++i)
            WithPixelLayout(depth, [&](auto layout) {
                layout.put(rows.row(int(i) / width), i % std::size_t(width), values[i]);
            });
    }

    std::vector<std::uint32_t> values() const
    {
        std::vector<std::uint32_t> all;
        for (int y = 0; y < rows.height; ++y)
            for (int x = 0; x < rows.width; ++x)
                WithPixelLayout(rows.depth,
                                [&](auto layout) { all.push_back(layout.get(rows.row(y), std::size_t(x))); });
        return all;
    }

    PixelRows rows;

private:
    std::size_t stride_;
    Bytes memory_;
};

Bytes encoded(Pixels const& pixels)
{
    Bytes bytes;
    ByteWriter out(
        [&](std::span<const std::uint8_t> block) { bytes.insert(bytes.end(), block.begin(), block.end()); });
    EXPECT_TRUE(EncodeRunLengthRows(out, pixels.rows));
    out.flush();
    return bytes;
}

// Older files have them so: pixel by pixel, each row filled up to four bytes.
Bytes plain(Pixels const& pixels)
{
    Bytes bytes;
    const std::vector<std::uint32_t> values = pixels.values();
    for (int y = pixels.rows.height; y-- > 0;) {
        int bits = 0;
        for (int x = 0; x < pixels.rows.width; ++x)
            for (int bit = pixels.rows.depth; bit-- > 0; ++bits) {
                if (bits % 8 == 0)
                    bytes.push_back(0);
                const std::uint32_t value = values[std::size_t(y * pixels.rows.width + x)];
                bytes.back() |= std::uint8_t((value >> bit & 1) << (7 - bits % 8));
            }
        bytes.resize((bytes.size() + 3) / 4 * 4);
    }
    return bytes;
}

// Hands the bytes over in small pieces, so that every record is cut somewhere.
ByteSource sourceOf(Bytes const& bytes, std::size_t piece = 5)
{
    return [&bytes, piece, at = std::size_t(0)](std::span<std::uint8_t> room) mutable {
        const std::size_t size = std::min({piece, room.size(), bytes.size() - at});
        std::copy_n(bytes.begin() + std::ptrdiff_t(at), size, room.begin());
        at += size;
        return size;
    };
}

PixelFormat directFormat(int depth, std::array<std::uint32_t, 3> masks, bool isRunLength)
{
    PixelFormat info;
    info.depth = std::uint8_t(depth);
    info.masks = masks;
    info.isRunLength = isRunLength;
    return info;
}

// In pieces of two rows.
bool decode(Bytes const& bytes, PixelFormat const& file, PixelFormat const& target, Pixels& into)
{
    ByteReader in(sourceOf(bytes));
    const std::unique_ptr<RowDecoder> decoder = MakeRowDecoder(in, into.rows, file, target);
    while (decoder->decode(2)) {
    }
    return !decoder->isRefused();
}

const std::array<std::uint32_t, 3> WholeWord{0xFF0000, 0xFF00, 0xFF};

}

TEST(RowCodec, EncodesRunsAndLiterals)
{
    constexpr std::uint32_t a = 10, b = 20, c = 30, d = 40, e = 50;
    const struct
    {
        int depth, width, height;
        std::vector<std::uint32_t> pixels;
        Bytes bytes;
    } cases[] = {
        {8, 1, 0, {}, {0, 1}},
        {8, 1, 1, {a}, {1, a, 0, 0, 0, 1}},
        {8, 4, 1, {a, a, a, b}, {3, a, 1, b, 0, 0, 0, 1}},
        {8, 5, 1, {a, b, c, d, e}, {0, 4, a, b, c, d, 1, e, 0, 0, 0, 1}},
        {8, 6, 1, {a, b, b, b, b, c}, {0, 3, a, b, b, 0, 2, b, 1, c, 0, 0, 0, 1}},
        {8, 4, 1, {a, b, c, c}, {0, 3, a, b, c, 0, 1, c, 0, 0, 0, 1}},
        {8, 300, 1, std::vector<std::uint32_t>(300, a), {255, a, 45, a, 0, 0, 0, 1}},
        {8, 2, 2, {a, a, b, b}, {2, b, 0, 0, 2, a, 0, 0, 0, 1}},
        {32, 2, 1, {0x01020304, 0x01020304}, {2, 1, 2, 3, 4, 0, 0, 0, 1}},
        {16, 4, 1, {a, b, c, d}, {0, 3, 0, a, 0, b, 0, c, 0, 1, 0, d, 0, 0, 0, 1}},
        {4, 6, 1, {1, 2, 1, 2, 1, 2}, {6, 0x12, 0, 0, 0, 1}},
        {4, 5, 1, {1, 2, 3, 4, 5}, {0, 3, 0x12, 0x30, 1, 0x40, 1, 0x50, 0, 0, 0, 1}},
        {1, 4, 1, {1, 0, 1, 1}, {0, 4, 0xB0, 0, 0, 0, 1}},
        {1, 3, 1, {1, 1, 0}, {0, 3, 0xC0, 0, 0, 0, 0, 1}},
        {1, 2, 1, {1, 0}, {1, 0x80, 1, 0, 0, 0, 0, 1}},
    };
    for (auto const& test : cases) {
        SCOPED_TRACE(testing::Message() << "depth " << test.depth << ", width " << test.width);
        EXPECT_EQ(test.bytes, encoded({test.depth, test.width, test.height, test.pixels}));
    }
}

// Long repeated groups are the hard case below 8 bits: a reader begins each run with the group's first pixel.
TEST(RowCodec, ReadsBackEveryDepth)
{
    std::mt19937 random(3);
    for (const int depth : {1, 2, 4, 8, 16, 24, 32})
        for (const bool isRunLength : {false, true})
            for (const int width : {1, 2, 7, 64, 700}) {
                std::vector<std::uint32_t> values;
                const std::uint32_t mask = ~0u >> (32 - depth);
                while (values.size() < std::size_t(width) * 3) {
                    const std::uint32_t group[]{std::uint32_t(random()) & mask,
                                                std::uint32_t(random()) & mask};
                    for (auto length = random() % 600; length > 0; --length)
                        values.push_back(group[length % 2]);
                }
                values.resize(std::size_t(width) * 3);

                const Pixels pixels(depth, width, 3, values);
                PixelFormat format = directFormat(depth, {1, 1, 1}, isRunLength);
                if (depth == 32)
                    format.components = PixelFormat::RGBAlpha;
                Pixels back(depth, width, 3);
                const Bytes bytes = isRunLength ? encoded(pixels) : plain(pixels);
                EXPECT_TRUE(decode(bytes, format, format, back));
                ASSERT_EQ(values, back.values())
                    << "depth " << depth << ", width " << width << ", runs " << isRunLength;
            }
}

TEST(RowCodec, TurnsSamplesIntoColours)
{
    const PixelFormat target = directFormat(32, WholeWord, true);
    const auto colours = [&](Bytes const& bytes, PixelFormat const& file, int width) {
        Pixels pixels(32, width, 1);
        decode(bytes, file, target, pixels);
        return pixels.values();
    };
    using Colours = std::vector<std::uint32_t>;

    PixelFormat indexed = directFormat(1, {}, false);
    indexed.isIndexed = true;
    indexed.palette = {{255, 255, 255}, {0, 0, 0}};
    EXPECT_EQ((Colours{0xFFFFFFFF, 0xFF000000}), colours({0x40, 0, 0, 0}, indexed, 2));

    // Whatever stands in the byte that has no meaning, the colour is there.
    EXPECT_EQ((Colours{0xFF112233}), colours({0, 0x11, 0x22, 0x33}, directFormat(32, WholeWord, false), 1));

    const PixelFormat fiveBits = directFormat(16, {0x7C00, 0x03E0, 0x001F}, false);
    EXPECT_EQ((Colours{0xFF838383, 0xFFFFFFFF}), colours({0x42, 0x10, 0x7F, 0xFF}, fiveBits, 2));

    PixelFormat grey = directFormat(8, {0xFF, 0xFF, 0xFF}, false);
    grey.components = PixelFormat::Grey;
    grey.isInverted = true;
    EXPECT_EQ((Colours{0xFFFFFFFF, 0xFF000000}), colours({0, 255, 0, 0}, grey, 2));

    // Runs repeat the samples of a byte; a run ends with its row, and the palette with its last entry.
    PixelFormat nibbles = indexed;
    nibbles.depth = 4;
    nibbles.isRunLength = true;
    EXPECT_EQ((Colours{0xFF000000, 0xFFFFFFFF, 0xFF000000}), colours({200, 0x10, 0, 0}, nibbles, 3));
    EXPECT_EQ((Colours{0xFF000000}), colours({1, 0x90, 0, 0}, nibbles, 1));
}

TEST(RowCodec, StopsWhereTheDataEnd)
{
    const PixelFormat runs = directFormat(8, {255, 255, 255}, true);
    Pixels pixels(8, 2, 3);
    EXPECT_TRUE(decode({2, 7, 0, 0}, runs, runs, pixels));
    EXPECT_EQ((std::vector<std::uint32_t>{255, 255, 255, 255, 7, 7}), pixels.values());
    EXPECT_TRUE(decode({0, 2, 9, 9, 0, 1}, runs, runs, pixels));

    // Plain rows go on with the value of missing bytes.
    const PixelFormat plain = directFormat(8, {255, 255, 255}, false);
    EXPECT_TRUE(decode({1, 2, 0, 0, 3}, plain, plain, pixels));
    EXPECT_EQ((std::vector<std::uint32_t>{255, 255, 3, 255, 1, 2}), pixels.values());
}

TEST(RowCodec, DamagedRowsStayInsideTheBitmap)
{
    for (const int depth : {1, 4, 8, 24, 32}) {
        std::vector<std::uint32_t> values;
        for (std::uint32_t i = 0; i < 60; ++i)
            values.push_back(i / 7 * 0x01010101 + i % 2);
        const Bytes good = encoded({depth, 12, 5, values});
        const PixelFormat file = directFormat(depth, {1, 1, 1}, true);
        test::fuzz({std::string(good.begin(), good.end())}, 4000, [&](std::string const& text) {
            const Bytes bytes(text.begin(), text.end());
            Pixels same(depth, 12, 5), colours(32, 12, 5), narrow(32, 0, 5);
            decode(bytes, file, file, same);
            decode(bytes, file, directFormat(32, WholeWord, true), colours);
            decode(bytes, file, directFormat(32, WholeWord, true), narrow);
        });
    }
}
