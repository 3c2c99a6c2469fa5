#include "Expressions/Text/CompressedData.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Text/Base64.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "RandomExpr.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

std::string base64(std::string_view bytes, int lineLength = 0)
{
    sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
    WriteBase64ToNoteStream(stream, bytes.data(), int(bytes.size()), lineLength);
    return std::string(CloseNoteStream(stream)->text());
}

std::string compressed(ExprObject const* expression)
{
    return std::string(CompressExpr(expression)->text());
}

// The text of an expression whose bytes, its mark included, are these.
std::string compressedTokens(std::string_view bytes)
{
    return "1:" + base64(CompressBytes(bytes.data(), int(bytes.size()))->text());
}

std::string uncompressedTokens(std::string const& text)
{
    NData data(text);
    const NoteStreamHandle source(OpenNoteStreamOnData(&data, "r"));
    CompressedDataStream stream(source.get());
    std::string bytes;
    for (int byte = stream.getByte(); byte >= 0; byte = stream.getByte())
        bytes += char(byte);
    return bytes;
}

TEST(CompressedData, Base64)
{
    EXPECT_EQ(base64(""), "");
    EXPECT_EQ(base64("M"), "TQ==");
    EXPECT_EQ(base64("Ma"), "TWE=");
    EXPECT_EQ(base64("Man"), "TWFu");
    EXPECT_EQ(base64("ManManMa", 8), "TWFuTWFu\nTWE=");
}

TEST(CompressedData, ExpressionsComeBackAsTheSameObjects)
{
    test::RandomExpr random(5);
    for (int i = 0; i < 500; ++i) {
        const ExprRef expression = random.make(5);
        EXPECT_EQ(UncompressExpr(compressed(expression.get())), expression) << expression->debugPrint();
    }
    std::vector<double> numbers(100'000);
    std::iota(numbers.begin(), numbers.end(), 0.5);
    const ExprRef array = MakeListExpr(MakeListExpr(std::span<double const>(numbers)), MakeRealExpr(2));
    const std::string text = compressed(array.get());
    EXPECT_TRUE(text.starts_with("1:"));
    EXPECT_EQ(text.find('\n'), 62u);
    EXPECT_EQ(UncompressExpr(text), array);

    // The same with the highest byte of every number first.
    std::string bytes = uncompressedTokens(text);
    bytes.replace(0, 4, "!peZ");
    const auto reverse = [&](std::size_t at) {
        std::reverse(bytes.begin() + long(at), bytes.begin() + long(at) + 8);
    };
    for (std::size_t i = 0; i < numbers.size(); ++i)
        reverse(bytes.size() - 9 - 8 * (i + 1));
    reverse(bytes.size() - 8);
    EXPECT_EQ(UncompressExpr(compressedTokens(bytes)), array);
}

TEST(CompressedData, DamagedTextsGiveNull)
{
    const ExprRef expression = MakeFunctionExpr("f", MakeStringExpr("text"), MakeListExpr({1., 2., 3.}));
    const std::string text = compressed(expression.get());
    EXPECT_EQ(UncompressExpr("\"\\\n " + text + "\""), expression);
    for (std::string const& other : {text + "AAAA", text.substr(0, text.size() / 2), text.substr(2),
                                     "2:" + text.substr(2), std::string(), std::string("1:")})
        EXPECT_FALSE(UncompressExpr(other)) << other;

    const std::string bytes = uncompressedTokens(text);
    EXPECT_EQ(UncompressExpr(compressedTokens(bytes)), expression);
    for (std::string const& other : {bytes + "#\1x", bytes + "#", bytes.substr(0, bytes.size() - 1),
                                     "zep!" + bytes.substr(4), bytes.substr(0, 3), "Zep!?" + bytes.substr(4)})
        EXPECT_FALSE(UncompressExpr(compressedTokens(other)));
}

TEST(CompressedData, DamagedDataAreReadSafely)
{
    test::RandomExpr random(7);
    std::vector<std::string> texts, tokens;
    for (int i = 0; i < 40; ++i) {
        texts.push_back(compressed(random.make(6).get()));
        tokens.push_back(uncompressedTokens(texts.back()));
    }
    test::fuzz(texts, 3000, [](std::string const& text) { UncompressExpr(text); });
    test::fuzz(tokens, 6000, [](std::string const& bytes) { UncompressExpr(compressedTokens(bytes)); });
}

TEST(CompressedData, StreamsInsideOtherText)
{
    InitCompressedByteStreams();
    sNoteStream* text = OpenNoteStream(true, nullptr, false, "w");
    WriteStringToNoteStream(text, "before \"");
    std::unique_ptr<ByteStream> stream = OpenByteStream(text, ByteStreamKind::Compressed, 20);
    const std::string bytes(1000, 'x');
    EXPECT_EQ(stream->write(bytes.data(), 10, 100), 100);
    EXPECT_TRUE(stream->putByte(0xFF));
    EXPECT_EQ(CloseByteStream(std::move(stream)), text);
    WriteStringToNoteStream(text, "\" behind");

    SeekNoteStream(text, 7, SEEK_SET);
    stream = OpenByteStream(text, ByteStreamKind::Compressed);
    std::string read(1000, ' ');
    EXPECT_EQ(stream->read(read.data(), 10, 100), 100);
    EXPECT_EQ(read, bytes);
    EXPECT_FALSE(stream->atEnd());
    EXPECT_EQ(stream->getByte(), 0xFF);
    EXPECT_TRUE(stream->atEnd());
    EXPECT_EQ(stream->getByte(), -1);
    CloseByteStream(std::move(stream));
    CloseNoteStream(text);
}

}
