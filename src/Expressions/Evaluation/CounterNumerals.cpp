#include "Expressions/Evaluation/CounterNumerals.h"

#include <algorithm>
#include <string_view>

namespace {

// After z comes aa.
std::string inLetters(int number)
{
    constexpr int count = 26;
    std::string letters;
    for (; number > 0; number = (number - 1) / count)
        letters.insert(letters.begin(), char('a' + (number - 1) % count));
    return letters;
}

std::string inRoman(int number)
{
    constexpr int highest = 3999;
    constexpr struct
    {
        int value;
        std::string_view numeral;
    } signs[] = {{1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
                 {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
    std::string roman;
    if (number > highest)
        return roman;
    for (auto const& sign : signs)
        for (; number >= sign.value; number -= sign.value)
            roman += sign.numeral;
    return roman;
}

}

std::string NumberInNumerals(int number, Numerals numerals)
{
    const bool areLetters = numerals == Numerals::SmallLetters || numerals == Numerals::CapitalLetters;
    std::string text = areLetters ? inLetters(number) : inRoman(number);
    if (numerals == Numerals::CapitalLetters || numerals == Numerals::CapitalRoman)
        std::ranges::transform(text, text.begin(), [](char c) { return char(c - 'a' + 'A'); });
    return text;
}
