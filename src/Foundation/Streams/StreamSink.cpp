#include "Foundation/Streams/StreamSink.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/FileReference.h"
#include "Foundation/NData.h"

#include <cerrno>
#include <cstring>
#include <limits>
#include <new>
#include <unistd.h>

namespace {

// A measured stream was read past its end.
constexpr int PretendedEnd = 258;

}

StreamSink::StreamSink() : ownMemory(std::make_unique<NData>()), memory(ownMemory.get())
{}

StreamSink::StreamSink(NData* data) : memory(data), end(data->getSize())
{}

StreamSink::StreamSink(FILE* file, bool isCommand) : openFile(file), isCommand(isCommand)
{}

StreamSink::~StreamSink() = default;

std::unique_ptr<NData> StreamSink::takeBuffer()
{
    return std::move(ownMemory);
}

std::string_view StreamSink::text(int zeros) const
{
    if (!memory)
        return {};
    memory->setCapacity(memory->getSize() + zeros);
    std::fill_n(memory->data() + memory->getSize(), zeros, '\0');
    return memory->text();
}

bool StreamSink::write(std::string_view bytes)
{
    if (bytes.empty())
        return true;
    if (pretending) {
        advance(bytes.size());
        pretended.length = std::max(pretended.length, position);
        return true;
    }
    if (memory)
        return writeToMemory(bytes);
    if (!openFile)
        return false;
    advance(bytes.size());
    const bool isWhole = writeHeldBytes();
    if (heldStart < held.size()) {
        held += bytes;
        return isWhole;
    }
    const std::string_view allowed = takeAllowed(bytes);
    held += bytes;
    return writeToFile(allowed) && isWhole;
}

void StreamSink::advance(std::size_t n)
{
    position += long(n);
    end = std::max(end, position);
}

bool StreamSink::writeToMemory(std::string_view bytes)
{
    if (largestError == ENOMEM)
        return false;
    try {
        if (position > std::numeric_limits<int>::max() - long(bytes.size()))
            throw std::bad_alloc();
        if (position == memory->getSize())
            memory->append(bytes);
        else
            memory->setData(bytes.data(), int(bytes.size()), int(position));
    } catch (std::bad_alloc const&) {
        return reportLoss(ENOMEM);
    }
    advance(bytes.size());
    return true;
}

std::string_view StreamSink::takeAllowed(std::string_view& bytes) const
{
    const std::size_t room = barrier < 0 ? bytes.size() : std::size_t(std::max(barrier - written, 0L));
    const std::string_view allowed = bytes.substr(0, room);
    bytes.remove_prefix(allowed.size());
    return allowed;
}

bool StreamSink::writeToFile(std::string_view bytes)
{
    if (bytes.empty())
        return true;
    turnTo(true);
    errno = 0;
    written += long(bytes.size());
    if (std::fwrite(bytes.data(), 1, bytes.size(), openFile) == bytes.size())
        return true;
    return reportLoss(errno ? errno : EIO);
}

bool StreamSink::writeHeldBytes()
{
    std::string_view waiting = std::string_view(held).substr(heldStart);
    const std::string_view allowed = takeAllowed(waiting);
    const bool isWhole = writeToFile(allowed);
    heldStart += allowed.size();
    if (heldStart > held.size() / 2) {
        held.erase(0, heldStart);
        heldStart = 0;
    }
    return isWhole;
}

int StreamSink::pretendToRead(long n)
{
    const long available = std::clamp(pretended.length - position, 0L, n);
    if (available < n)
        recordError(PretendedEnd);
    position += available;
    return int(available);
}

// The C library asks for a seek between reading and writing.
void StreamSink::turnTo(bool writing)
{
    if (writing != wasWriting && !isCommand)
        std::fseek(openFile, 0, SEEK_CUR);
    wasWriting = writing;
}

bool StreamSink::reportLoss(int code)
{
    recordError(code);
    if (errorMessage != kNoMessage)
        ReportStartupError(std::exchange(errorMessage, kNoMessage));
    return false;
}

int StreamSink::writeItems(const void* items, int size, int count)
{
    const std::size_t bytes = std::size_t(std::max(size, 0)) * std::size_t(std::max(count, 0));
    if (bytes == 0 || (!memory && !openFile))
        return 0;
    if (!write({static_cast<const char*>(items), bytes}))
        return 0;
    return memory || pretending ? int(bytes) : count;
}

int StreamSink::readItems(void* items, int size, int count)
{
    const long bytes = long(std::max(size, 0)) * std::max(count, 0);
    if (bytes == 0)
        return 0;
    if (pretending)
        return pretendToRead(bytes);
    if (memory) {
        const long available = std::clamp(end - position, 0L, bytes);
        if (available > 0)
            std::memcpy(items, memory->data() + position, std::size_t(available));
        position += available;
        return int(available);
    }
    if (!openFile)
        return 0;
    turnTo(false);
    const std::size_t read = std::fread(items, std::size_t(size), std::size_t(count), openFile);
    position += long(read) * size;
    return int(read);
}

int StreamSink::getByte()
{
    unsigned char byte = 0;
    return readItems(&byte, 1, 1) == 1 ? byte : -1;
}

void StreamSink::putBack(int byte)
{
    if (byte < 0 || position == 0)
        return;
    --position;
    if (pretending)
        return;
    if (memory && position < end)
        memory->data()[position] = char(byte);
    else if (openFile)
        std::ungetc(byte, openFile);
}

int StreamSink::seek(long offset, int whence)
{
    if (openFile && !pretending) {
        wasWriting = false;
        if (std::fseek(openFile, offset, whence) != 0)
            return -1;
        position = std::ftell(openFile);
        return 0;
    }
    const long length = pretending ? pretended.length : end;
    const long start = whence == SEEK_SET   ? 0
                       : whence == SEEK_CUR ? position
                       : whence == SEEK_END ? length
                                            : -1;
    if (start < 0 || start + offset < 0)
        return -1;
    position = start + offset;
    return 0;
}

int StreamSink::rewind()
{
    if (openFile)
        std::clearerr(openFile);
    return seek(0, SEEK_SET);
}

bool StreamSink::atEnd() const
{
    if (pretending)
        return position >= pretended.length;
    if (memory)
        return position >= end;
    return !openFile || std::feof(openFile);
}

void StreamSink::reserve(int n)
{
    if (memory)
        memory->setCapacity(int(position) + n);
}

int StreamSink::skip(long n)
{
    writeHeldBytes();
    end += n;
    written += n;
    return seek(end, SEEK_SET);
}

int StreamSink::lastByte() const
{
    return memory && !memory->isEmpty() ? memory->data()[memory->getSize() - 1] : 0;
}

void StreamSink::removeLastByte()
{
    if (!memory || pretending || end == 0)
        return;
    memory->setSize(int(--end));
    position = std::min(position, end);
}

void StreamSink::setPretending(bool on)
{
    if (on == pretending)
        return;
    pretending = on;
    if (!on) {
        position = pretended.realPosition;
        end = pretended.realEnd;
        return;
    }
    long length = end;
    if (openFile && std::fseek(openFile, 0, SEEK_END) == 0) {
        length = std::ftell(openFile);
        std::fseek(openFile, position, SEEK_SET);
    }
    pretended = {length, length, position, end};
    if (memory)
        position = end;
}

void StreamSink::close(bool truncate)
{
    if (!openFile)
        return;
    writeHeldBytes();
    if (isCommand) {
        if (std::fclose(std::exchange(openFile, nullptr)) != 0)
            reportLoss(errno);
        return;
    }
    const bool isCut = truncate && !pretending;
    if (isCut && (std::fflush(openFile) != 0 || ftruncate(fileno(openFile), std::ftell(openFile)) != 0))
        reportLoss(errno);
    if (!FileReference::closeFileReference(std::exchange(openFile, nullptr)) && largestError == 0)
        reportLoss(EIO);
}
