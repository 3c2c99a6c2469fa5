// Binary data and expressions as compressed text: "1:", then Base64 in short lines, of one zlib stream. An
// expression begins with a mark of its byte order, and its tokens are those of a link.
#pragma once

#include "Expressions/ExprObject.h"

#include <memory>

class NData;

std::unique_ptr<NData> CompressExpr(ExprObject const* expression);
// Null for a text that is damaged anywhere.
ExprRef UncompressExpr(std::string_view text);
// The zlib stream alone.
std::unique_ptr<NData> CompressBytes(void const* bytes, int length);

// Without line breaks when the line length is 0.
void WriteBase64ToNoteStream(sNoteStream* stream, void const* bytes, int length, int lineLength = 0);

// Compressed bytes inside the text of a note stream, which stays the caller's.
class CompressedDataStream
{
public:
    // Whether the stream is read or written follows from the first operation. Width 0 means 60.
    explicit CompressedDataStream(sNoteStream* stream, int lineWidth = 0);
    ~CompressedDataStream();
    CompressedDataStream(CompressedDataStream const&) = delete;
    CompressedDataStream& operator=(CompressedDataStream const&) = delete;

    void putByte(int byte);
    int getByte(); // -1 at the end
    // As fwrite and fread: the number of whole items.
    int write(void const* buffer, int size, int count);
    int read(void* buffer, int size, int count);
    bool atEnd();
    // The data ended early or were damaged.
    bool isDamaged() const;
    // Ends the zlib stream, and gives back the note stream.
    sNoteStream* close();

private:
    class Writer;
    class Reader;

    Writer& writer();
    Reader& reader();

    sNoteStream* stream;
    int lineWidth;
    std::unique_ptr<Writer> writing;
    std::unique_ptr<Reader> reading;
};
