#include "QuorKernel/SchoolNotation.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/Text/OperatorTables.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputFaults.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstring>
#include <vector>

namespace {

bool isInName(char c)
{
    return std::isalnum(static_cast<unsigned char>(c)) || c == '$' || c == '`' || c == '_';
}

// Letters of all languages stand in names, signs such as ∫ don't.
bool isInName(std::string_view character)
{
    if (character.size() == 1)
        return isInName(character[0]);
    const std::u16string letter = FromUTF8(character);
    return letter.size() == 1 && !std::ranges::binary_search(OperatorCharacterTable, letter[0]);
}

bool isWholeName(std::string_view character)
{
    return character.size() > 1 && IsWholeName(FromUTF8(character)[0]);
}

bool isRestOfCharacter(char c)
{
    return (c & 0xC0) == 0x80;
}

// Where the name begins that ends there.
std::size_t startOfName(std::string_view source, std::size_t end)
{
    while (end > 0) {
        std::size_t start = end - 1;
        while (start > 0 && isRestOfCharacter(source[start]))
            --start;
        if (!isInName(source.substr(start, end - start)))
            break;
        end = start;
    }
    return end;
}

// Of a number or a word.
std::size_t endOfWord(std::string_view source, std::size_t start)
{
    if (start < source.size() && std::isdigit(static_cast<unsigned char>(source[start])))
        return std::min(source.find_first_not_of("0123456789", start), source.size());
    std::size_t end = start;
    for (std::size_t next = start; next < source.size() && source[next] != '_'; end = next) {
        do
            ++next;
        while (next < source.size() && isRestOfCharacter(source[next]));
        const std::string_view character = source.substr(end, next - end);
        if (isWholeName(character))
            return end > start ? end : next;
        if (!isInName(character))
            break;
    }
    return end;
}

// With each index, which is a number or a word: v_0t is a product, and a_1_2 has two.
std::size_t endOfName(std::string_view source, std::size_t start)
{
    std::size_t end = endOfWord(source, start);
    while (end > start && source.substr(end).starts_with('_') && endOfWord(source, end + 1) > end + 1)
        end = endOfWord(source, end + 1);
    return end;
}

// Whether it stands there as a name, and not in another one.
bool isNameAt(std::string_view source, std::size_t at, std::string_view name)
{
    const std::size_t end = at + name.size();
    return endOfName(source, at) == end && NameBefore(source.substr(0, end)) == name;
}

// All places where it does.
std::vector<std::size_t> placesOf(std::string_view name, std::string_view source)
{
    std::vector<std::size_t> places;
    for (std::size_t at = source.find(name); at != source.npos; at = source.find(name, at + 1))
        if (isNameAt(source, at, name))
            places.push_back(at);
    return places;
}

bool beginsLine(std::string_view source, std::size_t at)
{
    const std::string_view before = WithoutBlanksBehind(source.substr(0, at));
    if (before.empty() || before.ends_with(';') || before.ends_with('\n'))
        return true;
    const std::string_view first = WithoutBlanksBehind(before.substr(0, before.size() - 1));
    const std::size_t start = startOfName(source, first.size()); // of y in y = f(x) = x^2
    return before.ends_with('=') && start < first.size() && beginsLine(source, start);
}

bool areNames(std::string_view source)
{
    return std::ranges::all_of(source,
                               [](char c) { return isInName(c) || (c & 0x80) || std::strchr(", {}-", c); });
}

bool beginsWithEqualSign(std::string_view source)
{
    return source.starts_with('=') && !source.starts_with("==");
}

// f(x) = …, f({x, y}) = …, f(-1) = … and f(x, y) := … at the beginning of a line.
bool definesFunction(std::string_view source, std::size_t name, std::size_t bracket)
{
    const std::size_t close = source[bracket] == '('   ? source.find(')', bracket)
                              : source[bracket] == '[' ? source.find(']', bracket)
                                                       : source.npos;
    if (close == source.npos || !beginsLine(source, name))
        return false;
    const std::string_view rest = WithoutBlanksBefore(source.substr(close + 1));
    return areNames(source.substr(bracket + 1, close - bracket - 1)) &&
           (rest.starts_with(":=") || beginsWithEqualSign(rest));
}

// sin, g, g' and #^2 &.
bool isNameOfFunction(std::string_view given)
{
    given = WithoutBlanksBehind(WithoutBlanksBefore(given));
    const bool isDerived = given.ends_with('\'');
    given = given.substr(0, given.find_last_not_of(" '") + 1);
    if (given.empty() || endOfName(given, 0) < given.size())
        return given.ends_with('&');
    Kernel& kernel = Kernel::running();
    const ExprRef symbol = SymbolOfInput(UnicodeToLinkText(FromUTF8(given)), kernel.currentContext);
    return FunctionGiven(symbol.get()) ||
           (!isDerived && kernel.typedInput->makesFunction(given)); // whoever writes y' makes one of y
}

// f = sin at the beginning of a line.
bool isGivenFunction(std::string_view source, std::size_t name, std::size_t sign)
{
    if (!beginsLine(source, name) || !beginsWithEqualSign(source.substr(sign)))
        return false;
    const std::string_view rest = WithoutBlanksBefore(source.substr(sign + 1));
    const std::string_view given = WithoutBlanksBehind(rest.substr(0, rest.find_first_of(";\n")));
    return given != NameBefore(source.substr(0, sign)) && // before the bracket of mean = mean(d)
           isNameOfFunction(given);
}

// mean = … at the beginning of a line.
bool givesValue(std::string_view name, std::string_view source)
{
    return std::ranges::any_of(placesOf(name, source), [&](std::size_t at) {
        const std::size_t sign = source.find_first_not_of(' ', at + name.size());
        return sign != source.npos && beginsLine(source, at) && beginsWithEqualSign(source.substr(sign)) &&
               !isGivenFunction(source, at, sign);
    });
}

// 1 for a bracket that opens, -1 for one that closes.
int depthBy(char sign)
{
    constexpr std::string_view opening = "([{", closing = ")]}";
    return int(opening.find(sign) != opening.npos) - int(closing.find(sign) != closing.npos);
}

// What stands behind an open bracket, as far as the text goes.
std::string_view insideOpenBracket(std::string_view source)
{
    std::size_t end = 0;
    for (int depth = 1; end < source.size(); ++end) {
        depth += depthBy(source[end]);
        if (depth == 0)
            break;
    }
    return source.substr(0, end);
}

// What stands between the commas there that are in no other bracket.
std::vector<std::string_view> argumentsIn(std::string_view inside)
{
    std::vector<std::string_view> arguments;
    std::size_t start = 0;
    int depth = 0;
    for (std::size_t at = 0; at < inside.size(); ++at) {
        depth += depthBy(inside[at]);
        if (depth == 0 && inside[at] == ',') {
            arguments.push_back(inside.substr(start, at - start));
            start = at + 1;
        }
    }
    arguments.push_back(inside.substr(start));
    return arguments;
}

// What ends a text as the beginning of a calculation, behind those that are complete. Steps in brackets are
// parts of one.
std::size_t startOfLast(std::string_view source)
{
    std::size_t start = 0;
    int depth = 0;
    for (std::size_t at = 0; at < source.size(); ++at) {
        depth += depthBy(source[at]);
        if (depth <= 0 && (source[at] == ';' || source[at] == '\n'))
            start = at + 1;
    }
    return start;
}

bool gaveValue(std::string_view name, std::string_view before)
{
    return givesValue(name, before.substr(0, startOfLast(before)));
}

bool isGivingValue(std::string_view name, std::string_view before)
{
    return givesValue(name, before.substr(startOfLast(before)));
}

// In f(N) = N (N - 1) and f[N_] := N (N - 1) it stands for what f is given.
bool isParameter(std::string_view name, std::string_view before)
{
    const std::string_view last = before.substr(startOfLast(before));
    const std::size_t start = last.find_first_not_of(' '), bracket = last.find_first_of("([", start);
    if (bracket == last.npos || !definesFunction(last, start, bracket))
        return false;
    return !placesOf(name, insideOpenBracket(last.substr(bracket + 1))).empty();
}

// Among what dsolve(…, y(x), x) and dsolve(…, {y, z}, x) look for.
bool isSought(std::string_view name, std::string_view source)
{
    for (std::size_t at = source.find("olve"); at != source.npos; at = source.find("olve", at + 1)) {
        const std::size_t bracket = source.find_first_of("([", at);
        const std::string_view function = NameBefore(source.substr(0, bracket));
        if (bracket == source.npos || function.empty() || FunctionMeantBy(function) != "DSolve")
            continue;
        const std::vector<std::string_view> arguments =
            argumentsIn(insideOpenBracket(source.substr(bracket + 1)));
        const std::string_view sought = arguments.size() > 1 ? WithoutBlanksBefore(arguments[1]) : "";
        for (std::string_view each :
             sought.starts_with('{') ? argumentsIn(insideOpenBracket(sought.substr(1))) : std::vector{sought})
            if (each = WithoutBlanksBefore(each); each.starts_with(name) && isNameAt(each, 0, name))
                return true;
    }
    return false;
}

// Earlier results that the text goes on with: y[t] = … after sol = dsolve(y' = y, y, t), for y(t) /. sol and
// y(t) /. %.
std::vector<ExprRef> resultsIn(std::string_view source)
{
    Kernel& kernel = Kernel::running();
    std::vector<ExprRef> results;
    for (std::size_t at = source.find('%'), end; at != source.npos; at = source.find('%', end)) {
        end = std::min(source.find_first_not_of('%', at), source.size());
        int number = -int(end - at);
        std::from_chars(source.data() + end, source.data() + source.size(), number);
        results.push_back(kernel.findOutput(number));
    }
    for (std::size_t end = source.size(); end > 0; --end) {
        const std::size_t start = startOfName(source, end);
        if (start == end)
            continue;
        const SymbolValues::Value value =
            kernel.values.get(SymbolOfInput(source.substr(start, end - start), kernel.currentContext).get());
        if (!value.isData && !value.isFunction())
            results.push_back(value.expression);
        end = start + 1;
    }
    std::erase(results, nullptr);
    return results;
}

// As y is in dy/dt and dy(t)/dt, unless it is the name of a formula.
bool isDerived(std::string_view name, std::string_view source)
{
    const std::string differential = 'd' + std::string(name);
    return std::ranges::any_of(placesOf(differential, source), [&](std::size_t at) {
        std::string_view rest = WithoutBlanksBefore(source.substr(at + differential.size()));
        if (rest.starts_with('(') && rest.find(')') != rest.npos)
            rest = WithoutBlanksBefore(rest.substr(rest.find(')') + 1));
        return rest.starts_with('/') && WithoutBlanksBefore(rest.substr(1)).starts_with('d');
    });
}

// As f is in table(f(1), {f, {sin, cos}}).
bool goesThroughFunctions(std::string_view source, std::size_t sign)
{
    const std::string_view list = source[sign] == ',' ? WithoutBlanksBefore(source.substr(sign + 1)) : "";
    return list.starts_with('{') &&
           std::ranges::all_of(argumentsIn(insideOpenBracket(list.substr(1))), isNameOfFunction);
}

// Whoever writes y' or dy/dt, or looks for y by dsolve, says that y is a function, and whoever writes f[x_]
// or f(x) = … makes one.
bool isMadeFunction(std::string_view name, std::string_view source)
{
    const auto isMadeAt = [&](std::size_t at) {
        const std::size_t next = source.find_first_not_of(' ', at + name.size());
        return next != source.npos &&
               (source[next] == '\'' || definesFunction(source, at, next) ||
                isGivenFunction(source, at, next) || goesThroughFunctions(source, next));
    };
    return std::ranges::any_of(placesOf(name, source), isMadeAt) || isSought(name, source);
}

// The π of π_1 has a name, and others belong to the context of their notebook.
ExprRef symbolRead(ExprObject const* part)
{
    return part->isSymbol() ? SymbolOfInput(NameOfSign(part->text()), Kernel::running().currentContext)
                            : ExprRef(part);
}

// Of sin², and of ẋ and f₁ where somebody has made functions of them.
bool isFunction(ExprObject const* operand)
{
    const ExprRef name = VariableNamed(operand);
    return operand->isCallOf(Symbol::Function) ||
           (name && Kernel::running().values.get(name.get()).isFunction());
}

// Whether the test finds the name in the text before its call, or before the boxes around that.
bool isSaid(bool (*isSaidIn)(std::string_view, std::string_view), std::string_view name,
            std::string_view before)
{
    for (auto const* row = Kernel::running().typedInput->textBefore; row; row = row->outer)
        if (isSaidIn(name, row->text))
            return true;
    return isSaidIn(name, before);
}

// Whether one of these signs stands there.
bool mayHold(std::string_view signs, std::string_view source)
{
    const std::string_view inside = insideOpenBracket(source);
    return inside.size() == source.size() || inside.find_first_of(signs) != inside.npos;
}

// As table(i + j, i, 1, 3) and {1, x + 1}.
bool isCallOrList(std::string_view inside)
{
    inside = inside.substr(0, inside.find_last_not_of(' ') + 1);
    const std::size_t open = std::min(inside.find_first_of("([{"), inside.size());
    const std::size_t length = inside.substr(0, open).find_last_not_of(' ') + 1; // of the name
    if (open == inside.size() || startOfName(inside, length) > 0 || (length == 0) != (inside[open] == '{'))
        return false;
    int depth = 0;
    std::size_t end = open;
    do
        depth += (std::string_view("([{").find(inside[end]) != std::string_view::npos) -
                 (std::string_view(")]}").find(inside[end]) != std::string_view::npos);
    while (depth > 0 && ++end < inside.size());
    return end + 1 == inside.size();
}

// As that of a.b, but not of 1.5.
bool hasPointOfProduct(std::string_view inside)
{
    for (std::size_t at = inside.find('.'); at != inside.npos; at = inside.find('.', at + 1))
        if (const std::size_t next = inside.find_first_not_of(' ', at + 1);
            next != inside.npos && std::strchr("0123456789", inside[next]) == nullptr)
            return true;
    return false;
}

// Whether a product would need no bracket here, or only one for a minus, so that a call may be meant: f(x/2),
// f(-2), f(2)^2 and f({1, x + 1}), but not p (a + b), b (a.b), p (a/b)^2 and n (-1)^k, whose sign hangs on k.
bool isNeedless(std::string_view source)
{
    // Blanks stand between the tokens of boxes.
    const std::size_t start = std::min(source.size(), source.find_first_not_of(" -"));
    const bool hasSign = source.find('-') < start;
    source.remove_prefix(start);
    std::string_view inside = insideOpenBracket(source);
    if ((mayHold("+-", source) || hasPointOfProduct(inside)) && !isCallOrList(inside))
        return false;
    const std::string_view behind =
        WithoutBlanksBefore(source.substr(std::min(inside.size() + 1, source.size())));
    const bool isRaised = behind.starts_with('^') || behind.starts_with(RaisingSign);
    const bool isNumber = behind.find_first_not_of("^ ") == behind.find_first_of("0123456789");
    inside = WithoutBlanksBehind(inside);
    return !isRaised || ((isNumber || !hasSign) && startOfName(inside, inside.size()) == 0 &&
                         !inside.starts_with(OperandPrefix));
}

// No function is given itself: the p of p (1 - p) is a letter. But map may be given it, as in
// total(map(total, m)).
bool isGivenItself(std::string_view name, std::string_view inside)
{
    const auto isArgument = [inside](std::size_t from, std::size_t behind) {
        const std::size_t before = inside.find_last_not_of(' ', from - 1);
        return from > 0 && before != inside.npos && (inside[before] == '(' || inside[before] == ',') &&
               behind != inside.npos && (inside[behind] == ',' || inside[behind] == ')');
    };
    return std::ranges::any_of(placesOf(name, inside), [&](std::size_t at) {
        const std::size_t behind = inside.find_first_not_of(" '", at + name.size()); // f(f'(2)) calls it
        const bool isCalled = behind != inside.npos && (inside[behind] == '(' || inside[behind] == '[');
        return !isCalled && !isArgument(at, behind);
    });
}

// In df(x)/dx the bracket is no factor.
bool isDifferential(std::string_view name)
{
    if (name.size() < 2 || name[0] != 'd')
        return false;
    Kernel& kernel = Kernel::running();
    const std::string symbol = UnicodeToLinkText(FromUTF8(name)), function = symbol.substr(1);
    return !kernel.values.get(SymbolOfInput(symbol, kernel.currentContext).get()).expression &&
           (FunctionMeantBy(function) == function || kernel.typedInput->makesFunction(name.substr(1)));
}

std::string functionCalled(std::string_view source, std::size_t bracket, std::string_view name,
                           std::span<ExprRef const> operands)
{
    if (name.empty())
        return {};
    TypedInput& input = *Kernel::running().typedInput;
    if (const ExprRef operand = OperandNamed(name, operands)) {
        // Boxes have their names in this text alone.
        const bool isCalled =
            isFunction(operand.get()) || isMadeFunction(name, source) || input.makesFunction(name);
        return isCalled ? std::string(name) : std::string();
    }
    const std::string_view before = source.substr(0, bracket),
                           inside = insideOpenBracket(source.substr(bracket + 1));
    const std::string symbol = UnicodeToLinkText(FromUTF8(name)), function = FunctionMeantBy(symbol);
    if (input.givenFunctions.contains(symbol) && IsParameter(name, before))
        return std::string(name);
    if (NameInBooks(function).empty() && isGivenItself(name, inside)) // sin(1 - sin^2(x)) is one
        return {};
    if (IsParameter(name, before))
        return input.makesFunction(name) || argumentsIn(inside).size() > 1 ? std::string(name)
                                                                           : std::string();
    if (std::string own = input.ownFunction(name); !own.empty())
        return own;
    if (function.empty())
        return input.makesFunction(name) || isDifferential(name) ? std::string(name) : std::string();
    const bool lacksSecond = (name == "D" || function == "Beta") &&
                             !mayHold(",", source.substr(bracket + 1)) &&
                             !input.makesFunction(name); // D (1 + g) and beta (1 - s)
    const bool isLetter = lacksSecond || input.lettersAlone.contains(name);
    if (isLetter || isSaid(gaveValue, name, before)) // gamma = 10; gamma(1 + n)
        return {};
    // After mean = mean(d) the name would be a factor, and the same input another product each time.
    const int place = int(FromUTF8(before.substr(0, before.rfind(name))).size());
    if (isSaid(isGivingValue, name, before))
        throw SyntaxFault{place, TextOnNameInUse(symbol)};
    // The ln(2,5) of books is ln(2.5), while Log[2, 5] and log(2, 5) have a base, and ArcTan[x, y] is an
    // angle.
    if (!NameInBooks(function).empty() && function != symbol && InSmallLetters(symbol) != "log" &&
        argumentsIn(inside).size() > 1)
        throw SyntaxFault{place, Told("This is written {1}.", {std::string(NameInBooks(function)) + "(x)"}) +
                                     ' ' + Told("A number has a point: 3.5.")};
    return function == symbol ? std::string(name) : function;
}

// What stands behind the variable in a range: {x, 0, 1}, {x, 5}. What goes through its values one by one
// takes each of {x, 5}, {x, 0, 1} and {x, 0, 1, 0.1}.
struct RangedFunction
{
    std::string_view name;
    std::size_t values;
    bool isIterator = false;
};
constexpr RangedFunction rangedFunctions[] = {
    {"Do", 2, true},   {"FindRoot", 1},   {"Integrate", 2},        {"Limit", 1},         {"LogLinearPlot", 2},
    {"LogLogPlot", 2}, {"LogPlot", 2},    {"Manipulate", 2, true}, {"Maximize", 2},      {"Minimize", 2},
    {"NIntegrate", 2}, {"Plot", 2},       {"Plot3D", 2},           {"Product", 2, true}, {"Series", 2},
    {"Sum", 2, true},  {"Table", 2, true}};

}

bool TypedInput::makesFunction(std::string_view name)
{
    const auto [function, isNew] = functions.try_emplace(std::string(name));
    if (!isNew)
        return function->second;
    if (!results)
        results = resultsIn(text);
    const ExprRef symbol = SymbolOfInput(UnicodeToLinkText(FromUTF8(name)), Kernel::running().currentContext);
    const auto calls = [&symbol](ExprRef const& result) { return IsCalledIn(result.get(), symbol); };
    SymbolValues const& values = Kernel::running().values;
    const bool isFormula = bool(values.get(symbol.get()).expression);
    return function->second = isMadeFunction(name, text) || (isDerived(name, text) && !isFormula) ||
                              (!isFormula && values.hasStarts(symbol.get())) ||
                              std::ranges::any_of(*results, calls);
}

// As v stands in sqrt(1 - v^2) and in v_1.
static bool holdsLetter(std::string_view letter, std::string_view source)
{
    letter = WithoutBlanksBehind(WithoutBlanksBefore(letter));
    for (std::size_t at = source.find(letter); at != source.npos; at = source.find(letter, at + 1))
        if (endOfWord(source, at) == at + letter.size() && startOfName(source, at) == at)
            return !letter.empty();
    return false;
}

// In sin(x) = 1/2, sqrt(x) = x - 2 and det(A) = 5 nobody says what the function is. A letter is always the
// user's.
bool TypedInput::definesOwn(std::string_view name) const
{
    const bool isOfEquations = StandsInEquations(FunctionOfSystem(name));
    return std::ranges::any_of(placesOf(name, text), [&](std::size_t at) {
        const std::size_t bracket = text.find('(', at);
        if (bracket == text.npos || text.find_first_not_of(' ', at + name.size()) != bracket ||
            !definesFunction(text, at, bracket))
            return false;
        const std::string_view inside = insideOpenBracket(std::string_view(text).substr(bracket + 1)),
                               rest = std::string_view(text).substr(bracket + 1 + inside.size()),
                               body = rest.substr(0, rest.find_first_of(";\n"));
        const auto isIn = [body](std::string_view letter) { return holdsLetter(letter, body); };
        return FromUTF8(name).size() == 1 ||
               (!isOfEquations && std::ranges::any_of(argumentsIn(inside), isIn));
    });
}

std::string TypedInput::ownFunction(std::string_view name) const
{
    const std::string symbol = NameOfSign(UnicodeToLinkText(FromUTF8(name)));
    if (FunctionOfSystem(symbol).empty() && !IsConstant(symbol))
        return {};
    const ExprRef meant = SymbolOfInput(symbol, Kernel::running().currentContext),
                  own = IsSystemName(symbol) ? OwnFunctionBeside(meant.get()) : meant;
    SymbolValues const& values = Kernel::running().values;
    const bool isThere = values.get(own.get()).isFunction() || values.hasStarts(own.get());
    return isThere || definesOwn(name) ? own->text() : std::string();
}

bool IsParameter(std::string_view name, std::string_view before)
{
    return isSaid(isParameter, name, before);
}

bool IsCalledIn(ExprObject const* part, ExprRef const& function)
{
    if (!part->isCall())
        return false;
    const auto calls = [&function](ExprRef const& inner) { return IsCalledIn(inner.get(), function); };
    const bool isDerivative = part->head()->hasHead("Derivative") && ExprRef(part->part(1)) == function;
    return isDerivative || ExprRef(part->head()) == function || IsCalledIn(part->head(), function) ||
           std::ranges::any_of(ArgumentsOf(part), calls);
}

ExprRef FunctionGiven(ExprObject const* argument)
{
    const std::string_view name = argument->isSymbol() ? argument->text() : "";
    if (name.size() > 1 && !IsAlsoLetter(name)) // D is a letter
        if (const std::string function = FunctionMeantBy(name); !function.empty())
            return MakeSymbolExpr(function);
    if (argument->isCall() && argument->head()->hasHead("Derivative")) {
        const ExprRef function = FunctionGiven(argument->part(1));
        return function ? FunctionDerived(MakeFunctionExpr(argument->head(), function).get()) : nullptr;
    }
    return isFunction(argument) ? ExprRef(argument) : nullptr;
}

ExprRef AsGiven(ExprObject const* argument)
{
    const ExprRef function = FunctionGiven(argument);
    return function ? function : ExprRef(argument);
}

// In v.A^-1.v the second point multiplies as the first one does, and ends no number.
static bool isPointOfProduct(std::string_view source, std::size_t at)
{
    const std::size_t next = source.find_first_not_of(' ', at + 1),
                      beforeDigits = source.substr(0, at).find_last_not_of("0123456789"),
                      power = source.find_last_not_of(" -", beforeDigits);
    return source[at] == '.' && next != source.npos && beforeDigits != source.npos && beforeDigits + 1 < at &&
           power != source.npos && source[power] == '^' &&
           (std::isalpha(static_cast<unsigned char>(source[next])) || (source[next] & 0x80) ||
            source[next] == '{' || source[next] == '(');
}

std::string WithIndices(std::string_view source)
{
    std::string result;
    for (std::size_t at = 0, end = 0; at < source.size(); at = end) {
        end = std::max(BehindText(source, at), at + 1);
        const std::string_view name =
            source[at] == '_' ? NameBefore(source.substr(0, at)) : std::string_view();
        if (!name.empty() && result.ends_with(name) && endOfName(source, at + 1) > at + 1) {
            end = endOfName(source, at + 1);
            std::string indices(source.substr(at, end - at));
            std::ranges::replace(indices, '_', ',');
            result.insert(result.size() - name.size(), "Subscript[");
            result += indices + ']';
        } else if (!name.empty() && result.ends_with(name) && source.substr(at + 1).starts_with('(')) {
            const std::string_view index = insideOpenBracket(source.substr(at + 2)); // of x_(k+1)
            end = at + 2 + index.size() + 1;
            result.insert(result.size() - name.size(), "Subscript[");
            result += ',' + WithIndices(index) + (end > source.size() ? "" : "]");
        } else if (isPointOfProduct(source, at)) {
            result += " * DotOperator * ";
        } else {
            result += source.substr(at, end - at);
        }
    }
    return result;
}

std::string WithRoots(std::string_view source)
{
    constexpr std::string_view sign = "\u221A";
    const auto skip = [source](std::string_view signs, std::size_t start) {
        return std::min(source.find_first_not_of(signs, start), source.size());
    };
    std::string result;
    for (std::size_t at = 0, next = 0; at < source.size(); at = next) {
        next = std::max(BehindText(source, at), at + 1);
        const std::size_t start = source.substr(at).starts_with(sign) ? skip(" ", at + sign.size()) : at;
        const std::size_t endOfNumber = skip("0123456789.", start);
        const std::size_t end = endOfNumber > start ? endOfNumber : endOfName(source, start);
        const std::size_t behind = skip(" ", end);
        const std::string_view others =
            endOfNumber > start ? "^!" : "^!'([_"; // √x^2, √n! and √f(x) can mean two things
        const bool isAlone = behind == source.size() || others.find(source[behind]) == others.npos ||
                             source.substr(behind).starts_with("!=");
        if (start > at && end == start && source.substr(start).starts_with('(')) {
            result += " Sqrt";
            next = start;
        } else if (start > at && end > start && isAlone) {
            result += " Sqrt[" + std::string(source.substr(start, end - start)) + ']';
            next = end;
        } else {
            result += source.substr(at, next - at);
        }
    }
    return result;
}

// Where the exponent begins that ends a text as in sin^2, sin^-1 and cos^(n+1); npos where there is none.
static std::size_t findExponent(std::string_view source)
{
    const auto skipBlanks = [source](std::size_t end) {
        return WithoutBlanksBehind(source.substr(0, end)).size();
    };
    const std::size_t end = skipBlanks(source.size());
    std::size_t start = end;
    if (end > 0 && source[end - 1] == ')') {
        int depth = 0;
        do {
            --start;
            depth += (source[start] == ')') - (source[start] == '(');
        } while (depth > 0 && start > 0);
    } else {
        start = startOfName(source, end);
    }
    if (start == end || !FunctionMeantBy(source.substr(start, end - start)).empty())
        return source.npos;
    std::size_t before = skipBlanks(start);
    if (before > 0 && source[before - 1] == '-') {
        start = before - 1;
        before = skipBlanks(start);
    }
    return before > 0 && source[before - 1] == '^' ? start : source.npos;
}

// Takes the exponent from a text that ends as sin^2 does, since it belongs to the value of the call. Empty
// where there is none.
static std::string takePower(std::string& source)
{
    const std::size_t exponent = findExponent(source);
    if (exponent == source.npos)
        return {};
    const std::size_t sign = source.rfind('^', exponent);
    const std::string_view name = NameBefore(std::string_view(source).substr(0, sign));
    if (name.empty() || NameInBooks(FunctionMeantBy(name)).empty())
        return {};
    std::string power = source.substr(exponent);
    source.resize(sign);
    return power;
}

// Takes the base from a text that ends as log_2 does. Empty where there is none.
static std::string takeBase(std::string& source)
{
    const std::string name(source.ends_with('\'') ? "" : NameBefore(source));
    const std::size_t index = name.find('_');
    if (index == name.npos || FunctionMeantBy(name.substr(0, index)) != "Log")
        return {};
    source.resize(source.rfind(name) + index);
    return name.substr(index + 1);
}

static bool isMinusOne(std::string power)
{
    std::erase_if(power, [](char c) { return c == ' ' || c == '(' || c == ')'; });
    return power == "-1";
}

// The operand to which a bracket that ends there is raised; empty where there is none.
static std::string_view exponentBehind(std::string_view source, std::size_t bracketEnd)
{
    const std::string_view behind = WithoutBlanksBefore(source.substr(bracketEnd));
    if (!behind.starts_with(RaisingSign))
        return {};
    const std::string_view exponent = WithoutBlanksBefore(behind.substr(RaisingSign.size()));
    return exponent.substr(0, exponent.find(' '));
}

std::size_t BehindText(std::string_view source, std::size_t at)
{
    const bool isString = source[at] == '"';
    if (!isString && !source.substr(at).starts_with("(*"))
        return at;
    const std::string_view end = isString ? "\"" : "*)";
    for (at += end.size(); at < source.size() && !source.substr(at).starts_with(end); ++at)
        at += isString && source[at] == '\\';
    return std::min(at + end.size(), source.size());
}

std::string_view WithoutBlanksBefore(std::string_view text)
{
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

std::string_view WithoutBlanksBehind(std::string_view text)
{
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string_view NameBefore(std::string_view source)
{
    source = source.substr(0, source.find_last_not_of(" '") + 1);
    std::size_t start = startOfName(source, source.size());
    for (std::size_t end = 0; (end = endOfName(source, start)) > start; start = end)
        if (end == source.size() && !std::isdigit(static_cast<unsigned char>(source[start])))
            return source.substr(start);
    return {};
}

ExprRef OperandNamed(std::string_view name, std::span<ExprRef const> operands)
{
    if (name.find('_') != name.npos) {
        const ExprRef indexed = ParseStringToExpr(WithIndices(name));
        return indexed ? ExprMapParts(indexed.get(), symbolRead) : nullptr;
    }
    std::size_t index = operands.size();
    if (name.starts_with(OperandPrefix))
        std::from_chars(name.data() + OperandPrefix.size(), name.data() + name.size(), index);
    return index < operands.size() ? operands[index] : nullptr;
}

std::string NameAsTyped(std::string_view name, std::span<ExprRef const> operands)
{
    const ExprRef operand = OperandNamed(name, operands);
    return operand ? NameAsTyped(operand.get()) : UnicodeToLinkText(FromUTF8(name));
}

// Behind an open bracket. Neither of x == 2, x <= 2, x := 2 and x =. has one.
static bool isSingleSign(std::string_view source, std::size_t at)
{
    constexpr std::string_view before = "=<>!:+-*/^", behind = "=.!";
    return source[at] == '=' && before.find(source[at - 1]) == before.npos &&
           (at + 1 == source.size() || behind.find(source[at + 1]) == behind.npos);
}

// f(x = 2) is f(2), and gives x no value: x goes, where nothing else stands before the sign.
static bool dropNameGiven(std::string& before)
{
    const std::string_view name = NameBefore(before);
    const std::size_t start = name.empty() ? 0 : std::size_t(name.data() - before.data());
    const std::size_t last = start == 0 ? before.npos : before.find_last_not_of(' ', start - 1);
    if (last == before.npos || (before[last] != '[' && before[last] != ','))
        return false;
    std::fill(before.begin() + std::ptrdiff_t(start), before.end(), ' ');
    return true;
}

// As that of line = (y = 2 x), and not that of the steps in f(x) = (s = 2 x; s + 1).
static bool holdsEquation(std::string_view source, std::size_t bracket)
{
    const std::string_view before = WithoutBlanksBehind(source.substr(0, bracket)),
                           inside = insideOpenBracket(source.substr(bracket + 1));
    if (before.empty() || !isSingleSign(source, before.size() - 1) || inside.find(';') != inside.npos)
        return false;
    for (std::size_t at = inside.find('='); at != inside.npos; at = inside.find('=', at + 1))
        if (isSingleSign(inside, at))
            return true;
    return false;
}

// The 2 in a bracket right here: nobody would give a factor one.
static std::string_view numberInBrackets(std::string_view source)
{
    source = WithoutBlanksBefore(source);
    if (!source.starts_with('('))
        return {};
    const std::string_view inside =
        WithoutBlanksBefore(WithoutBlanksBehind(insideOpenBracket(source.substr(1))));
    return inside.find_first_not_of("0123456789.") == inside.npos ? inside : "";
}

std::string WithSquareBrackets(std::string_view source, std::span<ExprRef const> operands)
{
    std::string result;
    struct Bracket
    {
        bool isCall;
        bool takesValues;
        std::size_t start; // in the result, with the name of a call
        std::string power; // behind it
    };
    std::vector<Bracket> open;
    std::size_t endOfPatterns = 0;
    for (std::size_t at = 0; at < source.size(); ++at) {
        if (const std::size_t behind = BehindText(source, at); behind > at) {
            result += source.substr(at, behind - at);
            at = behind - 1;
            continue;
        }
        char sign = source[at];
        const std::size_t endOfWord = sign == '[' ? WithoutBlanksBehind(source.substr(0, at)).size() : 0;
        if (sign == '[' && definesFunction(source, startOfName(source, endOfWord), at))
            endOfPatterns = source.find(']', at);
        if (sign == '_' && at < endOfPatterns && std::isupper(static_cast<unsigned char>(source[at + 1]))) {
            result += "_ "; // no index: in f[x_Integer] := … it stands for what f is given
            continue;
        }
        if (sign == '*')
            Kernel::running().writtenFactors.emplace(NameBefore(source.substr(0, at)));
        if (sign == '(') {
            std::string power = takePower(result);
            const std::string base = takeBase(result);
            const std::string_view before =
                power.empty() && base.empty() ? source.substr(0, at) : std::string_view(result);
            const std::string name(NameBefore(before));
            std::string function = functionCalled(source, at, name, operands);
            if (const std::string inverse = isMinusOne(power) ? InverseInBooks(function) : std::string();
                !inverse.empty()) {
                function = inverse;
                power.clear();
            }
            const std::size_t start = function.empty() ? result.size() : result.rfind(name);
            if (!function.empty()) {
                result.replace(start, name.size(), function);
                Kernel::running().namesLog |=
                    InSmallLetters(name) == "log" &&
                    argumentsIn(insideOpenBracket(source.substr(at + 1))).size() == 1;
            } else if (holdsEquation(source, at))
                result += function = EquationInBrackets;
            else if (const std::string typed = NameAsTyped(name, operands);
                     !typed.empty() && !Kernel::running().typedInput->lettersAlone.contains(name))
                Kernel::running().writtenCalls[typed] |= isNeedless(source.substr(at + 1));
            const bool takesValues = !function.empty() && function != EquationInBrackets &&
                                     (!IsKnownFunction(function) || TakesValues(function));
            open.push_back({!function.empty(), takesValues, start, std::move(power)});
            sign = open.back().isCall ? '[' : '(';
            if (open.back().isCall && at + 1 < source.size() && source[at + 1] == '[')
                result += "[ "; // two of them would take a part
            else
                result += sign;
            if (!base.empty())
                result += base + ',';
            continue;
        } else if (sign == ')' && !open.empty()) {
            const Bracket bracket = std::move(open.back());
            open.pop_back();
            result += bracket.isCall ? ']' : ')';
            if (const std::string_view factor = numberInBrackets(source.substr(at + 1));
                bracket.isCall && !factor.empty())
                Kernel::running().factorBehindCall = factor;
            const std::string_view exponent = exponentBehind(source, at + 1);
            for (const std::string_view power : {std::string_view(bracket.power), exponent})
                if (!power.empty()) { // in brackets: more may follow, as in sin^2(x)^3
                    result.insert(bracket.start, "(");
                    result += '^' + std::string(power) + ')';
                }
            if (!exponent.empty())
                at = std::size_t(exponent.data() + exponent.size() - source.data()) - 1;
            continue;
        }
        if (!open.empty() && open.back().takesValues && isSingleSign(source, at) && dropNameGiven(result))
            sign = ' ';
        result += sign;
    }
    return result;
}

static bool isOneLetter(std::string_view word)
{
    return FromUTF8(word).size() == 1 && !std::isdigit(static_cast<unsigned char>(word[0]));
}

// Behind ∫: the sign, or the d of a name such as dx. Pasted formulas have a d and an x.
static std::pair<std::size_t, std::size_t> findDifferential(std::string_view integrand)
{
    if (const std::size_t sign = integrand.find(DifferentialSign); sign != integrand.npos)
        return {sign, DifferentialSign.size()};
    std::size_t apart = integrand.npos;
    for (std::size_t at = integrand.find('d'); at != integrand.npos; at = integrand.find('d', at + 1)) {
        const std::string_view name = integrand.substr(at, endOfName(integrand, at) - at),
                               letter = integrand.substr(at + 1, endOfWord(integrand, at) - at - 1);
        const std::size_t next = std::min(integrand.find_first_not_of(' ', at + 1), integrand.size());
        if (!isNameAt(integrand, at, name))
            continue;
        if (isOneLetter(letter))
            return {at, 1};
        if (apart == integrand.npos && name == "d" &&
            isOneLetter(integrand.substr(next, endOfWord(integrand, next) - next)))
            apart = at;
    }
    return {apart, int(apart != integrand.npos)};
}

// No sign in a text or comment is part of the formula.
static std::string withBlankTexts(std::string_view source)
{
    std::string result(source);
    for (std::size_t at = 0, end = 0; at < source.size(); at = std::max(end, at + 1)) {
        end = BehindText(source, at);
        std::fill(result.begin() + std::ptrdiff_t(at), result.begin() + std::ptrdiff_t(end), ' ');
    }
    return result;
}

bool IsInIntegral(std::string_view source)
{
    const std::size_t sign = source.rfind(IntegralSign);
    return sign != source.npos && findDifferential(source.substr(sign)).first == source.npos;
}

std::string WithIntegralCalls(std::string_view source)
{
    const std::string signs = withBlankTexts(source);
    const std::size_t sign = signs.rfind(IntegralSign); // the innermost one
    if (sign == source.npos)
        return std::string(source);
    std::string_view rest = source.substr(sign + IntegralSign.size());
    const auto [end, length] = findDifferential(std::string_view(signs).substr(sign + IntegralSign.size()));
    if (end == rest.npos)
        return std::string(source);
    std::string_view integrand = rest.substr(0, end);
    std::string limits;
    if (const std::size_t brace = integrand.find_first_not_of(' ');
        brace != integrand.npos && integrand[brace] == '{') {
        const std::size_t close = integrand.find('}', brace);
        if (close == integrand.npos)
            return std::string(source);
        limits = integrand.substr(brace + 1, close - brace - 1);
        integrand.remove_prefix(close + 1);
    }
    rest = WithoutBlanksBefore(rest.substr(end + length));
    const std::size_t nameLength = endOfName(rest, 0);
    const std::string variable(rest.substr(0, nameLength));
    const std::string range = limits.empty() ? variable : "{" + variable + "," + limits + "}";
    const bool isNothing = WithoutBlanksBefore(integrand).empty();
    rest.remove_prefix(nameLength);
    const std::string_view next = WithoutBlanksBefore(rest);
    const bool isLast = next.empty() || next.starts_with(')');
    return WithIntegralCalls(
        std::string(source.substr(0, sign)) + ' ' + (isLast ? "Integrate" : IntegralBeforeMore) + '[' +
        (isNothing ? "1" : std::string(integrand)) + "," + range + "] " + std::string(rest));
}

ExprRef WithRanges(ExprRef call)
{
    auto const* const ranged =
        call->head()->isSymbol() ? std::ranges::find(rangedFunctions, std::string_view(call->head()->text()),
                                                     &RangedFunction::name)
                                 : std::end(rangedFunctions);
    if (ranged == std::end(rangedFunctions) || call->length() < 3)
        return call;
    std::vector<ExprRef> given = ArgumentsOf(call.get());
    const auto options =
        std::ranges::find_if(given.begin() + 1, given.end(), &ExprObject::isRule, &ExprRef::get);
    const auto count = options - given.begin() - 1;
    const bool isOneRange = ranged->isIterator && (count == 2 || count == 4);
    std::vector<ExprRef> arguments = {given.front()};
    for (auto range = given.begin() + 1, next = range; range != options; range = next) {
        const bool isList = ranged->isIterator && range + 1 != options && range[1]->isList();
        const auto size = isList       ? 2 // as in sum(1/d, d, {1, 2, 4})
                          : isOneRange ? count
                                       : std::ptrdiff_t(ranged->values) + 1;
        if (options - range < size || !IsName(range->get()))
            return call;
        next = range + size;
        if (!isList && std::any_of(range + 1, next, [](ExprRef const& part) { return part->isList(); }))
            return call;
        arguments.push_back(MakeListExpr(std::span(range, next)));
    }
    arguments.insert(arguments.end(), options, given.end());
    return MakeFunctionExpr(call->head(), std::span(arguments));
}
