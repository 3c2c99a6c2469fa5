// The lines and fields of the character tables' texts.
#pragma once

#include "Foundation/Types.h"

#include <optional>
#include <string_view>

// Lines end at a line feed, a carriage return, both, or a zero byte. One that ends in a backslash goes on in
// the next; between fields both count as white space.
class TableLines
{
public:
    explicit TableLines(std::string_view text) : text(text) {}

    bool next();
    std::string_view line() const { return current; }
    // Counts the lines of the file, from 1.
    int number() const { return firstLine; }
    // The line that `next` gave comes again.
    void takeBack();

private:
    std::string_view text;
    std::string_view current;
    std::size_t position = 0, start = 0;
    int linesRead = 0, firstLine = 0;
};

// Takes one field after the other. What is missing is empty, or 0.
class TableFields
{
public:
    explicit TableFields(std::string_view line) : rest(line) {}

    void skipSpace();
    bool isAtEnd() const { return rest.empty(); }
    char peek() const { return rest.empty() ? '\0' : rest.front(); }
    bool take(char character);
    std::string_view word();
    // All that is left, without white space around it.
    std::string_view remainder();
    // Decimal, hexadecimal with "0x", octal with a leading 0, with an optional sign.
    long integer();
    // Nothing when no number stands here. "Infinity" is one.
    std::optional<double> real(double infinity);
    // A number, or a character between apostrophes.
    Unicode character();
    // Up to and with this text; nothing when it does not come.
    std::optional<std::string_view> upTo(std::string_view end);

private:
    std::string_view rest;
};

// Prints where a line of a character table cannot be read.
void ReportCharacterTableError(int line, char const* field);
