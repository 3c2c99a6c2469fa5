#include "Foundation/Files/PBFile.h"

#include "Foundation/Assertions.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/VersionInformation.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <optional>
#include <utility>
#include <vector>

namespace {

constexpr int HeaderSize = 19;
constexpr char HeaderMark[7] = "QVLPBF";

struct Header
{
    char mark[7] = {};
    std::uint32_t byteOrder = 0;
    std::uint16_t revision = 0;
    std::uint16_t type = 0;
    std::uint32_t length = 0;
};

constexpr PBFResource headerFields[] = {
    {PBFType::Bytes, 7, offsetof(Header, mark)},
    {PBFType::UnsignedLong, 4, offsetof(Header, byteOrder)},
    {PBFType::UnsignedShort, 2, offsetof(Header, revision)},
    {PBFType::UnsignedShort, 2, offsetof(Header, type)},
    {PBFType::UnsignedLong, 4, offsetof(Header, length)},
};

void copyField(char* to, const char* from, PBFResource const& field, bool isForeign)
{
    if (isForeign && field.type != PBFType::Bytes)
        std::reverse_copy(from, from + field.size, to);
    else
        std::memcpy(to, from, std::size_t(field.size));
}

}

class PBFile
{
public:
    static PBFHandle open(const char* path, PBFMode mode, PBFFileType type);
    bool close();

    int write(const void* data, PBFType type, int size, int count);
    int read(void* data, PBFType type, int size, int count);
    int writeRecords(const void* records, int recordSize, int count, std::span<const PBFResource> fields);
    int readRecords(void* records, int recordSize, int count, std::span<const PBFResource> fields);
    int seek(long offset, int whence);
    long tell() const { return std::ftell(file) - HeaderSize; }
    PBFFileType type() const { return PBFFileType(header.type); }

private:
    friend struct PBFCloser;

    PBFile() = default;
    ~PBFile()
    {
        if (file && !replacement)
            std::fclose(file);
    }

    bool readHeader();
    bool writeHeader(Header const& header);
    long fileLength();

    std::optional<FileReplacement> replacement; // holds the file while it is written anew
    FILE* file = nullptr;
    PBFMode mode = PBFMode::Read;
    Header header;
    bool isForeign = false; // written in the other byte order
    bool hasFailed = false;
};

PBFHandle PBFile::open(const char* path, PBFMode mode, PBFFileType type)
{
    PBFHandle result(new PBFile);
    PBFile& pbf = *result;
    pbf.mode = mode;
    if (mode == PBFMode::Write) {
        pbf.replacement.emplace(path);
        pbf.file = pbf.replacement->file();
    } else {
        pbf.file = FEOpenFile(path, mode == PBFMode::Read ? "r" : "rw");
    }
    if (!pbf.file)
        return nullptr;

    if (mode == PBFMode::Read) {
        const bool isRight = pbf.readHeader() && pbf.header.revision == FEGetCacheId() &&
                             (type == PBFFileType::Any || pbf.type() == type) &&
                             long(pbf.header.length) == pbf.fileLength();
        return isRight && pbf.seek(0, SEEK_SET) == 0 ? std::move(result) : nullptr;
    }
    if (mode == PBFMode::ReadWrite && pbf.fileLength() > 0) {
        if (!pbf.readHeader())
            return nullptr;
    } else if (!pbf.writeHeader({})) {
        return nullptr;
    }
    std::memcpy(pbf.header.mark, HeaderMark, sizeof HeaderMark);
    pbf.header.byteOrder = 1;
    pbf.header.revision = FEGetCacheId();
    pbf.header.type = std::uint16_t(type);
    return pbf.seek(0, SEEK_SET) == 0 ? std::move(result) : nullptr;
}

long PBFile::fileLength()
{
    return std::fseek(file, 0, SEEK_END) == 0 ? std::ftell(file) : -1;
}

bool PBFile::readHeader()
{
    isForeign = false;
    std::fseek(file, 0, SEEK_SET);
    if (readRecords(&header, sizeof header, 1, headerFields) != HeaderSize)
        return false;
    if (header.byteOrder == 1)
        return true;
    isForeign = true;
    std::fseek(file, 0, SEEK_SET);
    readRecords(&header, sizeof header, 1, headerFields);
    return header.byteOrder == 1;
}

bool PBFile::writeHeader(Header const& newHeader)
{
    std::fseek(file, 0, SEEK_SET);
    return writeRecords(&newHeader, sizeof newHeader, 1, headerFields) == HeaderSize;
}

// The header makes the file valid; one that could not be written whole never gets it.
bool PBFile::close()
{
    if (mode == PBFMode::Read)
        return true;
    const long length = fileLength();
    if (hasFailed || length < 0 || length > long(UINT32_MAX) || std::fflush(file) != 0)
        return false;
    header.length = std::uint32_t(length);
    if (!writeHeader(header))
        return false;
    return replacement ? replacement->commit() : std::fflush(file) == 0;
}

int PBFile::write(const void* data, PBFType type, int size, int count)
{
    if (!FEAssert(size > 0) || count <= 0)
        return 0;
    const PBFResource value{type, size, 0};
    return writeRecords(data, size, count, {&value, 1}) / size;
}

int PBFile::read(void* data, PBFType type, int size, int count)
{
    if (!FEAssert(size > 0) || count <= 0)
        return 0;
    const PBFResource value{type, size, 0};
    return readRecords(data, size, count, {&value, 1}) / size;
}

int PBFile::writeRecords(const void* records, int recordSize, int count, std::span<const PBFResource> fields)
{
    std::vector<char> packed(std::size_t(PBFResourceSize(fields)) * std::size_t(count));
    char* to = packed.data();
    for (int i = 0; i < count; ++i) {
        const char* const record =
            static_cast<const char*>(records) + std::size_t(i) * std::size_t(recordSize);
        for (PBFResource const& field : fields) {
            copyField(to, record + field.offset, field, isForeign);
            to += field.size;
        }
    }
    const std::size_t written = std::fwrite(packed.data(), 1, packed.size(), file);
    hasFailed |= written != packed.size();
    return int(written);
}

int PBFile::readRecords(void* records, int recordSize, int count, std::span<const PBFResource> fields)
{
    const std::size_t packedSize = std::size_t(PBFResourceSize(fields));
    std::vector<char> packed(packedSize);
    int bytesRead = 0;
    for (int i = 0; i < count; ++i) {
        const std::size_t available = std::fread(packed.data(), 1, packedSize, file);
        char* const record = static_cast<char*>(records) + std::size_t(i) * std::size_t(recordSize);
        std::size_t from = 0;
        for (PBFResource const& field : fields) {
            if (from + std::size_t(field.size) > available)
                return bytesRead;
            copyField(record + field.offset, packed.data() + from, field, isForeign);
            from += std::size_t(field.size);
            bytesRead += field.size;
        }
    }
    return bytesRead;
}

int PBFile::seek(long offset, int whence)
{
    const int result = std::fseek(file, whence == SEEK_SET ? offset + HeaderSize : offset, whence);
    return tell() < 0 ? std::fseek(file, HeaderSize, SEEK_SET) : result;
}

void PBFCloser::operator()(PBFile* file) const
{
    delete file;
}

PBFHandle PBFOpen(const char* path, PBFMode mode, PBFFileType fileType)
{
    return PBFile::open(path, mode, fileType);
}

bool PBFClose(PBFHandle file)
{
    return file && file->close();
}

int PBFWriteData(PBFile* file, const void* data, PBFType type, int size, int count)
{
    return file->write(data, type, size, count);
}

int PBFReadData(PBFile* file, void* data, PBFType type, int size, int count)
{
    return file->read(data, type, size, count);
}

int PBFWriteResource(PBFile* file, const void* records, int recordSize, int count,
                     std::span<const PBFResource> fields)
{
    return file->writeRecords(records, recordSize, count, fields);
}

int PBFReadResource(PBFile* file, void* records, int recordSize, int count,
                    std::span<const PBFResource> fields)
{
    return file->readRecords(records, recordSize, count, fields);
}

int PBFResourceSize(std::span<const PBFResource> fields)
{
    int size = 0;
    for (PBFResource const& field : fields)
        size += field.size;
    return size;
}

int PBFSeek(PBFile* file, long offset, int whence)
{
    return file->seek(offset, whence);
}

long PBFTell(const PBFile* file)
{
    return file->tell();
}
