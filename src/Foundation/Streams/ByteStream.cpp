#include "Foundation/Streams/ByteStream.h"

#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Streams/SixBitText.h"

namespace {

CompressedByteStreamMaker makeCompressed = nullptr;

class PlainByteStream : public ByteStream
{
public:
    using ByteStream::ByteStream;

    bool putByte(int byte) override
    {
        const char c = char(byte);
        return write(&c, 1, 1) == 1;
    }
    int getByte() override { return ReadNoteStreamChar(source); }
    int write(const void* bytes, int size, int n) override
    {
        return WriteNoteStreamBlock(bytes, size, n, source);
    }
    int read(void* bytes, int size, int n) override { return ReadNoteStream(bytes, size, n, source); }
};

class SixBitByteStream : public ByteStream
{
public:
    SixBitByteStream(sNoteStream* source, int lineWidth)
        : ByteStream(source), coder(Create6BitCoder(source, lineWidth))
    {}

    bool putByte(int byte) override
    {
        Write6BitByte(byte, coder.get());
        return true;
    }
    int getByte() override { return Read6BitByte(coder.get()); }
    int write(const void* bytes, int size, int n) override
    {
        return Write6BitBlock(bytes, size, n, coder.get());
    }
    int read(void* bytes, int size, int n) override { return Read6BitBlock(bytes, size, n, coder.get()); }
    void close() override { coder.reset(); }

private:
    SixBitCoderHandle coder;
};

}

std::unique_ptr<ByteStream> OpenByteStream(sNoteStream* source, ByteStreamKind kind, int lineWidth)
{
    switch (kind) {
    case ByteStreamKind::Plain:
        return std::make_unique<PlainByteStream>(source);
    case ByteStreamKind::SixBitText:
        return std::make_unique<SixBitByteStream>(source, lineWidth);
    case ByteStreamKind::Compressed:
        return makeCompressed ? makeCompressed(source, lineWidth) : nullptr;
    }
    return nullptr;
}

sNoteStream* CloseByteStream(std::unique_ptr<ByteStream> stream)
{
    if (!stream)
        return nullptr;
    stream->close();
    return stream->source;
}

void SetCompressedByteStreamMaker(CompressedByteStreamMaker maker)
{
    makeCompressed = maker;
}
