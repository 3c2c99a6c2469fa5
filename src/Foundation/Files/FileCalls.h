// Files. What is opened here is closed in programs that are started meanwhile. All of it may run on a thread.
#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

// As fopen; "rw" updates a file and makes it when there is none. Only regular files are read: a pipe would
// block, a device never ends, and a folder is no file.
FILE* OpenFileStream(const char* path, const char* mode);
// As open: a descriptor, or -1.
int OpenDescriptorStream(const char* path, int flags, int permissions = 0666);

// A file written beside the one it replaces. The old one stays as it is until commit, and for good when that
// fails or never comes; errno then says why.
class FileReplacement
{
public:
    explicit FileReplacement(const char* path);
    ~FileReplacement();
    FileReplacement(FileReplacement const&) = delete;
    FileReplacement& operator=(FileReplacement const&) = delete;

    FILE* file() const { return openFile; } // null when none can be made in that folder
    // On the disk before it takes the old file's place, so that a power failure leaves one of the two. The
    // disk may take long: whether it still may replace the old one is asked at the last moment.
    bool commit(std::function<bool()> const& mayReplace = {});
    // Afterwards, where a power failure must not bring the old one back: many seconds pass until a disk knows
    // by itself which file has the name.
    void settle() const;

private:
    bool takePlace(std::function<bool()> const& mayReplace) const;

    std::string path, temporaryPath;
    FILE* openFile = nullptr;
};

// Replaces the whole file, or leaves the old one.
bool ReplaceFile(const char* path, std::string_view text);
