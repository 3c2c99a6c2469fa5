// Where the bytes of a text stream end: a buffer in memory, a file, or the input of a shell command; and
// where they are read from.
#pragma once

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

class NData;

class StreamSink
{
public:
    // A buffer of its own; a caller's; an open file, shared or the input of a command.
    StreamSink();
    explicit StreamSink(NData* data);
    StreamSink(FILE* file, bool isCommand);
    ~StreamSink();
    StreamSink(StreamSink const&) = delete;
    StreamSink& operator=(StreamSink const&) = delete;

    bool isInMemory() const { return memory != nullptr; }
    FILE* file() const { return openFile; }

    // The whole text in memory, with so many zeros behind it.
    std::string_view text(int zeros) const;

    // Accepts all bytes, also when some are lost: then it is false, error() says why, and the first time a
    // message does.
    bool write(std::string_view bytes);
    // As fwrite and fread; bytes in memory, whole items in a file.
    int writeItems(const void* items, int size, int count);
    int readItems(void* items, int size, int count);
    int getByte();
    void putBack(int byte);
    // As fseek.
    int seek(long offset, int whence);
    int rewind();
    long tell() const { return memory || openFile ? position : -1; }
    bool atEnd() const;
    void reserve(int n);

    // The end of the text written so far.
    long length() const { return end; }
    // Accounts for bytes that were put into the file by other means, and goes behind them.
    int skip(long n);
    int lastByte() const;
    void removeLastByte();

    // Bytes from this position on wait in memory; -1 lets them go.
    void setBarrier(long position) { barrier = position; }

    void setPretending(bool on);
    bool isPretending() const { return pretending; }
    long pretendLength() const { return pretended.length; }
    long pretendStartLength() const { return pretended.startLength; }

    // The largest error code so far, 0 for none.
    int error() const { return largestError; }
    void recordError(int code) { largestError = std::max(largestError, code); }
    // The message that reports lost bytes, -1 for none.
    void setErrorMessage(int number) { errorMessage = number; }

    // Ends the file; with truncate it is cut where it stands.
    void close(bool truncate);
    // The buffer that the sink made itself, if any.
    std::unique_ptr<NData> takeBuffer();

private:
    bool writeToMemory(std::string_view bytes);
    // The part of the bytes that may go into the file now; the rest is held back.
    std::string_view takeAllowed(std::string_view& bytes) const;
    bool writeToFile(std::string_view bytes);
    bool writeHeldBytes();
    int pretendToRead(long n);
    void turnTo(bool writing);
    // Always false.
    bool reportLoss(int code);

    std::unique_ptr<NData> ownMemory;
    NData* memory = nullptr;
    FILE* openFile = nullptr;
    bool isCommand = false;

    void advance(std::size_t n);

    long position = 0; // counts held bytes, too
    long end = 0;      // of what was written
    long written = 0;  // handed to the file so far
    long barrier = -1;
    std::string held; // what waits behind the barrier, from heldStart on
    std::size_t heldStart = 0;

    bool pretending = false;
    struct
    {
        long startLength = 0, length = 0;
        long realPosition = 0, realEnd = 0; // for afterwards
    } pretended;
    bool wasWriting = false;
    int largestError = 0;
    int errorMessage = -1;
};
