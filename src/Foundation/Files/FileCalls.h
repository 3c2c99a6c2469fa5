// Plain file calls. Paths are UTF-8; whatever is opened does not stay open in programs that this one starts.
#pragma once

#include <cstdio>
#include <string>

FILE* FEOpenFile(const char* path, const char* mode);
// -1 when the file cannot be opened.
int FEOpenDescriptor(const char* path, int flags, int permissions = 0666);

// Writes a file anew without ever leaving half of it: the text goes into a new file beside it, which takes
// its place when all is written.
class FileReplacement
{
public:
    explicit FileReplacement(const char* path);
    // Without a commit the file that was there stays as it is.
    ~FileReplacement();
    FileReplacement(FileReplacement const&) = delete;
    FileReplacement& operator=(FileReplacement const&) = delete;

    // Null when no file can be made there.
    FILE* file() const { return openFile; }
    // False when something could not be written.
    bool commit();

private:
    std::string path;
    std::string temporaryPath;
    FILE* openFile = nullptr;
};
