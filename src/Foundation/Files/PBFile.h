// The small binary files in which the program keeps its caches: a header that names the format, the writer's
// byte order, the build and the length, then values and records as their caller writes them. A file that does
// not match this build in all of these is refused, and the caller makes its cache anew.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>

class PBFile;

enum class PBFMode
{
    Read = 1,
    Write = 2, // the old file stays until the new one is closed
    ReadWrite = 4
};

enum class PBFFileType : std::uint16_t
{
    Any = 0, // for reading
    Cache = 1,
    Version2Notebook = 2
};

enum class PBFType : int
{
    Long = 0, // 32 bits
    Short = 1,
    Char = 2,
    UnsignedLong = 3,
    UnsignedShort = 4,
    UnsignedChar = 5,
    Bytes = 6, // texts and marks, the same in either byte order
    Double = 7 // any 64 bits
};

// One field of a record in memory.
struct PBFResource
{
    PBFType type;
    int size;
    int offset;
};

struct PBFCloser
{
    void operator()(PBFile* file) const;
};
using PBFHandle = std::unique_ptr<PBFile, PBFCloser>;

// Null when the file cannot be opened, or is not what was asked for.
PBFHandle PBFOpen(const char* path, PBFMode mode, PBFFileType fileType = PBFFileType::Cache);
// Makes a written file valid. False when anything could not be written; then no reader will accept it.
bool PBFClose(PBFHandle file);

// Values of one size; the result is how many were moved.
int PBFWriteData(PBFile* file, const void* data, PBFType type, int size, int count);
int PBFReadData(PBFile* file, void* data, PBFType type, int size, int count);
// Records, packed field by field; the result counts bytes.
int PBFWriteResource(PBFile* file, const void* records, int recordSize, int count,
                     std::span<const PBFResource> fields);
int PBFReadResource(PBFile* file, void* records, int recordSize, int count,
                    std::span<const PBFResource> fields);
int PBFResourceSize(std::span<const PBFResource> fields);

// Positions count from the first byte behind the header.
int PBFSeek(PBFile* file, long offset, int whence);
long PBFTell(const PBFile* file);

// A single number.
template <class T>
requires std::is_arithmetic_v<T> || std::is_enum_v<T>
bool PBFWriteValue(PBFile* file, T value)
{
    return PBFWriteData(file, &value, sizeof(T) == 8 ? PBFType::Double : PBFType::Long, sizeof(T), 1) == 1;
}
template <class T>
requires std::is_arithmetic_v<T> || std::is_enum_v<T>
bool PBFReadValue(PBFile* file, T& value)
{
    return PBFReadData(file, &value, sizeof(T) == 8 ? PBFType::Double : PBFType::Long, sizeof(T), 1) == 1;
}
