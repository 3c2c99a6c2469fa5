#include "Foundation/Files/FileCalls.h"

#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

// The file that a symbolic link leads to, so that the link stays.
std::string resolvedPath(const char* path)
{
    const std::unique_ptr<char, decltype(&std::free)> resolved(realpath(path, nullptr), std::free);
    return resolved ? resolved.get() : path;
}

mode_t permissionsFor(const std::string& path)
{
    struct stat status;
    if (stat(path.c_str(), &status) == 0)
        return status.st_mode & 07777;
    const mode_t mask = umask(0);
    umask(mask);
    return 0666 & ~mask;
}

}

FILE* FEOpenFile(const char* path, const char* mode)
{
    return std::fopen(path, (std::string(mode) + 'e').c_str());
}

int FEOpenDescriptor(const char* path, int flags, int permissions)
{
    return open(path, flags | O_CLOEXEC, permissions);
}

FileReplacement::FileReplacement(const char* path)
    : path(resolvedPath(path)), temporaryPath(this->path + ".XXXXXX")
{
    const int descriptor = mkostemp(temporaryPath.data(), O_CLOEXEC);
    if (descriptor < 0)
        return;
    fchmod(descriptor, permissionsFor(this->path));
    openFile = fdopen(descriptor, "w+b");
}

FileReplacement::~FileReplacement()
{
    if (!openFile)
        return;
    std::fclose(openFile);
    unlink(temporaryPath.c_str());
}

bool FileReplacement::commit()
{
    if (!openFile)
        return false;
    const bool isWritten = std::ferror(openFile) == 0;
    const bool isClosed = std::fclose(std::exchange(openFile, nullptr)) == 0;
    if (isWritten && isClosed && std::rename(temporaryPath.c_str(), path.c_str()) == 0)
        return true;
    unlink(temporaryPath.c_str());
    return false;
}
