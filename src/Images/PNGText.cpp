#include "Images/PNGText.h"

#include <cstdint>
#include <zlib.h>

namespace {

constexpr std::string_view Signature = "\x89PNG\r\n\x1a\n", TextKind = "tEXt", EndKind = "IEND";
// The length of the data stands before a chunk's kind, its checksum behind the data.
constexpr std::size_t KindLength = 4, AroundData = 12;

std::string bigEndian(std::uint32_t number)
{
    return {char(number >> 24), char(number >> 16), char(number >> 8), char(number)};
}

std::uint32_t numberAt(std::string_view bytes, std::size_t at)
{
    std::uint32_t number = 0;
    for (const char byte : bytes.substr(at, 4))
        number = number << 8 | std::uint8_t(byte);
    return number;
}

// Calls visit(start, kind, data) for each chunk until it answers true. False when it never does.
template <class Visit>
bool visitChunks(std::string_view png, Visit visit)
{
    if (!png.starts_with(Signature))
        return false;
    for (std::size_t at = Signature.size(); png.size() - at >= AroundData;) {
        const std::size_t length = numberAt(png, at);
        if (length > png.size() - at - AroundData)
            return false;
        const std::string_view kind = png.substr(at + 4, KindLength);
        if (visit(at, kind, png.substr(at + 4 + KindLength, length)))
            return true;
        at += length + AroundData;
    }
    return false;
}

}

std::string AddTextToPNG(std::string png, std::string_view name, std::string_view text)
{
    std::string content(TextKind);
    content.append(name).append(1, '\0').append(text);
    const auto checksum = std::uint32_t(
        crc32(0, reinterpret_cast<Bytef const*>(content.data()), static_cast<uInt>(content.size())));
    const std::string chunk =
        bigEndian(std::uint32_t(content.size() - KindLength)) + content + bigEndian(checksum);
    std::size_t end = 0;
    if (visitChunks(png, [&](std::size_t at, std::string_view kind, std::string_view) {
            end = at;
            return kind == EndKind;
        }))
        png.insert(end, chunk);
    return png;
}

std::string TextInPNG(std::string_view png, std::string_view name)
{
    std::string text;
    visitChunks(png, [&](std::size_t, std::string_view kind, std::string_view data) {
        const bool isFound = kind == TextKind && data.size() > name.size() && data.starts_with(name) &&
                             data[name.size()] == '\0';
        if (isFound)
            text = data.substr(name.size() + 1);
        return isFound;
    });
    return text;
}
