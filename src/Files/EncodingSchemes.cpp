#include "Files/EncodingSchemes.h"

#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr struct
{
    EncodingScheme encodingScheme;
    std::string_view mark;
    int highByte; // of two; -1 for UTF-8
} Forms[] = {
    {EncodingScheme::MarkedUTF8, "\xEF\xBB\xBF", -1},
    {EncodingScheme::MarkedUTF16LE, "\xFF\xFE", 1},
    {EncodingScheme::MarkedUTF16BE, "\xFE\xFF", 0},
    {EncodingScheme::UTF16LE, "", 1},
    {EncodingScheme::UTF16BE, "", 0},
};

// Without a mark the zeros tell it that stand beside the letters, blanks and line ends of ASCII.
bool hasZerosAt(int highByte, std::string_view text)
{
    constexpr std::size_t mostRead = 4096;
    text = text.substr(0, mostRead);
    std::size_t zeros[2] = {};
    for (std::size_t i = 0; i < text.size(); ++i)
        zeros[i % 2] += text[i] == '\0';
    return zeros[highByte] > text.size() / 16 && zeros[1 - highByte] == 0;
}

std::string fromUTF16(std::string_view bytes, int highByte)
{
    std::u16string characters;
    characters.reserve(bytes.size() / 2);
    for (std::size_t i = 0; i + 1 < bytes.size(); i += 2)
        characters += char16_t(std::uint8_t(bytes[i + std::size_t(highByte)]) << 8 |
                               std::uint8_t(bytes[i + std::size_t(1 - highByte)]));
    return ToUTF8(characters);
}

}

EncodingScheme ConvertToUTF8(std::string& text)
{
    for (auto const& [encodingScheme, mark, highByte] : Forms) {
        if (!text.starts_with(mark) || (mark.empty() && !hasZerosAt(highByte, text)))
            continue;
        const std::string_view behind = std::string_view(text).substr(mark.size());
        std::string read = highByte < 0 ? std::string(behind) : fromUTF16(behind, highByte);
        if (highByte >= 0 && ConvertFromUTF8(read, encodingScheme) != text)
            return EncodingScheme::Bytes;
        text = std::move(read);
        return encodingScheme;
    }
    return EncodingScheme::Bytes;
}

std::string ConvertFromUTF8(std::string text, EncodingScheme encodingScheme)
{
    auto const form =
        std::ranges::find(Forms, encodingScheme, [](auto const& row) { return row.encodingScheme; });
    if (form == std::end(Forms))
        return text;
    std::string bytes(form->mark);
    if (form->highByte < 0)
        return bytes + text;
    for (const char16_t character : FromUTF8(text)) {
        const char pair[] = {char(character & 0xFF), char(character >> 8)};
        bytes += pair[1 - form->highByte];
        bytes += pair[form->highByte];
    }
    return bytes;
}
