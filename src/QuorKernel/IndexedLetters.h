// To the algebra v₀ and x_max are letters like any others.
#pragma once

#include "Expressions/ExprObject.h"

#include <span>
#include <string>
#include <vector>

class IndexedLetters
{
public:
    // The expression with a symbol for each name that has an index. Where a sum counts by the index, x_n
    // stands for several.
    ExprRef toSymbols(ExprObject const* expression);
    // What has come back, with the names as they were.
    ExprRef toNames(ExprObject const* expression) const;

private:
    ExprRef replaced(ExprObject const* expression, std::vector<ExprRef> const& counters);

    std::vector<ExprRef> names, symbols;
};

// As a sum and a product do, whose letter is a whole number.
bool CountsByLetter(ExprObject const* call);
// Whether it is a name such as x₀, which has nothing to do with what x and x(t) are.
bool IsNameWithIndex(ExprObject const* expression);
// x or x₀.
bool IsName(ExprObject const* expression);
// As T_m, which gets a value of its own in T_m = mean(T), also while T is a list and m a number.
bool HasLabel(ExprObject const* name);
// Where x is a list that has this entry, x₂ is x[[2]], and so is x_n while n is 2. A₁₂, with two indices, is
// one of a matrix. Null for what is a name of its own.
ExprRef PlaceNamed(ExprObject const* name);
// A name or anything else, as it is written, with all of its indices. Letters or numbers beside each other
// are one each: a_i j and a_1 2 have two. In a_2 n the number is a factor.
ExprRef WithEachIndex(ExprObject const* indexed);
// Of a constant in a solution: C[1], which shows as c₁, whatever value C has, but for a function.
bool IsConstantOfSolution(ExprObject const* expression);
// The expression with C[1] for c₁ where the solution has that constant.
ExprRef WithConstantsOf(ExprObject const* solution, ExprObject const* expression);
// How a name is typed: f_1, or f alone.
std::string NameAsTyped(ExprObject const* name);
// Its input form, with all names as they are typed.
std::string FormulaAsTyped(ExprObject const* expression);

// Whether it is a label, as in σ_x and c_(t = 0), whatever value x and t have. By i, j, k and what a function
// is given, entries are numbered.
bool IsLabel(ExprObject const* index);
// So they are by the variable of a loop.
bool IsOwnLabel(ExprObject const* index);

using IndexTest = bool (*)(ExprObject const* index);
// A name with an index is a variable of its own, whatever value the name alone has. Null for anything else.
ExprRef VariableWithIndex(ExprObject const* call, IndexTest staysAsItIs = IsOwnLabel);
bool HoldsValueWithIndex(ExprObject const* variable);
// What holds the value of a name, with an index or without. Null for anything else.
ExprRef VariableNamed(ExprObject const* name);
// That value. Null without one.
ExprRef ValueOfName(ExprObject const* name);
bool IsAmong(ExprRef const& letter, std::span<ExprRef const> letters);
// Whether the letter itself stands in it: x₀ and v_x hold no x.
bool ContainsLetter(ExprObject const* expression, ExprObject const* letter);
bool ContainsAnyLetter(ExprObject const* expression, std::span<ExprRef const> letters);
// As x_1, which is an entry where x is a list.
bool HoldsEntryOf(ExprRef const& list, ExprObject const* expression);
// Whether a step gives it a value, as n = n + 1, {n, k} = {k, n} and n[[1]] = 0 do.
bool IsGivenValueIn(ExprRef const& name, ExprObject const* body);
// As ExprReplaceAll, but x₀ stays where x is replaced, and so does x_n where n is.
ExprRef ReplaceLetters(ExprRef const& expression, std::span<ExprRef const> from, std::span<ExprRef const> to,
                       IndexTest staysAsItIs = IsLabel);
// One of this name, with as many $ behind it as make it another one than all that stand there.
ExprRef LetterNotIn(ExprRef const& expression, std::string name);
// Stands in a function for what it is given, also where a table counts by n and calls f(n).
ExprRef LetterOfWhatIsGiven(ExprRef const& function, ExprRef const& parameter);
