#include "Foundation/Streams/SixBitText.h"

#include "Foundation/ByteArray.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

std::string allBytes(int size)
{
    std::string bytes;
    for (int i = 0; i < size; ++i)
        bytes += char(i * 7);
    return bytes;
}

std::string encoded(std::string_view bytes)
{
    const ByteArray data(bytes);
    return std::string(EncodeAsSixBitText(&data)->text());
}

std::string decoded(std::string_view text)
{
    const ByteArray data(text);
    return std::string(DecodeSixBitText(&data)->text());
}

}

TEST(SixBitText, ComesBackWhateverItsLineEnds)
{
    EXPECT_EQ(encoded(std::string(3, '\0')), "0000");
    EXPECT_EQ(encoded("\x04"), "10");
    EXPECT_EQ(encoded("\xB0"), "/0");
    EXPECT_EQ(encoded(allBytes(48)).size(), 64u);
    EXPECT_EQ(encoded(allBytes(49)).size(), 67u);
    for (int size = 0; size < 150; ++size) {
        std::string text = encoded(allBytes(size));
        EXPECT_EQ(decoded(text), allBytes(size));
        for (std::size_t i = 5; i < text.size(); i += 11)
            text.insert(i, "\r\n");
        EXPECT_EQ(decoded(text), allBytes(size));
    }
    EXPECT_EQ(EncodeAsSixBitText(nullptr), nullptr);
    test::fuzz({encoded(allBytes(100)), "\"\\<\\\n0123\\>\""}, 2000, decoded);
}

TEST(SixBitText, ComesInPieces)
{
    const std::string bytes = allBytes(100);
    std::string text;
    SixBitLines lines(16);
    for (std::size_t at = 0, size = 1; at < bytes.size(); at += size++)
        lines.add(std::string_view(bytes).substr(at, size), text);
    lines.finish(text);
    EXPECT_EQ(text.find('\n'), 16u);
    EXPECT_EQ(decoded(text), bytes + std::string(2, '\0')) << "whole groups";
}
