#include "Expressions/Text/CompressedData.h"
#include "Expressions/Text/Base64.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"

#include <gtest/gtest.h>

namespace {

std::string base64(std::string_view bytes, int lineLength = 0)
{
    sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
    Base64Writer writer(stream, lineLength);
    writer.write(bytes);
    writer.finish();
    return std::string(CloseNoteStream(stream)->text());
}

TEST(CompressedData, Base64)
{
    EXPECT_EQ(base64(""), "");
    EXPECT_EQ(base64("M"), "TQ==");
    EXPECT_EQ(base64("Ma"), "TWE=");
    EXPECT_EQ(base64("Man"), "TWFu");
    EXPECT_EQ(base64("ManManMa", 8), "TWFuTWFu\nTWE=");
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
    EXPECT_EQ(stream->getByte(), 0xFF);
    EXPECT_EQ(stream->getByte(), -1);
    CloseByteStream(std::move(stream));
    CloseNoteStream(text);
}

}
