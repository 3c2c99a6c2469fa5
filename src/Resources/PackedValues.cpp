#include "Resources/PackedValues.h"

#include "Resources/Paths.h"

#include <algorithm>

PackedWriter::PackedWriter(std::string const& path)
    : file(PBFOpen(path.c_str(), PBFMode::Write)), complete(file != nullptr)
{}

void PackedWriter::number(std::int64_t value)
{
    complete = complete && PBFWriteValue(file.get(), value);
}

void PackedWriter::text(std::string_view value)
{
    number(std::int64_t(value.size()));
    bytes(value.data(), value.size());
}

void PackedWriter::bytes(void const* data, std::size_t count)
{
    if (complete && count > 0)
        complete = PBFWriteData(file.get(), data, PBFType::Bytes, int(count), 1) == 1;
}

bool PackedWriter::commit()
{
    return complete && PBFClose(std::move(file));
}

PackedReader::PackedReader(std::string const& path)
    : file(PBFOpen(path.c_str(), PBFMode::Read)),
      remaining(file ? std::size_t(std::max<std::int64_t>(FileSizeOfRef(path), 0)) : 0),
      complete(file != nullptr)
{}

std::int64_t PackedReader::number()
{
    std::int64_t value = 0;
    complete = complete && PBFReadValue(file.get(), value);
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
        complete = PBFReadData(file.get(), data, PBFType::Bytes, int(count), 1) == 1;
}
