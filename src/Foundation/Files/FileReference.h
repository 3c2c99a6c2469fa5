// Open files, shared by what they are, not by what they are called: whoever opens a file that is open already
// gets the same FILE*. So a notebook can keep its file open and read parts of it later, while others read or
// rewrite it.
#pragma once

#include "Foundation/FEObject.h"

#include <cstdio>
#include <string>
#include <sys/types.h>

class FileReference : public FERefCountedObject
{
public:
    ~FileReference() override;

    // Opens the file at its start, or shares it when it is open already. The flags say what is wanted, and
    // come back as what is wanted and allowed. Only a file that is to be written is created when there is
    // none. Null when the file cannot be opened.
    static FILE* openFileReference(const char* path, bool* read, bool* write);
    // Lets go of a file; the last holder closes it. False when its last bytes could not be written.
    static bool closeFileReference(FILE* file);

    FILE* file() const { return openFile; }
    const std::string& path() const { return filePath; }

private:
    friend FileReference* FindFileReference(const char* path);

    FileReference(const char* path, FILE* file, bool canRead, bool canWrite);
    bool denotes(const char* path) const;

    std::string filePath;
    FILE* openFile;
    dev_t device = 0;
    ino_t number = 0;
    bool canRead;
    bool canWrite;
};

FILE* GetFileReference(const char* path, bool* read, bool* write);
// The open file of that path, or null. It stays whose it is.
FileReference* FindFileReference(const char* path);
