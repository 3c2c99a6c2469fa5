// Formulas as people write them in a line of text: b_n, (a+b)/c, ∫_0^L f(x), a matrix row by row. No kernel
// reads that back, and nobody meets code of boxes in it. A graphic has no words.
#pragma once

#include <string>

class Box;

// Code keeps the names of functions, as it would be typed: Sqrt[x] for what else is √x.
enum class ReadableNames : bool
{
    OfSigns,
    OfFunctions
};
std::u16string FormulaAsText(Box const& box, ReadableNames names = ReadableNames::OfSigns);
