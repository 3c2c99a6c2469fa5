#include "Resources/FileDigest.h"

#include "Foundation/Streams/TextStream.h"

#include <array>
#include <zlib.h>

std::uint32_t DigestOfBytes(std::string_view bytes, std::uint32_t before)
{
    return std::uint32_t(crc32_z(before, reinterpret_cast<Bytef const*>(bytes.data()), bytes.size()));
}
