#include "Foundation/Streams/ByteStream.h"

#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Streams/SixBitText.h"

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
    const NData data(bytes);
    return std::string(EncodeNDataAsSixBitText(&data)->text());
}

std::string decoded(std::string_view text)
{
    const NData data(text);
    return std::string(DecodeSixBitTextToNData(&data)->text());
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
    EXPECT_EQ(EncodeNDataAsSixBitText(nullptr), nullptr);
    test::fuzz({encoded(allBytes(100)), "\"\\<\\\n0123\\>\""}, 2000, decoded);
}

TEST(ByteStream, CarriesBytesInEveryForm)
{
    for (const ByteStreamKind kind : {ByteStreamKind::Plain, ByteStreamKind::SixBitText}) {
        sNoteStream* stream = OpenNoteStream(true, nullptr, false, "w");
        auto bytes = OpenByteStream(stream, kind, 60);
        const std::string content = allBytes(1000);
        EXPECT_EQ(bytes->write(content.data(), 1, 999), 999);
        EXPECT_TRUE(bytes->putByte(content[999]));
        EXPECT_EQ(CloseByteStream(std::move(bytes)), stream);
        const std::unique_ptr<NData> text = CloseNoteStream(stream);

        stream = OpenNoteStreamOnData(text.get(), "r");
        bytes = OpenByteStream(stream, kind);
        EXPECT_EQ(bytes->getByte(), 0);
        std::string read(1010, ' ');
        EXPECT_GE(bytes->read(read.data(), 1, 1010), 999);
        EXPECT_EQ(read.substr(0, 999), content.substr(1));
        EXPECT_EQ(bytes->getByte(), -1);
        CloseByteStream(std::move(bytes));
        CloseNoteStream(stream);
    }
    EXPECT_EQ(OpenByteStream(nullptr, ByteStreamKind::Compressed), nullptr);
}
