#include "Resources/FileDigest.h"

#include "Foundation/Streams/NoteStream.h"

#include <array>
#include <zlib.h>

std::uint32_t FileDigest(sNoteStream* stream)
{
    const long position = TellNoteStream(stream);
    RewindNoteStream(stream);
    std::array<char, 8192> block;
    uLong digest = crc32(0, nullptr, 0);
    for (int count; (count = ReadNoteStream(block.data(), 1, int(block.size()), stream)) > 0;)
        digest = crc32(digest, reinterpret_cast<Bytef const*>(block.data()), uInt(count));
    SeekNoteStream(stream, position, SEEK_SET);
    return std::uint32_t(digest);
}

std::uint32_t DigestOfBytes(std::string_view bytes, std::uint32_t before)
{
    return std::uint32_t(crc32_z(before, reinterpret_cast<Bytef const*>(bytes.data()), bytes.size()));
}
