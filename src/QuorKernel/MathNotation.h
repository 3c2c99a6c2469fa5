// Formulas as they stand in books, in two dimensions: |x|, limits, derivatives, and integrals that end with
// their dx.
#pragma once

#include "Expressions/ExprObject.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The boxes of a row; anything else is the only one.
std::vector<ExprRef> PartsOfRow(ExprObject const* row);
// How many boxes at the start of these are read together: |x|, 3 ± 1, a brace with its cases, or lim and d/dx
// with the product behind them. Before them stands that text: in an integral its dx ends the product.
std::size_t CountOfNotation(std::span<ExprRef const> boxes, std::string_view before);
// The x² dx behind a ∑ in an integral is one row where it was typed.
void OpenRowBeforeDifferential(std::vector<ExprRef>& boxes, std::string_view before);
// Whether it is this sign, such as ∑ or ∫, with its limits.
bool HasLimits(ExprObject const* box, std::u16string_view sign);
// The letter of a limit or of ∑ and ∏, which stands below the sign; empty for any other box.
std::u16string LetterBelow(ExprObject const* sign);
// Whether the letter stands in these boxes, other than behind such a sign of its own.
bool HoldsFreeLetter(ExprObject const* box, std::u16string_view letter);
// What such a list of boxes means.
ExprRef ReadNotation(ExprObject const* boxes);

// x̄ and v⃗ are names; empty for any other box, and null for a name without a mark.
std::u16string AccentedName(ExprObject const* box);
ExprRef MakeAccentedName(std::string_view name);

// Of dy/dx and its kin; null for any other fraction.
ExprRef ReadDerivative(ExprObject const* fraction);

// The d of integrals and derivatives. Without algebra it is refused where it stands.
bool IsDifferential(ExprObject const* box);
// In an integral dx/x is 1/x dx: the quotient, and what ends the integral. Nothing for any other box. Before
// it stands that text.
std::vector<ExprRef> QuotientBeforeDifferential(ExprObject const* box, std::string_view before);
