#include "Expressions/Text/CompressedData.h"
#include "Expressions/Text/Base64.h"

#include <gtest/gtest.h>

namespace {

std::string base64(std::string_view bytes, int lineLength = 0)
{
    std::string text;
    Base64Lines lines(lineLength);
    lines.add(bytes, text);
    lines.finish(text);
    return text;
}

TEST(CompressedData, Base64)
{
    EXPECT_EQ(base64(""), "");
    EXPECT_EQ(base64("M"), "TQ==");
    EXPECT_EQ(base64("Ma"), "TWE=");
    EXPECT_EQ(base64("Man"), "TWFu");
    EXPECT_EQ(base64("ManManMa", 8), "TWFuTWFu\nTWE=");
}

TEST(CompressedData, ComesBackOutOfAString)
{
    const std::string bytes(1000, 'x');
    const std::string text = WriteCompressedText(
        [&](BytesToCompress const& sink) {
            for (int part = 0; part < 2; ++part)
                sink({reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size() / 2});
        },
        "\\\n", 20);
    EXPECT_EQ(text.substr(0, 2), "1:");
    const std::string quoted = '"' + text + "\" behind";
    const CompressedBytes read = ReadCompressedText(quoted);
    std::string back(2000, ' ');
    EXPECT_EQ(read({reinterpret_cast<std::uint8_t*>(back.data()), back.size()}), bytes.size());
    EXPECT_EQ(back.substr(0, bytes.size()), bytes);
}

}
