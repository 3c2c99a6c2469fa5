#include "Foundation/Text/QuotedBytes.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

constexpr char EndOfLine[] = "\\\n"; // within a string it says nothing

std::string QuoteBytes(std::string_view bytes)
{
    constexpr std::size_t lineWidth = 100;
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() + bytes.size() / 16);
    std::size_t lineStart = 0;
    for (const char byte : bytes) {
        if (text.size() - lineStart >= lineWidth) {
            text += EndOfLine;
            lineStart = text.size();
        }
        if (byte == '"' || byte == '\\')
            (text += '\\') += byte;
        else if (byte == '\n')
            text += "\\n";
        else if (byte >= ' ' && byte <= '~')
            text += byte;
        else
            ((text += "\\.") += digits[std::uint8_t(byte) >> 4]) += digits[byte & 0xF];
    }
    return text;
}

std::optional<std::string> UnquoteBytes(std::string_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t escape = std::min(text.find('\\', at), text.size());
        bytes.append(text, at, escape - at);
        if (escape == text.size())
            break;
        const std::string_view rest = text.substr(escape + 1);
        at = escape + 2;
        if (rest.starts_with('"') || rest.starts_with('\\')) {
            bytes += rest.front();
        } else if (rest.starts_with('n')) {
            bytes += '\n';
        } else if (std::uint8_t byte = 0;
                   rest.size() > 2 && rest.starts_with('.') &&
                   std::from_chars(rest.data() + 1, rest.data() + 3, byte, 16).ptr == rest.data() + 3) {
            bytes += char(byte);
            at += 2;
        } else if (!rest.starts_with('\n')) {
            return std::nullopt;
        }
    }
    return bytes;
}

std::size_t FindEndOfString(std::string_view file, std::size_t start)
{
    for (std::size_t at = file.find('"', start); at != file.npos; at = file.find('"', at + 1)) {
        std::size_t escapes = at;
        while (escapes > start && file[escapes - 1] == '\\')
            --escapes;
        if ((at - escapes) % 2 == 0)
            return at;
    }
    return file.npos;
}
