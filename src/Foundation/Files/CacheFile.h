// The small binary files in which the program keeps its caches: a header that names the format, the writer's
// byte order, the build and the length, then what the caller writes. A file that does not match this machine
// and build in all of these is refused, and the caller makes its cache anew.
#pragma once

#include <cstddef>
#include <memory>

class CacheFile;

enum class CacheFileMode
{
    Read,
    Write // the old file stays until the new one is closed
};

struct CacheFileCloser
{
    void operator()(CacheFile* file) const;
};
using CacheFileHandle = std::unique_ptr<CacheFile, CacheFileCloser>;

// Null when the file cannot be opened, or is not what was asked for.
CacheFileHandle OpenCacheFile(const char* path, CacheFileMode mode);
// Makes a written file valid. False when anything could not be written; then no reader will accept it.
bool CloseCacheFile(CacheFileHandle file);

[[nodiscard]] bool WriteToCacheFile(CacheFile* file, const void* data, std::size_t size);
[[nodiscard]] bool ReadFromCacheFile(CacheFile* file, void* data, std::size_t size);
