#include "Resources/PackedValues.h"

#include "Foundation/VersionInformation.h"
#include "Resources/FileDigest.h"
#include "Resources/Paths.h"

#include <algorithm>

static std::uint32_t digestWith(std::uint32_t before, void const* data, std::size_t count)
{
    return count > 0 ? DigestOfBytes({static_cast<char const*>(data), count}, before) : before;
}

PackedWriter::PackedWriter(std::string const& path)
    : file(OpenCacheFile(path.c_str(), CacheFileMode::Write)), complete(file != nullptr)
{
    number(GetCacheID());
}

void PackedWriter::number(std::int64_t value)
{
    complete = complete && WriteToCacheFile(file.get(), &value, sizeof value);
    digest = digestWith(digest, &value, sizeof value);
}

void PackedWriter::text(std::string_view value)
{
    number(std::int64_t(value.size()));
    bytes(value.data(), value.size());
}

void PackedWriter::bytes(void const* data, std::size_t count)
{
    if (complete && count > 0)
        complete = WriteToCacheFile(file.get(), data, count);
    digest = digestWith(digest, data, count);
}

bool PackedWriter::commit()
{
    number(std::int64_t(digest));
    return complete && CloseCacheFile(std::move(file));
}

PackedReader::PackedReader(std::string const& path)
    : file(OpenCacheFile(path.c_str(), CacheFileMode::Read)),
      remaining(file ? std::size_t(std::max<std::int64_t>(FileSize(path), 0)) : 0), complete(file != nullptr)
{
    complete = number() == GetCacheID() && complete;
}

std::int64_t PackedReader::number()
{
    std::int64_t value = 0;
    complete = complete && ReadFromCacheFile(file.get(), &value, sizeof value);
    digest = digestWith(digest, &value, sizeof value);
    return complete ? value : 0;
}

std::string PackedReader::text()
{
    std::string value(countOf(1), '\0');
    bytes(value.data(), value.size());
    return value;
}

std::size_t PackedReader::countOf(std::size_t size)
{
    const std::int64_t count = number();
    complete = complete && count >= 0 && std::size_t(count) <= remaining / size;
    return complete ? std::size_t(count) : 0;
}

void PackedReader::bytes(void* data, std::size_t count)
{
    if (complete && count > 0)
        complete = ReadFromCacheFile(file.get(), data, count);
    digest = digestWith(digest, data, count);
}

bool PackedReader::isComplete()
{
    const std::uint32_t read = digest;
    return number() == read && complete;
}
