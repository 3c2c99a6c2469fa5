#include "Foundation/Files/PBFile.h"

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
    std::uint16_t build = FEGetCacheId();
    std::uint16_t type = 1;
    std::uint32_t length = 0; // of the whole file, written last
};

}

class PBFile
{
public:
    static PBFHandle open(const char* path, PBFMode mode);
    bool close();

    bool write(const void* data, std::size_t size)
    {
        const bool isWritten = std::fwrite(data, 1, size, file) == size;
        hasFailed |= !isWritten;
        return isWritten;
    }
    bool read(void* data, std::size_t size) { return std::fread(data, 1, size, file) == size; }

private:
    friend struct PBFCloser;

    PBFile() = default;
    ~PBFile()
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

PBFHandle PBFile::open(const char* path, PBFMode mode)
{
    PBFHandle result(new PBFile);
    PBFile& pbf = *result;
    if (mode == PBFMode::Read) {
        pbf.file = FEOpenFile(path, "r");
        return pbf.file && pbf.hasRightHeader() ? std::move(result) : nullptr;
    }
    pbf.replacement.emplace(path);
    pbf.file = pbf.replacement->file();
    constexpr char noHeader[sizeof(Header)] = {};
    return pbf.file && pbf.write(noHeader, sizeof noHeader) ? std::move(result) : nullptr;
}

bool PBFile::hasRightHeader()
{
    Header right, found;
    const long length = fileLength();
    right.length = std::uint32_t(length);
    std::rewind(file);
    return length <= long(UINT32_MAX) && read(&found, sizeof found) &&
           std::memcmp(&found, &right, sizeof found) == 0;
}

// The header makes the file valid; one that could not be written whole never gets it.
bool PBFile::close()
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

void PBFCloser::operator()(PBFile* file) const
{
    delete file;
}

PBFHandle PBFOpen(const char* path, PBFMode mode)
{
    return PBFile::open(path, mode);
}

bool PBFClose(PBFHandle file)
{
    return file && file->close();
}

bool PBFWriteData(PBFile* file, const void* data, std::size_t size)
{
    return file->write(data, size);
}

bool PBFReadData(PBFile* file, void* data, std::size_t size)
{
    return file->read(data, size);
}
