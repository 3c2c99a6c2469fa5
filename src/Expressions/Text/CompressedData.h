// Binary data and expressions as compressed text: "1:", then Base64 in short lines, of one zlib stream. An
// expression begins with a mark of its byte order, and its tokens are those of a link.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Streams/ByteStream.h"

class NData;

// The zlib stream alone.
std::unique_ptr<NData> CompressBytes(void const* bytes, int length);

// Compressed bytes inside the text of a note stream, which stays the caller's.
class CompressedDataStream : public ByteStream
{
public:
    // Whether it is written or read follows from the first operation. Width 0 means 60.
    explicit CompressedDataStream(sNoteStream* source, int lineWidth = 0);
    ~CompressedDataStream() override;

    bool putByte(int byte) override;
    int getByte() override;
    int write(void const* buffer, int size, int count) override;
    int read(void* buffer, int size, int count) override;
    bool atEnd() override;
    // Ends the compressed data.
    void close() override;

    // The data ended early, were damaged, or something stood behind them.
    bool isDamaged() const;

private:
    class Writer;
    class Reader;

    Reader& openReader();

    int lineWidth;
    std::unique_ptr<Writer> writer;
    std::unique_ptr<Reader> reader;
};

// From now on OpenByteStream knows the compressed kind.
void InitCompressedByteStreams();
