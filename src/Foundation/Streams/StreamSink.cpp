#include "Foundation/Streams/StreamSink.h"

#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <limits>
#include <new>
#include <sys/stat.h>
#include <unistd.h>

StreamSink::StreamSink() : ownMemory(std::make_unique<ByteArray>()), memory(ownMemory.get())
{}

StreamSink::StreamSink(ByteArray* data) : memory(data), end(data->getSize())
{}

StreamSink::StreamSink(FILE* file, bool isCommand) : openFile(file), isCommand(isCommand)
{
    struct stat status;
    const bool isOnlyRead = (::fcntl(fileno(file), F_GETFL) & O_ACCMODE) == O_RDONLY;
    if (isOnlyRead && ::fstat(fileno(file), &status) == 0)
        end = status.st_size;
}

StreamSink::~StreamSink()
{
    if (openFile)
        std::fclose(openFile);
}

std::unique_ptr<ByteArray> StreamSink::takeBuffer()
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
    return memory ? writeToMemory(bytes) : openFile && writeToFile(bytes);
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

bool StreamSink::writeToFile(std::string_view bytes)
{
    turnTo(true);
    advance(bytes.size());
    errno = 0;
    if (std::fwrite(bytes.data(), 1, bytes.size(), openFile) == bytes.size())
        return true;
    return reportLoss(errno ? errno : EIO);
}

bool StreamSink::flushFile()
{
    return !wasWriting || std::fflush(openFile) == 0 || reportLoss(errno);
}

// The C library asks for a seek between reading and writing.
void StreamSink::turnTo(bool writing)
{
    if (writing == wasWriting)
        return;
    flushFile();
    wasWriting = writing;
    if (!isCommand)
        std::fseek(openFile, 0, SEEK_CUR);
}

bool StreamSink::reportLoss(int code)
{
    recordError(code);
    if (errorMessage != kNoMessage)
        ReportSeriousError(std::exchange(errorMessage, kNoMessage));
    return false;
}

int StreamSink::readItems(void* items, int size, int count)
{
    const long bytes = long(std::max(size, 0)) * std::max(count, 0);
    if (bytes == 0)
        return 0;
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

int StreamSink::seek(long offset, int whence)
{
    if (openFile) {
        flushFile();
        wasWriting = false;
        if (std::fseek(openFile, offset, whence) != 0)
            return -1;
        position = std::ftell(openFile);
        return 0;
    }
    const long start = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? position : whence == SEEK_END ? end : -1;
    if (start < 0 || start + offset < 0)
        return -1;
    position = start + offset;
    return 0;
}

void StreamSink::close(bool truncate)
{
    if (!openFile)
        return;
    flushFile();
    // Pipes and devices have no length, which is no loss.
    if (truncate && !isCommand && ftruncate(fileno(openFile), std::ftell(openFile)) != 0 && errno != EINVAL)
        reportLoss(errno);
    if (std::fclose(std::exchange(openFile, nullptr)) != 0)
        reportLoss(errno);
}
