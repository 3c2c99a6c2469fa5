// A key makes a formula of the word before it. A blank ends the formula, unless a sign such as = or + stands
// beside the blank.
#pragma once

#include <cstddef>
#include <string_view>

// Brackets in front that nothing closes stay in the sentence; a matrix takes its own.
std::size_t StartOfFormulaInWords(std::u16string_view line, bool takesBracket);
// Whether the next character is one of the sentence, of which the formula's outline says what is there.
bool EndsFormulaInWords(std::u16string_view outline, char16_t next);
// What goes over to the sentence then: blanks, marks, and brackets that nothing has opened in the formula.
std::u16string_view MarksBehindFormula(std::u16string_view outline);
