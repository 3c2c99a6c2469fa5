#include "PostScript/PSReader.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/ParseNumbers.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::size_t LongestString = 6500, LongestWord = 143;

constexpr bool isSpace(char c)
{
    return c == '\0' || IsASCIISpace(c);
}

constexpr bool isBracket(char c)
{
    return c == '[' || c == ']' || c == '{' || c == '}';
}

constexpr bool endsWord(char c)
{
    return isSpace(c) || isBracket(c) || c == '(' || c == ')' || c == '<' || c == '>';
}

// Of digits up to f their value; below 0 what is none.
constexpr int Blank = -1, Other = -2;
constexpr auto DigitValues = [] {
    std::array<std::int8_t, 256> values{};
    values.fill(Other);
    for (const char c : {' ', '\t', '\n', '\r'})
        values[std::size_t(c)] = Blank;
    for (std::size_t i = 0; i < 16; ++i)
        values[std::size_t("0123456789abcdef"[i])] = values[std::size_t("0123456789ABCDEF"[i])] =
            std::int8_t(i);
    return values;
}();

int digitValue(char c)
{
    return DigitValues[std::uint8_t(c)];
}

constexpr std::array<double, 16> PowersOfTen = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                                1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};

// Most numbers are short decimals, for which one division is exact.
bool readShortDecimal(std::string_view word, double& value)
{
    const bool isNegative = word.starts_with('-');
    std::uint64_t digits = 0;
    std::size_t count = 0, decimals = 0;
    bool hasPoint = false;
    for (const char c : word.substr(isNegative)) {
        if (c >= '0' && c <= '9') {
            digits = 10 * digits + std::uint64_t(c - '0');
            decimals += hasPoint;
            ++count;
        } else if (c == '.' && !hasPoint) {
            hasPoint = true;
        } else {
            return false;
        }
    }
    if (count == 0 || count >= PowersOfTen.size())
        return false;
    value = double(digits) / PowersOfTen[decimals];
    if (isNegative)
        value = -value;
    return true;
}

bool readNumber(std::string_view word, double& value)
{
    return readShortDecimal(word, value) ||
           (std::ranges::any_of(word, IsASCIIDigit) && ParseDecimalNumber(word, &value));
}

}

PSReader::Token PSReader::read()
{
    while (next < end) {
        if (isSpace(*next)) {
            ++next;
        } else if (*next == '%') {
            next = std::find_if(next, end, [](char c) { return c == '\n' || c == '\r'; });
        } else if (*next == '(') {
            ++next;
            return readString();
        } else if (*next == '<') {
            ++next;
            return readHexString();
        } else {
            return readWord();
        }
    }
    return {};
}

PSReader::Token PSReader::readWord()
{
    char const* const start = next;
    if (endsWord(*next))
        ++next;
    else
        next = std::find_if(next, end, endsWord);
    const std::string_view word(start, std::size_t(next - start));
    if (word.size() > LongestWord)
        pserror("getstrtoken", PSError::OutOfRange);
    if (word[0] == '/')
        return {Kind::LiteralName, word.substr(1)};
    double number = 0;
    if (readNumber(word, number))
        return {Kind::Number, word, number};
    return {Kind::Name, word};
}

std::optional<char> PSReader::readEscape()
{
    constexpr auto isOctal = [](char c) { return c >= '0' && c <= '7'; };
    if (next < end && isOctal(*next)) {
        int code = 0;
        for (int digits = 0; digits < 3 && next < end && isOctal(*next); ++digits)
            code = 8 * code + (*next++ - '0');
        return char(code);
    }
    if (next == end)
        return {};
    switch (const char c = *next++) {
    case 'n':
    case 'r':
        return '\n';
    case 't':
        return '\t';
    case 'b':
        return '\b';
    case 'f':
        return '\f';
    case '\n':
    case '\r':
        return {};
    default:
        return c;
    }
}

PSReader::Token PSReader::readString()
{
    string.clear();
    int open = 1;
    while (next < end) {
        const char c = *next++;
        if (c == '\\') {
            if (const std::optional<char> escaped = readEscape())
                string += *escaped;
            continue;
        }
        open += c == '(' ? 1 : c == ')' ? -1 : 0;
        if (open == 0)
            return {Kind::String, string};
        string += c;
        if (string.size() > LongestString)
            pserror("getstrtoken", PSError::OutOfRange);
    }
    return {};
}

PSReader::Token PSReader::readHexString()
{
    string.clear();
    int first = -1;
    while (next < end) {
        const char c = *next++;
        if (c == '>')
            return {Kind::String, string};
        const int digit = digitValue(c);
        if (digit < 0)
            continue;
        if (first < 0) {
            first = digit;
            continue;
        }
        string += char(16 * first + digit);
        first = -1;
        if (string.size() > LongestString)
            pserror("getastrtoken", PSError::OutOfRange);
    }
    return {};
}

std::optional<std::uint32_t> PSReader::readDigits(int count)
{
    std::uint32_t number = 0;
    while (count > 0) {
        if (next == end)
            return {};
        const int digit = digitValue(*next++);
        if (digit == Blank)
            continue;
        number = number << 4 | std::uint32_t(std::max(digit, 0));
        --count;
    }
    return number;
}

void PSReader::skipLine()
{
    next = std::find(next, end, '\n');
    next += next < end;
}
