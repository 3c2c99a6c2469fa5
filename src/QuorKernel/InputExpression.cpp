#include "QuorKernel/InputExpression.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/Text/OperatorTables.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputFaults.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <span>

namespace {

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

constexpr Fraction fractions[] = {{"¼", "1/4"}, {"½", "1/2"}, {"¾", "3/4"}, {"⅓", "1/3"}, {"⅔", "2/3"},
                                  {"⅕", "1/5"}, {"⅖", "2/5"}, {"⅗", "3/5"}, {"⅘", "4/5"}, {"⅙", "1/6"},
                                  {"⅚", "5/6"}, {"⅛", "1/8"}, {"⅜", "3/8"}, {"⅝", "5/8"}, {"⅞", "7/8"}};

bool isCalculation(ExprObject const* read)
{
    return read->isNumber() || read->isCallOf(Symbol::Power) || read->isCallOf(Symbol::Times) ||
           read->isCallOf(Symbol::Plus);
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
    std::ranges::transform(factors, factors.begin(), AssigningNothing, &ExprRef::get);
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

// Where something is asked, = compares: if(n = 0, 1, 2).
ExprRef withQuestions(ExprRef call)
{
    if (ConnectsConditions(call.get()) || call->isCallOf("Not"))
        return ExprMapParts(call.get(), AssigningNothing);
    const bool asksFirst = (call->isCallOf("If") || call->isCallOf("Piecewise")) && call->length() > 0;
    return asksFirst ? ExprReplacePart(call, 1, AssigningNothing(call->part(1))) : call;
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
        if (read->isCallOf(EquationInBrackets, 1)) // line = (y = 2 x)
            return AsCondition(complete(read->part(1)).get());
        if (read->isCallOf(IntegralBeforeMore, 2))
            return complete(MakeFunctionExpr("Integrate", read->part(1), read->part(2)).get());
        checkHead(read->head());
        checkSemicolons(read);
        ExprRef call = ExprMapParts(read, [this](ExprObject const* part) { return complete(part); });
        if (isCalculation(call->head())) // Sin^2[x] calls the 2, and Sin²[x] the square of a name
            RefuseCall(call->head(), source);
        if (call->isCallOf(Symbol::List)) // {3, , 5} has an empty field
            call = ExprMapParts(call.get(), [](ExprObject const* part) {
                return part == BuiltinSymbol(Symbol::Null) ? MakeStringExpr("") : ExprRef(part);
            });
        if (call->isCallOf(Symbol::Times)) {
            checkIntegrals(read, call.get());
            checkWords(read);
            call = productOf(ArgumentsOf(call.get()));
        }
        if (call->hasHead("Subscript") && call->length() > 1)
            call = WithEachIndex(call.get());
        if (call->hasHead("Subscript") || call->isCallOf(Symbol::Power))
            call = ExprMapParts(call.get(), AssigningNothing);
        // A sign = binds less tightly: x^2 /. x = 3.
        if (call->isCallOf(Symbol::Set, 2) && call->part(1)->isCallOf("ReplaceAll", 2) &&
            IsName(call->part(1, 2)))
            call = replacing(call->part(1), call->part(2), read->part(2)->isCallOf(Symbol::Set, 2));
        else if (call->isCallOf("ReplaceAll", 2))
            call = MakeFunctionExpr("ReplaceAll", call->part(1), AssigningNothing(call->part(2)));
        else if (call->isCallOf(Symbol::Set, 2) && call->part(2)->isCallOf(Symbol::Function, 1) &&
                 call->part(1)->contains(BuiltinSymbol(Symbol::Slot))) // Mod[#, 3] = 2 &
            call = MakeFunctionExpr(
                Symbol::Function,
                AsCondition(MakeFunctionExpr(Symbol::Set, call->part(1), call->part(2, 1)).get()));
        return WithRanges(namingEquations(read, withQuestions(std::move(call))));
    }

private:
    // sys = {y = 2 x, x + y = 3}, and line := y = 2 x. In x = 5 || x = 6 nobody gives 5 || x a value, but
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
        const bool namesEquations = call->isCallOf(Symbol::SetDelayed) || call->part(2)->isList();
        return namesEquations ? ExprReplacePart(call, 2, AssigningNothing(call->part(2))) : call;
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
        if (const std::string sign = OperatorIn(characters); !sign.empty())
            RefuseSign(sign, source);
        if (Fraction const* const fraction = FractionIn(ToUTF8(characters)))
            return ParseStringToExpr(fraction->value);
        ExamineAmount(characters, source);
        const std::string meant = NameOfSign(name);
        if (meant != name && IsParameter(meant, source.substr(0, source.find(ToUTF8(characters)))))
            throw SyntaxFault{PositionOf(ToUTF8(characters), source), // the E of f(E) = ⅇ^E can't be both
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
            RefuseSign(first == std::string::npos ? text : text.substr(first, last - first + 1), source);
        }
        for (ForeignHead const& foreign : foreignHeads)
            if (head->isSymbol() && std::strcmp(head->text(), foreign.head) == 0)
                RefuseSign(foreign.token, source);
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
                throw SyntaxFault{PositionOf(IntegralBeforeMore, source),
                                  Told("An integral ends with its dx.")};
        }
    }

    // n > 2 and n < 5 would compare n with a product.
    void checkWords(ExprObject const* product) const
    {
        constexpr std::string_view words[] = {"and", "or", "not"};
        for (ExprRef const& factor : ArgumentsOf(product)) {
            ExprObject const* const name = factor->isSymbol() ? factor.get() : factor->head();
            if (name->isSymbol() && std::ranges::find(words, name->text()) != std::end(words) &&
                !ValueOfName(name))
                throw SyntaxFault{PositionOf(name->text(), source), Told(WaysToJoinConditions)};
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
                throw SyntaxFault{PositionOf(";", source), Told(CommasNoSemicolons)};
    }

    std::string_view source;
    std::span<ExprRef const> operands;
};

}

std::string OperatorIn(std::u16string_view name)
{
    auto const* const sign = std::ranges::find_if(
        name, [](char16_t c) { return std::ranges::binary_search(OperatorCharacterTable, c); });
    return sign == name.end() ? std::string() : ToUTF8(std::u16string_view(sign, 1));
}

Fraction const* FractionIn(std::string_view token)
{
    const auto found = std::ranges::find_if(
        fractions, [token](std::string_view sign) { return token.starts_with(sign); }, &Fraction::sign);
    return found == std::end(fractions) ? nullptr : &*found;
}

ExprRef AssigningNothing(ExprObject const* part)
{
    if (part->isList() && !part->isPackedArray())
        return ExprMapParts(part, AssigningNothing);
    return AsCondition(part);
}

bool IsFunctionPattern(ExprObject const* target)
{
    if (target->isAtom() || !target->head()->isSymbol() || target->isList())
        return false;
    const auto isParameter = [](ExprRef const& part) {
        return part->isCallOf("Pattern", 2) && part->part(2)->isCallOf("Blank", 0) && IsName(part->part(1));
    };
    return std::ranges::all_of(ArgumentsOf(target), isParameter);
}

ExprRef CompleteExpression(ExprObject const* read, std::string_view source, std::span<ExprRef const> operands)
{
    return InputExpression(source, operands).complete(read);
}
