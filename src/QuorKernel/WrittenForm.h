// What a name or function was said to be, before it was worked out for letters. The algebra takes those for
// numbers: A B - B A is 0, M x a matrix, and p - {1, 2} a list of two differences. And after
// F(a) = integrate(a x^2, x, 0, 1) it has a/3, where x may be given for a. Then the form counts that was
// written.
#pragma once

#include "Expressions/ExprObject.h"

#include <memory>
#include <span>
#include <vector>

struct WrittenForm
{
    ExprRef formula;
    std::vector<ExprRef> unset; // its letters that had no value then
    std::vector<ExprRef> inner; // those with which it works itself, as x
    bool isWhole;               // works with none, and is what a function makes of anything
    bool isForNumbers;          // and not for lists of them
    // A list of what is 0 where its value is none, as 1 - n^2 by which that of integrate(sin(x) sin(n x), x,
    // 0, pi) is divided. Null where it doesn't work with letters.
    ExprRef zeros;
    bool isForRealNumbers; // as |x|, which comes of sqrt(x²), and limits at a letter, where a pole may lie

    // A letter of its own in what it is given. Null for none.
    ExprRef innerLetterIn(std::span<ExprRef const> given) const;
    bool isForListsIn(std::span<ExprRef const> given) const;
    // Whether the value isn't the one for these numbers, where the form may well have one.
    bool hasOtherValueFor(std::span<ExprRef const> given) const;
};

// But for the x of integrate(x^2, x, 0, a), which nothing outside of it can change.
std::vector<ExprRef> LettersIn(ExprObject const* formula);
// Those that have no value.
std::vector<ExprRef> UnsetLetters(ExprObject const* formula);
// Of what is written about these letters, and of the value that it has for numbers: null for one that may not
// hold for some. No form where the value is all.
std::shared_ptr<WrittenForm const> MakeWrittenForm(ExprRef const& formula,
                                                   std::vector<ExprRef> const& letters, ExprRef const& value);

// Whether it is a list, or holds one.
bool HoldsList(ExprRef const& part);
// The same for a matrix.
bool HoldsMatrix(ExprRef const& part);
