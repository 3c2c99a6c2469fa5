// How an expression becomes the value of an option: what is evaluated and by whom, and what stands for the
// value below it.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Assertions.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/FontKeywords.h"
#include "Options/Values/OptionValueTable.h"

#include <algorithm>
#include <cctype>
#include <cstring>

namespace {

using Type = NoteCommandDataRHSType;

bool keepsDynamics(Type type)
{
    return type == Type::ExpressionWithDynamics || type == Type::NumericalExpressionWithDynamics;
}

bool isNumerical(Type type)
{
    return type == Type::NumericalExpression || type == Type::NumericalExpressionWithDynamics ||
           type == Type::NumericalExpressionWithScaled;
}

// Styles and groups are rules, each of which is a value of its own.
bool isRules(Type type)
{
    return type == Type::Style || type == Type::Group;
}

// Values that an expression as it stands cannot be: the kernel may have to work them out.
bool wantsKernel(Type type)
{
    return OptionClassOfType[int(type)] != OptionClass::Expression || type > Type::Expression;
}

bool isFrontEndValue(ExprObject const* atom)
{
    return atom->isSymbol() && GetFrontEndServices().valueHandler(atom);
}

}

EvaluatedOption EvaluateOptionValue(EvaluationContext& context, NMenuCommand, Type type,
                                    ExprObject const* expression, bool kernelAllowed, int updateMode)
{
    const bool isDynamic = expression->containsDynamic();
    if ((expression->isAtom() && !isFrontEndValue(expression)) ||
        (isRules(type) && !expression->isCallOf(Symbol::Dynamic)))
        return {expression, true, !isDynamic};
    // Reading a file evaluates nothing: what is dynamic waits for an object to show it.
    if (isDynamic && !context.hasObject())
        return {};

    FullFormEvaluationData data(&context);
    data.level = context.subID;
    data.numeric = isNumerical(type);
    data.stripDynamic = !keepsDynamics(type);
    data.updateMode = updateMode;
    // Only what is dynamic, or no value yet, is the kernel's business. Everything else is data.
    data.kernel = false;
    if (isDynamic || wantsKernel(type)) {
        const bool isAnswered = IsAnsweredInFrontEnd(expression, data);
        if (!isAnswered && !context.hasObject() && !context.kernel())
            return {};
        data.kernel = kernelAllowed && !isAnswered;
    }
    ExprRef value = EvaluateOptionExpression(expression, data);
    if (!value)
        return {};
    return {std::move(value), true, data.constantResult && !isDynamic};
}

ExprRef EvaluateFullFormForOption(EvaluationContext& context, ExprObject const* expression,
                                  OptionEvaluation const& settings, bool* isConstant)
{
    if (!expression)
        return {};
    FullFormEvaluationData data(&context);
    data.level = context.subID;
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

// Boxes and cells are data: an Inherited in them is their own.
bool isHeld(ExprObject const* expression)
{
    return SymbolClass(expression->head()) == ExprSymbolClass::Held;
}

bool hasInheritedPart(ExprObject const* expression)
{
    if (expression->isAtom() || expression->isPackedArray() || expression->isSparseArray())
        return isInherited(expression);
    if (isHeld(expression))
        return false;
    for (int i = 1; i <= expression->length(); ++i)
        if (hasInheritedPart(expression->part(i)))
            return true;
    return false;
}

bool isToggle(std::string_view keyword)
{
    return keyword == "Toggle" || keyword == "ToggleFalse";
}

bool isYesOrNo(NMenuCommand option)
{
    const KeywordList list = CommandKeywordList(option);
    return list == KeywordList::Boolean || list == KeywordList::Editable || list == KeywordList::Toggle;
}

bool isOn(FullFormPlusCache const* value)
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
    if (own->isAtom() || !hasInheritedPart(own))
        return own;
    std::vector<ExprRef> parts;
    for (int i = 1; i <= own->length(); ++i)
        parts.push_back(substitute(own->part(i), samePlace(below, own, i)));
    return MakeFunctionExpr(own->head(), std::span(parts));
}

}

bool IsRelativeOptionValue(NMenuCommand option, Type type, ExprObject const* expression)
{
    if (isRules(type))
        return false;
    if (expression->isSymbolOrString())
        return isInherited(expression) || (isToggle(expression->text()) && isYesOrNo(option)) ||
               IsRelativeFontKeyword(option, expression->text());
    return hasInheritedPart(expression);
}

ExprRef SubstituteValueBelow(NMenuCommand option, ExprObject const* expression,
                             FullFormPlusCache const* below)
{
    if (expression->isSymbolOrString() && !isInherited(expression)) {
        if (!below)
            return expression;
        if (isYesOrNo(option) && isToggle(expression->text()))
            return isOn(below) ? Symbol::False : Symbol::True;
        return SettleFontKeyword(option, expression->text(), below);
    }
    if (!below)
        return expression;
    return substitute(expression, below->isRelative() ? below->written() : below->value());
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

FullFormPlusCache const* DefaultOptionValue(NMenuCommand option)
{
    using DefaultValues = std::array<OptionValueRef, NMenuCommandCount>;
    char const* const text = CommandDefault(option);
    if (!text)
        return nullptr;
    OptionValueRef& value = Everlasting<DefaultValues>()[std::size_t(option)];
    if (!value) {
        EvaluationContext context;
        const ExprRef expression = ParseOptionText(text);
        OptionValueRequest request;
        request.option = option;
        request.kernelAllowed = false;
        value = CreateOptionCache(context, expression.get(), request);
        FEAssert(value && value->hasValue());
    }
    return value.get();
}
