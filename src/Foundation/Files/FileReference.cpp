#include "Foundation/Files/FileReference.h"

#include "Containers/NArray.h"
#include "Foundation/Assertions.h"
#include "Foundation/Files/FileCalls.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

NArray<FileReference*> openReferences;

bool isDirectory(int descriptor)
{
    struct stat status;
    return fstat(descriptor, &status) == 0 && S_ISDIR(status.st_mode);
}

FILE* openAs(const char* path, int flags, const char* mode)
{
    const int descriptor = FEOpenDescriptor(path, flags);
    if (descriptor < 0)
        return nullptr;
    FILE* const file = isDirectory(descriptor) ? nullptr : fdopen(descriptor, mode);
    if (!file)
        close(descriptor);
    return file;
}

}

FileReference::FileReference(const char* path, FILE* file, Access access)
    : filePath(path), openFile(file), access(access)
{
    struct stat status;
    if (FEAssert(fstat(fileno(file), &status) == 0)) {
        device = status.st_dev;
        number = status.st_ino;
    }
}

FileReference::~FileReference()
{
    if (openFile)
        std::fclose(openFile);
}

// Whatever is wanted, a file is opened for reading and writing when it allows both: then it can serve
// everybody.
FileReference* FileReference::open(const char* path, Access wanted, bool mustExist)
{
    const int create = wanted.write && !mustExist ? O_CREAT : 0;
    if (FILE* const file = openAs(path, O_RDWR | create, "r+b"))
        return new FileReference(path, file, {true, true});
    if (wanted.write)
        if (FILE* const file = openAs(path, O_WRONLY, "wb"))
            return new FileReference(path, file, {false, true});
    if (wanted.read)
        if (FILE* const file = openAs(path, O_RDONLY, "rb"))
            return new FileReference(path, file, {true, false});
    return nullptr;
}

bool FileReference::serves(Access wanted) const
{
    return (access.read || !wanted.read) && (access.write || !wanted.write);
}

bool FileReference::isAt(const char* path) const
{
    struct stat status;
    return stat(path, &status) == 0 && status.st_dev == device && status.st_ino == number;
}

FILE* FileReference::openFileReference(const char* path, bool* read, bool* write, bool mustExist)
{
    if (!FEAssert(path != nullptr))
        return nullptr;
    const Access wanted{*read, *write};
    FileReference* reference = nullptr;
    for (FileReference* const open : openReferences)
        if (!reference && open->serves(wanted) && open->isAt(path))
            reference = open;
    if (reference) {
        reference->retain();
    } else {
        reference = open(path, wanted, mustExist);
        if (!reference)
            return nullptr;
        openReferences.add(reference);
    }
    std::fseek(reference->openFile, 0, SEEK_SET);
    *read = wanted.read && reference->access.read;
    *write = wanted.write && reference->access.write;
    return reference->openFile;
}

bool FileReference::closeFileReference(FILE* file)
{
    for (FileReference* const reference : openReferences) {
        if (reference->openFile != file)
            continue;
        bool isWhole = std::fflush(file) == 0 && std::ferror(file) == 0;
        if (reference->getRefCount() == 1) {
            openReferences.remove(reference);
            isWhole &= std::fclose(std::exchange(reference->openFile, nullptr)) == 0;
        }
        reference->release();
        return isWhole;
    }
    return FEAssertionFailed("false");
}

FileReference* FindFileReference(const char* path)
{
    for (FileReference* const reference : openReferences)
        if (reference->isAt(path))
            return reference;
    return nullptr;
}
