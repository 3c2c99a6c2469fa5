// What cannot be read, or is written for other programs and would mean something else here, and how to write
// it.
#pragma once

#include "Expressions/ExprObject.h"

#include <span>
#include <string>
#include <string_view>

struct SyntaxFault
{
    int position; // characters from the beginning
    std::string text;
};

// The place of a sign or name in the source, in characters.
int PositionOf(std::string_view what, std::string_view source);
int CharacterCount(std::string_view utf8);
// The number that ends there, also before blanks. A point without digits is none, and the 1 of x_1 belongs to
// that name.
std::string_view NumberBefore(std::string_view source);
bool IsWholeNumber(std::string_view token);
// The letter of an exponent, or all of it: e, E and e3.
bool BeginsExponent(std::string_view token);
// In 3x10^8 somebody takes the x for a cross.
inline constexpr std::string_view TimesTen = "x10";

// Each of these throws a SyntaxFault, those that examine something only where it is one.

// What people write for other programs: 2.5e-3, 25%, 12 000.
void ExamineSource(std::string_view source);
// 3 1/2 is meant as 3½, wherever the half has its line, and would be a product.
void ExamineMixedNumber(std::string_view before, std::string_view above, std::string_view below, int place);
// $12 reads as a name.
void ExamineAmount(std::u16string const& name, std::string_view source);
// An operator that means nothing here.
[[noreturn]] void RefuseSign(std::string_view sign, std::string_view source);
// A call of what is no function: 2[3 + 4].
[[noreturn]] void RefuseCall(ExprObject const* head, std::string_view source);
// A text that ends, or goes on, where it can't. A comma there is that of a call in round brackets, or of a
// number: the source has square ones where they call what is known.
[[noreturn]] void RefuseRest(std::string_view written, std::string_view source,
                             std::span<ExprRef const> operands, int place);

// Three words beside each other, whatever marks are between the others. Letters alone may be factors, and
// calls, texts, comments and short names of characters are code.
bool HoldsSentence(std::string_view source);
