// What is exact, or has letters, goes to the algebra whole; decimal numbers are calculated here.
#pragma once

#include "Expressions/Evaluator.h"
#include "Foundation/System/AlgebraProgram.h"
#include "QuorKernel/AlgebraProcess.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class Algebra
{
public:
    // Without it the kernel calculates with decimal numbers alone.
    bool isInstalled() const { return isThere; }
    // It answers one question at a time.
    bool isFree() const { return isThere && !isAsked; }
    void start() { process.start(); }

    // With all that the algebra has to say about it. Null, and a message, where there is no answer.
    ExprRef valueOf(ExprObject const* expression);

    // The user has chosen one of the answers to a question.
    void choose(int number) { chosen = number; }

private:
    ExprRef answerTo(ExprObject const* expression);
    ExprRef answerOfUser(ExprObject const* question);

    bool const isThere = IsAlgebraInstalled();
    AlgebraProcess process;
    int chosen = 0;
    bool isAsked = false;
};

// Whether the algebra knows this function, under this name.
bool IsAlgebraName(std::string_view name);
// Whether what is given to it are values, as to Sin, and no equations, as to Solve.
bool TakesValues(std::string_view name);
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
// {k, 1, n} in Sum[k n, {k, 1, n}], and k -> n in Limit[k n, k -> n].
bool IsRange(ExprObject const* call, int part);
// All that mean something else outside of a call: its letters, and what a table counts by.
std::vector<ExprRef> OwnLettersOf(ExprObject const* call);
// The k of {k, 1, n} in Sum[k n, {k, 1, n}] gets another name where it stands in one of these, too, in n,
// or as the letter of another range.
ExprRef WithOwnLetters(ExprRef const& formula, std::span<ExprRef const> numbers);
// The function, to be called with these arguments. What is given for n in sum(k n, k, 1, n) is a number and
// has nothing to do with k, which gets another name where it stands there, too.
ExprRef WithLettersApart(ExprRef const& function, std::span<ExprRef const> arguments);
// A letter with which the function works itself, as x in integrate(exp(-a x^3), x, 0, 1), and that stands in
// what is given for a, too. Null for none.
ExprRef LetterGivenAgain(ExprObject const* function, std::span<ExprRef const> arguments);
// Those of all calls in a formula that work on one of these parameters: x of integrate(a x, x, 0, 1) for a.
// So do ranges such as {k, 1, 3}, and what is replaced.
std::vector<ExprRef> LettersBeside(std::span<ExprRef const> parameters, ExprObject const* formula);
// While f(p) = … is made, p is still to come. Who needs to know it waits for a call of f, and there is no
// value.
void WaitForParametersIn(ExprObject const* expression);
// So does who looks in what holds p for other letters alone.
void WaitForLetters(ExprObject const* expression, std::span<ExprRef const> letters);
// What is about the variable of a table or plot itself, such as diff(x^2, x), is worked out before that has
// values.
ExprRef WorkedOutFor(ExprObject const* variable, ExprObject const* formula);
// The call with the values of all else that it is given.
ExprRef WithOpenLetters(ExprObject const* call, EvaluationData& data);

// Refuses to assume what is no condition: all that is calculated afterwards would be refused.
void ExamineAssumption(ExprObject const* name, ExprObject const* value);

// A = that stands as a condition asks, and gives no name a value.
ExprRef AsCondition(ExprObject const* written);
bool ConnectsConditions(ExprObject const* part);

// A sum, product or power.
bool IsCalculation(ExprObject const* call);
// Whether all of it is mathematics, so that the algebra understands it.
bool IsFormula(ExprObject const* value);
// Whether the algebra has yet to work out matrices in it, as in A^2.{1, 0}: it does so also where decimals
// are wanted, and later.
bool AwaitsMatrices(ExprObject const* value);
// Whether a condition holds, where $Assumptions tell: 2 R < R does not for R > 0. The condition itself
// elsewhere.
ExprRef WithAssumptions(ExprRef const& condition);
// Whether it holds a function that looks at the parts of complex numbers.
bool LooksAtParts(ExprObject const* formula);
// The value with all that is exact in it worked out; the value itself where nothing is.
ExprRef WithExactValues(ExprObject const* value);
// The same for whole parts and remainders alone. They hang on the last digit, which decimals lose:
// ceiling(10 (1/10 + 1/5)) is 3.
ExprRef WithWholePartsWorkedOut(ExprRef const& value);
// The same for what a name will stand for. The algebra takes letters for real numbers, to which |z|² is z²:
// such formulas stay, so that they hold for complex numbers, too.
ExprRef WithValuesForAllNumbers(ExprObject const* value);
// As WithExactValues outside of inputs, whose numbers are decimal. A formula stays where the algebra has no
// answer; while that is at work for somebody else, what is shown comes again a second later.
ExprRef WithFormulasWorkedOut(ExprRef const& value);
// The function that f' is, as #^2 & is f.
ExprRef FunctionDerived(ExprObject const* derivative);
// As WithExactValues for what may come to a list, such as ln(d): functions of measured values look into
// theirs.
ExprRef WithListWorkedOut(ExprObject const* value);
// The value with decimal numbers for all that is exact.
ExprRef WithDecimals(ExprObject const* value);
