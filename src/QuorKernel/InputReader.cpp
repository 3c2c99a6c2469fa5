#include "QuorKernel/InputReader.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/Text/OperatorTables.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/MathNotation.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolNames.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <span>

namespace {

constexpr std::string_view shortNameMark = "\uF764";
constexpr char16_t emptyPlaces[] = {PlaceholderCharacter, SelectedPlaceholderCharacter, 0};

// Heads that the reader makes of operators this kernel has no meaning for.
struct ForeignHead
{
    char const* head;
    char const* token;
};
constexpr ForeignHead foreignHeads[] = {
    {"Pattern", "_"},
    {"Blank", "_"},
    {"BlankSequence", "__"},
    {"Optional", ":"},
    {"BlankNullSequence", "___"},
};

int characterCount(std::string_view utf8)
{
    return int(std::ranges::count_if(utf8, [](char c) { return (c & 0xC0) != 0x80; }));
}

// In characters, the first place where this stands as an operator.
int positionOf(std::string_view what, std::string_view source)
{
    std::size_t at = 0;
    while (at < source.size() && !source.substr(at).starts_with(what)) {
        const std::size_t behind = BehindText(source, at);
        at = behind > at ? behind : at + 1;
    }
    return characterCount(source.substr(0, at));
}

// The same place in the text as it was typed. The reader of text gets Subscript[x,1] for x_1, which is
// longer.
int placeAsWritten(std::string_view written, int place)
{
    const auto ends = std::views::iota(std::size_t(0), written.size());
    const auto end = std::ranges::partition_point(
        ends, [&](std::size_t size) { return characterCount(WithIndices(written.substr(0, size))) < place; });
    return characterCount(written.substr(0, std::size_t(end - ends.begin())));
}

// Signs of books and other programs that mean nothing here, and what to write instead.
struct OtherSign
{
    std::string_view sign;
    Sentence wayOn;
};
constexpr OtherSign otherSigns[] = {
    // Products of matrices, factorials, integrals and derivatives.
    {".", WayToAlgebraSystem},
    {"!", WayToAlgebraSystem},
    {"'", WayToAlgebraSystem},
    {IntegralSign, WayToAlgebraSystem},
    {"\u2202", WayToAlgebraSystem},
    {"d", WayToAlgebraSystem},
    {DifferentialSign, WayToAlgebraSystem},
    {"**", "A power is written x^2."},
    {"_", "An index stands behind a name: x_1."},
    {":", "A quotient is written 16/4, and a name is given its value by =, as in a = 5."},
    {"|", "A point has braces and commas: {1, 2, 3}."},
    {"\u00B1", "A value with its error is written Around(3.2, 0.1)."},
    {"\u2207", "Its products are written grad(f, {x, y}), div(F, {x, y}) and curl(F, {x, y})."},
};

[[noreturn]] void refuse(std::string_view what, std::string_view source)
{
    const int place = placeAsWritten(source, positionOf(what, WithIndices(source))); // the _ of x_1 is none
    if (what == "\u221A")
        throw SyntaxFault{place, Told("Brackets tell how far a root goes: √(x^2).")};
    auto const* const other = std::ranges::find(otherSigns, what, &OtherSign::sign);
    const bool isOther = other != std::end(otherSigns);
    if (isOther && other->wayOn == WayToAlgebraSystem && Kernel::running().algebra.isInstalled()) {
        const std::string derivative = Told("The derivative of a sum has brackets: d(x^2 + x)/dx.") + ' ';
        throw SyntaxFault{place,
                          (what == IntegralSign ? "" : derivative) + Told("An integral ends with its dx.")};
    }
    const std::string unknown = Told("The calculator knows no \"{1}\".", {UnicodeToLinkText(FromUTF8(what))});
    throw SyntaxFault{place, isOther ? unknown + ' ' + Told(other->wayOn) : unknown};
}

// The reader of text takes operators that are characters of their own for letters. Empty without any.
std::string operatorIn(std::u16string_view name)
{
    auto const* const sign = std::ranges::find_if(
        name, [](char16_t c) { return std::ranges::binary_search(OperatorCharacterTable, c); });
    return sign == name.end() ? std::string() : ToUTF8(std::u16string_view(sign, 1));
}

struct Fraction
{
    std::string_view sign, value;
};
constexpr Fraction fractions[] = {{"¼", "1/4"}, {"½", "1/2"}, {"¾", "3/4"}, {"⅓", "1/3"}, {"⅔", "2/3"},
                                  {"⅕", "1/5"}, {"⅖", "2/5"}, {"⅗", "3/5"}, {"⅘", "4/5"}, {"⅙", "1/6"},
                                  {"⅚", "5/6"}, {"⅛", "1/8"}, {"⅜", "3/8"}, {"⅝", "5/8"}, {"⅞", "7/8"}};

// With whose sign the token begins; null without one.
Fraction const* fractionIn(std::string_view token)
{
    const auto found = std::ranges::find_if(
        fractions, [token](std::string_view sign) { return token.starts_with(sign); }, &Fraction::sign);
    return found == std::end(fractions) ? nullptr : &*found;
}

// $12 reads as a name.
bool isAmount(std::u16string_view name)
{
    return name.size() > 1 && std::u16string_view(u"$\u20AC\u00A3\u00A5").find(name[0]) != name.npos &&
           name.find_first_not_of(u"0123456789", 1) == name.npos;
}

[[noreturn]] void refuseAmount(std::string const& amount, std::string_view source)
{
    const std::size_t digits = amount.find_first_of("0123456789");
    const std::string sign = amount.substr(0, digits);
    throw SyntaxFault{positionOf(sign, source),
                      Told("{1} is taken for a name. The amount is written {2} {3}.",
                           {UnicodeToLinkText(FromUTF8(amount)), amount.substr(digits),
                            UnicodeToLinkText(FromUTF8(sign))})};
}

bool isInWord(char c)
{
    return std::isalnum(static_cast<unsigned char>(c)) || c == '$' || c == '.' || c == '`';
}

// The number that ends there, also before blanks, which boxes don't tell of. A point without digits is a
// sign, and the 1 of x_1 belongs to that name.
std::string_view numberBefore(std::string_view source)
{
    source = WithoutBlanksBehind(source);
    const std::string_view number = source.substr(source.find_last_not_of("0123456789.") + 1);
    source.remove_suffix(number.size());
    const bool isNumber = number.find_first_not_of('.') != number.npos;
    const bool isOfName = !source.empty() && (isInWord(source.back()) || source.back() == '_');
    return isNumber && !isOfName ? number : std::string_view();
}

bool isCalculation(ExprObject const* read)
{
    return read->isNumber() || read->isCallOf(Symbol::Power) || read->isCallOf(Symbol::Times) ||
           read->isCallOf(Symbol::Plus);
}

[[noreturn]] void refuseCall(ExprObject const* head, std::string_view source)
{
    const auto callsValue = [source](std::size_t bracket) {
        const std::string_view before = WithoutBlanksBehind(source.substr(0, bracket));
        const std::string_view word = before.substr(before.rfind(' ') + 1);
        return before.ends_with(')') || word.starts_with(OperandPrefix) ||
               !numberBefore(source.substr(0, bracket)).empty();
    };
    std::size_t bracket = source.find('[', 1);
    while (bracket != source.npos && !callsValue(bracket))
        bracket = source.find('[', bracket + 1);
    const std::size_t beforeNumber = source.find_last_not_of(" -.0123456789", bracket - 1);
    const bool isPower =
        head->isCallOf(Symbol::Power) || (beforeNumber != source.npos && source[beforeNumber] == '^');
    if (bracket == source.npos)
        throw SyntaxFault{
            positionOf("//", source),
            Told("A function stands behind //. A remark is written (* like this *), and the whole part "
                 "of a quotient Floor[7/2].")};
    throw SyntaxFault{
        characterCount(source.substr(0, bracket)),
        isPower ? Told("A power stands behind the brackets: Sin[x]^2. The inverse function is ArcSin[x].")
                : Told("Square brackets call functions. A product has round ones: 2*(3 + 4).")};
}

// Operators that are calls of functions here. Null for any other.
ExprRef callOfOperator(ExprObject const* read)
{
    struct OperatorCall
    {
        std::string_view head;
        char const* function;
    };
    constexpr OperatorCall calls[] = {{".", "Dot"}, {"_!", "Factorial"}, {"/.", "ReplaceAll"}};
    if (!read->head()->isString())
        return nullptr;
    const std::string head = LinkTextToUTF8(read->head()->text());
    const std::vector<ExprRef> operands = ArgumentsOf(read);
    auto const* const call = std::ranges::find(calls, head, &OperatorCall::head);
    if (call != std::end(calls))
        return IsFunctionName(call->function)
                   ? MakeFunctionExpr(MakeSymbolExpr(call->function), std::span(operands))
                   : nullptr;
    return head.starts_with("_'") && Kernel::running().algebra.isInstalled()
               ? MakeFunctionExpr(MakeFunctionExpr("Derivative", MakeIntegerExpr(int(head.size()) - 1)),
                                  operands[0])
               : nullptr;
}

// The names of × and · among the factors of a product. Between vectors they are products of their own; the
// first binds more tightly, as in a · b × c.
constexpr std::string_view productSigns[] = {"Multiplication", "DotOperator"};

// Neither what stands in a structure, such as an index, nor factors nor what stands behind /. give a name a
// value: P(X = 2), x^2 /. {x = 3}. Nor does what a name is given, which may be an equation.
ExprRef assigningNothing(ExprObject const* part)
{
    if (part->isList() && !part->isPackedArray())
        return ExprMapParts(part, assigningNothing);
    return AsCondition(part);
}

// Whether the letter stands in the part, and not only as that of a range or of another integral.
bool holdsLetter(ExprRef const& part, ExprRef const& letter)
{
    const std::vector<ExprRef> parts = ArgumentsOf(part.get());
    if (part->isCallOf("Integrate", 2) && parts[1] == letter)
        return false;
    const auto isRange = [&letter](ExprRef const& given) {
        return given->isList() && given->length() > 1 && given->part(1) == letter.get();
    };
    return part == letter || (std::ranges::none_of(parts, isRange) &&
                              std::ranges::any_of(parts, [&letter](ExprRef const& given) {
                                  return holdsLetter(given, letter);
                              }));
}

// 12°, and 12°30' once its minutes were added.
bool isAngle(ExprObject const* factor)
{
    if (factor->isCallOf(Symbol::Plus, 2))
        return isAngle(factor->part(1));
    return factor->isCallOf(Symbol::Times, 2) && factor->part(1)->isNumber() && factor->part(2)->isSymbol() &&
           std::string_view(factor->part(2)->text()) == "Degree";
}

// Minutes and seconds are added to the degrees before them, also in -12°30' and 12°30'15''/2.
std::vector<ExprRef> withWholeAngles(std::vector<ExprRef> const& factors)
{
    std::vector<ExprRef> whole;
    bool isChanged = false;
    for (ExprRef const& factor : factors)
        for (ExprRef const& part : factor->isCallOf(Symbol::Times) && !isAngle(factor.get())
                                       ? ArgumentsOf(factor.get())
                                       : std::vector{factor}) {
            const int marks = part->length() == 1 && part->head()->isCallOf("Derivative", 1)
                                  ? int(part->head()->partInteger(1))
                                  : 0;
            if (marks < 1 || marks > 2 || !part->part(1)->isNumber() || whole.empty() ||
                !isAngle(whole.back().get())) {
                whole.push_back(part);
                continue;
            }
            const ExprRef size =
                MakeFunctionExpr(Symbol::Power, MakeIntegerExpr(60), MakeIntegerExpr(-marks));
            whole.back() = MakeFunctionExpr(
                Symbol::Plus, whole.back(),
                MakeFunctionExpr(Symbol::Times, part->part(1), size, MakeSymbolExpr("Degree")));
            isChanged = true;
        }
    return isChanged ? whole : factors;
}

// Behind a number there is only one product.
ExprRef productOf(std::vector<ExprRef> factors)
{
    std::ranges::transform(factors, factors.begin(), assigningNothing, &ExprRef::get);
    factors = withWholeAngles(factors);
    for (std::string_view const sign : productSigns)
        for (std::size_t i = 1; i + 1 < factors.size(); ++i) {
            if (!factors[i]->isSymbol() || factors[i]->text() != sign)
                continue;
            if (Kernel::running().algebra.isInstalled() && !factors[i - 1]->isNumber()) {
                factors[i - 1] = MakeFunctionExpr(factors[i], factors[i - 1], factors[i + 1]);
                factors.erase(factors.begin() + std::ptrdiff_t(i) + 1);
            }
            factors.erase(factors.begin() + std::ptrdiff_t(i--));
        }
    return factors.size() == 1 ? factors.front() : MakeFunctionExpr(Symbol::Times, std::span(factors));
}

// Makes a b /. a == 2 of what reads as (a b /. a) = 2. Behind the value another one may follow: /. b = 3.
ExprRef replacing(ExprObject const* name, ExprObject const* value, bool isFollowed)
{
    if (isFollowed && value->isCallOf("ReplaceAll", 2))
        return MakeFunctionExpr("ReplaceAll", replacing(name, value->part(1), true), value->part(2));
    return MakeFunctionExpr("ReplaceAll", name->part(1),
                            MakeFunctionExpr(Symbol::Equal, name->part(2), value));
}

// Puts the operands in their places, and symbols into their contexts.
class InputExpression
{
public:
    InputExpression(std::string_view sourceText, std::span<ExprRef const> readOperands)
        : source(sourceText), operands(readOperands)
    {}

    ExprRef complete(ExprObject const* read) const
    {
        const bool defines =
            (read->isCallOf("Set", 2) || read->isCallOf("SetDelayed", 2)) && IsFunctionPattern(read->part(1));
        if (defines)
            return namingEquations(read, MakeFunctionExpr(read->head(), completePattern(read->part(1)),
                                                          complete(read->part(2))));
        if (read->isSymbol())
            return completeSymbol(read->text());
        if (!read->isCall())
            return read;
        if (const ExprRef call = callOfOperator(read))
            return complete(call.get());
        if (const ExprRef call = callInSmallLetters(read))
            return complete(call.get());
        if (read->isCallOf(IntegralBeforeMore, 2))
            return complete(MakeFunctionExpr("Integrate", read->part(1), read->part(2)).get());
        checkHead(read->head());
        checkSemicolons(read);
        ExprRef call = ExprMapParts(read, [this](ExprObject const* part) { return complete(part); });
        if (isCalculation(call->head())) // Sin^2[x] calls the 2, and Sin²[x] the square of a name
            refuseCall(call->head(), source);
        if (call->isCallOf(Symbol::List)) // {3, , 5} has an empty field
            call = ExprMapParts(call.get(), [](ExprObject const* part) {
                return part == BuiltinSymbol(Symbol::Null) ? MakeStringExpr("") : ExprRef(part);
            });
        if (call->isCallOf(Symbol::Times)) {
            checkIntegrals(read, call.get());
            call = productOf(ArgumentsOf(call.get()));
        }
        if (call->hasHead("Subscript") && call->length() > 1)
            call = WithEachIndex(call.get());
        if (call->hasHead("Subscript") || call->isCallOf(Symbol::Power))
            call = ExprMapParts(call.get(), assigningNothing);
        // A sign = binds less tightly: x^2 /. x = 3.
        if (call->isCallOf(Symbol::Set, 2) && call->part(1)->isCallOf("ReplaceAll", 2) &&
            IsName(call->part(1, 2)))
            call = replacing(call->part(1), call->part(2), read->part(2)->isCallOf(Symbol::Set, 2));
        else if (call->isCallOf("ReplaceAll", 2))
            call = MakeFunctionExpr("ReplaceAll", call->part(1), assigningNothing(call->part(2)));
        else if (call->isCallOf(Symbol::Set, 2) && call->part(2)->isCallOf(Symbol::Function, 1) &&
                 call->part(1)->contains(BuiltinSymbol(Symbol::Slot))) // Mod[#, 3] = 2 &
            call = MakeFunctionExpr(
                Symbol::Function,
                AsCondition(MakeFunctionExpr(Symbol::Set, call->part(1), call->part(2, 1)).get()));
        return WithRanges(namingEquations(read, std::move(call)));
    }

private:
    // As s = s + x, t[[i]] = x and {a, b} = {b, a + b} do, of what is no parameter of a function.
    static bool changesValue(ExprObject const* target, ExprObject const* value,
                             std::vector<ExprRef> const& parameters)
    {
        const auto isChanged = [&](ExprRef const& part) {
            return changesValue(part.get(), value, parameters);
        };
        if (target->isList())
            return std::ranges::any_of(ArgumentsOf(target), isChanged);
        ExprObject const* name = target;
        while (name->isCallOf(Symbol::Part))
            name = name->part(1);
        return IsName(name) && !IsAmong(name, parameters) && (name != target || ContainsLetter(value, name));
    }

    // line = (y = 2 x), and sys = {y = 2 x, x + y = 3}. In x = 5 || x = 6 nobody gives 5 || x a value, but
    // f(n) = n > 2 && n = 3 defines f.
    static ExprRef namingEquations(ExprObject const* read, ExprRef call)
    {
        if (!call->isCallOf(Symbol::Set, 2) && !call->isCallOf(Symbol::SetDelayed, 2))
            return call;
        const auto connected = [](ExprObject const* part) { // the 5 || x of 5 || x = 6
            return part->isCallOf(Symbol::Set, 2) && ConnectsConditions(part->part(1)) ? part->part(1)
                                                                                       : nullptr;
        };
        ExprObject const* const inner = connected(read->part(2));
        const auto isWhole = [](ExprObject const* part) {
            return IsComparison(part) || part->hasHead("Not");
        };
        const bool isCompared = inner && (ExprRef(inner->part(inner->length())) == ExprRef(read->part(1)) ||
                                          (IsName(read->part(1)) && !isWhole(inner->part(1))));
        if (isCompared || connected(read))
            return AsCondition(call.get());
        const bool isStep =
            HasArguments(call->part(1)) && call->part(2)->isCallOf(Symbol::Set, 2) &&
            changesValue(call->part(2)->part(1), call->part(2)->part(2), ArgumentsOf(call->part(1)));
        return isStep ? call : ExprReplacePart(call, 2, assigningNothing(call->part(2)));
    }

    // sin[x] and x // simplify, as with round brackets.
    static ExprRef callInSmallLetters(ExprObject const* read)
    {
        char const* const name = read->head()->isSymbol() ? read->head()->text() : "";
        const bool isSmall = std::islower(static_cast<unsigned char>(name[0]));
        const std::string function = isSmall ? FunctionMeantBy(name) : std::string();
        if (function.empty() || function == name || Kernel::running().typedInput->makesFunction(name))
            return nullptr;
        const std::vector<ExprRef> arguments = ArgumentsOf(read);
        return MakeFunctionExpr(MakeSymbolExpr(function), std::span(arguments));
    }

    ExprRef completePattern(ExprObject const* pattern) const
    {
        std::vector<ExprRef> parameters = ArgumentsOf(pattern);
        for (ExprRef& parameter : parameters)
            parameter = ExprReplacePart(parameter, 1, complete(parameter->part(1)));
        return MakeFunctionExpr(complete(pattern->head()), std::span(parameters));
    }

    ExprRef completeSymbol(std::string_view name) const
    {
        if (ExprRef operand = OperandNamed(name, operands))
            return operand;
        const std::u16string characters = LinkTextToUnicode(std::string(name).c_str());
        if (const std::string sign = operatorIn(characters); !sign.empty())
            refuse(sign, source);
        if (Fraction const* const fraction = fractionIn(ToUTF8(characters))) // of plain text, as in 2 + 1½
            refuse(fraction->sign, source);
        if (isAmount(characters))
            refuseAmount(ToUTF8(characters), source);
        const std::string meant = NameOfSign(name);
        if (meant != name && IsParameter(meant, source.substr(0, source.find(ToUTF8(characters)))))
            throw SyntaxFault{positionOf(ToUTF8(characters), source), // the E of f(E) = ⅇ^E can't be both
                              TextOnNameInUse(meant)};
        return SymbolOfInput(meant, Kernel::running().currentContext);
    }

    // An operator without a head of its own has its text as head, with "_" where the operand stands.
    void checkHead(ExprObject const* head) const
    {
        if (head->isString()) {
            const std::string text = LinkTextToUTF8(head->text());
            if (text == "::")
                return;
            const std::size_t first = text.find_first_not_of('_'), last = text.find_last_not_of('_');
            refuse(first == std::string::npos ? text : text.substr(first, last - first + 1), source);
        }
        for (ForeignHead const& foreign : foreignHeads)
            if (head->isSymbol() && std::strcmp(head->text(), foreign.head) == 0)
                refuse(foreign.token, source);
    }

    // ∫ dx x² would be x·x², and ∫ dx/x 1.
    void checkIntegrals(ExprObject const* read, ExprObject const* product) const
    {
        for (int i = 1; i < read->length(); ++i) {
            if (!read->part(i)->isCallOf(IntegralBeforeMore, 2))
                continue;
            const std::vector<ExprRef> factors = ArgumentsOf(product);
            ExprObject const* const range = product->part(i)->part(2);
            const ExprRef letter(range->isList() ? range->part(1) : range);
            if (std::any_of(factors.begin() + i, factors.end(),
                            [&letter](ExprRef const& factor) { return holdsLetter(factor, letter); }))
                throw SyntaxFault{positionOf(IntegralBeforeMore, source),
                                  Told("An integral ends with its dx.")};
        }
    }

    // {1,5; 2,5} is {1, 2, 5}: among arguments a number or formula before a semicolon does nothing, nor does
    // the x of f(x; a) = a x.
    void checkSemicolons(ExprObject const* call) const
    {
        const auto isSplit = [call](ExprObject const* part) {
            return part->isCallOf(Symbol::CompoundExpression) && part->length() > 0 &&
                   (isCalculation(part->part(1)) || (isCalculation(call) && part->part(1)->isSymbol()));
        };
        for (int i = 1; i <= call->length() && !call->isCallOf(Symbol::CompoundExpression); ++i)
            if (isSplit(call->part(i)))
                throw SyntaxFault{positionOf(";", source), Told(CommasNoSemicolons)};
    }

    std::string_view source;
    std::span<ExprRef const> operands;
};

// As for a spreadsheet, or a pocket calculator.
bool hasSignOfResult(std::string_view source)
{
    return WithoutBlanksBefore(source).starts_with('=') || WithoutBlanksBehind(source).ends_with('=');
}

// Where a list begins as other languages write it, with a bracket that calls nothing.
std::size_t bracketOfList(std::string_view source)
{
    constexpr std::string_view beforeOperands = "=({,;+-*/^<>\n";
    char last = '\n';
    for (std::size_t at = 0; at < source.size(); ++at) {
        const std::size_t behind = BehindText(source, at);
        if (source[at] == '[' && beforeOperands.find(last) != beforeOperands.npos)
            return at;
        if (source[at] != ' ')
            last = source[at];
        at = std::max(behind, at + 1) - 1;
    }
    return source.npos;
}

// The name before the round bracket that is open at this place; empty where it has none.
std::string_view nameOfOpenBracket(std::string_view source, std::size_t place)
{
    int depth = 0;
    while (place > 0 && (source[--place] != '(' || depth > 0))
        depth += (source[place] == ')') - (source[place] == '(');
    return source[place] == '(' ? NameBefore(source.substr(0, place)) : std::string_view();
}

// The first comma that stands in round brackets, which list nothing.
std::size_t commaInRoundBrackets(std::string_view source)
{
    std::string open;
    for (std::size_t at = 0; at < source.size(); ++at) {
        const std::size_t behind = BehindText(source, at);
        if (source[at] == ',' && open.ends_with('('))
            return at;
        if (behind == at && std::string_view("([{").find(source[at]) != std::string_view::npos)
            open += source[at];
        else if (!open.empty() && std::string_view(")]}").find(source[at]) != std::string_view::npos)
            open.pop_back();
        at = std::max(behind, at + 1) - 1;
    }
    return source.npos;
}

// A comma there is that of a call in round brackets, or of a number. The source has square ones where they
// call what is known.
[[noreturn]] void refuseRest(std::string_view written, std::string_view source,
                             std::span<ExprRef const> operands, int place)
{
    if (const std::size_t bracket = bracketOfList(written); bracket != written.npos)
        throw SyntaxFault{characterCount(written.substr(0, bracket)),
                          Told("A list has braces: {8.4, 8.5}. Square brackets call functions: f[x].")};
    std::size_t comma = commaInRoundBrackets(source);
    if (comma != source.npos)
        place = characterCount(source.substr(0, comma));
    else
        comma = source.find(',');
    while (comma != source.npos && characterCount(source.substr(0, comma)) < place)
        comma = source.find(',', comma + 1);
    const bool isThere = comma != source.npos && characterCount(source.substr(0, comma)) == place;
    const std::string_view name = isThere ? nameOfOpenBracket(source, comma) : "";
    if (const std::string typed = NameAsTyped(name, operands); typed.size() > 1)
        throw SyntaxFault{positionOf(name, source), TextOnUnknownFunction(typed)};
    throw SyntaxFault{place,
                      isThere ? Told("There is no place for a comma here. A list has braces, {1, 2}, a "
                                     "function square brackets, f[1, 2], and a number a point: 3.5.")
                      : source.find('|') != source.npos && source.find("||") == source.npos
                          ? Told("An absolute value is written Abs[x], and the length of a vector Norm[v].")
                      : hasSignOfResult(source)
                          ? Told("The expression is incomplete. A result needs no =, only Shift-Return.")
                          : Told("The expression is incomplete, or cannot be read here.")};
}

// How both are written: what was probably meant, and the product that stands there.
std::string eitherWay(std::string_view typed, std::string_view meant, std::string_view product)
{
    return Told("{1} is written {2}, and the product {3}.", {typed, meant, product});
}

// The letter of an exponent, or all of it: e, E and e3.
bool beginsExponent(std::string_view token)
{
    return (token.starts_with('e') || token.starts_with('E')) &&
           token.find_first_not_of("0123456789", 1) == token.npos;
}

// 2.5e-3 and 5e3 are meant as numbers, and would be products. Blanks make them what they are.
void refuseExponent(std::string_view source, std::size_t letter)
{
    const std::string_view number = numberBefore(source.substr(0, letter));
    if (number.empty() || source[letter - 1] == ' ')
        return;
    std::string_view power = source.substr(letter + 1), sign;
    if (const std::string_view rest = WithoutBlanksBefore(power);
        rest.starts_with('-') || rest.starts_with('+')) {
        sign = rest.substr(0, 1);
        power = WithoutBlanksBefore(rest.substr(1));
    }
    const std::size_t length = std::min(power.find_first_not_of("0123456789"), power.size());
    if (length == 0 || (length < power.size() && isInWord(power[length])))
        return;
    const std::string digits(power.substr(0, length));
    const std::string typed = source[letter] + std::string(sign) + digits;
    throw SyntaxFault{characterCount(source.substr(0, letter)),
                      eitherWay(std::string(number) + typed,
                                std::string(number) + "*^" + (sign == "-" ? "-" : "") + digits,
                                std::string(number) + "*" + typed)};
}

constexpr std::string_view TimesTen = "x10";

// So is 3x10^8, and x10 would be a name.
void refusePowerOfTen(std::string_view source, std::size_t sign)
{
    const std::string number(numberBefore(source.substr(0, sign)));
    const std::string_view behind = source.substr(sign);
    if (!number.empty() && source[sign - 1] != ' ' && behind.starts_with(TimesTen) &&
        WithoutBlanksBefore(behind.substr(TimesTen.size())).starts_with('^'))
        throw SyntaxFault{characterCount(source.substr(0, sign)),
                          eitherWay(number + "x10", number + "*10", number + "*x10")};
}

// 0xFF and 0b101 are meant as numbers, and would be 0.
void refuseNumberOfBase(std::string_view source, std::size_t letter)
{
    constexpr struct
    {
        char letter;
        std::string_view base, digits;
    } bases[] = {{'b', "2", "01"}, {'o', "8", "01234567"}, {'x', "16", "0123456789abcdefABCDEF"}};
    auto const* const meant =
        std::ranges::find_if(bases, [&](auto const& row) { return row.letter == source[letter]; });
    if (meant == std::end(bases) || numberBefore(source.substr(0, letter)) != "0" ||
        source[letter - 1] == ' ')
        return;
    const std::string_view behind = source.substr(letter + 1);
    const std::string digits(behind.substr(0, behind.find_first_not_of(meant->digits)));
    if (digits.empty() || (digits.size() < behind.size() && isInWord(behind[digits.size()])))
        return;
    const std::string typed = source[letter] + digits;
    throw SyntaxFault{characterCount(source.substr(0, letter)),
                      eitherWay("0" + typed, std::string(meant->base) + "^^" + digits, "0*" + typed)};
}

// 25% is meant as a quarter and n % 2 as a remainder, and both would be products with the last result.
void refusePercent(std::string_view source, std::size_t sign)
{
    const std::string_view before = WithoutBlanksBehind(source.substr(0, sign));
    const std::string number(numberBefore(before));
    const bool endsWord = !before.empty() && isInWord(before.back()) && !before.ends_with('.');
    if (number.empty() && !endsWord && !before.ends_with(')') && !before.ends_with(']'))
        return;
    const std::string_view behind = WithoutBlanksBefore(source.substr(sign + 1));
    const bool isRemainder = !behind.empty() && (isInWord(behind.front()) || behind.starts_with('('));
    throw SyntaxFault{
        characterCount(source.substr(0, sign)),
        number.empty() ? Told("A remainder is written Mod[7, 2], and the product with the last result "
                              "has a sign: 7*%.")
        : isRemainder
            ? Told("{1}% is written {1}/100, and a remainder Mod[7, 2].", {number})
            : Told("{1}% is written {1}/100, and the product with the last result {1}*%.", {number})};
}

// 12 000 and 12'000 are meant as numbers, and 2 500 would be a product. Nothing for any other two texts.
std::string faultOfDigitGroup(std::string_view before, std::string_view behind)
{
    constexpr std::size_t most = 3;
    const std::string rest(behind.substr(0, behind.find_first_not_of("0123456789")));
    before = WithoutBlanksBehind(before);
    const bool hasMark = before.ends_with('\'');
    if (hasMark)
        before.remove_suffix(1);
    const std::string number(numberBefore(before));
    if (rest.size() != most || number.empty() || number.size() > most || number.find('.') != number.npos)
        return {};
    return hasMark ? Told("{1} is written {2}.", {number + "'" + rest, number + rest})
                   : eitherWay(number + " " + rest, number + rest, number + "*" + rest);
}

// So are 1.000.000 and 17.3.26, and R1250.00 as an amount: what begins with a point would be another factor.
std::string faultOfSecondPoint(std::string_view before, std::string_view behind)
{
    before = WithoutBlanksBehind(before);
    const std::string rest(behind.substr(0, behind.find_first_not_of("0123456789", 1)));
    const std::string number(numberBefore(before));
    if (rest.size() > 1 && number.find('.') != number.npos)
        return Told("A number has one point, unlike {1}. The product is written {2}.",
                    {number + rest, number + "*" + rest});
    const std::string amount(before.substr(before.find_last_not_of("0123456789") + 1));
    std::size_t start = before.size() - amount.size();
    while (start > 0 && std::isalpha(static_cast<unsigned char>(before[start - 1])))
        --start;
    const std::string name(before.substr(start));
    const char sign = start > 0 ? before[start - 1] : ' '; // 16^^A1.8 is a number
    const bool isName = name.size() > amount.size() && !isInWord(sign) && sign != '^';
    if (rest.size() == 1 || !isName || amount.empty())
        return {};
    return eitherWay(name + rest, amount + rest, name + "*" + rest);
}

// That of a number in two pieces, the second of which can also stand above a line or be raised.
std::string faultOfPieces(std::string_view before, std::string_view behind)
{
    return behind.starts_with('.') ? faultOfSecondPoint(before, behind) : faultOfDigitGroup(before, behind);
}

bool isWholeNumber(std::string_view token)
{
    return !token.empty() && token.find_first_not_of("0123456789") == token.npos;
}

// 3 1/2 is meant as 3½, wherever the half has its line, and would be a product.
void refuseMixedNumber(std::string_view before, std::string_view above, std::string_view below, int place)
{
    const std::string number(numberBefore(before));
    const auto isLess = [](std::string_view a, std::string_view b) {
        return a.size() == b.size() ? a < b : a.size() < b.size();
    };
    if (!isWholeNumber(number) || !isWholeNumber(above) || !isWholeNumber(below) || !isLess(above, below))
        return;
    before = WithoutBlanksBehind(before);
    before = WithoutBlanksBehind(before.substr(0, before.size() - number.size()));
    if (before.ends_with('^') || before.ends_with('/'))
        return;
    const std::string fraction = std::string(above) + '/' + std::string(below);
    throw SyntaxFault{place,
                      eitherWay(number + " " + fraction, number + "+" + fraction, number + "*" + fraction)};
}

void refuseMixedNumber(std::string_view source, std::size_t fraction)
{
    const auto numberIn = [](std::string_view text) {
        return text.substr(0, text.find_first_not_of("0123456789."));
    };
    const std::string_view above = numberIn(source.substr(fraction)),
                           line = WithoutBlanksBefore(source.substr(fraction + above.size()));
    if (line.starts_with('/'))
        refuseMixedNumber(source.substr(0, fraction), above, numberIn(WithoutBlanksBefore(line.substr(1))),
                          characterCount(source.substr(0, fraction)));
}

// What stands for no character stays between its marks, which would be factors.
void refuseShortName(std::string_view source, std::size_t mark)
{
    const std::size_t start = mark + shortNameMark.size(), end = source.find(shortNameMark, start);
    std::string name(source.substr(start, end == source.npos ? end : end - start));
    std::erase(name, ' ');
    throw SyntaxFault{
        characterCount(source.substr(0, mark)),
        end == source.npos
            ? Told("Esc was pressed only once, or no character has this short name.")
            : Told("No character has the short name {1}.", {UnicodeToLinkText(FromUTF8(name))})};
}

// What people write for other programs, and would mean something else.
void examineSource(std::string_view source)
{
    for (std::size_t at = 0; at < source.size(); ++at) {
        const std::size_t behind = BehindText(source, at);
        if (behind > at)
            at = behind - 1;
        else if (source[at] == 'e' || source[at] == 'E')
            refuseExponent(source, at);
        else if (source[at] == '%')
            refusePercent(source, at);
        else if (std::isalpha(static_cast<unsigned char>(source[at]))) {
            refusePowerOfTen(source, at);
            refuseNumberOfBase(source, at);
        } else if (source.substr(at).starts_with(shortNameMark))
            refuseShortName(source, at);
        else if (source[at] == '.' || (at > 0 && std::isdigit(static_cast<unsigned char>(source[at])) &&
                                       !isInWord(source[at - 1]))) {
            if (std::string fault = faultOfPieces(source.substr(0, at), source.substr(at)); !fault.empty())
                throw SyntaxFault{characterCount(source.substr(0, at)), std::move(fault)};
            refuseMixedNumber(source, at);
        }
    }
}

// Three words beside each other, whatever marks are between the others. Letters alone may be factors, and
// calls, texts, comments and short names of characters are code.
bool holdsSentence(std::string_view source)
{
    if (source.find_first_of("[\"") != source.npos || source.find("(*") != source.npos ||
        source.find(shortNameMark) != source.npos)
        return false;
    constexpr int fewestWords = 3;
    int words = 0;
    std::size_t length = 0;
    for (std::size_t at = 0; at <= source.size() && words < fewestWords; ++at) {
        const unsigned char next = at < source.size() ? source[at] : ' ';
        if (std::isalpha(next) || next == '\'' || next >= 0x80) {
            length += (next & 0xC0) != 0x80; // in characters: neither ∫ nor α is a word
            continue;
        }
        words = next == ' ' ? words + (length > 1) : 0;
        length = 0;
    }
    return words >= fewestWords;
}

std::vector<ExprRef> parseCalculation(std::string const& written, std::span<ExprRef const> operands)
{
    examineSource(written);
    const bool hasAlgebra = Kernel::running().algebra.isInstalled();
    const std::string source =
        WithSquareBrackets(WithRoots(hasAlgebra ? WithIntegralCalls(written) : written), operands);
    ParserOffsets offsets;
    SYLink* link = nullptr;
    if (ParseTextToLink(WithIndices(source), ParseMode::Everything, &offsets, &link) != ParserStatus::Read)
        refuseRest(written, source, operands, placeAsWritten(source, int(offsets.first)));

    const SYLinkHandle parsed(link);
    const InputExpression input(source, operands);
    std::vector<ExprRef> expressions;
    while (SYReady(link)) {
        const ExprRef read = ReadExprFromLink(link);
        if (!read)
            throw SyntaxFault{0, Told("The expression is nested too deeply.")};
        expressions.push_back(input.complete(read.get()));
    }
    return expressions;
}

// Whoever has typed a sentence asks for no operator in it.
std::vector<ExprRef> parse(std::string const& text, std::span<ExprRef const> operands)
{
    try {
        return parseCalculation(text, operands);
    } catch (SyntaxFault& fault) {
        if (holdsSentence(text))
            fault.text = Told("These words are no calculation. For words choose the style Text.");
        throw;
    }
}

ExprRef power(ExprRef base, ExprRef exponent)
{
    return MakeFunctionExpr(Symbol::Power, assigningNothing(base.get()), assigningNothing(exponent.get()));
}

ExprRef divide(ExprRef dividend, ExprRef divisor)
{
    return MakeFunctionExpr(Symbol::Times, assigningNothing(dividend.get()),
                            power(divisor, MakeIntegerExpr(-1)));
}

bool isRow(ExprObject const* box)
{
    return box->isList() || (box->hasHead("RowBox") && box->length() == 1) ||
           (box->hasHead("BoxData") && box->length() > 0);
}

// TagBox[box, DebugTag[17]]: the front end knows the box by this number.
bool isNumbered(ExprObject const* box)
{
    return box->isCallOf("TagBox", 2) && box->part(2)->isCallOf("DebugTag", 1);
}

// Lists of arguments and single operators are no expressions.
bool isExpression(ExprObject const* boxes)
{
    if (boxes->isString())
        return std::isalnum(static_cast<unsigned char>(boxes->text()[0])) || boxes->text()[0] == '$';
    ExprObject const* const parts = boxes->isCallOf("RowBox", 1) ? boxes->part(1) : nullptr;
    for (int i = 1; parts && parts->isList() && i <= parts->length(); ++i)
        if (parts->part(i)->isString() && std::string_view(parts->text(i)) == ",")
            return false;
    return true;
}

// What the palettes and other programs have, and how the reader of text knows it.
struct Sign
{
    char16_t sign;
    std::u16string_view code;
};
constexpr Sign operatorSigns[] = {{u'\u00B7', u"* DotOperator *"},
                                  {u'\u22C5', u"* DotOperator *"},
                                  {u'\u2219', u"* DotOperator *"},
                                  {u'\u2022', u"* DotOperator *"},
                                  {u'\u00D7', u"* Multiplication *"},
                                  {u'\u00F7', u"/"},
                                  {u'\u2217', u"*"}, // of pages that TeX has set, as are ⩽ and ⩾
                                  {u'\u2013', u"-"},
                                  {u'\u2010', u"-"},
                                  {u'\u2212', u"-"},
                                  {u'\u2264', u"<="},
                                  {u'\u2265', u">="},
                                  {u'\u2A7D', u"<="},
                                  {u'\u2A7E', u">="},
                                  {u'\u2260', u"!="},
                                  {u'\u2227', u"&&"},
                                  {u'\u2228', u"||"},
                                  {u'\u00AC', u"!"},
                                  {u'\u2019', u"'"},
                                  {u'\u00B4', u"'"},
                                  {u'\u2032', u"'"},
                                  {u'\u2033', u"''"},
                                  {u'\u2034', u"'''"},
                                  {u'\u2192', u"->"},
                                  {u'\u00B5', u"\u03BC"}, // the signs of units are letters like these
                                  {u'\u2126', u"\u03A9"},
                                  {u'\uF3A3', u"\n"}}; // the break between typed lines

// Exponents and indices without boxes, as pages and keyboards have them: x², v₀, e⁻ᵏᵗ.
struct SmallCharacters
{
    char16_t sign;
    std::u16string_view small, plain;
};
constexpr SmallCharacters smallCharacters[] = {
    {u'^', u"⁰¹²³⁴⁵⁶⁷⁸⁹⁻⁺ᵃᵇᶜᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻᵀ", u"0123456789-+abcdefghijklmnoprstuvwxyzT"},
    {u'_', u"₀₁₂₃₄₅₆₇₈₉₋₊ₐₑₕᵢⱼₖₗₘₙₒₚᵣₛₜᵤᵥₓ", u"0123456789-+aehijklmnoprstuvx"}};

// Writes those with which the rest begins as typed ones; returns how many. What follows is none of them: v₀t.
std::size_t addSmallCharacters(std::u16string_view rest, std::u16string& text)
{
    for (SmallCharacters const& row : smallCharacters) {
        const std::size_t count = std::min(rest.find_first_not_of(row.small), rest.size());
        if (count == 0)
            continue;
        std::u16string plain;
        for (const char16_t small : rest.substr(0, count)) {
            plain += row.plain[row.small.find(small)];
            if (row.sign == u'^' && IsASCIILetter(plain.back())) // k and t are factors, and max is an index
                plain += u' ';
        }
        const bool isNumber = plain.find_first_not_of(u"0123456789") == plain.npos;
        text += row.sign + (isNumber ? plain : u'(' + plain + u')');
        if (count < rest.size())
            text += u' ';
        return count;
    }
    return 0;
}

constexpr std::string_view degreeSign = "\u00B0";

// Of 90°/alpha° both are angles, and so of text such as 90°/30°. False without a number or name before the
// sign.
bool addDegrees(std::u16string& text)
{
    const auto isPartOfAngle = [](char16_t c) {
        return c > 0x7F || std::isalnum(c) || c == u'.' || c == u'_';
    };
    const auto start = std::find_if_not(text.rbegin(), text.rend(), isPartOfAngle).base();
    if (start == text.end())
        return false;
    text.insert(start, u'(');
    text += u" \u00B0)";
    return true;
}

// Keyboards with º have no °, and it looks alike. Behind a letter it belongs to the name: nº.
bool isDegree(std::u16string_view typed, std::size_t at)
{
    return typed[at] == u'\u00B0' || (typed[at] == u'\u00BA' && (at == 0 || IsASCIIDigit(typed[at - 1])));
}

// Of the units °C and °F, which are letters like other units; 0 for any other °, such as that of 45°x.
char16_t unitOfTemperature(std::u16string_view rest)
{
    if (rest.size() < 2 || (rest.size() > 2 && (IsASCIILetter(rest[2]) || IsASCIIDigit(rest[2]))))
        return 0;
    return rest[1] == u'C' ? u'\u2103' : rest[1] == u'F' ? u'\u2109' : u'\0';
}

// A token, or all that somebody has typed in a cell of plain text. What stands in quotes stays.
std::string textOfToken(ExprObject const* token)
{
    const std::u16string typed = LinkTextToUnicode(token->text());
    std::u16string text;
    bool isQuoted = false;
    for (std::size_t at = 0; at < typed.size(); ++at) {
        const std::u16string_view rest = std::u16string_view(typed).substr(at);
        if (const std::size_t count = isQuoted ? 0 : addSmallCharacters(rest, text); count > 0) {
            at += count - 1;
            continue;
        }
        auto const* const sign = std::ranges::find(operatorSigns, typed[at], &Sign::sign);
        if (!isQuoted && sign != std::end(operatorSigns)) {
            text += sign->code;
            continue;
        }
        if (!isQuoted && isDegree(typed, at)) {
            if (const char16_t unit = unitOfTemperature(rest)) {
                text.append(text.empty() ? u"" : u" ").push_back(unit);
                ++at;
            } else if (!addDegrees(text)) {
                text += u'\u00B0';
            }
            continue;
        }
        isQuoted ^= typed[at] == u'"';
        if (isQuoted && typed[at] == u'\\' && at + 1 < typed.size())
            text += typed[at++];
        text += typed[at];
    }
    return ToUTF8(text);
}

bool isLogarithm(ExprObject const* box)
{
    return box->isCallOf("SubscriptBox", 2) && box->part(1)->isString() &&
           FunctionMeantBy(box->text(1)) == "Log";
}

// x₁ and x̄ as they are typed: x_1. Empty for boxes that are no names.
std::string typedName(ExprObject const* box)
{
    if (!box->isCallOf("SubscriptBox", 2) || isLogarithm(box))
        return box->isString() ? textOfToken(box) : ToUTF8(AccentedName(box));
    std::string name = typedName(box->part(1)) + '_';
    for (ExprRef const& part : PartsOfRow(box->part(2))) {
        const std::string token = typedName(part.get());
        name += token == "," ? "_" : name.ends_with('_') ? token : ' ' + token;
    }
    return NameBefore(name) == name ? name : std::string();
}

bool isLineBreak(ExprObject const* box)
{
    return box->isString() && textOfToken(box) == "\n";
}

// Typed lines, each of which is an input, in one cell.
bool hasLines(ExprObject const* boxes)
{
    return boxes->hasHead("BoxData") && boxes->length() > 0 && boxes->part(1)->isList();
}

bool endsLine(ExprObject const* box)
{
    while (box->isCall() && box->length() > 0)
        box = box->part(box->length());
    return box->isString() && textOfToken(box).ends_with('\n');
}

// With a break between any two of them, which the program may leave out.
std::vector<ExprRef> linesOf(ExprObject const* boxes)
{
    std::vector<ExprRef> lines;
    for (ExprRef const& line : ArgumentsOf(boxes->part(1))) {
        if (!lines.empty() && !isLineBreak(line.get()) && !endsLine(lines.back().get()))
            lines.push_back(MakeStringExpr("\n"));
        lines.push_back(line);
    }
    return lines;
}

// Of 250/2 and 250², which may be the end of 1 250/2; null without one.
ExprObject const* firstToken(ExprObject const* box)
{
    while (box->isCallOf("FractionBox", 2) || box->isCallOf("SuperscriptBox", 2))
        box = box->part(1);
    return box->isString() ? box : nullptr;
}

// A raised sign that is no exponent: that of f″, and of 30° where it is raised once more, as TeX has it. Null
// for anything else.
ExprRef raisedMark(ExprObject const* box)
{
    if (!box->isCallOf("SuperscriptBox", 2) || !box->part(2)->isString())
        return nullptr;
    const std::string mark = textOfToken(box->part(2));
    if (mark == degreeSign || mark == "\u2218")
        return MakeStringExprFromUnicode(u"\u00B0");
    return mark.find_first_not_of('\'') == std::string::npos ? ExprRef(box->part(2)) : nullptr;
}

bool isClosing(ExprObject const* box)
{
    const std::string_view token = box->isString() ? box->text() : "";
    return token == ")" || token == "]" || token == "}";
}

constexpr Sentence wholeExponent = "Put all of the number into the fraction or power, not only its end.";

// A row is the text of its tokens; any other box is one operand in it.
class RowText
{
public:
    void add(ExprObject const* box)
    {
        lookForLetterOfSign(box);
        if (isNumbered(box) && !isExpression(box->part(1)))
            box = box->part(1);
        if (box->isString()) {
            const std::string token = textOfToken(box);
            const int characters = int(LinkTextToUnicode(box->text()).size());
            const std::string_view last = std::string_view(text).substr(text.rfind(' ') + 1);
            if (token.starts_with("^(") && token.find('+') != token.npos && last.starts_with(OperandPrefix))
                throw SyntaxFault{length, Told(wholeExponent)}; // the ˣ⁺¹ of e²ˣ⁺¹, whose 2 is in a box
            if (Fraction const* const fraction = fractionIn(token))
                addFraction(*fraction, token.substr(fraction->sign.size()), characters);
            else if (token.starts_with(degreeSign))
                addDegree(token.substr(degreeSign.size()), characters);
            else
                addToken(token, characters);
        } else if (const std::string name = typedName(box); !name.empty()) {
            addToken(name, lengthOf(box));
        } else if (IsDifferential(box)) {
            addToken(std::string(DifferentialSign), 1);
        } else if (HasLimits(box, u"\u222B") && Kernel::running().algebra.isInstalled()) {
            addToken("\u222B {", 1);
            add(box->part(2));
            addToken(",", 0);
            add(box->part(3));
            addToken("}", 0);
        } else if (hasLines(box)) {
            for (ExprRef const& line : linesOf(box))
                add(line.get());
        } else if (isRow(box)) {
            if (box->isList())
                addParts(ArgumentsOf(box));
            else
                add(box->part(1));
        } else if (const ExprRef mark = raisedMark(box)) {
            add(box->part(1));
            add(mark.get());
        } else if (box->isCallOf("SuperscriptBox", 2) && mayGiveArguments(box->part(1))) {
            add(box->part(1));
            addToken(std::string(RaisingSign), 0);
            addOperand(box->part(2), ReadBoxes);
        } else if (box->isCallOf("SuperscriptBox", 2) && (text.ends_with('_') || isClosing(box->part(1)))) {
            // The 1² of x_1², and the )² of (x + 1)² where each bracket is a token.
            add(box->part(1));
            addToken("^", 0);
            addOperand(box->part(2), ReadBoxes);
        } else if (const std::vector<ExprRef> parts = QuotientBeforeDifferential(box, text); !parts.empty()) {
            for (ExprRef const& part : parts)
                add(part.get());
        } else {
            if (box->isCallOf("FractionBox", 2) && box->part(1)->isString() && box->part(2)->isString())
                refuseMixedNumber(text, box->text(1), box->text(2), length);
            if (ExprObject const* const token = firstToken(box))
                examineBefore(textOfToken(token), box->isCallOf("SuperscriptBox", 2) ? "^" : "");
            addOperand(box, ReadBoxes);
        }
    }

    void addIndexed(ExprObject const* name, ExprObject const* indices)
    {
        addToken("Subscript [", 0);
        addOperand(name, ReadBoxes);
        addToken(",", 0);
        add(indices);
        addToken("]", 0);
    }

    std::vector<ExprRef> read() const
    {
        try {
            return parse(text, operands);
        } catch (SyntaxFault& fault) {
            fault.position = positionInBoxes(fault.position);
            throw;
        }
    }

private:
    static int lengthOf(ExprObject const* boxes)
    {
        return int(LinkTextToUnicode(PlainTextOfBoxes(boxes).c_str()).size());
    }

    void addOperand(ExprObject const* boxes, ExprRef (*read)(ExprObject const*))
    {
        auto& textBefore = Kernel::running().typedInput->textBefore;
        const TypedInput::TextBefore here{text, textBefore};
        const Temporarily before(textBefore, &here);
        try {
            addValue(read(boxes), lengthOf(boxes));
        } catch (SyntaxFault& fault) {
            fault.position += length;
            throw;
        }
    }

    void addValue(ExprRef value, int characters)
    {
        addToken(std::string(OperandPrefix) + std::to_string(operands.size()), characters);
        operands.push_back(std::move(value));
    }

    // The (x) behind sin, f' or a name that only the text before it makes a function.
    bool mayGiveArguments(ExprObject const* box) const
    {
        if (!box->isCallOf("RowBox", 1) || !box->part(1)->isList() || NameBefore(text).empty())
            return false;
        const std::vector<ExprRef> parts = ArgumentsOf(box->part(1));
        int depth = 0;
        const auto closesFirst = [&depth](ExprRef const& part) {
            const std::string_view token = part->isString() ? part->text() : "";
            depth += (token == "(") - (token == ")");
            return depth == 0;
        };
        return parts.size() > 1 && std::ranges::find_if(parts, closesFirst) == parts.end() - 1;
    }

    void addParts(std::vector<ExprRef> parts)
    {
        OpenRowBeforeDifferential(parts, text);
        for (std::span<ExprRef const> rest = parts; !rest.empty();) {
            const std::size_t count = CountOfNotation(rest, text);
            if (count == 1) {
                add(rest[0].get());
            } else {
                const ExprRef notation = MakeListExpr(rest.first(count));
                lookForLetterOfSign(notation.get());
                addOperand(notation.get(), ReadNotation);
                if (letterOfSign.empty())
                    letterOfSign = LetterBelow(rest[0].get());
            }
            rest = rest.subspan(count);
        }
    }

    // In lim x² + x the limit is that of x², and so are sums. Whoever has written that may have meant all of
    // it.
    void lookForLetterOfSign(ExprObject const* box)
    {
        if (letterOfSign.empty())
            return;
        const bool isMeant = HoldsFreeLetter(box, letterOfSign);
        if (isMeant)
            Kernel::running().report(
                "General", "sign",
                Told("lim and ∑ take the product behind them. A sum needs brackets: lim (x^2 + x)."));
        constexpr std::string_view ends = ",;=\n)]}";
        if (isMeant || (box->isString() && ends.find(box->text()) != ends.npos))
            letterOfSign.clear();
    }

    struct Token
    {
        int place; // in the text, in characters
        int start; // in the characters of the boxes, which it has so many of
        int length;
    };

    int positionInBoxes(int place) const
    {
        const auto next = std::ranges::upper_bound(tokens, place, {}, &Token::place);
        if (next == tokens.begin())
            return 0;
        Token const& token = *std::prev(next);
        return token.start + std::min(place - token.place, token.length);
    }

    // 3½ is a number, and exact. Names behind the sign may be stored with it.
    void addFraction(Fraction const& fraction, std::string const& name, int characters)
    {
        const std::string value(fraction.value);
        const bool isMixed = isWholeNumber(std::string_view(text).substr(text.rfind(' ') + 1));
        if (!isMixed || !changeNumberBefore('+' + value, 1))
            addValue(parse(value, {}).front(), 1);
        if (!name.empty())
            addToken(name, characters - 1);
    }

    // What is typed behind the sign may be stored with it: 45°t, 12°30'.
    void addDegree(std::string const& rest, int characters)
    {
        if (!changeNumberBefore(" " + std::string(degreeSign), 1))
            addToken(std::string(degreeSign), 1);
        if (!rest.empty())
            addToken(rest, characters - 1);
    }

    // Puts one value in the place of the number that ends the text and what follows it: 3½, 90°. So both are
    // angles in 90°/30°. False without a number.
    bool changeNumberBefore(std::string const& rest, int characters)
    {
        const std::string number = text.substr(text.rfind(' ') + 1);
        const std::string_view before = std::string_view(text).substr(0, text.size() - number.size());
        if (number.empty() || numberBefore(number) != number || !numberBefore(before).empty())
            return false;
        const Token last = tokens.back();
        tokens.pop_back();
        text.resize(before.size() - std::min<std::size_t>(before.size(), 1));
        textLength = last.place - int(!before.empty());
        length = last.start;
        addValue(parse(number + rest, {}).front(), last.length + characters);
        return true;
    }

    // The half of 3½, what is typed as 2.5e-3, 3x10^8 and 0xFF, and the indices of v_0, a_1_2 and x_(n+1).
    bool isRestOfNumber(std::string const& token) const
    {
        const auto isOfName = [](char c) {
            return std::isalnum(static_cast<unsigned char>(c)) || (c & 0x80);
        };
        const char last = text.empty() ? ' ' : text.back(),
                   beforeIndex = text.size() > 1 ? text.end()[-2] : ' ';
        if (last == '_' ? isOfName(beforeIndex) && (isWholeNumber(token) || token == "(")
                        : isOfName(last) && token.starts_with('_'))
            return true;
        const std::string_view before = std::string_view(text).substr(text.rfind(' ') + 1);
        return (fractionIn(token) && isWholeNumber(before)) ||
               (before == "0" && std::isalpha(static_cast<unsigned char>(token[0]))) ||
               ((beginsExponent(token) || token == TimesTen) && !before.empty() &&
                numberBefore(before) == before);
    }

    // A line or an exponent may have taken the end of a number. What is refused without it is refused here:
    // 1 250/2, 1.5e-3/2 and 15%².
    void examineBefore(std::string const& token, char const* sign) const
    {
        constexpr std::size_t most = 40;
        const std::size_t start = text.size() > most ? text.find(' ', text.size() - most) : 0;
        const std::string before = text.substr(std::min(start, text.size()));
        const bool isRest = isRestOfNumber(token);
        try {
            examineSource(before + (isRest ? "" : " ") + token + sign);
        } catch (SyntaxFault& fault) {
            fault.position = positionInBoxes(textLength - characterCount(before) + fault.position);
            throw;
        }
        if (isRest && fractionIn(token))
            throw SyntaxFault{length, Told(wholeExponent)};
    }

    // Tokens stay apart, but for the two brackets of a part and the rest of a number. An index has no point:
    // that of v_1.v_2 multiplies.
    void addToken(std::string const& token, int characters)
    {
        const std::string number = token.substr(0, token.size() - token.ends_with('.'));
        if (text.ends_with('_') && number != token && isWholeNumber(number)) {
            addToken(number, characters - 1);
            addToken(".", 1);
            return;
        }
        const bool isBracket = token == "[" || token == "]";
        const bool standsApart =
            !text.empty() && !(isBracket && text.back() == token[0]) && !isRestOfNumber(token);
        if (standsApart)
            text += ' ';
        const int place = textLength + int(standsApart);
        tokens.push_back({place, length, characters});
        text += token;
        textLength = place + characterCount(token);
        length += characters;
    }

    std::string text;
    int textLength = 0; // in characters
    std::vector<Token> tokens;
    int length = 0; // of the boxes
    std::vector<ExprRef> operands;
    std::u16string letterOfSign; // of a limit or a sum that has ended
};

ExprRef readGrid(ExprObject const* rows)
{
    std::vector<ExprRef> lists;
    for (int i = 1; i <= rows->length(); ++i) {
        if (!rows->isList() || !rows->part(i)->isList()) // which shows nothing of what it holds
            refuse("GridBox", {});
        std::vector<ExprRef> cells;
        for (int j = 1; j <= rows->part(i)->length(); ++j)
            cells.push_back(ReadBoxes(rows->part(i, j)));
        lists.push_back(MakeListExpr(std::span(cells)));
    }
    return MakeListExpr(std::span(lists));
}

// The base of a logarithm, or an index.
ExprRef readIndexed(ExprObject const* box)
{
    if (isLogarithm(box))
        return MakeFunctionExpr(Symbol::Function,
                                MakeFunctionExpr("Log", ReadBoxes(box->part(2)),
                                                 MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1))));
    RowText name;
    name.addIndexed(box->part(1), box->part(2));
    return name.read().front();
}

struct BoxReading
{
    char const* box;
    int arguments; // at least
    ExprRef (*read)(ExprObject const* box);
};

ExprRef readContents(ExprObject const* box)
{
    return ReadBoxes(box->part(1));
}

ExprRef readTagged(ExprObject const* box)
{
    const std::string_view tag = box->length() > 1 && box->part(2)->isString() ? box->text(2) : "";
    // The sign of derivatives and integrals is no variable, which would cancel out in dy/dx.
    if (tag == "Differential")
        refuse("d", "d");
    ExprRef content = readContents(box);
    if (tag == "Binomial" && content->isListOf(2) && content->part(1)->isListOf(1) &&
        content->part(2)->isListOf(1))
        return MakeFunctionExpr("Binomial", content->part(1, 1), content->part(2, 1));
    return isNumbered(box) ? Kernel::running().debugger.mark(std::move(content), box->part(2)->partInteger(1))
                           : content;
}

ExprRef readFraction(ExprObject const* box)
{
    const ExprRef derivative = ReadDerivative(box);
    return derivative ? derivative : divide(ReadBoxes(box->part(1)), ReadBoxes(box->part(2)));
}

// sin²(x) is the square of the call, and sin⁻¹(x) the inverse function.
ExprRef readPower(ExprObject const* box)
{
    const ExprRef exponent = ReadBoxes(box->part(2));
    const std::string name = box->part(1)->isString() ? FunctionMeantBy(box->text(1)) : std::string();
    if (name.empty() || NameInBooks(name).empty())
        return power(ReadBoxes(box->part(1)), exponent);
    const ExprRef slot = MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1));
    const std::string inverse = InverseInBooks(name);
    if (exponent->isMachineInteger() && exponent->integerValue() == -1 && !inverse.empty())
        return MakeFunctionExpr(Symbol::Function, MakeFunctionExpr(inverse.c_str(), slot));
    return MakeFunctionExpr(Symbol::Function, power(MakeFunctionExpr(name.c_str(), slot), exponent));
}

constexpr BoxReading boxReadings[] = {
    {"FractionBox", 2, readFraction},
    {"SuperscriptBox", 2, readPower},
    {"SqrtBox", 1,
     [](ExprObject const* box) {
         return power(ReadBoxes(box->part(1)), divide(MakeIntegerExpr(1), MakeIntegerExpr(2)));
     }},
    {"RadicalBox", 2,
     [](ExprObject const* box) {
         return power(ReadBoxes(box->part(1)), divide(MakeIntegerExpr(1), ReadBoxes(box->part(2))));
     }},
    {"SubscriptBox", 2, readIndexed},
    {"SubsuperscriptBox", 3,
     [](ExprObject const* box) { return power(readIndexed(box), ReadBoxes(box->part(3))); }},
    {"GridBox", 1, [](ExprObject const* box) { return readGrid(box->part(1)); }},
    {"InterpretationBox", 2, [](ExprObject const* box) { return ExprRef(box->part(2)); }},
    {"StyleBox", 1, readContents},
    {"FormBox", 1, readContents},
    {"TagBox", 1, readTagged},
    {"FrameBox", 1, readContents},
    {"AdjustmentBox", 1, readContents},
    {"PanelBox", 1, readContents},
};

void appendPlainText(ExprObject const* boxes, std::string& text)
{
    if (boxes->isAtom()) {
        if (char const* const characters = boxes->text())
            text += isLineBreak(boxes) ? "\n" : characters;
        return;
    }
    for (ExprRef const& part : hasLines(boxes) ? linesOf(boxes) : ArgumentsOf(boxes))
        if (!part->isRule())
            appendPlainText(part.get(), text);
}

}

bool IsFunctionPattern(ExprObject const* target)
{
    if (target->isAtom() || !target->head()->isSymbol() || target->isList() || target->length() == 0)
        return false;
    const auto isParameter = [](ExprRef const& part) {
        return part->isCallOf("Pattern", 2) && part->part(2)->isCallOf("Blank", 0) && IsName(part->part(1));
    };
    return std::ranges::all_of(ArgumentsOf(target), isParameter);
}

// Its tokens, with brackets around what stands in a box of its own: the f(x) of √(f(x)) = 3 begins no line.
static std::string tokensIn(ExprObject const* boxes)
{
    if (const std::string name = typedName(boxes); boxes->isAtom() || !name.empty())
        return name + ' ';
    std::string text;
    for (ExprRef const& part : hasLines(boxes) ? linesOf(boxes) : ArgumentsOf(boxes)) {
        const std::string tokens = tokensIn(part.get());
        if (text.ends_with("_ ") && IsASCIIDigit(char16_t(tokens[0]))) // x_ and 1
            text.pop_back();
        text += isRow(boxes) || raisedMark(boxes) ? tokens : "( " + tokens + ") ";
    }
    return text;
}

static std::vector<ExprRef> readRow(ExprObject const* boxes)
{
    RowText row;
    row.add(boxes);
    return row.read();
}

// Squares that are still to be filled are no variables, or 3 + □/□ would be 4. What is shown may hold them,
// as a button of a palette does.
static bool hasEmptyPlace(ExprObject const* input)
{
    if (input->isSymbol())
        return LinkTextToUnicode(input->text()).find_first_of(emptyPlaces) != std::u16string::npos;
    if (!input->isCall() || SymbolClass(input->head()) == ExprSymbolClass::Held)
        return false;
    return hasEmptyPlace(input->head()) ||
           std::ranges::any_of(ArgumentsOf(input), hasEmptyPlace, &ExprRef::get);
}

// Without brackets behind them or an index, and not in an option: AxesLabel -> {t, N}.
static void findLettersAlone(ExprObject const* input, std::set<std::string, std::less<>>& letters)
{
    std::string_view name = input->isSymbol() ? input->text() : "";
    name.remove_prefix(name.rfind('`') + 1);
    if (IsAlsoLetter(name))
        letters.emplace(name);
    if (!input->isCall() || IsNameWithIndex(input))
        return;
    for (int i = 1; i <= input->length() - int(input->isRule()); ++i)
        findLettersAlone(input->part(i), letters);
}

std::vector<ExprRef> ReadInput(ExprObject const* input, std::set<std::string> const& givenFunctions)
{
    TypedInput typed(tokensIn(input));
    typed.givenFunctions = givenFunctions;
    const Temporarily whole(Kernel::running().typedInput, &typed);
    std::vector<ExprRef> expressions = readRow(input), again;
    for (std::size_t i = 0; i < expressions.size(); ++i) {
        std::set<std::string, std::less<>> letters;
        findLettersAlone(expressions[i].get(), letters);
        if (!letters.empty() && letters != std::exchange(typed.lettersAlone, letters))
            again = readRow(input);
        if (!letters.empty())
            expressions[i] = again.at(i);
    }
    if (std::ranges::any_of(expressions, hasEmptyPlace, &ExprRef::get))
        throw SyntaxFault{int(LinkTextToUnicode(PlainTextOfBoxes(input).c_str()).find_first_of(emptyPlaces)),
                          Told("A place is still empty.")};
    return expressions;
}

std::vector<ExprRef> StatementsIn(ExprRef const& input)
{
    return input->isCallOf(Symbol::CompoundExpression) ? ArgumentsOf(input.get()) : std::vector{input};
}

ExprRef ReadBoxes(ExprObject const* boxes)
{
    if (!Kernel::running().typedInput) {
        TypedInput typed(tokensIn(boxes));
        const Temporarily whole(Kernel::running().typedInput, &typed);
        return ReadBoxes(boxes);
    }
    if (isRow(boxes) || boxes->isString() || !typedName(boxes).empty()) {
        std::vector<ExprRef> expressions = readRow(boxes);
        if (expressions.empty())
            return Symbol::Null;
        return expressions.size() == 1 ? expressions[0]
                                       : MakeFunctionExpr(Symbol::CompoundExpression, std::span(expressions));
    }
    if (boxes->isAtom())
        return boxes;
    for (BoxReading const& reading : boxReadings)
        if (boxes->hasHead(reading.box) && boxes->length() >= reading.arguments)
            return reading.read(boxes);
    if (ExprRef shown = ReadDisplayedBox(boxes, ReadBoxes))
        return shown;
    // Users see the sign of an integral, not the box of its limits.
    const bool beginsWithText = boxes->length() > 0 && boxes->part(1)->isString();
    const std::string sign = beginsWithText ? operatorIn(LinkTextToUnicode(boxes->text(1))) : std::string();
    refuse(!sign.empty() ? sign : boxes->head()->isSymbol() ? boxes->head()->text() : "this box", {});
}

bool IsPlainText(ExprObject const* boxes)
{
    if (boxes->isList())
        return std::ranges::all_of(ArgumentsOf(boxes),
                                   [](ExprRef const& part) { return IsPlainText(part.get()); });
    return isRow(boxes) ? IsPlainText(boxes->part(1)) : boxes->isString();
}

std::string PlainTextOfBoxes(ExprObject const* boxes)
{
    std::string text;
    appendPlainText(boxes, text);
    return text;
}
