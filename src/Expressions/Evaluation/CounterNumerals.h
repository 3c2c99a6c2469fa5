// Numbers of sections, exercises and pages that are no digits: b, IV.
#pragma once

#include <string>
#include <string_view>

enum class Numerals
{
    SmallLetters,
    CapitalLetters,
    SmallRoman,
    CapitalRoman
};

// What the option CounterFunction knows.
struct NumeralFunction
{
    std::string_view name;
    Numerals numerals;
};
constexpr NumeralFunction NumeralFunctions[] = {{"FrontEnd`SmallLetter", Numerals::SmallLetters},
                                                {"FrontEnd`CapitalLetter", Numerals::CapitalLetters},
                                                {"FrontEnd`SmallRoman", Numerals::SmallRoman},
                                                {"FrontEnd`CapitalRoman", Numerals::CapitalRoman}};

// Empty for a number that has none.
std::string NumberInNumerals(int number, Numerals numerals);
