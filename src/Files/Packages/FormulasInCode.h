// Formulas in the text of programs, where each stands in a line: a = \!\(x\/2\).
#pragma once

#include <string>
#include <string_view>
#include <vector>

inline constexpr std::string_view FormulaStart = "\\!\\(";

// With the marks of its formulas as the single characters that boxes are read from, also in strings.
std::u16string CodeWithFormulas(std::u16string_view code);

struct TextPart
{
    std::u16string text; // of a formula with its marks as above
    bool isFormula = false;
    std::u16string_view typed = {}; // a formula as it stands there
};
// What never ends is no formula.
std::vector<TextPart> DivideAtFormulas(std::u16string_view text);
