#include "QuorKernel/AlgebraFunctions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/PlottedData.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/Variables.h"
#include "QuorKernel/WrittenForm.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <span>

namespace {

// Which letters behind the formula stand for themselves, whatever value they have: none, those that a list
// begins with, as in {x, 0, 1}, also where nobody else sees them, all in a list, as in {x, y}, or the last
// argument alone.
enum class Unknowns
{
    None,
    First,
    Bound,
    All,
    Last
};
// What the answer goes by: the value of what is given, which parts of that are 0, or how it is written.
enum class Basis
{
    Value,
    Zeros,
    Looks
};
struct AlgebraFunction
{
    std::string_view name;
    Unknowns unknowns = Unknowns::None;
    Basis basis = Basis::Value;
    int dataCount = 0; // lists of measured values come first, where letters have their values
};
constexpr AlgebraFunction functions[] = {
    {"Abs"},
    {"And"},
    {"Apart", Unknowns::First, Basis::Looks},
    {"ArcCos"},
    {"ArcCosh"},
    {"ArcCot"},
    {"ArcCoth"},
    {"ArcCsc"},
    {"ArcSec"},
    {"ArcSin"},
    {"ArcSinh"},
    {"ArcTan"},
    {"ArcTan2"},
    {"ArcTanh"},
    {"Arg"},
    {"BesselI"},
    {"BesselJ"},
    {"BesselK"},
    {"BesselY"},
    {"Beta"},
    {"Binomial"},
    {"Cancel", Unknowns::None, Basis::Looks},
    {"Ceiling"},
    {"CharacteristicPolynomial", Unknowns::First},
    {"ChebyshevT"},
    {"ChebyshevU"},
    {"Coefficient", Unknowns::First, Basis::Zeros},
    {"CoefficientList", Unknowns::First, Basis::Zeros},
    {"Collect", Unknowns::First},
    {"ComplexExpand", Unknowns::None, Basis::Looks},
    {"Conjugate"},
    {"Correlation", Unknowns::None, Basis::Value, 2},
    {"Cos"},
    {"CosIntegral"},
    {"Cosh"},
    {"Cot"},
    {"Coth"},
    {"Covariance", Unknowns::None, Basis::Value, 2},
    {"Cross"},
    {"Csc"},
    {"Csch"},
    {"CubeRoot"},
    {"Curl", Unknowns::All},
    {"D", Unknowns::First},
    {"DSolve", Unknowns::All},
    {"Denominator", Unknowns::None, Basis::Looks},
    {"Det"},
    {"DiagonalMatrix"},
    {"DiracDelta"},
    {"Div", Unknowns::All},
    {"Divisors"},
    {"Dot"},
    {"DotOperator"},
    {"Eigensystem", Unknowns::None, Basis::Zeros},
    {"Eigenvalues"},
    {"Eigenvectors", Unknowns::None, Basis::Zeros},
    {"Element"},
    {"EllipticE"},
    {"EllipticF"},
    {"EllipticK"},
    {"Equal"},
    {"Erf"},
    {"Erfc"},
    {"Erfi"},
    {"Exp"},
    {"ExpIntegralEi"},
    {"Expand", Unknowns::None, Basis::Looks},
    {"Exponent", Unknowns::First, Basis::Zeros},
    {"Factor", Unknowns::None, Basis::Looks},
    {"FactorInteger"},
    {"Factorial"},
    {"FactorialPower"},
    {"Fibonacci"},
    {"FindFit", Unknowns::All, Basis::Value, 1},
    {"FindRoot", Unknowns::First},
    {"Fit", Unknowns::Last, Basis::Value, 1},
    {"Floor"},
    {"FresnelC"},
    {"FresnelS"},
    {"FullSimplify", Unknowns::None, Basis::Looks},
    {"GCD"},
    {"Gamma"},
    {"Grad", Unknowns::All},
    {"Greater"},
    {"GreaterEqual"},
    {"HeavisideTheta"},
    {"HermiteH"},
    {"IdentityMatrix"},
    {"Im"},
    {"Integrate", Unknowns::Bound},
    {"Inverse"},
    {"InverseErf"},
    {"InverseLaplaceTransform", Unknowns::First},
    {"LCM"},
    {"LaguerreL"},
    {"LaplaceTransform", Unknowns::First},
    {"Laplacian", Unknowns::All},
    {"LegendreP"},
    {"Less"},
    {"LessEqual"},
    {"Limit", Unknowns::Bound},
    {"LinearSolve"},
    {"Log"},
    {"Log10"},
    {"Log2"},
    {"LogIntegral"},
    {"MatrixExp"},
    {"MatrixPower"},
    {"MatrixRank", Unknowns::None, Basis::Zeros},
    {"Max"},
    {"Maximize", Unknowns::First},
    {"Mean"},
    {"Median", Unknowns::None, Basis::Value, 1},
    {"Min"},
    {"Minimize", Unknowns::First},
    {"Mod"},
    {"Multiplication"},
    {"N"},
    {"NIntegrate", Unknowns::Bound},
    {"NSolve", Unknowns::All},
    {"NextPrime"},
    {"Norm"},
    {"Normal"},
    {"Not"},
    {"NotElement"},
    {"NullSpace", Unknowns::None, Basis::Zeros},
    {"Numerator", Unknowns::None, Basis::Looks},
    {"Or"},
    {"Plus"},
    {"PolyGamma"},
    {"PolyLog"},
    {"PolynomialGCD", Unknowns::None, Basis::Zeros},
    {"PolynomialQuotient", Unknowns::Last, Basis::Zeros},
    {"PolynomialRemainder", Unknowns::Last, Basis::Zeros},
    {"Power"},
    {"PowerMod"},
    {"Prime"},
    {"PrimeQ"},
    {"Product", Unknowns::Bound},
    {"ProductLog"},
    {"Quotient"},
    {"Re"},
    {"Round"},
    {"RowReduce", Unknowns::None, Basis::Zeros},
    {"Sec"},
    {"Sech"},
    {"Series", Unknowns::First},
    {"Sign"},
    {"Simplify", Unknowns::None, Basis::Looks},
    {"Sin"},
    {"SinIntegral"},
    {"Sinh"},
    {"Solve", Unknowns::All},
    {"Sqrt"},
    {"StandardDeviation", Unknowns::None, Basis::Value, 1},
    {"Sum", Unknowns::Bound},
    {"Surd"},
    {"Tan"},
    {"Tanh"},
    {"Times"},
    {"Together", Unknowns::None, Basis::Looks},
    {"Total"},
    {"Tr"},
    {"Transpose"},
    {"TrigExpand", Unknowns::None, Basis::Looks},
    {"TrigReduce", Unknowns::None, Basis::Looks},
    {"Unequal"},
    {"UnitStep"},
    {"Variance", Unknowns::None, Basis::Value, 1},
    {"Zeta"},
};
static_assert(std::ranges::is_sorted(functions, {}, &AlgebraFunction::name));

AlgebraFunction const* functionNamed(std::string_view name)
{
    auto const* const found = std::ranges::lower_bound(functions, name, {}, &AlgebraFunction::name);
    return found != std::end(functions) && found->name == name ? found : nullptr;
}

AlgebraFunction const* functionCalled(ExprObject const* call)
{
    return call->head()->isSymbol() ? functionNamed(call->head()->text()) : nullptr;
}

ExprRef choose(ExprObject const* call, EvaluationData&)
{
    Kernel::running().algebra.choose(call->length() ? call->partInteger(1) : 0);
    Kernel::running().endDialog();
    return Symbol::Null;
}

// After x = {r, s}, x₁ and x[[1]] are r.
ExprRef letterMeant(ExprObject const* part)
{
    const ExprRef name = VariableNamed(part);
    if (part->isSymbol() || ValueOfName(part))
        return name;
    const ExprRef entry = name || part->hasHead("Part") ? VariableNamed(Evaluate(part).get()) : nullptr;
    return entry ? entry : name;
}

// The letters that a call is about, whose values would be in the way.
void addLetters(ExprObject const* part, Unknowns unknowns, std::vector<ExprRef>& letters)
{
    if (ExprRef letter = letterMeant(part))
        return void(letters.push_back(std::move(letter)));
    if (part->hasHead("Part"))
        return;
    // Behind letters stand conditions, where others keep their values: a in solve(x^2 = 4, x, a < x).
    if (!letters.empty() && part->head()->isSymbol() && !part->isList() &&
        IsFunctionName(part->head()->text()))
        return;
    if (part->isCall() && part->length() > 0)
        for (int i = 1; i <= (part->isList() && unknowns == Unknowns::All ? part->length() : 1); ++i)
            addLetters(part->part(i), part->part(i)->isList() ? Unknowns::All : unknowns,
                       letters); // {{x, y}}
    if (part->isCall() && !part->isList() && !part->isRule() && part->head()->isSymbol())
        letters.emplace_back(part->head()); // y[x]
}

// In x = 2 && y = 3 both are equations, though = comes last elsewhere, and a b = 3 /. a -> 2 is 2 b = 3.
ExprRef equationOf(ExprRef const& left, ExprRef const& right)
{
    if (right->isCallOf("ReplaceAll", 2))
        return MakeFunctionExpr("ReplaceAll", equationOf(left, ExprRef(right->part(1))), right->part(2));
    if (right->isCallOf(Symbol::Equal, 2)) // x/2 = y/3 = z are two
        return MakeFunctionExpr(Symbol::And, equationOf(left, ExprRef(right->part(1))), right);
    const bool isBehind = ConnectsConditions(right.get());
    if (!isBehind && !ConnectsConditions(left.get()))
        return MakeFunctionExpr(Symbol::Equal, left, right);
    ExprRef const& joined = isBehind ? right : left;
    std::vector<ExprRef> parts = ArgumentsOf(joined.get());
    ExprRef& side = isBehind ? parts.front() : parts.back();
    side = isBehind ? equationOf(left, side) : equationOf(side, right);
    return MakeFunctionExpr(joined->head(), std::span(parts));
}

// Among what a function of the algebra is given, = can give no value to a name, but for the steps in a table:
// norm(table(x = x/2, n, 1, 5)) looks for no x.
ExprRef withEquations(ExprObject const* part, bool hasUnknowns)
{
    if (!part->isCall() || (!hasUnknowns && part->hasHead("Table")))
        return part;
    const ExprRef changed =
        ExprMapParts(part, [=](ExprObject const* inner) { return withEquations(inner, hasUnknowns); });
    return changed->isCallOf(Symbol::Set, 2) ? equationOf(changed->part(1), changed->part(2)) : changed;
}

// Whether names other than this letter bring lists into its formula.
class ListsRead final : public SymbolWatcher
{
public:
    explicit ListsRead(ExprRef letter) : letter(std::move(letter)) { values.watchers.push_back(this); }
    ~ListsRead() { std::erase(values.watchers, this); }
    ListsRead(ListsRead const&) = delete;

    void symbolRead(ExprObject const* symbol) override
    {
        const ExprRef value = values.get(symbol).expression;
        areAny |= value && letter != symbol && !IsAmong(symbol, values.open) && HoldsList(value);
    }
    void symbolChanged(ExprObject const*) override {}

    bool areAny = false;

private:
    SymbolValues& values = Kernel::running().values;
    ExprRef const letter;
};

// With lists in its formula, a derivative is one for each entry: after g = {15, 20} and b = {30, 24},
// diff(g b^2, g) stands at the entries of both, as g b^2 does.
ExprRef derivative(ExprObject const* call, EvaluationData& data)
{
    const std::vector<ExprRef> letters = LettersOfCall(call);
    if (letters.size() != 1)
        return WithOpenLetters(call, data);
    ExprRef const& letter = letters.front();
    SymbolValues& values = Kernel::running().values;
    const ListsRead lists(letter);
    const ExprRef slope = WithOpenLetters(call, data);
    const ExprRef slopes = lists.areAny ? WithExactValues(slope.get()) : slope;
    if (!slopes->isList())
        return slope;
    const ExprRef places = ListOfLetter(letter);
    const auto isRow = [&places](ExprRef const& value) {
        return value->isList() && value->length() == places->length() &&
               std::ranges::none_of(ArgumentsOf(value.get()), &ExprObject::isList, &ExprRef::get);
    };
    const Temporarily unseen(values.leavesLetters, true);
    if (!places || !isRow(places) || !isRow(slopes) || !isRow(Evaluate(call->part(1))))
        return slopes;
    std::vector<ExprRef> entries = ArgumentsOf(slopes.get());
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const ExprRef place(places->part(int(i) + 1));
        entries[i] = ReplaceLetters(entries[i], {&letter, 1}, {&place, 1});
    }
    return Evaluate(MakeListExpr(std::span(entries)).get());
}

ExprRef evaluateArguments(ExprObject const* call, EvaluationData& data)
{
    if (call->hasHead("D"))
        return derivative(call, data);
    const ExprRef value = WithOpenLetters(call, data);
    // An equation that has a name says only here what depends on what: ode = (dy/dt = r y).
    return call->hasHead("DSolve") ? WithDerivatives(value) : value;
}

// Derivative[1] is a function that takes f.
ExprRef derivativeOf(ExprObject const* call, EvaluationData&)
{
    const std::vector<ExprRef> orders = ArgumentsOf(call);
    return MakeFunctionExpr(Symbol::Function,
                            MakeFunctionExpr("Algebra`Derivative", MakeListExpr(std::span(orders)),
                                             MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1))));
}

// #1 + #2 &, for a function that adds up two: with the values that hold now.
ExprRef asFormula(ExprRef const& function, std::size_t count,
                  ExprRef (*valueOf)(ExprObject const* call) = Evaluate)
{
    const Temporarily formulas(Kernel::running().values.areCasesFormulas, true);
    std::vector<ExprRef> letters, slots;
    for (int i = 1; i <= int(count); ++i) {
        letters.push_back(LetterNotIn(function, "x$" + std::to_string(i))); // a derivative in a derivative
        slots.push_back(MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(i)));
    }
    ExprRef formula = valueOf(MakeFunctionExpr(function, std::span(letters)).get());
    if (formula->contains(BuiltinSymbol(Symbol::Function))) // whose # is another one
        formula = WithExactValues(formula.get());
    return MakeFunctionExpr(Symbol::Function, ReplaceLetters(formula, letters, slots));
}

// In f(x) = a x², a has the value that holds now. A function with steps takes them for letters.
ExprRef derivativeWithValues(ExprObject const* call, EvaluationData&)
{
    const std::vector<ExprRef> orders = ArgumentsOf(call->part(1));
    const ExprRef function(call->part(2));
    return MakeFunctionExpr(MakeFunctionExpr("Derivative", std::span(orders)),
                            function->isCallOf(Symbol::Function, 1) ? asFormula(function, orders.size())
                                                                    : function);
}

}

bool ConnectsConditions(ExprObject const* part)
{
    return part->isCallOf(Symbol::And) || part->isCallOf("Or");
}

ExprRef AsCondition(ExprObject const* written)
{
    const bool isEquation = written->isCallOf(Symbol::Set, 2);
    if (!isEquation && !ConnectsConditions(written) && !written->isCallOf("Not"))
        return written;
    const ExprRef parts = ExprMapParts(written, AsCondition);
    return isEquation ? equationOf(parts->part(1), parts->part(2)) : parts;
}

bool IsAlgebraName(std::string_view name)
{
    return functionNamed(name) != nullptr;
}

bool TakesValues(std::string_view name)
{
    constexpr std::string_view ofConditions[] = {"And", "Not", "Or"};
    AlgebraFunction const* const function = functionNamed(name);
    return function && function->unknowns == Unknowns::None &&
           std::ranges::find(ofConditions, name) == std::end(ofConditions);
}

bool Solves(ExprObject const* call)
{
    return call->hasHead("Solve") || call->hasHead("NSolve");
}

bool GivesFormulaOfLetter(ExprObject const* call)
{
    AlgebraFunction const* const function = functionCalled(call);
    return function && (function->unknowns == Unknowns::Bound || function->basis == Basis::Zeros ||
                        function->name == "D" || function->name == "Series");
}

std::vector<std::string_view> AlgebraNames()
{
    std::vector<std::string_view> names;
    for (AlgebraFunction const& function : functions)
        names.push_back(function.name);
    return names;
}

void RegisterAlgebraFunctions()
{
    std::vector<FunctionRow> rows;
    for (AlgebraFunction const& function : functions)
        if (!IsFunctionName(function.name))
            rows.push_back({function.name.data(), evaluateArguments, true});
    rows.push_back({"Algebra`Choose", choose});
    rows.push_back({"Algebra`Derivative", derivativeWithValues, true});
    rows.push_back({"Derivative", derivativeOf});
    RegisterFunctions(rows);
}

// Equations may stand beside each other, also by name: solve(x + y = 3, x - y = 1), solve(g1, g2, x, y). A
// name that the first one holds is a letter to be found.
static std::vector<ExprRef> withSystem(std::vector<ExprRef> arguments)
{
    const auto isEquation = [&arguments](ExprRef const& argument) {
        ExprRef equation = argument;
        if (IsName(argument.get()))
            if (argument == arguments.front() || !ContainsLetter(arguments.front().get(), argument.get()))
                equation = ValueOfName(argument.get());
        return equation && (equation->isCallOf(Symbol::Set, 2) || equation->isCallOf(Symbol::Equal, 2) ||
                            equation->isCallOf(Symbol::And));
    };
    const auto last = std::ranges::find_if_not(arguments, isEquation);
    if (last - arguments.begin() < 2)
        return arguments;
    ExprRef system = MakeListExpr(std::span(arguments.begin(), last));
    arguments.erase(arguments.begin() + 1, last);
    arguments.front() = std::move(system);
    return arguments;
}

// After r = {x, y, z}, grad(x y z, r) is about these three.
static ExprRef withLettersOfList(ExprRef const& argument)
{
    const ExprRef value = ValueOfName(argument.get());
    const bool isOfNames = value && value->isList() && value->length() > 0 &&
                           std::ranges::all_of(ArgumentsOf(value.get()), IsName, &ExprRef::get);
    return isOfNames ? value : argument;
}

static std::vector<ExprRef> argumentsFor(AlgebraFunction const* function, ExprObject const* call)
{
    std::vector<ExprRef> arguments = ArgumentsOf(call);
    if (!function || function->unknowns == Unknowns::None)
        return arguments;
    const bool isAboutAll = function->unknowns == Unknowns::All;
    for (std::size_t i = 1; i < arguments.size(); ++i)
        if (isAboutAll || !ContainsLetter(arguments.front().get(), arguments[i].get()))
            arguments[i] = withLettersOfList(arguments[i]);
    return isAboutAll ? withSystem(std::move(arguments)) : arguments;
}

// The n of diff(sin(x), x, n), and of coefficient((1 + x)^5, x, n).
static bool isOrder(ExprObject const* call, int part)
{
    constexpr int firstLetter = 2;
    return part > firstLetter &&
           (call->hasHead("Coefficient") || (call->hasHead("D") && IsName(call->part(part)) &&
                                             !ContainsLetter(call->part(1), call->part(part))));
}

std::vector<ExprRef> LettersOfCall(ExprObject const* call)
{
    AlgebraFunction const* const function = functionCalled(call);
    std::vector<ExprRef> letters;
    if (!function) {
        const SymbolValues::Value value = Kernel::running().values.get(call->head());
        for (const int place : value.letters)
            if (place <= call->length() && (IsName(call->part(place)) || call->part(place)->isList()))
                addLetters(call->part(place), Unknowns::All, letters);
        std::ranges::copy_if(value.formulasOf, std::back_inserter(letters),
                             [call](ExprRef const& letter) { return ContainsLetter(call, letter.get()); });
    }
    if (!function || function->unknowns == Unknowns::None)
        return letters;
    const std::vector<ExprRef> arguments = argumentsFor(function, call);
    const bool isLast = function->unknowns == Unknowns::Last && arguments.size() > 1;
    for (std::size_t i = isLast ? arguments.size() - 1 : function->dataCount + 1; i < arguments.size(); ++i)
        if (!isOrder(call, int(i) + 1))
            addLetters(arguments[i].get(), function->unknowns, letters);
    return letters;
}

std::vector<ExprRef> LettersWithin(ExprObject const* formula)
{
    if (!formula->isCall())
        return {};
    std::vector<ExprRef> letters = LettersOfCall(formula);
    std::ranges::move(LettersWithin(formula->head()), std::back_inserter(letters)); // those of f'(1)
    for (int i = 1; i <= formula->length(); ++i)
        std::ranges::move(LettersWithin(formula->part(i)), std::back_inserter(letters));
    return letters;
}

bool AwaitsAlgebra(ExprObject const* value)
{
    return value->isCall() && (value->containsSymbolNamed("Derivative") || !LettersWithin(value).empty());
}

std::vector<ExprRef> LettersOfFits(ExprObject const* formula)
{
    std::vector<ExprRef> letters;
    if (!formula->isCall())
        return letters;
    AlgebraFunction const* const function = functionCalled(formula);
    if (function && function->dataCount > 0 && function->unknowns != Unknowns::None)
        if (ExprRef letter = VariableNamed(formula->part(formula->length())))
            letters.push_back(std::move(letter));
    for (ExprRef const& part : ArgumentsOf(formula))
        std::ranges::move(LettersOfFits(part.get()), std::back_inserter(letters));
    return letters;
}

// What stands for these places of a function.
static std::vector<ExprRef> givenIn(ExprObject const* formula, std::span<ExprRef const> arguments)
{
    std::vector<ExprRef> given;
    if (formula->isCallOf(Symbol::Slot, 1) && formula->part(1)->isMachineInteger()) {
        const std::size_t place = std::size_t(formula->part(1)->integerValue()) - 1;
        if (place < arguments.size())
            given.push_back(arguments[place]);
    } else if (HasArguments(formula)) {
        given = givenIn(formula->head(), arguments); // of f'(1)
        for (ExprRef const& part : ArgumentsOf(formula))
            std::ranges::move(givenIn(part.get(), arguments), std::back_inserter(given));
    }
    return given;
}

bool IsRange(ExprObject const* call, int part)
{
    ExprObject const* const range = call->part(part);
    const bool hasForm = part > 1 && (range->isList() || range->isCallOf(Symbol::Rule, 2)) &&
                         range->length() > 1 && IsName(range->part(1));
    AlgebraFunction const* const function = hasForm ? functionCalled(call) : nullptr;
    return function ? function->unknowns == Unknowns::Bound
                    : hasForm && (call->hasHead("Table") || call->hasHead("Do"));
}

static std::vector<ExprRef> givenInRanges(ExprObject const* formula, std::span<ExprRef const> arguments)
{
    std::vector<ExprRef> given;
    for (int i = 1; HasArguments(formula) && i <= formula->length(); ++i)
        std::ranges::move(IsRange(formula, i) ? givenIn(formula->part(i), arguments)
                                              : givenInRanges(formula->part(i), arguments),
                          std::back_inserter(given));
    return given;
}

std::vector<ExprRef> VariablesOfBlock(ExprObject const* call)
{
    const bool isBlock = call->isCallOf("Block", 2) || call->isCallOf("With", 2);
    std::vector<ExprRef> variables =
        isBlock && call->part(1)->isList() ? ArgumentsOf(call->part(1)) : std::vector<ExprRef>();
    for (ExprRef& variable : variables)
        if (variable->isCallOf(Symbol::Set, 2))
            variable = ExprRef(variable->part(1));
    return variables;
}

static std::vector<ExprRef> lettersOfRanges(ExprObject const* call)
{
    std::vector<ExprRef> letters;
    for (int i = 2; i <= call->length(); ++i)
        if (IsRange(call, i))
            letters.emplace_back(call->part(i)->part(1));
    return letters;
}

std::vector<ExprRef> OwnLettersOf(ExprObject const* call)
{
    std::vector<ExprRef> letters = LettersOfCall(call);
    std::ranges::move(VariablesOfBlock(call), std::back_inserter(letters));
    std::ranges::move(lettersOfRanges(call), std::back_inserter(letters));
    return letters;
}

std::vector<ExprRef> LettersCountedBy(ExprObject const* call)
{
    return CountsByLetter(call) || call->hasHead("Table") ? lettersOfRanges(call) : std::vector<ExprRef>();
}

// After v = 3 t^2, the t of integrate(v, t, 0, t) is also that of v.
static ExprRef withFormulasOf(ExprRef const& letter, ExprObject const* part)
{
    SymbolValues& values = Kernel::running().values;
    const ExprRef name = VariableNamed(part);
    if (!name) {
        if (!HasArguments(part))
            return part;
        const OpenSymbols own(values.open, OwnLettersOf(part));
        return ExprMapParts(part,
                            [&letter](ExprObject const* inner) { return withFormulasOf(letter, inner); });
    }
    const ExprRef value = ValueOfName(part);
    if (!value || IsAmong(name, values.open))
        return part;
    OpenSymbols open(values.open);
    open.add(name);
    const ExprRef formula = withFormulasOf(letter, value.get());
    if (!IsAmong(letter, LettersIn(formula.get())))
        return part;
    values.read(name.get()); // who watches it has to see that
    return formula;
}

std::vector<ExprRef> LettersOfReplacement(ExprObject const* replacement)
{
    std::vector<ExprRef> letters = LettersReplacedBy(replacement->part(2));
    std::ranges::move(LettersWithin(replacement->part(2)), std::back_inserter(letters));
    return letters;
}

ExprRef WithOtherLetters(ExprRef const& formula, std::span<ExprRef const> letters)
{
    std::vector<ExprRef> others;
    for (ExprRef const& letter : letters)
        others.push_back(MakeSymbolExpr(NameAsTyped(letter.get()) + '$'));
    return ReplaceLetters(formula, letters, others);
}

// y[x] == x^2, as a rule, is for any x, and that is none of the numbers: y[x$] == x$^2.
static ExprRef withPlaceApart(ExprObject const* rules, std::span<ExprRef const> numbers)
{
    if (rules->isList())
        return ExprMapParts(rules,
                            [numbers](ExprObject const* rule) { return withPlaceApart(rule, numbers); });
    ExprObject const* const told = rules->isCallOf(Symbol::Equal, 2) ? rules->part(1) : nullptr;
    if (!told || !HasArguments(told) || !IsName(told->head()) || told->length() != 1 ||
        !IsAmong(VariableNamed(told->part(1)), numbers))
        return rules;
    const ExprRef place(told->part(1));
    return WithOtherLetters(ExprRef(rules), {&place, 1});
}

// The rules, also those that have a name, for other letters than these: x$ -> 3 for x -> 3.
static ExprRef withOthersReplaced(ExprObject const* rules, std::span<ExprRef const> letters)
{
    if (IsReplacement(rules))
        return ExprReplacePart(rules, 1, WithOtherLetters(ExprRef(rules->part(1)), letters));
    if (!rules->isCall()) {
        const ExprRef value = ValueOfName(rules);
        return value ? withOthersReplaced(value.get(), letters) : ExprRef(rules);
    }
    return ExprMapParts(rules,
                        [letters](ExprObject const* part) { return withOthersReplaced(part, letters); });
}

static ExprRef withOwnReplaced(ExprRef const& replacement, std::span<ExprRef const> numbers)
{
    std::vector<ExprRef> letters = LettersReplacedBy(replacement->part(2));
    std::erase_if(letters, [numbers](ExprRef const& letter) { return !IsAmong(letter, numbers); });
    if (letters.empty())
        return replacement;
    ExprRef formula(replacement->part(1));
    for (ExprRef const& letter : letters)
        formula = withFormulasOf(letter, formula.get());
    return MakeFunctionExpr("ReplaceAll", WithOtherLetters(formula, letters),
                            withOthersReplaced(replacement->part(2), letters));
}

ExprRef WithOwnLetters(ExprRef const& formula, std::span<ExprRef const> numbers, std::string const& mark)
{
    if (!HasArguments(formula.get()))
        return formula;
    ExprRef result = ExprMapParts(formula.get(), [numbers, &mark](ExprObject const* part) {
        return WithOwnLetters(ExprRef(part), numbers, mark);
    });
    if (result->isCallOf("ReplaceAll", 2)) // x^2 /. x -> x + 1 replaces an x of its own
        result =
            withOwnReplaced(ExprReplacePart(result, 2, withPlaceApart(result->part(2), numbers)), numbers);
    for (int i = result->length(); i > 1; --i) {
        if (!IsRange(result.get(), i))
            continue;
        const ExprRef range(result->part(i)), letter(range->part(1));
        const auto holdsLetter = [&letter](ExprRef const& part) {
            return ContainsLetter(part.get(), letter.get());
        };
        int outer = i - 1; // a range for the same letter, which means another one
        while (outer > 1 && !(IsRange(result.get(), outer) && result->part(outer)->part(1) == letter))
            --outer;
        if (outer == 1 && std::ranges::none_of(numbers, holdsLetter) &&
            std::ranges::none_of(ArgumentsOf(range.get()) | std::views::drop(1), holdsLetter))
            continue;
        if (HoldsEntryOf(letter, result.get())) // of what a table goes through
            continue;
        const ExprRef other = LetterNotIn(result, NameAsTyped(letter.get()) + mark); // a sum in a sum
        const std::vector<ExprRef> parts = ArgumentsOf(result.get());
        const ExprRef whole = withFormulasOf(letter, result.get());
        constexpr auto counts = [](ExprObject const*) { return false; }; // the n of x_n, too
        result = ExprReplacePart(ReplaceLetters(whole, {&letter, 1}, {&other, 1}, counts), i,
                                 ExprReplacePart(range, 1, other));
        for (int place = 2; outer > 1 && place < i; ++place)
            result = ExprReplacePart(result, place, parts[std::size_t(place) - 1]);
    }
    return result;
}

ExprRef WithLettersApart(ExprRef const& function, std::span<ExprRef const> arguments)
{
    const std::vector<ExprRef> numbers = givenInRanges(function.get(), arguments);
    return numbers.empty() ? function : WithOwnLetters(function, numbers);
}

bool TakesFormulaOf(ExprRef const& letter, ExprObject const* function)
{
    if (!HasArguments(function))
        return false;
    const auto isPlace = [](ExprRef const& part) { return part->contains(BuiltinSymbol(Symbol::Slot)); };
    return (!CountsByLetter(function) && IsAmong(letter, LettersOfCall(function)) &&
            isPlace(function->part(1)) && !ContainsLetter(function->part(1), letter.get())) ||
           std::ranges::any_of(ArgumentsOf(function),
                               [&letter](ExprRef const& part) { return TakesFormulaOf(letter, part.get()); });
}

ExprRef WithConstantsPutIn(ExprObject const* formula)
{
    if (!formula->isCallOf("With", 2))
        return formula;
    std::vector<ExprRef> names, values;
    for (ExprRef const& constant : ArgumentsOf(formula->part(1))) {
        names.emplace_back(constant->part(1));
        values.emplace_back(constant->part(2));
    }
    return ReplaceLetters(formula->part(2), names, values);
}

static ExprRef letterGivenAgain(ExprObject const* function, std::span<ExprRef const> arguments, bool hasSteps)
{
    if (!HasArguments(function))
        return nullptr;
    if (function->isCallOf("With", 2))
        return letterGivenAgain(WithConstantsPutIn(function).get(), arguments, hasSteps);
    if (hasSteps && function->isCallOf(Symbol::Set, 2) &&
        ContainsAnyLetter(function->part(1), LettersIn(MakeListExpr(arguments).get())))
        return function->part(1); // a step gives it a value
    for (ExprRef const& letter : OwnLettersOf(function)) {
        const auto isAbout = [&letter](ExprRef const& given) {
            return IsAmong(letter, LettersIn(given.get()));
        };
        if (ContainsLetter(function->part(1), letter.get()) &&
            std::ranges::any_of(givenIn(function->part(1), arguments), isAbout))
            return letter;
    }
    const bool takesSteps = hasSteps && !functionCalled(function); // those in solve(a x = b, x) are equations
    for (ExprRef const& part : ArgumentsOf(function))
        if (ExprRef letter = letterGivenAgain(part.get(), arguments, takesSteps))
            return letter;
    return nullptr;
}

ExprRef LetterGivenAgain(ExprObject const* function, std::span<ExprRef const> arguments)
{
    return letterGivenAgain(function, arguments, true);
}

void WaitForParametersIn(ExprObject const* expression)
{
    std::vector<ExprRef> const& parameters = Kernel::running().values.parameters;
    const auto hasEntry = [expression](ExprRef const& list) { return HoldsEntryOf(list, expression); };
    if (ContainsAnyLetter(expression, parameters) || std::ranges::any_of(parameters, hasEntry))
        throw NoValueSignal();
}

void WaitForLetters(ExprObject const* expression, std::span<ExprRef const> letters)
{
    if (!letters.empty() && !ContainsAnyLetter(expression, letters))
        WaitForParametersIn(expression);
}

// Whether it is an x_k, which is no known letter before k has a number.
static bool hasOpenIndex(ExprRef const& letter)
{
    if (letter->isList() && letter->length() > 0)
        return hasOpenIndex(letter->part(1));
    return IsNameWithIndex(letter.get()) && !IsLabel(letter->part(2)) &&
           ContainsAnyLetter(letter->part(2), Kernel::running().values.parameters);
}

// {p, p^2} is one where p is a list.
static bool mayBeMatrix(ExprRef const& list)
{
    return list->isList() &&
           !std::ranges::all_of(ArgumentsOf(list.get()), &ExprObject::isList, &ExprRef::get);
}

// Whether parameters need their values first: the call is about an x_k, or has an order n; it goes by zeros,
// by the looks of p alone, by those of a transposed {p, p^2}, or by conditions for solutions.
static bool waitsForLooks(ExprObject const* call)
{
    AlgebraFunction const* const function = functionCalled(call);
    const Basis basis = function ? function->basis : Basis::Value;
    const bool hasConditions = Solves(call) && call->length() > 2 && !IsName(call->part(3));
    const std::vector<ExprRef> arguments = ArgumentsOf(call);
    const bool hasOpenLetter =
        !LettersOfCall(call).empty() && std::any_of(arguments.begin() + 1, arguments.end(), hasOpenIndex);
    const bool waits = isOrder(call, call->length()) || hasConditions || hasOpenLetter ||
                       basis == Basis::Zeros || (basis == Basis::Looks && arguments.front()->isSymbol()) ||
                       (call->hasHead("Transpose") && mayBeMatrix(arguments.front()));
    return waits && ContainsAnyLetter(call, Kernel::running().values.parameters);
}

// The a of f(x) = a x^2 is another one than that by which table(f(a), a, 1, 3) and table(f'(a), a, 1, 3)
// count: it keeps its value. Null where there is none.
static ExprRef withOther(ExprRef const& letter, ExprObject const* call)
{
    ExprObject const* const name = FunctionBehind(call);
    const SymbolValues::Value function = Kernel::running().values.get(name);
    const ExprRef value = function.isFunction() ? ValueOfName(letter.get()) : nullptr;
    if (!value || ContainsLetter(function.expression.get(), name) ||
        !IsAmong(letter, LettersIn(function.expression.get())) ||
        IsGivenValueIn(letter, function.expression.get()))
        return nullptr;
    const ExprRef formula = ReplaceLetters(function.expression, {&letter, 1}, {&value, 1});
    return MakeFunctionExpr(name == call->head() ? formula : ExprReplacePart(call->head(), 1, formula),
                            ArgumentsOf(call));
}

ExprRef WithValuesBehindDerivatives(ExprObject const* part, std::span<ExprRef const> letters)
{
    if (!part->containsSymbolNamed("Derivative"))
        return part;
    const ExprRef call = ExprMapParts(
        part, [letters](ExprObject const* inner) { return WithValuesBehindDerivatives(inner, letters); });
    if (FunctionBehind(call.get()) != call->head())
        for (ExprRef const& letter : letters)
            if (ContainsLetter(call->part(1), letter.get()))
                if (ExprRef apart = withOther(letter, call.get()))
                    return apart;
    return call;
}

// The k of sum(diff(sin(x), x, k), k, 0, n) is a whole number, and no letter to derive by.
static void refuseCountedOrder(ExprObject const* call)
{
    const bool hasOrder = call->hasHead("D") && call->length() > 2;
    const ExprRef order = hasOrder ? VariableNamed(call->part(call->length())) : nullptr;
    if (!order || !IsAmong(order, Kernel::running().values.counters))
        return;
    Kernel::running().report("Algebra", "whole-number",
                             Told("{1} is no whole number.", {NameAsTyped(order.get())}));
    throw NoValueSignal();
}

ExprRef WithOpenLetters(ExprObject const* call, EvaluationData& data)
{
    // While x is 3, integrate(x, x, 0, x) ends at 3.
    if (const ExprRef apart = WithOwnLetters(call, {}); apart != call)
        return WithOpenLetters(apart.get(), data);
    AlgebraFunction const* const function = functionCalled(call);
    std::vector<ExprRef> arguments = argumentsFor(function, call);
    const std::vector<ExprRef> letters = LettersOfCall(call);
    for (ExprRef const& letter : letters) { // x, and then y, in table(diff(f, v), {v, {x, y}})
        const SymbolValues::Value value = Kernel::running().values.get(letter.get());
        if (value.isLocal && value.expression != letter && IsName(value.expression.get()))
            return WithOpenLetters(ReplaceLetters(call, {&letter, 1}, {&value.expression, 1}).get(), data);
    }
    if (function && function->dataCount > 0 && int(arguments.size()) >= function->dataCount) {
        // L in sd(L) = StandardDeviation(L) is still to come, but x in line(x) = fit({x, y}, {1, x}, x) is
        // not.
        std::vector<ExprRef> toCome = Kernel::running().values.parameters;
        std::erase_if(toCome, [&](ExprRef const& letter) { return IsAmong(letter, letters); });
        const bool isFit = function->unknowns != Unknowns::None;
        const Temporarily closed(Kernel::running().values.open, std::move(toCome));
        const Temporarily forFit(Kernel::running().values.leavesLetters, isFit);
        const std::span measured(arguments.begin(), std::size_t(function->dataCount));
        for (ExprRef& list : measured)
            list = WithListWorkedOut(EvaluateInFrontEnd(list.get(), data).get());
        if (isFit) // which goes by the first columns
            measured.front() = FirstColumnsIn(measured.front().get());
        else if (ExprRef values = OfEachColumn(call->head(), measured.front().get()))
            return values;
        KeepMeasuredValues(measured);
    }
    // solve(x^2 = 4; x) would be about x alone.
    if (call->contains(BuiltinSymbol(Symbol::CompoundExpression))) {
        Kernel::running().report("Algebra", "semicolon", Told(CommasNoSemicolons));
        throw NoValueSignal();
    }
    const OpenSymbols open(Kernel::running().values.open, letters);
    const Temporarily formulas(Kernel::running().values.areCasesFormulas, true);
    for (ExprRef& argument : arguments)
        argument = EvaluateInFrontEnd(
            WithValuesBehindDerivatives(withEquations(argument.get(), !letters.empty()).get(), letters).get(),
            data);
    ExprRef withValues = MakeFunctionExpr(call->head(), std::span(arguments));
    if (!arguments.empty() && waitsForLooks(withValues.get()))
        throw NoValueSignal();
    refuseCountedOrder(withValues.get());
    if (!arguments.empty() && function && function->dataCount == 0)
        WaitForLetters(arguments.front().get(), letters);
    return withValues;
}

// As diff(f, x) does, and each call of T after T(f) = diff(f, x). What calls itself is given values.
static bool worksWith(ExprObject const* call, ExprRef const& letter)
{
    const SymbolValues::Value function = Kernel::running().values.get(call->head());
    const bool isGivenLetters =
        function.isFunction() && !ContainsLetter(function.expression.get(), call->head());
    return IsAmong(letter, LettersOfCall(call)) ||
           (isGivenLetters &&
            IsAmong(letter, LettersWithin(WithLettersApart(function.expression, ArgumentsOf(call)).get())));
}

ExprRef WorkedOutFor(ExprObject const* variable, ExprObject const* formula)
{
    Kernel& kernel = Kernel::running();
    if (!formula->isCall() || !ContainsLetter(formula, variable))
        return formula;
    if (!worksWith(formula, ExprRef(variable))) {
        const ExprRef call = ExprMapParts(
            formula, [variable](ExprObject const* part) { return WorkedOutFor(variable, part); });
        const ExprRef apart = withOther(ExprRef(variable), call.get());
        return apart ? apart : call;
    }
    if (!kernel.algebra.isFree())
        return formula;
    const Temporarily exact(kernel.keepsExact, true);
    OpenSymbols open(kernel.values.open), counters(kernel.values.counters);
    open.add(variable);
    counters.add(variable);
    if (formula->length() > 0) {
        const HeldReports silent(kernel);
        const ExprRef subject = Evaluate(withEquations(formula->part(1), true).get());
        if (!ContainsLetter(subject.get(), variable)) // diff(f, v), for v = x and v = y
            return formula;
    }
    HeldReports reasons(kernel);
    try {
        const ExprRef value = WithExactValues(Evaluate(formula).get());
        reasons.tell();
        return value;
    } catch (NoValueSignal) { // primeq(x + 1)
        reasons.drop();
        return formula;
    }
}

ExprRef FunctionDerived(ExprObject const* derivative)
{
    return asFormula(ExprRef(derivative), ArgumentsOf(derivative->head()).size(),
                     [](ExprObject const* call) { return WithExactValues(Evaluate(call).get()); });
}
