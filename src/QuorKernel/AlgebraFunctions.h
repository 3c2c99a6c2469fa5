// The functions that the algebra knows, and the letters that a call of one is about.
#pragma once

#include "Expressions/Evaluator.h"

#include <span>
#include <string_view>
#include <vector>

// Whether the algebra knows this function, under this name.
bool IsAlgebraName(std::string_view name);
// Whether what is given to it are values, as to Sin, and no equations, as to Solve.
bool TakesValues(std::string_view name);
// Whether it says what unknown letters are, by an equation for each.
bool Solves(ExprObject const* call);
// Whether the answer is a formula of the letter that this is about, as of diff(x^3, x) and a remainder of
// polynomials, and tells no value of it.
bool GivesFormulaOfLetter(ExprObject const* call);
std::vector<std::string_view> AlgebraNames();
// Those that no table of this kernel has. What they are given stays as it is written, as far as it is
// unknown.
void RegisterAlgebraFunctions();

// What a call is about, and what has no value there: x in solve(x^2 = 4, x).
std::vector<ExprRef> LettersOfCall(ExprObject const* call);
std::vector<ExprRef> LettersWithin(ExprObject const* formula);
// Whether decimal numbers alone don't tell it: there is a derivative in it, or an integral.
bool AwaitsAlgebra(ExprObject const* value);
// The x of a fit, which has its values from the data.
std::vector<ExprRef> LettersOfFits(ExprObject const* formula);
// {k, 1, n} in Sum[k n, {k, 1, n}], and k -> n in Limit[k n, k -> n].
bool IsRange(ExprObject const* call, int part);
// The x of x^2 /. x -> 3 and of x^2 /. solve(x^2 = 4, x), whatever value it has.
std::vector<ExprRef> LettersOfReplacement(ExprObject const* replacement);
// The x and y of Block[{x, y = 2}, …] and With[{x = 1, y = 2}, …].
std::vector<ExprRef> VariablesOfBlock(ExprObject const* call);
// All that mean something else outside of a call: its letters, what a table counts by, and those of a block.
std::vector<ExprRef> OwnLettersOf(ExprObject const* call);
// The k of sum(k^2, k, 1, n), which is a whole number.
std::vector<ExprRef> LettersCountedBy(ExprObject const* call);
// Each of these is another one there: x$ for x.
ExprRef WithOtherLetters(ExprRef const& formula, std::span<ExprRef const> letters);
// The k of {k, 1, n} in Sum[k n, {k, 1, n}] gets another name where it stands in one of these, too, in n,
// or as the letter of another range.
ExprRef WithOwnLetters(ExprRef const& formula, std::span<ExprRef const> numbers,
                       std::string const& mark = "$");
// The function, to be called with these arguments. What is given for n in sum(k n, k, 1, n) is a number and
// has nothing to do with k, which gets another name where it stands there, too.
ExprRef WithLettersApart(ExprRef const& function, std::span<ExprRef const> arguments);
// Whether a function is given formulas of the letter, as f in diff(x diff(f, x), x) and integrate(f, x, 0,
// 1): nothing else there holds an x to work with. What is added up n times may well be a number.
bool TakesFormulaOf(ExprRef const& letter, ExprObject const* function);
// x^2 - 5 for With[{c = 5}, x^2 - c], which takes no steps.
ExprRef WithConstantsPutIn(ExprObject const* formula);
// A letter with which the function works itself, as x in integrate(exp(-a x^3), x, 0, 1), and that stands in
// what is given for a, too. Null for none.
ExprRef LetterGivenAgain(ExprObject const* function, std::span<ExprRef const> arguments);
// After f(x) = a x^2 and a = 5, f'(a) in diff(f'(a), a) and f'(a) /. a -> 1 with the value of the other a: f'
// alone would not know what it is given.
ExprRef WithValuesBehindDerivatives(ExprObject const* part, std::span<ExprRef const> letters);
// While f(p) = … is made, p is still to come. Who needs to know it waits for a call of f, and there is no
// value.
void WaitForParametersIn(ExprObject const* expression);
// So does who looks in what holds p for other letters alone.
void WaitForLetters(ExprObject const* expression, std::span<ExprRef const> letters);
// What is about the variable of a table or plot itself, such as diff(x^2, x), is worked out before that has
// values.
ExprRef WorkedOutFor(ExprObject const* variable, ExprObject const* formula);
// The function that f' is, as #^2 & is f.
ExprRef FunctionDerived(ExprObject const* derivative);

// The call with the values of all else that it is given.
ExprRef WithOpenLetters(ExprObject const* call, EvaluationData& data);

// A = that stands as a condition asks, and gives no name a value.
ExprRef AsCondition(ExprObject const* written);
bool ConnectsConditions(ExprObject const* part);
