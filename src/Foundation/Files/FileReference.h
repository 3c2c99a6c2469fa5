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
    // come back as what of it is allowed. Null when the file cannot be opened. A file that is wanted for
    // writing is made when there is none, unless it has to exist.
    static FILE* openFileReference(const char* path, bool* read, bool* write, bool mustExist = false);
    // Lets go of a file; the last holder closes it. False when something written to it was lost.
    static bool closeFileReference(FILE* file);

    FILE* file() const { return openFile; }
    const std::string& path() const { return filePath; }

private:
    friend FileReference* FindFileReference(const char* path);

    struct Access
    {
        bool read, write;
    };

    FileReference(const char* path, FILE* file, Access access);
    static FileReference* open(const char* path, Access wanted, bool mustExist);
    bool serves(Access wanted) const;
    // Whether the path leads to this very file now. Another program may have put a new one in its place.
    bool isAt(const char* path) const;

    std::string filePath;
    FILE* openFile;
    Access access;
    dev_t device = 0;
    ino_t number = 0;
};

// The open file of that path, or null. It stays whose it is.
FileReference* FindFileReference(const char* path);
