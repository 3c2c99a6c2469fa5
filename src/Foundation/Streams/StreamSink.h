// Where the bytes of a text stream end: a buffer in memory, a file, or the input of a shell command; and
// where they are read from.
#pragma once

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string_view>

class ByteArray;

class StreamSink
{
public:
    // A buffer of its own; a caller's; an open file or the input of a command, from now on the sink's own.
    StreamSink();
    explicit StreamSink(ByteArray* data);
    StreamSink(FILE* file, bool isCommand);
    ~StreamSink();
    StreamSink(StreamSink const&) = delete;
    StreamSink& operator=(StreamSink const&) = delete;

    bool isInMemory() const { return memory != nullptr; }

    // The whole text in memory, with so many zeros behind it.
    std::string_view text(int zeros) const;

    // False when bytes are lost: then error() says why, and the first time a message does.
    bool write(std::string_view bytes);
    // As fread: bytes from memory, whole items from a file.
    int readItems(void* items, int size, int count);
    // As fseek.
    int seek(long offset, int whence);
    long tell() const { return memory || openFile ? position : -1; }

    // The end of the text written so far, or of that which is there to read.
    long length() const { return end; }

    // The largest error code so far, 0 for none.
    int error() const { return largestError; }
    void recordError(int code) { largestError = std::max(largestError, code); }
    // The message that reports lost bytes, -1 for none.
    void setErrorMessage(int number) { errorMessage = number; }

    // Ends the file; with truncate it is cut where it stands.
    void close(bool truncate);
    // The buffer that the sink made itself, if any.
    std::unique_ptr<ByteArray> takeBuffer();

private:
    void advance(std::size_t n);
    bool writeToMemory(std::string_view bytes);
    bool writeToFile(std::string_view bytes);
    // Whether all that the C library still held could be written.
    bool flushFile();
    void turnTo(bool writing);
    // Always false.
    bool reportLoss(int code);

    std::unique_ptr<ByteArray> ownMemory;
    ByteArray* memory = nullptr;
    FILE* openFile = nullptr;
    bool isCommand = false;

    long position = 0;
    long end = 0;
    bool wasWriting = false;
    int largestError = 0;
    int errorMessage = -1;
};
