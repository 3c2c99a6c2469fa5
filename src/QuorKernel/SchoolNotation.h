// Formulas as people learn to write them: sin(x) and ln(x) are calls, and an integral ends with its dx.
#pragma once

#include "Expressions/ExprObject.h"

#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// In the text of a row, these names stand for the boxes that are no text.
inline constexpr std::string_view OperandPrefix = "QuorKernel`Operand`";
inline constexpr std::string_view IntegralSign = "\u222B", DifferentialSign = "\u2146";
// Stands between a bracket and the operand that is its exponent.
inline constexpr std::string_view RaisingSign = "QuorKernel`Raised";

// Whether this text, which goes on, makes a function that is given a letter of that name.
bool IsParameter(std::string_view name, std::string_view before);
// Whether it calls that function, or its derivative.
bool IsCalledIn(ExprObject const* part, ExprRef const& function);
// That a function is given, as Sin by trap(sin, 0, pi), and f' by trap(f', 0, 1). Null for anything else.
ExprRef FunctionGiven(ExprObject const* argument);
// That function, and all else as it is.
ExprRef AsGiven(ExprObject const* argument);

// The tokens of all that is being read, whatever boxes they stand in: the θ'(t) of a fraction makes a
// function of each θ(t).
class TypedInput
{
public:
    explicit TypedInput(std::string tokens) : text(std::move(tokens)) {}
    // As by f[x_] := x^2, and after f(0) = 1.
    bool makesFunction(std::string_view name);
    // The symbol of a function of the user's that has the name of another one: gamma beside Gamma, and N$$0
    // beside N. Empty where the other one is meant.
    std::string ownFunction(std::string_view name) const;

    // That are functions, too, and stand without brackets: N (1 - N/K) calls nothing.
    std::set<std::string, std::less<>> lettersAlone;
    // By whoever calls half after half(f, x) = f(x)/2. Without a function for f that is a product.
    std::set<std::string> givenFunctions;
    // In the rows around the box that is being read: f(x) = … before a fraction.
    struct TextBefore
    {
        std::string_view text;
        TextBefore const* outer;
    };
    TextBefore const* textBefore = nullptr;
    // The letters of the derivatives that are being read: in ∂/∂y ∂f/∂x both x and y.
    std::vector<ExprRef> derivedBy;

private:
    bool definesOwn(std::string_view name) const;

    std::string const text;
    std::optional<std::vector<ExprRef>> results; // that it takes up
    std::map<std::string, bool> functions;       // as far as somebody has asked
};

// Behind the string or comment that begins here; the place itself when neither does.
std::size_t BehindText(std::string_view source, std::size_t at);
std::string_view WithoutBlanksBefore(std::string_view text);
std::string_view WithoutBlanksBehind(std::string_view text);
// The name that ends there, also before blanks and the primes of a derivative: sin in 3sin, and t in v_0t.
std::string_view NameBefore(std::string_view source);
// What a name stands for in the text of a row: a box, or itself with its index. Null for others.
ExprRef OperandNamed(std::string_view name, std::span<ExprRef const> operands);
// The name as people see it.
std::string NameAsTyped(std::string_view name, std::span<ExprRef const> operands);
// Names before round brackets that are functions get square ones; the others are noted as factors. Among the
// operands that stand for boxes, functions are called, too: sin²(x). The exponent of such a call is that of
// its value: f(x)².
std::string WithSquareBrackets(std::string_view source, std::span<ExprRef const> operands);
// It calls this with the equation of line = (y = 2 x).
inline constexpr char const* EquationInBrackets = "QuorKernel`Equation";
// x_max and v_0 have an index, as where it is written below the line. The points of v.A^-1.v are products.
std::string WithIndices(std::string_view source);
// √ takes the number, name or bracket behind it: √2 x is a product. Before anything else it stays.
std::string WithRoots(std::string_view source);
// What stands between ∫ and ⅆx becomes a call of Integrate. Limits stand behind the sign, as {0, 1}. Where
// more follows in the same brackets the call has the other name: in ∫ ⅆx x² that is meant to be integrated,
// too.
std::string WithIntegralCalls(std::string_view source);
inline constexpr char const* IntegralBeforeMore = "QuorKernel`Integral";
// Whether its dx is still to come.
bool IsInIntegral(std::string_view source);
// Ranges need no braces: Integrate[x, x, 0, 1] is Integrate[x, {x, 0, 1}].
ExprRef WithRanges(ExprRef call);
