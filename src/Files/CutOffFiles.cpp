#include "Files/CutOffFiles.h"

#include "Drawing/Pictures/PICTPicture.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstdlib>

namespace {

using namespace std::string_view_literals;

// 0 behind the end.
std::uint8_t byteAt(std::string_view bytes, std::size_t at)
{
    return at < bytes.size() ? std::uint8_t(bytes[at]) : 0;
}

// The lowest byte comes first.
std::uint32_t numberAt(std::string_view bytes, std::size_t at, int size)
{
    std::uint32_t number = 0;
    for (int i = 0; i < size; ++i)
        number |= std::uint32_t(byteAt(bytes, at + std::size_t(i))) << 8 * i;
    return number;
}

bool isWholeJPEG(std::string_view bytes)
{
    constexpr std::uint8_t firstWithoutLength = 0xD0, lastWithoutLength = 0xD8, end = 0xD9, filler = 0xFF;
    std::size_t at = 2;
    while ((at = bytes.find('\xFF', at)) != bytes.npos) {
        const std::uint8_t mark = byteAt(bytes, at + 1);
        if (mark == end)
            return true;
        if (mark == filler)
            ++at;
        else if (mark <= 1 || (mark >= firstWithoutLength && mark <= lastWithoutLength))
            at += 2;
        else // previews in it have ends of their own
            at += 2 + std::size_t(byteAt(bytes, at + 2) << 8 | byteAt(bytes, at + 3));
    }
    return false;
}

// Up to the end of the first picture, which is the one that shows.
bool isWholeGIF(std::string_view bytes)
{
    constexpr char extension = '!', picture = ',';
    const auto sizeOfColors = [](std::uint8_t flags) {
        return std::size_t(flags & 0x80 ? 3 * (2 << (flags & 7)) : 0);
    };
    std::size_t at = 13 + sizeOfColors(byteAt(bytes, 10));
    while (at < bytes.size()) {
        const char block = bytes[at];
        if (block != extension && block != picture)
            return true; // whatever that is
        at += block == picture ? 11 + sizeOfColors(byteAt(bytes, at + 9)) : 2;
        while (byteAt(bytes, at) != 0)
            at += 1 + byteAt(bytes, at);
        if (at < bytes.size() && block == picture)
            return true;
        ++at;
    }
    return false;
}

bool isWholeBMP(std::string_view bytes)
{
    constexpr std::uint32_t oldestHeader = 12, firstCompression = 1, lastCompression = 2;
    const std::uint32_t compression = numberAt(bytes, 30, 4);
    if (numberAt(bytes, 14, 4) <= oldestHeader ||
        (compression >= firstCompression && compression <= lastCompression))
        return true;
    const std::int64_t width = std::int32_t(numberAt(bytes, 18, 4)),
                       height = std::int32_t(numberAt(bytes, 22, 4)), bits = numberAt(bytes, 28, 2),
                       bytesPerRow = (width * bits + 31) / 32 * 4;
    return numberAt(bytes, 10, 4) + bytesPerRow * std::abs(height) <= std::int64_t(bytes.size());
}

bool isWholeWave(std::string_view bytes)
{
    // Who writes a sound while it is recorded cannot know its length.
    constexpr std::uint32_t longestKnown = 0x7FFFFFFF;
    constexpr std::size_t headSize = 8;
    if (bytes.substr(8, 4) != "WAVE")
        return true;
    for (std::size_t at = 12; at + headSize <= bytes.size();) {
        const std::uint32_t size = numberAt(bytes, at + 4, 4);
        if (bytes.substr(at, 4) == "data")
            return size > longestKnown || at + headSize + size <= bytes.size();
        at += headSize + size + (size & 1);
    }
    return false;
}

bool isWholeRichText(std::string_view bytes)
{
    int depth = 0;
    for (std::size_t at = 0; (at = bytes.find_first_of("{}\\", at)) != bytes.npos; ++at) {
        if (bytes[at] == '\\') {
            // Behind \bin5 and a blank stand five bytes of whatever kind.
            constexpr std::string_view binary = "\\bin";
            char const* const end = bytes.data() + bytes.size();
            std::uint32_t length = 0;
            ++at;
            if (bytes.substr(at - 1).starts_with(binary))
                if (const auto [behind, error] =
                        std::from_chars(bytes.data() + at - 1 + binary.size(), end, length);
                    error == std::errc())
                    at = std::size_t(behind - bytes.data()) + length;
        } else if ((depth += bytes[at] == '{' ? 1 : -1) == 0)
            return true;
    }
    return false;
}

bool isWholeOldNotebook(std::string_view bytes)
{
    return bytes.rfind("^*)") != bytes.npos;
}

// Nobody has to write the comment at the end, but who leaves it away ends his last line.
bool isWholePostScript(std::string_view bytes)
{
    constexpr std::string_view endOfPage = "showpage", endsOfLines = "\n\r\f\4";
    return bytes.find("%%EOF") != bytes.npos || bytes.ends_with(endOfPage) ||
           endsOfLines.find(bytes.back()) != endsOfLines.npos;
}

// A picture as a list in the text of a program.
bool isWholeList(std::string_view bytes)
{
    return bytes.find('}') != bytes.npos;
}

bool isWholePostScriptWithPreview(std::string_view bytes)
{
    for (const std::size_t part : {4, 12, 20}) // the program, a metafile, a bitmap
        if (std::uint64_t(numberAt(bytes, part, 4)) + numberAt(bytes, part + 4, 4) > bytes.size())
            return false;
    return true;
}

constexpr struct
{
    std::string_view mark;
    bool (*isWhole)(std::string_view bytes);
    std::size_t place = 0; // of the mark
} Formats[] = {{"\xFF\xD8\xFF"sv, isWholeJPEG},
               {"GIF8"sv, isWholeGIF},
               {"BM"sv, isWholeBMP},
               {"RIFF"sv, isWholeWave},
               {"{\\rtf"sv, isWholeRichText},
               {"(*^"sv, isWholeOldNotebook},
               {"%!PS"sv, isWholePostScript},
               {"#define"sv, isWholeList},
               {"/* XPM */"sv, isWholeList},
               {"\xC5\xD0\xD3\xC6"sv, isWholePostScriptWithPreview},
               {"\0\x11\x02\xFF"sv, IsWholePICT, 522}};

}

bool EndsTooEarly(std::string_view bytes)
{
    return std::ranges::any_of(Formats, [&](auto const& format) {
        return bytes.substr(std::min(format.place, bytes.size())).starts_with(format.mark) &&
               !format.isWhole(bytes);
    });
}
