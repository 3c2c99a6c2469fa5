// Binary data and expressions as compressed text: "1:", then Base64 in short lines, of one zlib stream. An
// expression begins with a mark of its byte order, and its tokens are those of a link.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Streams/ByteStream.h"

#include <functional>
#include <span>
#include <string>

class NData;

// The zlib stream alone.
std::unique_ptr<NData> CompressBytes(void const* bytes, int length);

// Such texts in memory, for any thread. The first gives the bytes as they are asked for, fewer than there is
// room for only at the end; the text must outlive it. The second calls `write` with where the bytes go.
using CompressedBytes = std::function<std::size_t(std::span<std::uint8_t> room)>;
CompressedBytes ReadCompressedText(std::string_view text);
using BytesToCompress = std::function<void(std::span<std::uint8_t const> bytes)>;
std::string WriteCompressedText(std::function<void(BytesToCompress const&)> const& write,
                                std::string_view lineEnd);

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
    // Ends the compressed data.
    void close() override;

    // The data ended early, were damaged, or something stood behind them.
    bool isDamaged() const;

private:
    friend CompressedBytes ReadCompressedText(std::string_view text);
    class Writer;
    class Reader;

    Reader& openReader();

    int lineWidth;
    std::unique_ptr<Writer> writer;
    std::unique_ptr<Reader> reader;
};

// From now on OpenByteStream knows the compressed kind.
void InitCompressedByteStreams();
