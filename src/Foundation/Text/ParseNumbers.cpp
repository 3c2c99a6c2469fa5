#include "Foundation/Text/ParseNumbers.h"

#include "Foundation/Text/CharacterClasses.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace {

// Whether an "e" at this place begins the exponent of a number that printf wrote.
bool isExponentMark(std::string_view text, std::size_t i)
{
    if (ASCIIToLower(text[i]) != 'e' || i == 0 || i + 1 == text.size())
        return false;
    const char before = text[i - 1], after = text[i + 1];
    return (IsASCIIDigit(before) || before == '.') && (IsASCIIDigit(after) || after == '-' || after == '+');
}

// What sscanf would read at the start of the text, in any locale.
double realAtStart(std::string_view text)
{
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc::result_out_of_range)
        return value;
    const std::string number = ConvertExponentMarks(text.substr(0, std::size_t(end - text.data())));
    NumberSyntax parts;
    return ParseNumberSyntax(number, parts) ? NearestDouble(parts) : 0;
}

std::string keepNumberCharacters(std::string_view text)
{
    std::string kept;
    std::copy_if(text.begin(), text.end(), std::back_inserter(kept), [](char c) {
        return IsASCIIDigit(c) || c == '-' || c == '+' || c == '.' || ASCIIToLower(c) == 'e';
    });
    return kept;
}

}

bool ParseDecimalNumber(std::string_view text, double* value)
{
    constexpr double largestReal = 1e38;
    std::size_t position = 0;
    const auto takeSign = [&] {
        position += position < text.size() && (text[position] == '-' || text[position] == '+');
    };
    const auto takeDigits = [&] {
        while (position < text.size() && IsASCIIDigit(text[position]))
            ++position;
    };

    NumberSyntax number;
    number.negative = text.starts_with('-');
    takeSign();
    const std::size_t digits = position;
    takeDigits();
    if (text.substr(position).starts_with('.')) {
        ++position;
        takeDigits();
    }
    number.digits = text.substr(digits, position - digits);
    if (position < text.size() && ASCIIToLower(text[position]) == 'e') {
        const std::size_t exponent = ++position;
        takeSign();
        takeDigits();
        number.exponent = text.substr(exponent, position - exponent);
    }
    *value = std::clamp(NearestDouble(number), -largestReal, largestReal);
    return position == text.size();
}

std::string ConvertExponentMarks(std::string_view number, bool addPoint, bool addPrecisionMark)
{
    std::string result;
    result.reserve(number.size() + 4);
    bool hasExponent = false;
    const auto endMantissa = [&] {
        if (addPoint && result.find('.') == result.npos)
            result += '.';
        if (addPrecisionMark)
            result += '`';
    };
    for (std::size_t i = 0; i < number.size(); ++i) {
        if (!isExponentMark(number, i)) {
            result += number[i];
            continue;
        }
        hasExponent = true;
        endMantissa();
        result += "*^";
        if (number[i + 1] == '-')
            result += '-';
        if (!IsASCIIDigit(number[i + 1]))
            ++i;
        while (i + 2 < number.size() && number[i + 1] == '0' && IsASCIIDigit(number[i + 2]))
            ++i;
    }
    if (!hasExponent)
        endMantissa();
    return result;
}

double ParseDoubleFromString(std::string_view text)
{
    return realAtStart(keepNumberCharacters(text));
}

bool IsCalculation(std::u16string_view text)
{
    constexpr std::u16string_view values = u"\u221A\u03C0\u00B2\u00B3\u00BC\u00BD\u00BE";
    constexpr std::u16string_view between = u" +-\u2212\u00B7\u00D7/\u2044().,";
    return text.find_first_of(values) != text.npos && std::ranges::all_of(text, [&](char16_t c) {
               return IsASCIIDigit(c) || values.find(c) != values.npos || between.find(c) != between.npos;
           });
}
