// Numbers of sections, exercises and pages that are no digits: b, IV.
#pragma once

#include <string>

enum class Numerals
{
    SmallLetters,
    CapitalLetters,
    SmallRoman,
    CapitalRoman
};
// Empty for a number that has none.
std::string NumberInNumerals(int number, Numerals numerals);
