// How an expression becomes the value of an option: what is evaluated and by whom, and what stands for the
// value below it.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/EvaluatorFunctions.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Assertions.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/FontKeywords.h"
#include "Options/Values/OptionConversion.h"
#include "Options/Values/OptionValueTable.h"

#include <algorithm>
#include <cctype>
#include <cstring>

namespace {

using Type = OptionValueType;

bool keepsDynamics(Type type)
{
    return type == Type::ExpressionWithDynamics || type == Type::NumericalExpressionWithDynamics;
}

bool isNumerical(Type type)
{
    return type == Type::NumericalExpression || type == Type::NumericalExpressionWithDynamics ||
           type == Type::NumericalExpressionWithScaled;
}

bool isData(ExprObject const* expression)
{
    return !expression->isCall() || IsHeldHead(expression->head());
}

// Whether a part of it, data left aside, has the property.
template <class Property>
bool hasOpenPart(ExprObject const* expression, Property const& property)
{
    if (property(expression))
        return true;
    if (isData(expression))
        return false;
    for (int i = 1; i <= expression->length(); ++i)
        if (hasOpenPart(expression->part(i), property))
            return true;
    return false;
}

bool isDynamic(ExprObject const* expression)
{
    return expression->isCallOf(Symbol::Dynamic);
}

bool isFrontEndValue(ExprObject const* expression)
{
    return expression->isSymbol() && GetFrontEndServices().valueHandler(expression);
}

// Arithmetic is the only function that neither reads nor changes anything.
bool isArithmetic(ExprObject const* head)
{
    constexpr Symbol functions[] = {Symbol::Plus, Symbol::Times, Symbol::Power, Symbol::Identity};
    return std::ranges::any_of(functions, [=](Symbol function) { return head == BuiltinSymbol(function); });
}

// Whether the evaluator would do more for it than arithmetic: read or change a value, call a function.
bool isActive(ExprObject const* expression)
{
    if (expression->isSymbol())
        return isFrontEndValue(expression) || std::string_view(expression->text()).starts_with("FEPrivate`");
    if (!expression->isCall())
        return false;
    ExprObject const* const head = expression->head();
    if (isDynamic(expression) || !head->isSymbolOrString() || isFrontEndValue(head) ||
        (FindEvaluatorFunction(head) && !isArithmetic(head)))
        return true;
    if (IsHeldHead(head))
        return false;
    const int last = expression->isCallOf(Symbol::RuleDelayed, 2) ? 1 : expression->length();
    for (int i = 1; i <= last; ++i)
        if (isActive(expression->part(i)))
            return true;
    return false;
}

// Code that sets something is for its reader: to show an option changes nothing but what a Dynamic says.
bool isCode(ExprObject const* expression)
{
    if (expression->isCallOf(Symbol::Set) || expression->hasHead("FEPrivate`Set"))
        return true;
    for (int i = 1; !isDynamic(expression) && !isData(expression) && i <= expression->length(); ++i)
        if (isCode(expression->part(i)))
            return true;
    return false;
}

// Whether something shows the value there, so that its document can be asked for its trust.
bool isInDocument(EvaluationContext const& context)
{
    return context.hasObject() || context.notebook();
}

// Without a kernel the expression itself comes back, while nothing may update $Aborted, and Null when the
// answer comes later.
bool isWithoutAnswer(ExprRef const& value, ExprObject const* expression, EvaluationData const& data)
{
    constexpr int synchronous = 1;
    return (value == expression && !data.constantResult) || value == Symbol::Aborted ||
           (value == Symbol::Null && data.updateMode != synchronous);
}

// What stands as it is, whoever shows it: styles and groups, whose rules are values of their own, most atoms,
// and what holds a Dynamic for its reader.
bool isComplete(ExprObject const* expression, Type type)
{
    if (isDynamic(expression))
        return false;
    return type == Type::Style || type == Type::Group || keepsDynamics(type) ||
           (expression->isAtom() && !isFrontEndValue(expression));
}

}

WorkedOutOption WorkOutOptionValue(EvaluationContext& context, OptionUse use, CommandOrOption option,
                                   Type type, ExprObject const* expression, bool kernelAllowed,
                                   int updateMode)
{
    WorkedOutOption result;
    const auto read = [&](ExprRef value, bool isConstant) {
        if (!value)
            return false;
        const bool isValid = ReadOptionData(option, type, value, result.data);
        result.outcome = isValid ? WorkedOutOption::Valid : WorkedOutOption::Invalid;
        result.value = std::move(value);
        result.isConstant = isConstant;
        return isValid;
    };
    const bool isFinal = isComplete(expression, type);
    const bool canChange = !isFinal && expression->containsDynamic() && hasOpenPart(expression, isDynamic);
    // A list of keywords or numbers needs nobody's answer either.
    const bool isTyped = OptionClassOfType[int(type)] != OptionClass::Expression;
    if (isFinal || (isTyped ? !canChange && !isFrontEndValue(expression) : isCode(expression)))
        if (read(expression, true) || isFinal)
            return result;

    const bool mayAct = use == OptionUse::Show ? isInDocument(context) : context.hasObject();
    if (!mayAct && isActive(expression)) {
        result.outcome = WorkedOutOption::Pending;
        return result;
    }

    EvaluationData data(&context);
    data.level = context.valueNumber;
    data.numeric = isTyped || isNumerical(type);
    data.stripDynamic = !keepsDynamics(type);
    data.updateMode = updateMode;
    const bool isAnswered = IsAnsweredInFrontEnd(expression, data);
    // Expressions without Dynamic are data: the kernel is asked only for those that are no value yet.
    if (isAnswered || !canChange) {
        data.kernel = false;
        const ExprRef value = EvaluateOptionExpression(expression, data);
        const bool isForKernel = canChange && IsRefusedCall(value.get());
        if (!isForKernel && (read(value, data.constantResult && !canChange) || isAnswered))
            return result;
    }
    // What only the kernel knows waits for an object to show it.
    result.outcome = WorkedOutOption::Pending;
    if (!kernelAllowed || !context.hasObject())
        return result;
    data.kernel = true;
    const ExprRef value = EvaluateOptionExpression(expression, data);
    if (!isWithoutAnswer(value, expression, data))
        read(value, data.constantResult && !canChange);
    return result;
}

ExprRef EvaluateForOption(EvaluationContext& context, ExprObject const* expression,
                          OptionEvaluation const& settings, bool* isConstant)
{
    if (!expression)
        return {};
    EvaluationData data(&context);
    data.level = context.valueNumber;
    data.kernel = settings.kernelAllowed;
    data.frontEnd = settings.frontEndFirst;
    data.numeric = settings.numeric;
    data.printToMessages = settings.printToMessages;
    data.trusted = settings.trusted;
    data.updateMode = settings.updateMode;
    if (settings.withoutDependencies)
        data.dependencyCallback = nullptr;
    ExprRef value = EvaluateOptionExpression(expression, data);
    if (isConstant)
        *isConstant = data.constantResult;
    return value;
}

namespace {

bool isInherited(ExprObject const* expression)
{
    return expression == BuiltinSymbol(Symbol::Inherited);
}

bool isToggle(std::string_view keyword)
{
    return keyword == "Toggle" || keyword == "ToggleFalse";
}

bool isYesOrNo(CommandOrOption option)
{
    const KeywordList list = CommandKeywordList(option);
    return list == KeywordList::Boolean || list == KeywordList::Editable || list == KeywordList::Toggle;
}

bool isOn(OptionValue const* value)
{
    ExprObject const* const expression = value ? value->value() : nullptr;
    return expression && expression->isSymbolOrString() && std::strcmp(expression->text(), "True") == 0;
}

// The part that stands in the same place: of a list by position, of rules by name. Anything that is no list
// stands for every place.
ExprObject const* samePlace(ExprObject const* below, ExprObject const* own, int i)
{
    if (!below || !below->isList() || !own->isList())
        return below;
    ExprObject const* const part = own->part(i);
    if (part->isRule()) {
        for (int k = 1; k <= below->length(); ++k)
            if (below->part(k)->isRule() && below->part(k)->part(1) == part->part(1))
                return below->part(k, 2);
        return nullptr;
    }
    return i <= below->length() ? below->part(i) : nullptr;
}

ExprRef substitute(ExprObject const* own, ExprObject const* below)
{
    if (isInherited(own))
        return below ? ExprRef(below) : ExprRef(Symbol::Automatic);
    if (own->isAtom() || !hasOpenPart(own, isInherited))
        return own;
    std::vector<ExprRef> parts;
    for (int i = 1; i <= own->length(); ++i)
        parts.push_back(substitute(own->part(i), samePlace(below, own, i)));
    return MakeFunctionExpr(own->head(), std::span(parts));
}

}

bool IsRelativeOptionValue(CommandOrOption option, Type type, ExprObject const* expression)
{
    if (type == Type::Style || type == Type::Group)
        return false;
    if (expression->isSymbolOrString())
        return isInherited(expression) || (isToggle(expression->text()) && isYesOrNo(option)) ||
               IsRelativeFontKeyword(option, expression->text());
    return hasOpenPart(expression, isInherited);
}

ExprRef SubstituteValueBelow(CommandOrOption option, ExprObject const* expression, OptionValue const* below)
{
    if (expression->isSymbolOrString() && !isInherited(expression)) {
        if (isYesOrNo(option) && isToggle(expression->text()))
            return isOn(below) ? Symbol::False : Symbol::True;
        return SettleFontKeyword(option, expression->text(), below);
    }
    return substitute(expression, below->value());
}

ExprRef JoinRelativeExprs(ExprObject const* expression, ExprObject const* below)
{
    const bool areExact = hasOpenPart(expression, isInherited) &&
                          (hasOpenPart(below, isInherited) || hasOpenPart(below, isDynamic));
    return areExact ? substitute(expression, below) : ExprRef();
}

ExprRef ParseOptionText(char const* text)
{
    const std::string_view all = text;
    if (all == "{}")
        return SharedExprs().emptyList;
    const auto isLetter = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '$'; };
    if (std::isalpha(static_cast<unsigned char>(all.front())) && std::ranges::all_of(all, isLetter))
        return MakeSymbolExpr(all);
    return ParseStringToExpr(all, TextEncoding::Bytes, UnparsedAsNull);
}

OptionValue const* DefaultOptionValue(CommandOrOption option)
{
    using DefaultValues = std::array<OptionValueRef, CommandOrOptionCount>;
    char const* const text = CommandDefault(option);
    if (!text)
        return nullptr;
    static Everlasting<DefaultValues> only;
    OptionValueRef& value = (*only)[std::size_t(option)];
    if (!value) {
        EvaluationContext context;
        const ExprRef expression = ParseOptionText(text);
        OptionValueRequest request;
        request.option = option;
        request.kernelAllowed = false;
        value = MakeOptionValue(context, expression.get(), request);
        CheckThat(value && value->hasValue());
    }
    return value.get();
}
