// Bytes inside a text stream: as they are, as six-bit text, or compressed. So a picture can be read and
// written without knowing where it stands.
#pragma once

#include <memory>

struct sNoteStream;

enum class ByteStreamKind
{
    Plain = 0,
    SixBitText = 1,
    Compressed = 2
};

class ByteStream
{
public:
    explicit ByteStream(sNoteStream* source) : source(source) {}
    virtual ~ByteStream() = default;

    virtual bool putByte(int byte) = 0;
    virtual int getByte() = 0; // -1 at the end
    // As fwrite and fread.
    virtual int write(const void* buffer, int size, int count) = 0;
    virtual int read(void* buffer, int size, int count) = 0;
    // Writes what the encoding still holds. The source stays open.
    virtual void close() {}

    sNoteStream* const source;
};

std::unique_ptr<ByteStream> OpenByteStream(sNoteStream* source, ByteStreamKind kind, int lineWidth = 0);
// Gives back the source.
sNoteStream* CloseByteStream(std::unique_ptr<ByteStream> stream);

// Compressed streams are made where compressed data are known.
using CompressedByteStreamMaker = std::unique_ptr<ByteStream> (*)(sNoteStream* source, int lineWidth);
void SetCompressedByteStreamMaker(CompressedByteStreamMaker maker);
