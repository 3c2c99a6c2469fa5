#include "Foundation/Files/CacheFile.h"

#include "Foundation/Files/FileCalls.h"
#include "Foundation/VersionInformation.h"

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <optional>

namespace {

// As it stands in the file.
struct [[gnu::packed]] Header
{
    char mark[7] = "QVLPBF";
    std::uint32_t byteOrder = 1;
    std::uint16_t build = GetCacheID();
    std::uint16_t type = 1;
    std::uint32_t length = 0; // of the whole file, written last
};

}

class CacheFile
{
public:
    static CacheFileHandle open(const char* path, CacheFileMode mode);
    bool close();

    bool write(const void* data, std::size_t size)
    {
        const bool isWritten = std::fwrite(data, 1, size, file) == size;
        hasFailed |= !isWritten;
        return isWritten;
    }
    bool read(void* data, std::size_t size) { return std::fread(data, 1, size, file) == size; }

private:
    friend struct CacheFileCloser;

    CacheFile() = default;
    ~CacheFile()
    {
        if (file && !replacement)
            std::fclose(file);
    }

    long fileLength() { return std::fseek(file, 0, SEEK_END) == 0 ? std::ftell(file) : -1; }
    bool hasRightHeader();

    std::optional<FileReplacement> replacement; // holds the file while it is written
    FILE* file = nullptr;
    bool hasFailed = false;
};

CacheFileHandle CacheFile::open(const char* path, CacheFileMode mode)
{
    CacheFileHandle result(new CacheFile);
    CacheFile& pbf = *result;
    if (mode == CacheFileMode::Read) {
        pbf.file = OpenFileStream(path, "r");
        return pbf.file && pbf.hasRightHeader() ? std::move(result) : nullptr;
    }
    pbf.replacement.emplace(path);
    pbf.file = pbf.replacement->file();
    constexpr char noHeader[sizeof(Header)] = {};
    return pbf.file && pbf.write(noHeader, sizeof noHeader) ? std::move(result) : nullptr;
}

bool CacheFile::hasRightHeader()
{
    Header right, found;
    const long length = fileLength();
    right.length = std::uint32_t(length);
    std::rewind(file);
    return length <= long(UINT32_MAX) && read(&found, sizeof found) &&
           std::memcmp(&found, &right, sizeof found) == 0;
}

// The header makes the file valid; one that could not be written whole never gets it.
bool CacheFile::close()
{
    if (!replacement)
        return true;
    const long length = fileLength();
    if (hasFailed || length < 0 || length > long(UINT32_MAX) || std::fflush(file) != 0)
        return false;
    Header header;
    header.length = std::uint32_t(length);
    std::rewind(file);
    return write(&header, sizeof header) && replacement->commit();
}

void CacheFileCloser::operator()(CacheFile* file) const
{
    delete file;
}

CacheFileHandle OpenCacheFile(const char* path, CacheFileMode mode)
{
    return CacheFile::open(path, mode);
}

bool CloseCacheFile(CacheFileHandle file)
{
    return file && file->close();
}

bool WriteToCacheFile(CacheFile* file, const void* data, std::size_t size)
{
    return file->write(data, size);
}

bool ReadFromCacheFile(CacheFile* file, void* data, std::size_t size)
{
    return file->read(data, size);
}
