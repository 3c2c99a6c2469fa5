// Bytes inside a text stream: as they are, as six-bit text, or compressed. So a picture can be read and
// written without knowing where it stands.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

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
    virtual bool atEnd();
    // Writes what the encoding still holds. The source stays open.
    virtual void close() {}

    sNoteStream* const source;
    std::vector<std::uint8_t> buffer; // what RefillByteStream read
    int position = 0;
    int count = 0;
};

std::unique_ptr<ByteStream> OpenByteStream(sNoteStream* source, ByteStreamKind kind, int lineWidth = 0);
// Gives back the source.
sNoteStream* CloseByteStream(std::unique_ptr<ByteStream> stream);
// Reads ahead into the stream's buffer: the first byte, -1 at the end.
int RefillByteStream(ByteStream* stream);
bool ByteStreamAtEnd(ByteStream* stream);

// Compressed streams are made where compressed data are known.
using CompressedByteStreamMaker = std::unique_ptr<ByteStream> (*)(sNoteStream* source, int lineWidth);
void SetCompressedByteStreamMaker(CompressedByteStreamMaker maker);
