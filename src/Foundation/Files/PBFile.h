// The small binary files in which the program keeps its caches: a header that names the format, the writer's
// byte order, the build and the length, then what the caller writes. A file that does not match this machine
// and build in all of these is refused, and the caller makes its cache anew.
#pragma once

#include <cstddef>
#include <memory>

class PBFile;

enum class PBFMode
{
    Read,
    Write // the old file stays until the new one is closed
};

struct PBFCloser
{
    void operator()(PBFile* file) const;
};
using PBFHandle = std::unique_ptr<PBFile, PBFCloser>;

// Null when the file cannot be opened, or is not what was asked for.
PBFHandle PBFOpen(const char* path, PBFMode mode);
// Makes a written file valid. False when anything could not be written; then no reader will accept it.
bool PBFClose(PBFHandle file);

bool PBFWriteData(PBFile* file, const void* data, std::size_t size);
bool PBFReadData(PBFile* file, void* data, std::size_t size);
