#include "Resources/TableLines.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <utility>

namespace {

constexpr std::string_view lineEnds("\n\r\0", 3);

bool isSpace(char character)
{
    return character == ' ' || (character >= '\t' && character <= '\r');
}

}

bool TableLines::next()
{
    start = position;
    firstLine = linesRead + 1;
    while (position < text.size()) {
        const std::size_t end = std::min(text.find_first_of(lineEnds, position), text.size());
        const bool goesOn = end > start + 1 && end < text.size() && text[end - 1] == '\\';
        position = std::min(end + (text.substr(end, 2) == "\r\n" ? 2 : 1), text.size());
        ++linesRead;
        current = text.substr(start, end - start);
        if (!goesOn)
            return true;
    }
    return position > start;
}

void TableLines::takeBack()
{
    position = start;
    linesRead = firstLine - 1;
}

void TableFields::skipSpace()
{
    while (!rest.empty() && (isSpace(rest.front()) || rest.starts_with("\\\n") || rest.starts_with("\\\r")))
        rest.remove_prefix(1);
}

bool TableFields::take(char character)
{
    if (peek() != character || rest.empty())
        return false;
    rest.remove_prefix(1);
    return true;
}

std::string_view TableFields::word()
{
    skipSpace();
    const auto end = std::ranges::find_if(rest, isSpace);
    const std::string_view found(rest.begin(), end);
    rest.remove_prefix(found.size());
    return found;
}

std::string_view TableFields::remainder()
{
    skipSpace();
    while (!rest.empty() && isSpace(rest.back()))
        rest.remove_suffix(1);
    return std::exchange(rest, {});
}

long TableFields::integer()
{
    skipSpace();
    const bool isNegative = take('-');
    if (!isNegative)
        take('+');
    int base = 10;
    if (rest.starts_with("0x") || rest.starts_with("0X")) {
        base = 16;
        rest.remove_prefix(2);
    } else if (rest.starts_with('0')) {
        base = 8;
    }
    long value = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value, base);
    rest.remove_prefix(std::size_t(end - rest.data()));
    return isNegative ? -value : value;
}

std::optional<double> TableFields::real(double infinity)
{
    skipSpace();
    constexpr std::string_view infinityWord = "Infinity";
    if (rest.starts_with(infinityWord)) {
        rest.remove_prefix(infinityWord.size());
        return infinity;
    }
    double value = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
    if (error != std::errc())
        return std::nullopt;
    rest.remove_prefix(std::size_t(end - rest.data()));
    return value;
}

Unicode TableFields::character()
{
    skipSpace();
    if (rest.size() >= 3 && rest[0] == '\'' && rest[2] == '\'') {
        const auto code = static_cast<unsigned char>(rest[1]);
        rest.remove_prefix(3);
        return code;
    }
    return Unicode(integer());
}

std::optional<std::string_view> TableFields::upTo(std::string_view end)
{
    const std::size_t at = rest.find(end);
    if (at == std::string_view::npos)
        return std::nullopt;
    const std::string_view found = rest.substr(0, at);
    rest.remove_prefix(at + end.size());
    return found;
}

void ReportCharacterTableError(int line, char const* field)
{
    std::fprintf(stderr, "error in reading unicode resource (line %d, field %s\n", line, field);
}
