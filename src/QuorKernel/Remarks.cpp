#include "QuorKernel/Remarks.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/VariableNames.h"
#include "Foundation/Text/CharacterClasses.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/CallForms.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/SymbolNames.h"
#include "QuorKernel/WrittenForm.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstring>
#include <iterator>
#include <numbers>
#include <span>
#include <string_view>

namespace {

constexpr std::string_view comparisons[] = {"Equal",     "Greater", "GreaterEqual", "Less",
                                            "LessEqual", "SameQ",   "Unequal",      "UnsameQ"};
// Calls of them are formulas, which may hold letters.
constexpr std::string_view formulas[] = {
    "Abs",     "ArcCos",       "ArcSin", "ArcTan",    "And",       "Cos",    "Equal", "Exp",   "Floor",
    "Greater", "GreaterEqual", "Less",   "LessEqual", "Log",       "Log10",  "Max",   "Min",   "Mod",
    "N",       "Not",          "Or",     "Part",      "Piecewise", "Plus",   "Power", "Round", "SameQ",
    "Sin",     "Sqrt",         "Tan",    "Times",     "Unequal",   "UnsameQ"};
constexpr std::string_view plots[] = {"LogLinearPlot", "LogLogPlot", "LogPlot", "Plot", "Plot3D"};

// What the calculator does by other names.
constexpr struct
{
    std::string_view typed;
    Sentence way;
} ways[] = {
    {"MatrixForm", "Grid[x] shows the rows of a list as a table."},
    {"ParametricPlot", "ListLinePlot[Table[{Cos[t], Sin[t]}, {t, 0, 7, 0.1}], AspectRatio -> Automatic] "
                       "draws such a curve."},
    {"PolarPlot", "ListLinePlot[Table[{r Cos[t], r Sin[t]}, {t, 0, 7, 0.1}], AspectRatio -> Automatic] "
                  "draws such a curve."},
    {"TableForm", "Grid[x] shows the rows of a list as a table."}};

// Empty where there is none.
std::string textOnOtherWay(std::string_view name)
{
    auto const* const found = std::ranges::find(ways, name, [](auto const& each) { return each.typed; });
    return found == std::end(ways) ? "" : Told("The calculator has no {1}.", {name}) + ' ' + Told(found->way);
}

bool isOneOf(std::span<std::string_view const> names, ExprObject const* symbol)
{
    return symbol->isSymbol() && std::ranges::find(names, std::string_view(symbol->text())) != names.end();
}

// Labels may say anything.
bool holdsContent(ExprObject const* call)
{
    return SymbolClass(call->head()) == ExprSymbolClass::Held || call->hasHead("Text") ||
           call->hasHead("Inset") || call->hasHead("Tooltip") || call->hasHead("PlusMinus") ||
           (call->head()->isSymbol() && IsDisplayedHead(call->head()->text()) && !IsGraphics(call));
}

// Neither x -> x^2 nor a function with named parameters can be called.
bool isNoFunction(ExprObject const* head)
{
    return head->isRule() || head->isCallOf(Symbol::Function);
}

bool isKnownHead(ExprObject const* head)
{
    if (!head->isSymbol())
        return !isNoFunction(head);
    const bool isBox = std::string_view(head->text()).ends_with("Box");
    if (isBox || IsFunctionName(head->text()) || IsPrimitive(head->text()) || IsDisplayedHead(head->text()) ||
        ValueOfName(head) || Kernel::running().values.hasStarts(head))
        return true;
    const ExprSymbolClass symbolClass = SymbolClass(head);
    return symbolClass != ExprSymbolClass::None && symbolClass != ExprSymbolClass::Kernel;
}

std::string textOf(ExprObject const* expression)
{
    constexpr std::size_t longest = 60;
    const std::string text = FormulaAsTyped(expression);
    return text.size() <= longest || !expression->head()->isSymbol() ? text : expression->head()->text();
}

bool isWord(ExprObject const* value)
{
    return value->isSymbol() && std::strlen(value->text()) > 1 && FindUnsetSymbol(value);
}

// sin(x), Mean[list]
std::string callOf(std::string const& name)
{
    const std::string_view inBooks = NameInBooks(name), form = CallFormOf(name);
    return !inBooks.empty() ? std::string(inBooks) + "(x)" : form.empty() ? name + "(x)" : std::string(form);
}

Remark remarkOnSpelling(std::string const& name)
{
    return {"brackets", Told("What a function is given stands in brackets: {1}.", {callOf(name)})};
}

bool isOperandIn(ExprRef const& name, ExprRef const& formula)
{
    return formula == name || (formula->isCall() &&
                               std::ranges::any_of(ArgumentsOf(formula.get()), [&name](ExprRef const& part) {
                                   return isOperandIn(name, part);
                               }));
}

// On a function that is taken for a number: sin² x, or 2 x after x(t) = t^2. What the input doesn't hold was
// a letter in another formula, also where brackets stand behind it. In that of p(k) = p (1 - p)^k it can't be
// one.
Remark remarkOnFunction(ExprObject const* function)
{
    const std::string name = NameOfFunction(function);
    if (name.empty())
        return remarkOnSpelling("f");
    const ExprRef letter = MakeSymbolExpr(name), input = Kernel::running().inputAnswered();
    if (isOperandIn(letter, function))
        return {"used", TextOnNameInUse(name)};
    if (input && !isOperandIn(letter, input))
        return {"former",
                Told("A formula in this is older than the function {1}. Evaluate its cell again, or "
                     "Clear[{1}].",
                     {name})};
    Remark remark = remarkOnSpelling(name);
    remark.text += ' ' + Told("Clear[{1}] makes a letter of {1} again.", {name});
    return remark;
}

// Of f, or of f_1; 0 for what is no function of the user.
int parametersOf(ExprObject const* function)
{
    const ExprRef name = VariableNamed(function);
    SymbolValues const& values = Kernel::running().values;
    const bool isGiven = IsAmong(ExprRef(function), values.open); // to the function that is being defined
    return isGiven ? 0 : values.get(name ? name.get() : function).parameters;
}

// f[1,5] may be meant as f[1.5].
std::optional<Remark> remarkOnArguments(ExprObject const* call)
{
    const int given = call->length(), wanted = parametersOf(call->head());
    if (wanted == 0 || given == wanted)
        return std::nullopt;
    const std::string count = std::to_string(given);
    const std::string name = NameAsTyped(call->head());
    const std::string told =
        wanted == 1 ? Told("{1} takes 1 value, not {2}.", {name, count})
                    : Told("{1} takes {2} values, not {3}.", {name, std::to_string(wanted), count});
    return Remark{"arguments", given > wanted ? told + ' ' + Told("A number has a point: 3.5.") : told};
}

// The names above columns are calculated along with their values.
int firstBelowNames(ExprObject const* value)
{
    const bool hasNames = value->isList() && value->length() > 1 && IsHeading(value->part(1));
    return hasNames ? HeadingCount(value) + 1 : 1;
}

// The places of the first and the last part that has been worked out. The rest waits: the right side of a :>,
// what stands behind a condition, and what a table repeats.
std::pair<int, int> partsWorkedOut(ExprObject const* value)
{
    if (value->hasHead("Piecewise"))
        return {1, 0};
    if (value->isCallOf(Symbol::RuleDelayed, 2) || value->hasHead("If"))
        return {1, 1};
    if (value->isCallOf(Symbol::Equal, 2) && CallsOwnFunction(value->part(1))) // y[t] = … tells what y is
        return {2, 2};
    return {value->hasHead("Table") ? 2 : firstBelowNames(value), value->length()};
}

// None of what is no product.
std::vector<ExprRef> factorsOf(ExprObject const* call)
{
    return call->isCallOf(Symbol::Times) ? ArgumentsOf(call) : std::vector<ExprRef>();
}

std::optional<Remark> remarkOnOperands(ExprObject const* call)
{
    for (ExprRef const& operand : IsCalculation(call) ? ArgumentsOf(call) : std::vector<ExprRef>()) {
        if (operand->isCallOf(Symbol::Function, 1) && IsComparison(operand->part(1)))
            return Remark{"logic", Told(WaysToJoinConditions)}; // n > 2 & n < 5 is a function times n
        if (operand->isCallOf(Symbol::Function))
            return remarkOnFunction(operand.get());
        const bool isInequality = IsComparison(operand.get()) && !operand->isCallOf(Symbol::Equal);
        if (isInequality || ConnectsConditions(operand.get())) // P(X > 2) after P(k) = 2^-k
            return Remark{"condition", Told("{1} is a condition, which can't be calculated with.",
                                            {FormulaAsTyped(operand.get())})};
        if (operand->isString() && !IsGap(operand))
            return Remark{"text", Told("{1} is a text, which can't be calculated with. Copy the columns of a "
                                       "table without the names above them.",
                                       {WriteForm(operand.get(), BuiltinSymbol(Symbol::InputForm))})};
        if (operand->isCallOf("PlusMinus", 2))
            return Remark{"error",
                          Told("What has its error behind a ± is for plots and fits. Calculate with the "
                               "values, and with their errors, apart.")};
    }
    return std::nullopt;
}

// sin[x] calls a function that nobody has defined.
std::optional<Remark> remarkOnOtherSpelling(ExprObject const* head)
{
    if (isNoFunction(head))
        return Remark{"function", Told("A function without a name is written #^2 &.")};
    const std::string_view name = head->isSymbol() ? head->text() : "";
    const std::string function = FunctionMeantBy(name);
    return function.empty() || function == name
               ? std::nullopt
               : std::optional(Remark{"written", Told("This is written {1}.", {callOf(function)})});
}

// Functions of the user are unknown until their cell is evaluated, as in a notebook of yesterday, and those
// of the algebra where that is missing.
Remark remarkOnUnknown(ExprObject const* call)
{
    if (std::optional<Remark> remark = remarkOnOtherSpelling(call->head()))
        return *std::move(remark);
    std::string_view name = WrittenVariableName(call->head()->text());
    name.remove_prefix(name.rfind('`') + 1);
    if (IsAlgebraName(name))
        return {"standin", Told("This is only a small calculator. It cannot evaluate {1}.", {textOf(call)}) +
                               ' ' + Told(WayToAlgebraSystem)};
    return {"unknown", TextOnUnknownFunction(name)};
}

std::optional<Remark> remarkOnProduct(ExprObject const* call)
{
    constexpr int fewestOfText = 3;
    if (std::ranges::count_if(factorsOf(call), isWord, &ExprRef::get) < fewestOfText)
        return std::nullopt;
    return Remark{"words", Told("These words were taken for a product. For words choose the style Text.")};
}

// 2 Pi says all there is to say.
bool isExact(ExprObject const* call)
{
    return EvaluateConstants(call)->isNumber();
}

// Plot[x, x^2, {x, 0, 10}], Mean[1, 2].
std::optional<Remark> remarkOnMissingBraces(ExprObject const* call)
{
    if (call->length() < 2)
        return std::nullopt;
    if (call->hasHead("Plot") && call->length() > 2 && !call->part(2)->isList() && call->part(3)->isList())
        return Remark{"list", Told("Several curves stand in braces: Plot[{x, x^2}, {x, 0, 10}].")};
    if (call->hasHead("Mean") || call->hasHead("Total"))
        return Remark{"list", Told("A list has braces: {1}[{1, 2, 6}].", {call->head()->text()})};
    return std::nullopt;
}

// The formula of f in f(t) and f'(t). Null for what has none.
ExprRef bodyOfCalled(ExprObject const* call)
{
    const ExprRef function = ValueOfName(FunctionBehind(call));
    return function && function->isCallOf(Symbol::Function, 1) ? function->part(1) : nullptr;
}

// What it is after the evaluation: a list, a name or function that has one, or what is calculated from such.
bool isOfLists(ExprObject const* operand, bool (*isWanted)(ExprObject const*))
{
    if (IsName(operand)) {
        const ExprRef value = ValueOfName(operand);
        return value && !IsAmong(operand, Kernel::running().values.open) && isWanted(value.get());
    }
    if (const ExprRef body = bodyOfCalled(operand))
        return isWanted(body.get());
    return IsCalculation(operand) ? std::ranges::any_of(ArgumentsOf(operand),
                                                        [isWanted](ExprRef const& part) {
                                                            return isOfLists(part.get(), isWanted);
                                                        })
                                  : isWanted(operand);
}

bool isList(ExprRef const& operand)
{
    return isOfLists(operand.get(), [](ExprObject const* value) { return value->isList(); });
}

Remark remarkOnPlot(ExprObject const* plot)
{
    const std::string form = plot->hasHead("Plot3D")
                                 ? "Plot3D[x*y, {x, 0, 1}, {y, 0, 1}]"
                                 : std::string(plot->head()->text()) + "[{x^2, 3 x}, {x, 1, 10}]";
    const std::string text = Told("What is plotted needs a range: {1}.", {form});
    const bool hasValues =
        plot->length() > 0 && isList(ExprRef(plot->part(1))) && !FindUnsetSymbol(plot->part(1));
    return {"range", hasValues ? text + ' ' + Told("ListPlot[x] draws the values in a list.") : text};
}

bool isPlotWithoutRange(ExprObject const* call)
{
    const std::vector<ExprRef> arguments = ArgumentsOf(call);
    return isOneOf(plots, call->head()) && !arguments.empty() &&
           std::none_of(arguments.begin() + 1, arguments.end(), [](ExprRef const& a) { return a->isList(); });
}

// The O[x]^5 behind a series is no number that could be drawn or derived.
Remark remarkOnSeries()
{
    return {"series", Told("O stands for the terms that a series leaves out. normal(s) is the series s "
                           "without them.")};
}

// round(x, 2)
std::optional<Remark> remarkOnRounding(ExprObject const* call)
{
    if (!call->isCallOf("Round", 2))
        return std::nullopt;
    return Remark{"digits", Told("Round makes whole numbers. N shows as many digits as you want: N[Pi, 3].")};
}

// Such as if(x > 0, 1, -1), but none that takes a step or shows a text where its condition holds, and not
// where each entry of a list has its own case.
bool isFormulaInPieces(ExprObject const* call)
{
    const auto isPiece = [call](int i) {
        return IsFormula(call->part(i)) || isFormulaInPieces(call->part(i));
    };
    return call->isCallOf("If", 3) && !call->part(1)->contains(BuiltinSymbol(Symbol::List)) && isPiece(2) &&
           isPiece(3);
}

std::optional<Remark> remarkOnCall(ExprObject const* call)
{
    if (call->hasHead("Import") || call->hasHead("ReadList"))
        return Remark{
            "file",
            Told("The calculator reads no files. Open the file in a spreadsheet, copy its columns, and paste "
                 "them into a calculation: they become a list.")};
    if (call->head()->isSymbol() && IsObjectName(call->head()->text()))
        return std::nullopt;
    if (call->hasHead("O"))
        return remarkOnSeries();
    if (!isKnownHead(call->head()))
        return remarkOnUnknown(call);
    for (auto const& remarkOn : {remarkOnArguments, remarkOnProduct, remarkOnMissingBraces, remarkOnRounding})
        if (std::optional<Remark> remark = remarkOn(call))
            return remark;
    if (call->head()->isNumber())
        return Remark{"brackets",
                      Told("Square brackets call functions. A product has round ones: 2*(3 + 4).")};
    if (call->head()->isList())
        return Remark{"part", Told("The parts of a list are taken with double brackets: x[[1]].")};
    if (call->hasHead("Sum") && call->length() == 1)
        return Remark{
            "range",
            Told("A sum needs a range: Sum[n^2, {n, 1, 10}]. Total adds what is in a list: Total[x].")};
    if (call->hasHead("Mod") && call->length() == 2 && call->part(1)->isNumber() &&
        call->part(2)->isNumber() && call->part(2)->realValue() != 0)
        return Remark{"digits",
                      Told("The calculator knows only the first 15 digits of {1}, and a remainder needs "
                           "all of them.",
                           {textOf(call->part(1))}) +
                          ' ' + Told(WayToAlgebraSystem)};
    if (isOneOf(plots, call->head()))
        return remarkOnPlot(call);
    // Quotients of numbers stand so in products with letters.
    if (call->isCallOf(Symbol::Power, 2) && call->part(1)->isNumber() && call->part(1)->realValue() != 0)
        return std::nullopt;
    const bool isFormula = isOneOf(formulas, call->head()) || isFormulaInPieces(call);
    if (!isFormula && !(call->head()->isSymbol() && IsFunctionName(call->head()->text())))
        return std::nullopt;
    ExprObject const* const unset = FindUnsetSymbol(call);
    std::vector<ExprRef> const& open = Kernel::running().values.open;
    const auto isOpen = [&open](ExprRef const& part) { return IsAmong(part, open); };
    const bool isWaiting =
        unset && (IsAmong(VariableNamed(unset), open) ||
                  (IsNameWithIndex(unset) && std::ranges::any_of(ArgumentsOf(unset), isOpen)));
    if (isWaiting || (isFormula && (unset || call->length() == 0 || isExact(call))))
        return std::nullopt;
    return Remark{"value",
                  unset ? TextOnUnsetSymbol(call, unset) : Told("{1} can't be calculated.", {textOf(call)})};
}

// In what is drawn, not in its labels.
ExprObject const* findUnsetInDrawing(ExprObject const* content)
{
    if (content->isSymbol())
        return FindUnsetSymbol(content);
    if (!content->isCall() || holdsContent(content))
        return nullptr;
    for (int i = content->isRule() ? 2 : 1; i <= content->length(); ++i)
        if (ExprObject const* const unset = findUnsetInDrawing(content->part(i)))
            return unset;
    return nullptr;
}

std::optional<Remark> remarkOnGraphics(ExprObject const* graphics)
{
    ExprObject const* const content = graphics->part(1);
    std::optional<Remark> remark = content ? RemarkOn(content) : std::nullopt;
    ExprObject const* const unset = content && !remark ? findUnsetInDrawing(content) : nullptr;
    return unset ? Remark{"value", Told("This can't be drawn: {1} has no value.", {NameAsTyped(unset)})}
                 : remark;
}

bool isSquare(ExprObject const* value)
{
    const int size = value->isList() ? value->length() : 0;
    return size > 1 && value->part(1)->isList() &&
           std::ranges::all_of(ArgumentsOf(value),
                               [size](ExprRef const& row) { return row->isListOf(size); });
}

// 5.97 x 10^24, r x F and 17 mod 5 are meant without a name.
std::optional<Remark> remarkOnSign(ExprObject const* product)
{
    const auto isNumber = [](ExprRef const& factor) {
        return factor->isNumber() || (factor->isCallOf(Symbol::Power, 2) && factor->part(1)->isNumber());
    };
    const std::vector<ExprRef> factors = factorsOf(product);
    for (std::size_t i = 1; i + 1 < factors.size(); ++i) {
        const std::string_view name = factors[i]->isSymbol() ? factors[i]->text() : "";
        if (name == "x" && isNumber(factors[i - 1]) && isNumber(factors[i + 1]))
            return Remark{"sign", Told("Here x is a letter. A product is written 5.97*10^24.")};
        if (name == "x" && Kernel::running().keepsExact && isList(factors[i - 1]) && isList(factors[i + 1]))
            return Remark{"sign",
                          Told("Here x is a letter. The product of two vectors is written cross(v, w).")};
        if (name == "mod" && !ValueOfName(factors[i].get()))
            return Remark{"sign", Told("Here mod is a name. A remainder is written Mod[7, 2].")};
    }
    return std::nullopt;
}

// Nobody types a number of radians that goes round more than once, and α = 35.5 is no such angle either. One
// that was calculated, as α = 400.5°, has more decimals.
std::optional<Remark> remarkOnAngle(ExprObject const* call, std::span<ExprRef const> letters)
{
    constexpr std::string_view ofAngles[] = {"Cos", "Sin", "Tan"};
    constexpr double fullTurn = 2 * std::numbers::pi;
    if (!isOneOf(ofAngles, call->head()) || call->length() != 1 || IsAmong(call->part(1), letters))
        return std::nullopt;
    const ExprRef angle(call->part(1)), value = IsName(angle.get()) ? ValueOfName(angle.get()) : angle;
    const double size = value && value->isNumber() ? 1000 * std::abs(value->realValue()) : 0;
    if (size <= 1000 * fullTurn || size != std::nearbyint(size))
        return std::nullopt;
    return Remark{"angle", Told("Angles are in radians. For {1} degrees write {2}[{1} Degree].",
                                {textOf(angle.get()), call->head()->text()})};
}

// The ° of arcsin(0.5)° makes no degrees of radians.
std::optional<Remark> remarkOnAngleInDegrees(ExprObject const* product)
{
    constexpr std::string_view angles[] = {"ArcCos", "ArcSin", "ArcTan"};
    const std::vector<ExprRef> factors = factorsOf(product);
    const auto angle = std::ranges::find_if(
        factors, [&angles](ExprRef const& factor) { return isOneOf(angles, factor->head()); });
    if (angle == factors.end() || !IsAmong(MakeSymbolExpr("Degree").get(), factors))
        return std::nullopt;
    return Remark{"angle",
                  Told("Angles are in radians. In degrees this is {1}/Degree.", {textOf(angle->get())})};
}

bool multipliesMatrices(ExprObject const* call)
{
    const auto isMatrix = [](ExprRef const& part) { return isOfLists(part.get(), isSquare); };
    if (call->isCallOf(Symbol::Power, 2))
        return isMatrix(ExprRef(call->part(1)));
    const std::vector<ExprRef> factors = factorsOf(call);
    return std::ranges::any_of(factors, isMatrix) && std::ranges::count_if(factors, isList) > 1;
}

// A letter without a value stands for one, unless it waits for what a function is given.
bool isOneNumber(ExprRef const& operand)
{
    if (operand->isSymbol()) {
        const ExprRef value = ValueOfName(operand.get());
        return value ? value->isNumber() : !IsAmong(operand, Kernel::running().values.parameters);
    }
    return operand->isNumber() ||
           (IsCalculation(operand.get()) && std::ranges::all_of(ArgumentsOf(operand.get()), isOneNumber));
}

}

// Without those that need no value, as x in Plot[x^2, {x, 0, 1}].
static ExprObject const* findUnsetSymbol(ExprObject const* value, std::vector<ExprRef>& needless)
{
    if (value->isSymbol()) {
        SymbolValues const& values = Kernel::running().values;
        const bool isOpen = IsAmong(value, values.open);
        const bool isKnown = SymbolClass(value) != ExprSymbolClass::None || IsFunctionName(value->text()) ||
                             IsNamedValue(value->text()) || ValueOfName(value);
        return (isKnown && !isOpen) || IsAmong(value, needless) ? nullptr : value;
    }
    if (IsName(value))
        return ValueOfName(value) ? nullptr : value;
    if (!value->isCall())
        return nullptr;
    if (value->hasHead("EntryNamed")) // an entry of the list that is given
        return findUnsetSymbol(value->part(1), needless);
    OpenSymbols own(needless);
    for (int i = 2; !value->isList() && i <= partsWorkedOut(value).second; ++i) {
        const std::vector<ExprRef> range =
            value->part(i)->isList() ? ArgumentsOf(value->part(i)) : std::vector<ExprRef>();
        if (range.size() > 1 && !ContainsLetter(range.back().get(), range.front().get())) // as in {n, 1, n}
            own.add(range.front().get());
    }
    for (ExprRef const& variable : VariablesOfBlock(value))
        own.add(variable.get());
    // What is put into a formula has a value, and letters in a list may be names: {{Ann, 12}, {Bob, 10}}.
    const bool isLastFirst = value->isCallOf("ReplaceAll", 2) || value->isCallOf("Select", 2);
    if (ExprObject const* const unset = isLastFirst ? findUnsetSymbol(value->part(2), needless) : nullptr)
        return unset;
    for (int i = value->isRule() ? 2 : 1; i <= value->length(); ++i)
        if (ExprObject const* const unset = findUnsetSymbol(value->part(i), needless))
            return unset;
    return nullptr;
}

bool IsComparison(ExprObject const* value)
{
    return value->isCall() && isOneOf(comparisons, value->head());
}

ExprObject const* FindUnsetSymbol(ExprObject const* value)
{
    std::vector<ExprRef> needless;
    return findUnsetSymbol(value, needless);
}

std::string TextOnUnsetSymbol(ExprObject const* value, ExprObject const* unset)
{
    return Told("{1} can't be calculated: {2} has no value. Where a cell sets it, evaluate that first.",
                {textOf(value), NameAsTyped(unset)});
}

std::string TextOnSharedConstant(ConstantFunction const& function, std::string const& argument,
                                 std::string const& letter)
{
    return Told("{1} is {2} now, too. Names with an index have a value each: {3} and {4}.",
                {function.name + '(' + argument + ')', FormulaAsTyped(function.value),
                 function.name + '_' + function.letter, function.name + '_' + letter});
}

std::string NameBeside(std::string_view name)
{
    const bool isOfCapitals = std::ranges::all_of(name, IsASCIIUpperCase); // GCD
    const std::size_t capitals = isOfCapitals ? name.size() : 1;
    const std::string other = InSmallLetters(name.substr(0, capitals)) + std::string(name.substr(capitals));
    return FunctionMeantBy(other).empty() && !IsNamedValue(other) ? other : other + '1';
}

std::string TextOnNameInUse(std::string_view name)
{
    const std::string other = NameBeside(name);
    return IsConstant(name)
               ? Told("{1} is a number already. Choose another name, such as {2}.", {name, other})
               : Told("{1} is a function already. Choose another name, such as {2}.", {name, other});
}

std::string TextOnUnknownFunction(std::string_view name)
{
    if (IsConstant(name))
        return TextOnNameInUse(name);
    if (IsFactorByItsValue(name))
        return Told("Here {1} is a factor, since it has a value. Clear[{1}] makes a function of it again.",
                    {name});
    const std::string function = FunctionMeantBy(name);
    if (const std::string_view form = CallFormOf(function); !form.empty()) // D(x^2)
        return Told("This is written {1}.", {form});
    if (const std::string way = textOnOtherWay(name); !way.empty())
        return way;
    for (const std::string_view known : FunctionNames())
        if (known.size() > 2 && AreAlikeNames(known, name)) {
            const bool isSmall = std::islower(static_cast<unsigned char>(name[0]));
            return Told("There is no function {1}.", {name}) + ' ' +
                   Told("{1} is one.", {isSmall ? InSmallLetters(known) : std::string(known)});
        }
    return Told("{1} is not defined. Where a cell defines it, evaluate that first, or all of them by "
                "Evaluation | Evaluate Notebook.",
                {name});
}

// Of what the algebra has worked out, where letters stand for themselves, but no texts.
static std::optional<Remark> remarkOnFormula(ExprObject const* formula)
{
    if (!formula->isCall())
        return std::nullopt;
    const auto [first, last] = partsWorkedOut(formula);
    for (int i = IsNameWithIndex(formula) ? 2 : first; i <= last; ++i)
        if (std::optional<Remark> remark = remarkOnFormula(formula->part(i)))
            return remark;
    if (std::optional<Remark> remark = remarkOnArguments(formula))
        return remark;
    if (IsCalculation(formula))
        return remarkOnOperands(formula);
    for (ExprRef const& condition :
         ConnectsConditions(formula) ? ArgumentsOf(formula) : std::vector<ExprRef>())
        if (condition->isNumber()) // as two resistors beside each other: R_1 || R_2
            return Remark{"condition",
                          Told("{1} is no condition, as 0 < x < 5 is.", {textOf(condition.get())})};
    if (formula->isCallOf(Symbol::Part)) // {1, 2}[[3]] + 1
        return remarkOnCall(formula);
    const bool isMisspelt = !IsFormula(formula) && !isKnownHead(formula->head()); // y[x] is a function of x
    return isMisspelt ? remarkOnUnknown(formula) : remarkOnOtherSpelling(formula->head());
}

std::optional<Remark> RemarkOn(ExprObject const* value)
{
    if (value == BuiltinSymbol(Symbol::Failed) && WasEvaluationGivenUp())
        return Remark{"recursion",
                      Told("This leads too far, or on and on. A function that calls itself says where that "
                           "ends: f(n) = if(n < 1, 1, n f(n - 1)).")};
    if (Kernel::running().keepsExact && IsFormula(value))
        return remarkOnFormula(value);
    if (value->isSymbol())
        return std::nullopt;
    if (!value->isCall() || holdsContent(value))
        return std::nullopt;
    if (IsGraphics(value))
        return remarkOnGraphics(value);
    if (value->hasHead("Manipulate") || value->hasHead("Animate"))
        return Remark{"variable", Told("Each variable needs a range or a list of values: Manipulate[x^2 + a, "
                                       "{x, 0, 10}, {a, {1, 2}}].")};
    if (std::optional<Remark> remark = remarkOnOperands(value))
        return remark;
    if (isPlotWithoutRange(value)) // in plot(y = x^2) no letter lacks a value
        return remarkOnPlot(value);
    // What is wrong inside explains what is wrong around it.
    const auto [first, last] = partsWorkedOut(value);
    for (int i = first; i <= last; ++i)
        if (std::optional<Remark> remark = RemarkOn(value->part(i)))
            return remark;
    return remarkOnCall(value);
}

std::string NameOfFunction(ExprObject const* function)
{
    SymbolValues const& values = Kernel::running().values;
    std::vector<ExprRef> names = ArgumentsOf(values.namesWithValues().get());
    std::erase_if(names, [&](ExprRef const& name) {
        return values.get(MakeSymbolExpr(name->text()).get()).expression != function;
    });
    return names.size() == 1 ? names[0]->text() : std::string();
}

std::optional<Remark> RemarkOnRefused(ExprObject const* formula)
{
    if (!formula->isCall())
        return std::nullopt;
    if (formula->hasHead("O"))
        return remarkOnSeries();
    if (std::optional<Remark> remark = remarkOnRounding(formula))
        return remark;
    if (std::optional<Remark> remark = remarkOnOperands(formula))
        return remark;
    for (ExprRef const& part : ArgumentsOf(formula))
        if (std::optional<Remark> remark = RemarkOnRefused(part.get()))
            return remark;
    return std::nullopt;
}

// The function of this name, which is a letter here. Empty where it is meant as one.
static std::string functionWithoutBrackets(ExprObject const* name, std::span<ExprRef const> letters)
{
    const bool isUnset = name->isSymbol() && std::strlen(name->text()) > 1 && !IsAlsoLetter(name->text()) &&
                         !ValueOfName(name) && !IsAmong(name, letters) &&
                         !Kernel::running().writtenFactors.contains(std::string_view(name->text()));
    return isUnset ? FunctionMeantBy(name->text()) : std::string();
}

// diff(sin, x) would derive a letter.
static std::optional<Remark> remarkOnFunctionAlone(ExprObject const* call)
{
    const std::vector<ExprRef> letters = LettersOfCall(call);
    const std::string function =
        letters.empty() ? std::string() : functionWithoutBrackets(call->part(1), letters);
    return function.empty() ? std::nullopt : std::optional(remarkOnSpelling(function));
}

// In sin 30, sin^2 x and 1/sin x a function stands before what it is given; in 30 min and 30 min/h it is a
// unit.
static std::optional<Remark> remarkOnForgottenBrackets(ExprObject const* product,
                                                       std::span<ExprRef const> letters)
{
    const auto isDivisor = [](ExprRef const& factor) {
        return factor->isCallOf(Symbol::Power, 2) && factor->part(2)->isMachineInteger() &&
               factor->part(2)->integerValue() < 0;
    };
    std::vector<ExprRef> factors = factorsOf(product);
    if (!factors.empty() && factors.front()->isCallOf(Symbol::Times)) { // -ln 2 is (-ln) 2
        const std::vector<ExprRef> first = ArgumentsOf(factors.front().get());
        factors.erase(factors.begin());
        factors.insert(factors.begin(), first.begin(), first.end());
    }
    for (std::size_t i = 0; i + 1 < factors.size(); ++i) {
        ExprObject const* base = factors[i].get();
        while (base->isCallOf(Symbol::Power, 2))
            base = base->part(1);
        const bool isLogarithm = IsNameWithIndex(base) && FunctionMeantBy(base->text(1)) == "Log"; // log_2 8
        ExprObject const* const name = isLogarithm ? base->part(1) : base;
        const std::string function = functionWithoutBrackets(name, letters);
        const bool isUnit = isDivisor(factors[i]) && function == "Min"; // 2 l/min 5 min
        if (!function.empty() && !isUnit && !isDivisor(factors[i + 1]))
            return remarkOnSpelling(isLogarithm ? NameAsTyped(base) : function);
    }
    return std::nullopt;
}

// A - λ has λ not only on the diagonal.
std::optional<Remark> RemarkOnSum(ExprObject const* sum)
{
    const std::vector<ExprRef> terms = ArgumentsOf(sum);
    const auto isMatrix = [](ExprRef const& term) { // exp(A) is one, too
        return isOfLists(term->isCallOf("Exp", 1) ? term->part(1) : term.get(), isSquare);
    };
    const auto isRow = [](ExprRef const& term) {
        return isOfLists(term.get(),
                         [](ExprObject const* value) { return value->isList() && !HoldsMatrix(value); });
    };
    const auto isKnownMatrix = [](ExprRef const& term) {
        const std::vector<ExprRef> factors =
            term->isCallOf(Symbol::Times) ? factorsOf(term.get()) : std::vector{term};
        return std::ranges::any_of(factors, isSquare, &ExprRef::get) &&
               std::ranges::all_of(factors, [](ExprRef const& factor) {
                   return isSquare(factor.get()) || IsFraction(factor.get());
               });
    };
    if (std::ranges::none_of(terms, isMatrix))
        return std::nullopt;
    if (std::ranges::any_of(terms, isKnownMatrix) && std::ranges::any_of(terms, isRow))
        return Remark{"matrix", Told("Each row of the matrix gets its own entry of the list.")};
    if (std::ranges::none_of(terms, isOneNumber))
        return std::nullopt;
    return Remark{"matrix", Told("A number is added to each entry of a matrix. The unit matrix with two rows "
                                 "is IdentityMatrix[2].")};
}

std::vector<ExprRef> ParametersDefinedBy(ExprObject const* input)
{
    const bool defines = (input->isCallOf(Symbol::Set, 2) || input->isCallOf(Symbol::SetDelayed, 2)) &&
                         !input->part(1)->isAtom() && parametersOf(input->part(1)->head()) > 0;
    std::vector<ExprRef> parameters = defines ? ArgumentsOf(input->part(1)) : std::vector<ExprRef>();
    for (ExprRef& parameter : parameters)
        if (parameter->isCallOf("Pattern", 2))
            parameter = parameter->part(1);
    return parameters;
}

// What an input derives by, solves for and the like, and the parameters of the function that it makes. Lists
// begin with the variable that goes through a range, but for the value of a name.
static std::vector<ExprRef> lettersOfInput(ExprObject const* call)
{
    std::vector<ExprRef> letters = ParametersDefinedBy(call);
    if (letters.empty())
        letters = LettersOfCall(call);
    const bool hasRanges = !call->isList() && !call->isCallOf(Symbol::Set);
    for (int i = 2; hasRanges && i <= call->length(); ++i)
        if (call->part(i)->isList() && call->part(i)->length() > 1) {
            ExprObject const* const first = call->part(i, 1);
            letters.emplace_back(first->isListOf(2) ? first->part(1) : first); // {{a, 2}, 1, 5} begins at 2
        }
    if (!isOneOf(plots, call->head()) || call->length() == 0)
        return letters;
    // Curves may be written with their names: f(x) = x^2.
    ExprObject const* const plotted = call->part(1);
    for (ExprRef const& curve : ItemsOf(plotted))
        if (curve->isCallOf(Symbol::Set, 2) && curve->part(1)->isCallOf(Symbol::Times))
            std::ranges::copy(ArgumentsOf(curve->part(1)), std::back_inserter(letters));
    return letters;
}

// The m, g and h of mgh, each with its value; empty for other names. Nobody writes mm for the square of m.
static std::string productOfValues(std::u16string_view name)
{
    std::string product;
    for (char16_t const& letter : name) {
        const std::string text = UnicodeToLinkText(std::u16string(1, letter));
        const SymbolValues::Value value = Kernel::running().values.get(MakeSymbolExpr(text).get());
        if (!value.expression || value.isFunction() || std::ranges::count(name, letter) > 1)
            return {};
        product += (product.empty() ? "" : " ") + text;
    }
    return product;
}

// The x^2 of x2 - 5 x + 6, which has lost its place above the line. Beside x1, x2 is another x.
static std::string powerMeantBy(std::u16string_view name, std::span<ExprRef const> letters,
                                ExprRef const& formula)
{
    const std::string letter = UnicodeToLinkText(std::u16string(name.substr(0, 1))),
                      exponent = UnicodeToLinkText(std::u16string(name.substr(1)));
    const bool isPower = std::ranges::all_of(exponent, IsASCIIDigit) && exponent > "1" &&
                         IsAmong(MakeSymbolExpr(letter), letters) &&
                         !(formula && isOperandIn(MakeSymbolExpr(letter + '1'), formula));
    return isPower ? letter + '^' + exponent : std::string();
}

// In diff(a x + bx, x) the name bx has nothing to do with x, nor has the ab of a^2 + 2ab + b^2 with a and b,
// or 4ac with a = 1 and c = 3. Others may be units: mm, and ξ is one of the letters itself, as xi.
static std::optional<Remark> remarkOnPair(ExprObject const* name, std::span<ExprRef const> letters,
                                          ExprRef const& formula)
{
    const std::u16string typed = LinkTextToUnicode(name->text());
    const bool isOneOfThem = IsAmong(name, letters);
    const ExprRef input = Kernel::running().inputAnswered();
    const bool isVariable = input && IsGivenValueIn(name, input.get()); // lo in f(l) = (lo = 1; …)
    if (typed.size() < 2 || isOneOfThem || isVariable || !isWord(name))
        return std::nullopt;
    if (const std::string power = powerMeantBy(typed, letters, formula); !power.empty())
        return Remark{"name", Told("Here {1} is a name. The power is written {2}.", {name->text(), power})};
    if (IsASCIIDigit(typed[1]))
        return std::nullopt;
    // The sinx of f(x) = sinx, that of x = 0.5; sinx, ln2 and sin2x. Without any x, cost is none of t.
    const std::size_t beforeNumber = typed.find_first_of(u"0123456789");
    const bool hasNumber = beforeNumber != typed.npos;
    const std::size_t length = hasNumber ? beforeNumber : typed.size() - 1;
    const std::string function = FunctionMeantBy(UnicodeToLinkText(typed.substr(0, length)));
    const ExprRef last = MakeSymbolExpr(UnicodeToLinkText(typed.substr(length)));
    if (!NameInBooks(function).empty() && (hasNumber || IsAmong(last, letters) || ValueOfName(last.get())))
        return remarkOnSpelling(function);
    const ExprRef parts[] = {MakeSymbolExpr(UnicodeToLinkText(typed.substr(0, 1))),
                             MakeSymbolExpr(UnicodeToLinkText(typed.substr(1)))};
    const auto isMeant = [&](ExprRef const& part) { return typed.size() == 2 && IsAmong(part, letters); };
    const auto standsAlone = [&formula](ExprRef const& part) {
        return formula && isOperandIn(part, formula);
    };
    const bool isOfOthers = parts[0] != parts[1] && std::ranges::all_of(parts, standsAlone);
    const std::string product = isOfOthers || std::ranges::any_of(parts, isMeant)
                                    ? std::string(parts[0]->text()) + ' ' + parts[1]->text()
                                    : productOfValues(typed);
    if (product.empty())
        return std::nullopt;
    return Remark{"name", Told("Here {1} is a name. The product is written {2}.", {name->text(), product})};
}

// After g = x^2 nothing is called by g(2) and g[2], whatever x is by then.
static std::optional<Remark> remarkOnCalledFormula(ExprObject const* name)
{
    const ExprRef value = Kernel::running().values.get(name).expression;
    const bool isFormula = value && !value->isAtom() && !value->isList() && IsFormula(value.get());
    const std::vector<ExprRef> letters = isFormula ? LettersIn(value.get()) : std::vector<ExprRef>();
    if (letters.empty())
        return std::nullopt;
    ExprObject const* const unset = FindUnsetSymbol(value.get());
    return Remark{"product", Told("Here {1} is no function. A function is written {1}({2}) = …",
                                  {name->text(), NameAsTyped(unset ? unset : letters.front().get())})};
}

// E[X] and P(X = 2): nothing calls a number, or is multiplied by a condition. Nor does anybody who writes
// invnorm(1 - 0.05) want a formula.
static std::optional<Remark> remarkOnLetterAsFunction(ExprObject const* call,
                                                      std::span<ExprRef const> letters)
{
    const std::string_view name = call->head()->isSymbol() ? call->head()->text() : "";
    if (IsConstant(name))
        return Remark{"unknown", TextOnUnknownFunction(name)};
    // diff(x^2, x) calls D, whatever D = a x says.
    const bool isFunction = IsFunctionName(name) || IsAlgebraName(name) || IsConstantOfSolution(call) ||
                            IsAmong(call->head(), letters);
    if (std::optional<Remark> remark = isFunction ? std::nullopt : remarkOnCalledFormula(call->head()))
        return remark;
    const std::vector<ExprRef> factors = factorsOf(call);
    for (std::size_t i = 0; i + 1 < factors.size(); ++i) {
        ExprObject const *const name = factors[i].get(), *const given = factors[i + 1].get();
        const bool isCalled = isOneOf(comparisons, given->head()) ||
                              (isWord(name) && given->isCall() && !FindUnsetSymbol(given));
        if (name->isSymbol() && isCalled && !IsAmong(factors[i], letters) &&
            Kernel::running().writtenCalls.contains(std::string_view(name->text())))
            return Remark{"unknown", TextOnUnknownFunction(name->text())};
    }
    return std::nullopt;
}

// After M(H2O) = 18 the value of M(NaCl) is 18.
static std::optional<Remark> remarkOnSharedConstant(ExprObject const* call, std::span<ExprRef const> letters)
{
    Kernel& kernel = Kernel::running();
    const std::string name = NameAsTyped(call->head());
    const auto constant = kernel.lettersOfConstants.find(name);
    if (constant == kernel.lettersOfConstants.end() || call->length() != 1)
        return std::nullopt;
    const ExprRef function = ValueOfName(call->head());
    const bool isConstant =
        function && function->isCallOf(Symbol::Function) && !function->contains(BuiltinSymbol(Symbol::Slot));
    const auto isItsOwn = [&](ExprRef const& letter) {
        return NameAsTyped(letter.get()) == constant->second;
    };
    ExprObject const* const other = FindUnsetSymbol(call->part(1));
    if (!isConstant || !other || IsAmong(other, letters) || std::ranges::any_of(letters, isItsOwn))
        return std::nullopt;
    if (isItsOwn(ExprRef(other))) // E(X^2), after E(X) = 3.5
        return IsName(call->part(1))
                   ? std::nullopt
                   : std::optional(
                         Remark{"constant", TextOnSharedConstant({name, "1", function->part(1)},
                                                                 FormulaAsTyped(call->part(1)), "2")});
    return Remark{"constant", TextOnSharedConstant({name, constant->second, function->part(1)},
                                                   FormulaAsTyped(call->part(1)), NameAsTyped(other))};
}

bool IsReplacement(ExprObject const* rule)
{
    return rule->isRule() || rule->isCallOf(Symbol::Equal, 2);
}

static void addReplaced(ExprObject const* rules, std::vector<ExprRef>& letters, bool isNamed = false)
{
    const ExprRef name = VariableNamed(IsReplacement(rules) ? rules->part(1) : rules);
    if (IsReplacement(rules))
        letters.push_back(name ? name : ExprRef(rules->part(1)->head()));
    else if (name) {
        const ExprRef value = isNamed ? nullptr : ValueOfName(name.get());
        if (value)
            addReplaced(value.get(), letters, true);
    } else if (rules->isCall() && LettersOfCall(rules).empty()) {
        addReplaced(rules->head(), letters, isNamed);
        for (ExprRef const& part : ArgumentsOf(rules))
            addReplaced(part.get(), letters, isNamed);
    }
}

std::vector<ExprRef> LettersReplacedBy(ExprObject const* rules)
{
    std::vector<ExprRef> letters;
    addReplaced(rules, letters);
    return letters;
}

static Remark remarkOnLetterWithValue(ExprRef const& letter)
{
    return {"set", Told("{1} does not stand here, perhaps since it has a value. Formulas that are evaluated "
                        "after Clear[{1}] keep it.",
                        {NameAsTyped(letter.get())})};
}

// Whether a function in it keeps the value that the letter had.
static bool isKeptIn(ExprObject const* part, ExprRef const& letter)
{
    const ExprRef name = VariableNamed(part);
    if (name || !part->isCall())
        return name && Kernel::running().values.keeps(name.get(), letter);
    const auto keeps = [&letter](ExprRef const& inner) { return isKeptIn(inner.get(), letter); };
    return isKeptIn(part->head(), letter) || std::ranges::any_of(ArgumentsOf(part), keeps);
}

// After s = 2 and f = s x, the derivative of f by s is 0, no s solves f = 3, f /. s -> 1 is 2 x, and
// g(s) = f the same for all s.
static std::optional<Remark> remarkOnSetLetter(ExprObject const* call, std::span<ExprRef const> parameters)
{
    const auto isFree = [](ExprRef const& letter) {
        return !Kernel::running().values.get(letter.get()).expression;
    };
    const bool isDefinition = Kernel::running().isStatement(call); // and none of solve(h(y) = x, y)
    if (const std::vector<ExprRef> given = ParametersDefinedBy(call); isDefinition && !given.empty()) {
        const bool isThere = std::ranges::any_of(given, [&](ExprRef const& letter) {
            return isFree(letter) || call->part(2)->contains(letter.get()) || // also f(p) = p_1 + p_2
                   DependsOn(letter.get(), call->part(2));
        });
        return isThere || LettersIn(call->part(2)).empty()
                   ? std::nullopt
                   : std::optional(remarkOnLetterWithValue(given.front()));
    }
    // Manipulate(plot(f(x), x, 0, 1), {s, 1, 5}) shows the same for all s, after f(x) = s x.
    if (call->length() > 1)
        for (ExprRef const& letter : lettersOfInput(call))
            if (!isFree(letter) && isKeptIn(call->part(1), letter) && !DependsOn(letter.get(), call->part(1)))
                return remarkOnLetterWithValue(letter);
    constexpr std::string_view functions[] = {"D", "FindRoot", "NSolve", "ReplaceAll", "Solve"};
    if (!isOneOf(functions, call->head()) || call->length() == 0)
        return std::nullopt;
    const auto isEquation = [](ExprObject const* part) {
        return part->isCallOf(Symbol::Set, 2) || part->isCallOf(Symbol::Equal, 2);
    };
    for (ExprRef const& letter :
         call->isCallOf("ReplaceAll", 2) ? LettersReplacedBy(call->part(2)) : LettersOfCall(call)) {
        bool isThere = isFree(letter) || IsAmong(letter, parameters) || IsCalledIn(call->part(1), letter);
        for (int i = 1; i <= call->length() && (i == 1 || isEquation(call->part(i))); ++i)
            isThere |= call->part(i)->containsSymbolNamed("Out") || DependsOn(letter.get(), call->part(i));
        if (!isThere)
            return remarkOnLetterWithValue(letter);
    }
    return std::nullopt;
}

static bool holdsName(ExprRef const& part)
{
    return part->isSymbol() ? !IsNamedValue(part->text())
                            : IsName(part.get()) || std::ranges::any_of(ArgumentsOf(part.get()), holdsName);
}

// The E of E = m g h and sqrt(2 m E) is no energy, and the I of R I^2 no current. As numbers among letters
// they would stand in E^x and R + I x.
static std::optional<Remark> remarkOnConstantAsName(ExprObject const* call, std::span<ExprRef const> letters)
{
    constexpr std::string_view functions[] = {"Equal", "Plus", "Set", "Times"};
    if (!isOneOf(functions, call->head()))
        return std::nullopt;
    for (ExprRef const& operand : ArgumentsOf(call)) {
        const bool isNegative = operand->isCallOf(Symbol::Times, 2) && operand->part(1)->isNumber(); // -E
        const ExprRef part(isNegative ? operand->part(2) : operand.get());
        const bool isRaised = part->isCallOf(Symbol::Power, 2) && part->part(2)->isNumber();
        const ExprRef name(isRaised ? part->part(1) : part.get());
        const std::string_view text = name->isSymbol() ? name->text() : "";
        if (text == (isRaised ? "I" : "E") && !IsAmong(name, letters) && holdsName(call))
            return Remark{"used", TextOnNameInUse(text)};
    }
    return std::nullopt;
}

// diff(x^2 + y^2 = 1, x) takes y for any number, and not for the height of a curve.
static std::optional<Remark> remarkOnDerivedEquation(ExprObject const* call)
{
    const bool isOfEquation =
        call->isCallOf("D", 2) && IsName(call->part(2)) &&
        (call->part(1)->isCallOf(Symbol::Set, 2) || call->part(1)->isCallOf(Symbol::Equal, 2));
    if (!isOfEquation)
        return std::nullopt;
    for (ExprRef const& letter : UnsetLetters(call->part(1)))
        if (letter != VariableNamed(call->part(2)))
            return Remark{"independent",
                          Told("Here {1} does not depend on {2}. A function of {2} is written {1}[{2}].",
                               {NameAsTyped(letter.get()), NameAsTyped(call->part(2))})};
    return std::nullopt;
}

// A fit finds all letters but those with a value: after a = 5, only the b of a x + b.
static std::optional<Remark> remarkOnFit(ExprObject const* call)
{
    if (!call->isCallOf("Fit", 3))
        return std::nullopt;
    ExprObject const* const fitted = call->part(2);
    const std::vector<ExprRef> others = LettersWithin(call); // as x
    for (ExprRef const& letter : LettersIn(fitted->isCallOf(Symbol::Set, 2) ? fitted->part(2) : fitted))
        if (const ExprRef value = ValueOfName(letter.get());
            value && !isList(value) && !FindUnsetSymbol(value.get()) && !IsAmong(letter, others))
            return Remark{"set", Told("{1} stays {2} in this fit. After Clear[{1}] it is sought, too.",
                                      {NameAsTyped(letter.get()), textOf(value.get())})};
    return std::nullopt;
}

// The factor f of f(2) may be a function of yesterday, and the factor g one that was written g = x^2.
static std::optional<Remark> remarkOnName(ExprObject const* name, std::span<ExprRef const> letters)
{
    const std::string text = NameAsTyped(name);
    const auto call = Kernel::running().writtenCalls.find(text);
    const bool isWrittenCall = call != Kernel::running().writtenCalls.end() && !IsAmong(name, letters);
    const SymbolValues::Value stored = Kernel::running().values.get(VariableNamed(name).get());
    ExprRef const& value = stored.expression;
    const bool isFactor = IsNamedValue(text) && !IsConstant(text); // the pi of pi (1.5)
    if (!value)
        return isWrittenCall && call->second && !isFactor && Kernel::running().keepsExact
                   ? std::optional(Remark{"unknown", TextOnUnknownFunction(text)})
                   : remarkOnPair(name->isSymbol() ? name : name->part(1), letters,
                                  Kernel::running().inputAnswered());
    if (isWrittenCall && stored.isFunction())
        return remarkOnFunction(value.get());
    if (isWrittenCall && (call->second || !IsAlsoLetter(text)) && IsFactorByItsValue(text))
        return Remark{"product", TextOnUnknownFunction(text)};
    const bool isRow = value->isList() && value->length() > 0 && !value->part(1)->isList();
    if (isWrittenCall && call->second && isRow) // v(2)
        return Remark{"part", Told("The parts of a list are taken with double brackets: x[[1]].")};
    if (isWrittenCall && call->second)
        return remarkOnCalledFormula(name);
    std::optional<Remark> remark;
    if (value->isSymbol() || IsCalculation(value.get()))        // unlike an equation, which may hold a dt
        for (ExprRef const& letter : UnsetLetters(value.get())) // the xy of diff(u, x), after u = xy
            if (!remark)
                remark = remarkOnPair(letter.get(), letters, value);
    return remark;
}

static std::optional<Remark> remarkOnInput(ExprObject const* input, std::vector<ExprRef> letters)
{
    if (IsName(input))
        return remarkOnName(input, letters);
    if (!input->isCall() || holdsContent(input))
        return std::nullopt;
    if (!Kernel::running().keepsExact && multipliesMatrices(input))
        return Remark{"matrix",
                      Told("This was calculated entry by entry, not as a product or power of matrices.") +
                          ' ' + Told(WayToAlgebraSystem)};
    std::optional<Remark> remark;
    if ((remark = remarkOnSign(input)) || (remark = remarkOnLetterAsFunction(input, letters)) ||
        (remark = remarkOnSharedConstant(input, letters)) ||
        (remark = remarkOnForgottenBrackets(input, letters)) || (remark = remarkOnFunctionAlone(input)) ||
        (remark = remarkOnSetLetter(input, letters)) || (remark = remarkOnConstantAsName(input, letters)) ||
        (remark = remarkOnFit(input)) || (remark = remarkOnDerivedEquation(input)) ||
        (remark = remarkOnAngle(input, letters)) || (remark = remarkOnAngleInDegrees(input)) ||
        (input->head()->hasHead("Subscript") && (remark = remarkOnArguments(input))))
        return remark;
    std::ranges::copy(lettersOfInput(input), std::back_inserter(letters));
    for (int i = 1; i <= input->length() && !remark; ++i)
        remark = remarkOnInput(input->part(i), letters);
    return remark;
}

bool TakesSteps(ExprObject const* input)
{
    if (!input->isCall() || (input->head()->isSymbol() && IsAlgebraName(input->head()->text())))
        return false;
    return input->isCallOf(Symbol::Set) || input->isCallOf(Symbol::CompoundExpression) ||
           std::ranges::any_of(ArgumentsOf(input), TakesSteps, &ExprRef::get);
}

// Also in what a name in it stands for.
static bool isWrittenIn(ExprRef const& letter, ExprObject const* formula, std::vector<ExprRef>& seen)
{
    const ExprRef name = VariableNamed(formula);
    if (name == letter)
        return true;
    if (name && !IsAmong(name, seen)) {
        seen.push_back(name);
        const ExprRef value = Kernel::running().values.get(name.get()).expression;
        return value && isWrittenIn(letter, value.get(), seen);
    }
    return !name && formula->isCall() &&
           (isWrittenIn(letter, formula->head(), seen) ||
            std::ranges::any_of(ArgumentsOf(formula),
                                [&](ExprRef const& part) { return isWrittenIn(letter, part.get(), seen); }));
}

// Im(R + i x) is 0 for an i that is a real number.
static bool asksForComplexPart(ExprObject const* input, ExprRef const& letter)
{
    constexpr std::string_view functions[] = {"Abs", "Arg", "Conjugate", "Im", "Re"};
    std::vector<ExprRef> seen;
    const auto asks = [&letter](ExprRef const& part) { return asksForComplexPart(part.get(), letter); };
    return input->isCall() && !IsAmong(letter, lettersOfInput(input)) &&
           ((input->length() == 1 && isOneOf(functions, input->head()) && !ValueOfName(letter.get()) &&
             DependsOn(letter.get(), input->part(1)) && isWrittenIn(letter, input->part(1), seen)) ||
            std::ranges::any_of(ArgumentsOf(input), asks));
}

// Where i is the only letter, as in 3 + 4i and e^(i π), or the only one that isn't sought, the imaginary unit
// would make a number of it. Programs have letters of their own.
static std::optional<Remark> remarkOnComplexNumber(ExprObject const* input, ExprRef const& value)
{
    for (char const* const name : {"i", "j"})
        if (asksForComplexPart(input, MakeSymbolExpr(name)))
            return Remark{"letter", Told("Here {1} is a letter. The imaginary unit is I.", {name})};
    const bool defines = input->isCallOf(Symbol::Set, 2) || input->isCallOf(Symbol::SetDelayed, 2);
    ExprObject const* const written = defines ? input->part(2) : input;
    std::vector<ExprRef> others = ParametersDefinedBy(input);
    std::ranges::move(LettersWithin(written), std::back_inserter(others));
    const ExprRef letter(written->isSymbol() ? nullptr : findUnsetSymbol(written, others));
    const std::string_view name = letter && letter->isSymbol() ? letter->text() : "";
    if ((name != "i" && name != "j") || TakesSteps(written) || value == Symbol::Null) // of Clear[i]
        return std::nullopt;
    others.push_back(letter);
    if (findUnsetSymbol(written, others))
        return std::nullopt;
    return Remark{"letter", Told("Here {1} is a letter. The imaginary unit is I.", {name})};
}

// Of f alone, and of f', the answer has a # for the letter.
static std::optional<Remark> remarkOnMissingLetter(ExprObject const* input)
{
    ExprObject const* const function =
        input->length() == 1 && input->head()->hasHead("Derivative") ? input->part(1) : input;
    return parametersOf(function) > 0 ? std::optional(remarkOnSpelling(NameAsTyped(function))) : std::nullopt;
}

// That of gas = V = n R T/p may be meant as an equation.
static std::optional<Remark> remarkOnSharedValue(ExprObject const* statement, ExprRef const& value)
{
    ExprObject const* const second = statement->isCallOf(Symbol::Set, 2) ? statement->part(2) : nullptr;
    const bool isEquation = value->isCallOf(Symbol::Equal); // as that of same(a, b) = a = b
    if (!second || !second->isCallOf(Symbol::Set, 2) || !IsName(second->part(1)) || isEquation ||
        !FindUnsetSymbol(value.get()))
        return std::nullopt;
    ExprObject const* const first = statement->part(1);
    const auto isLetter = [](ExprRef const& part) { return IsName(part.get()); };
    const bool isFunction =
        CallsOwnFunction(first) && std::ranges::all_of(ArgumentsOf(first), isLetter); // line(m)
    if (!isFunction && !IsName(first))
        return std::nullopt;
    std::string name = FormulaAsTyped(first);
    std::ranges::replace(name, '[', '(');
    std::ranges::replace(name, ']', ')');
    return Remark{"both",
                  Told("{1} and {2} both have this value now. An equation has brackets: {1} = ({2} = …).",
                       {name, NameAsTyped(second->part(1))})};
}

// After usd = 1.08; eur(x) = x/usd; usd = 1.1, eur(100) is still that for 1.08.
static std::optional<Remark> remarkOnKeptValue(ExprObject const* part, std::vector<ExprRef>& seen)
{
    SymbolValues const& values = Kernel::running().values;
    const ExprRef name = VariableNamed(part);
    if (name && IsAmong(name, seen))
        return std::nullopt;
    if (const auto changed = name ? values.changedSince(name.get()) : std::nullopt)
        return Remark{"kept", Told("{1} keeps the value of {2} that it was defined with, until its cell is "
                                   "evaluated again.",
                                   {NameAsTyped(changed->function.get()), NameAsTyped(changed->name.get())})};
    if (const SymbolValues::Value value = name ? values.get(name.get()) : SymbolValues::Value();
        value.isFunction()) {
        seen.push_back(name);
        return remarkOnKeptValue(value.expression.get(), seen);
    }
    if (name || !part->isCall())
        return std::nullopt;
    std::optional<Remark> remark = remarkOnKeptValue(part->head(), seen);
    for (int i = 1; !remark && i <= part->length(); ++i)
        remark = remarkOnKeptValue(part->part(i), seen);
    return remark;
}

// Of a list x with three entries, x₀ and x₄ are letters. What a function is given for x may have more.
static std::optional<Remark> remarkOnMissingEntry(ExprObject const* value,
                                                  std::vector<ExprRef> const& parameters)
{
    std::optional<Remark> remark;
    if (IsNameWithIndex(value)) {
        const int place = value->part(2)->isMachineInteger() ? value->partInteger(2) : 1;
        const ExprRef list = ValueOfName(value->part(1));
        const std::string name = value->text(1);
        if (list && list->isList() && (place < 1 || place > list->length()) && !ValueOfName(value) &&
            !IsAmong(value->part(1), parameters))
            remark = {"part", Told("{1} is no entry of {2}, which has those from {3} to {4}.",
                                   {NameAsTyped(value), name, name + "_1",
                                    name + '_' + std::to_string(list->length())})};
        return remark;
    }
    for (int i = 1; value->isCall() && !remark && i <= value->length(); ++i)
        remark = remarkOnMissingEntry(value->part(i), parameters);
    return remark;
}

std::optional<Remark> RemarkOnInput(ExprObject const* input, ExprRef const& value)
{
    const ExprRef last = StatementsIn(input).back();
    if (std::optional<Remark> remark = remarkOnSharedValue(last.get(), value))
        return remark;
    if (IsGap(value) && !(last->isCallOf(Symbol::Set, 2) ? last->part(2) : last.get())->isString())
        return Remark{"empty",
                      Told("The result is empty, as is all that is calculated with an empty field.")};
    if (std::optional<Remark> remark = remarkOnMissingLetter(input))
        return remark;
    if (std::string const& factor = Kernel::running().factorBehindCall; !factor.empty())
        return Remark{
            "product",
            Told("Here ({1}) is a factor. The value for x = {1} is written … /. x -> {1}.", {factor})};
    if (std::optional<Remark> remark = remarkOnInput(input, {}))
        return remark;
    if (std::vector<ExprRef> seen = ParametersDefinedBy(input);
        std::optional<Remark> remark = remarkOnKeptValue(input, seen))
        return remark;
    const auto isNew = [](char const* tag) { return Kernel::running().toldOnce.insert(tag).second; };
    if (value->isNumber() && Kernel::running().namesLog && isNew("base"))
        return Remark{"base", Told("log is the natural logarithm, ln. The one with the base 10 is lg.")};
    if (ContainsLetter(input, MakeSymbolExpr("I").get()) && holdsName(ExprRef(input)) && isNew("unit"))
        return Remark{"unit", Told("I is the imaginary unit, and no letter.")}; // y = C + I + G
    if (Kernel::running().takesLength && isNew("length"))
        return Remark{"length", Told("Bars take the length of a list. abs(x) is about each entry.")};
    if (std::optional<Remark> remark = remarkOnMissingEntry(value.get(), ParametersDefinedBy(input)))
        return remark;
    return remarkOnComplexNumber(input, value);
}
