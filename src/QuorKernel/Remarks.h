// What stayed as it was written, since this kernel has not understood it: in a line for whoever typed it.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/Sentences.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct Remark
{
    char const* tag;
    std::string text;
};
// Nullopt where all was understood; letters without a value may stand for themselves.
std::optional<Remark> RemarkOn(ExprObject const* value);
// Whether names get values there. In what the algebra is given, as in solve(z^3 = 8i, z), = is an equation.
bool TakesSteps(ExprObject const* input);
// On what an input means here without a word: powers and products of matrices are those of their entries, and
// sin(x) in what is evaluated later, such as a definition, is a product. Nor does a value that is empty say
// why.
std::optional<Remark> RemarkOnInput(ExprObject const* input, ExprRef const& value);
// On one that adds a number to a matrix.
std::optional<Remark> RemarkOnSum(ExprObject const* sum);
// The letters of f(x, y) = …; none of another input.
std::vector<ExprRef> ParametersDefinedBy(ExprObject const* input);
// a -> 1 and b = 2.
bool IsReplacement(ExprObject const* rule);
// What rules and equations replace: x and y of {x -> 3, y[t] == 2 t}, also where these have a name, s, or are
// picked from others, s[[1]]. Those of Solve[h[x] == 5, x] replace nothing: h is a function.
std::vector<ExprRef> LettersReplacedBy(ExprObject const* rules);
// The x of x(t) = t^2; empty where two functions are alike.
std::string NameOfFunction(ExprObject const* function);
// On what the algebra could not answer.
std::optional<Remark> RemarkOnRefused(ExprObject const* formula);

// How people go on where this kernel can't without its algebra.
constexpr Sentence WayToAlgebraSystem =
    "For that, install the package maxima with your computer's software, and start the program again.";
constexpr Sentence WaysToJoinConditions = "Conditions are joined by && for and, || for or; ! stands for not.";
constexpr Sentence CommasNoSemicolons =
    "Numbers and formulas have commas between them, no semicolons, and a number has a point: {1.5, x^2}.";

// Names the function that may have been meant.
std::string TextOnUnknownFunction(std::string_view name);
// Of what nothing can be defined by.
std::string TextOnNameInUse(std::string_view name);
// For something of one's own: gamma1 for Gamma, since gamma(x) is a call of that, too.
std::string NameBeside(std::string_view name);
// As P(A) = 0.3 makes one of P, with the letter A.
struct ConstantFunction
{
    std::string name, letter;
    ExprObject const* value;
};
// Of P(B), which has that value, too. The letter is one of its argument.
std::string TextOnSharedConstant(ConstantFunction const& function, std::string const& argument,
                                 std::string const& letter);

bool IsComparison(ExprObject const* value);
// A letter or name in it that has no value; null for none.
ExprObject const* FindUnsetSymbol(ExprObject const* value);
// That the value lacks that of such a letter in it.
std::string TextOnUnsetSymbol(ExprObject const* value, ExprObject const* unset);
