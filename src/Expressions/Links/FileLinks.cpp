#include "Expressions/Links/FileLinks.h"

#include "Synaptor/Handles.h"

#include <memory>

namespace {

// The file of a link, and the buffer through which the link library reads or writes it.
struct FileDevice
{
    // The messages that the link library sends, and the answers that are no error code.
    enum Message : unsigned long
    {
        Begin = 0,
        Write = 1,
        Read = 3,
        End = 21
    };
    static constexpr int Failed = -1;

    std::FILE* file; // null once it is the caller's again
    const bool isWriting;
    char buffer[5120];

    FileDevice(std::FILE* file, bool isWriting) : file(file), isWriting(isWriting) {}
    ~FileDevice()
    {
        if (file)
            std::fclose(file);
    }

    int answer(unsigned long message, char*& bytes, unsigned& size)
    {
        switch (message) {
        case Begin:
            return lend(bytes, size);
        case Write:
            return write(bytes, size);
        case Read:
            return read(bytes, size);
        default:
            return Failed;
        }
    }

    int lend(char*& bytes, unsigned& size)
    {
        bytes = isWriting ? buffer : nullptr;
        size = isWriting ? sizeof buffer : 0;
        return 0;
    }

    int write(char*& bytes, unsigned& size)
    {
        // Whoever flushes the link learns whether the data have arrived.
        if (!isWriting || !file || std::fwrite(bytes, 1, size, file) != size || std::fflush(file) != 0)
            return Failed;
        return lend(bytes, size);
    }

    int read(char*& bytes, unsigned& size)
    {
        if (isWriting || !file)
            return Failed;
        bytes = buffer;
        size = unsigned(std::fread(buffer, 1, sizeof buffer, file));
        return size == 0 && std::ferror(file) ? Failed : 0;
    }
};

int answerLink(void* data, unsigned long message, void* first, void* second)
{
    auto* const device = static_cast<FileDevice*>(data);
    if (message == FileDevice::End) {
        std::default_delete<FileDevice>()(device);
        return 0;
    }
    return device->answer(message, *static_cast<char**>(first), *static_cast<unsigned*>(second));
}

SYLink* openFileLink(SYEnvironment* environment, std::FILE* file, bool isWriting)
{
    if (!file)
        return nullptr;
    auto owned = std::make_unique<FileDevice>(file, isWriting);
    SYLinkHandle link(SYCreate0(environment, owned.get(), answerLink, 0));
    FileDevice* const device = owned.release();
    if (!SYEstablishString(link.get(), "Synaptor 3")) {
        device->file = nullptr;
        return nullptr;
    }
    return link.release();
}

}

SYLink* OpenFileLinkForReading(SYEnvironment* environment, std::FILE* file)
{
    return openFileLink(environment, file, false);
}

SYLink* OpenFileLinkForWriting(SYEnvironment* environment, std::FILE* file)
{
    return openFileLink(environment, file, true);
}
