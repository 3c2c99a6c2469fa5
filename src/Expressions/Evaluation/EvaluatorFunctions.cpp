#include "Expressions/Evaluation/EvaluatorFunctions.h"

#include "Containers/Map.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/CounterNumerals.h"
#include "Expressions/ExprArray.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/VariableNames.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Everlasting.h"
#include "Synaptor/NumberText.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <string_view>

namespace {

bool isMachineNumber(ExprObject const* expression)
{
    return expression->isMachineInteger() || expression->isMachineReal();
}

bool areMachineNumbers(ExprObject const* call)
{
    for (int i = 1; i <= call->length(); ++i)
        if (!isMachineNumber(call->part(i)))
            return false;
    return true;
}

// An integer while all operands are integers and the value is one of 32 bits.
ExprRef numberFrom(ExprObject const* call, double value)
{
    if (!std::isfinite(value))
        return nullptr;
    bool isInteger = value >= INT_MIN && value <= INT_MAX && value == std::trunc(value);
    for (int i = 1; isInteger && i <= call->length(); ++i)
        isInteger = call->part(i)->isMachineInteger();
    return isInteger ? MakeIntegerExpr(int(value)) : MakeRealExpr(value);
}

ExprRef evaluatePlus(ExprObject const* call, EvaluationData&)
{
    if (!areMachineNumbers(call))
        return nullptr;
    double sum = 0;
    for (int i = 1; i <= call->length(); ++i)
        sum += call->partReal(i);
    return numberFrom(call, sum);
}

ExprRef evaluateTimes(ExprObject const* call, EvaluationData&)
{
    if (!areMachineNumbers(call))
        return nullptr;
    double product = 1;
    for (int i = 1; i <= call->length(); ++i)
        product *= call->partReal(i);
    return numberFrom(call, product);
}

ExprRef evaluatePower(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !areMachineNumbers(call))
        return nullptr;
    const double base = call->partReal(1), exponent = call->partReal(2);
    const bool isUndefined = base == 0 && exponent <= 0;
    return isUndefined ? nullptr : numberFrom(call, std::pow(base, exponent));
}

// Whether the value of an operand can be a number, as far as it shows before anything is evaluated.
bool canBeNumber(ExprObject const* operand, EvaluationData& data)
{
    if (operand->isSymbol()) {
        const ExprRef value = VariableValue(operand, data);
        return value ? isMachineNumber(value.get()) : GetFrontEndServices().valueHandler(operand) != nullptr;
    }
    if (operand->isAtom())
        return isMachineNumber(operand);
    ExprObject const* const head = operand->head();
    return operand->isCallOf(Symbol::Slot) ||
           (SymbolClass(head) != ExprSymbolClass::Head && !IsHeldHead(head));
}

bool acceptsNumbers(ExprObject const* call, EvaluationData& data)
{
    for (int i = 1; i <= call->length(); ++i)
        if (!canBeNumber(call->part(i), data))
            return false;
    return true;
}

ExprRef evaluateIdentity(ExprObject const* call, EvaluationData&)
{
    return call->length() == 1 ? call->part(1) : nullptr;
}

ExprRef evaluateToString(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1)
        return nullptr;
    ExprObject const* const argument = call->part(1);
    if (argument->isString())
        return argument;
    const std::string text = ExprToString(argument);
    return MakeStringExprFromBytes({reinterpret_cast<std::uint8_t const*>(text.data()), text.size()});
}

bool canBeText(ExprObject const* operand, EvaluationData& data)
{
    const ExprRef value = operand->isSymbol() ? VariableValue(operand, data) : ExprRef(operand);
    return value && value->isString();
}

bool isTruth(ExprObject const* value)
{
    return value == BuiltinSymbol(Symbol::True) || value == BuiltinSymbol(Symbol::False);
}

bool canBeTruth(ExprObject const* operand, EvaluationData& data)
{
    return isTruth(operand) || (operand->isSymbol() && isTruth(VariableValue(operand, data).get()));
}

// Numbers, strings, True and False look alike in every form.
bool acceptsSimpleContent(ExprObject const* call, EvaluationData& data)
{
    return (call->length() == 1 || call->length() == 2) &&
           (canBeNumber(call->part(1), data) || canBeText(call->part(1), data) ||
            canBeTruth(call->part(1), data));
}

ExprRef boxesOf(ExprObject const* value);

// "a", ",", "b"
ExprRef boxesOfArguments(ExprObject const* call, char const* between)
{
    std::vector<ExprRef> row;
    for (int i = 1; i <= call->length(); ++i) {
        if (i > 1)
            row.push_back(MakeStringExpr(between));
        row.push_back(boxesOf(call->part(i)));
    }
    return row.size() == 1 ? row.front() : MakeFunctionExpr("RowBox", MakeListExpr(std::span(row)));
}

// Values of the program are numbers, texts, names, and lists, rules and calls of these.
ExprRef boxesOf(ExprObject const* value)
{
    if (value->isCallOf(Symbol::Rule, 2))
        return boxesOfArguments(value, "->");
    if (value->isCall()) {
        std::vector<ExprRef> row;
        if (!value->isList())
            row.push_back(boxesOf(value->head()));
        row.push_back(MakeStringExpr(value->isList() ? "{" : "["));
        if (value->length() > 0)
            row.push_back(boxesOfArguments(value, ","));
        row.push_back(MakeStringExpr(value->isList() ? "}" : "]"));
        return MakeFunctionExpr("RowBox", MakeListExpr(std::span(row)));
    }
    if (!isMachineNumber(value))
        return MakeStringExpr(WrittenVariableName(ExprToString(value)));
    char buffer[LongestMachineNumber];
    std::string_view number = WriteNumber(value, buffer);
    // What the mark stands in is shown with as many digits as the reader wants to see.
    char marked[LongestRealText + 1];
    if (value->isMachineReal() && std::isfinite(value->realValue()))
        number = {marked, std::size_t(WriteRealText(value->realValue(), PrecisionMark::Always, marked))};
    if (!number.starts_with('-'))
        return MakeStringExpr(number);
    return MakeFunctionExpr("RowBox", MakeListExpr(MakeStringExpr("-"), MakeStringExpr(number.substr(1))));
}

ExprRef evaluateToBoxes(ExprObject const* call, EvaluationData&)
{
    return IsRefusedCall(call->part(1)) ? nullptr : boxesOf(call->part(1));
}

// What Set can give a value, besides the variables of modules.
FrontEndValueHandler const* settableValue(ExprObject const* target)
{
    ExprObject const* const name = target->isSymbol() ? target : target->head();
    FrontEndValueHandler const* const handler =
        name->isSymbol() ? GetFrontEndServices().valueHandler(name) : nullptr;
    return handler && handler->set ? handler : nullptr;
}

ExprRef evaluateSet(ExprObject const* call, EvaluationData& data)
{
    FrontEndServices const& services = GetFrontEndServices();
    if (call->length() != 2 || !services.mayRun(data, call))
        return nullptr;
    ExprObject const *const target = call->part(1), *const value = call->part(2);
    if (services.setModuleVariable(data, target, value))
        return value;
    FrontEndValueHandler const* const handler = settableValue(target);
    return handler ? handler->set(target, value, data) : nullptr;
}

bool acceptsTarget(ExprObject const* call, EvaluationData& data)
{
    return call->length() == 2 &&
           (GetFrontEndServices().isModuleTarget(data, call->part(1)) || settableValue(call->part(1)));
}

// x[[2, 1]] of a list that a variable holds.
ExprRef evaluateElement(ExprObject const* call, EvaluationData& data)
{
    if (call->length() < 2 || !call->part(1)->isSymbol())
        return nullptr;
    ExprRef element = VariableValue(call->part(1), data);
    for (int i = 2; element && i <= call->length(); ++i) {
        const int place = call->part(i)->isMachineInteger() ? call->partInteger(i) : 0;
        const bool isThere = element->isList() && place >= 1 && place <= element->length();
        element = isThere ? ExprRef(element->part(place)) : nullptr;
    }
    return element;
}

// A kernel that may be asked knows what its own code has done with the list.
bool acceptsElement(ExprObject const* call, EvaluationData& data)
{
    return !data.kernel && evaluateElement(call, data);
}

using PrivateVariables = Map<ExprObject const*, ExprObject const*, ExprPolicy, ExprPolicy>;

PrivateVariables& privateVariables()
{
    static Everlasting<PrivateVariables> only;
    return *only;
}

bool isPrivateVariable(ExprObject const* symbol)
{
    constexpr std::string_view context = "FEPrivate`";
    return symbol->isSymbol() && std::string_view(symbol->text()).starts_with(context) &&
           !FindEvaluatorFunction(symbol) && !GetFrontEndServices().valueHandler(symbol);
}

ExprRef evaluatePrivateSet(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2 || !isPrivateVariable(call->part(1)) || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    privateVariables().putOrReplace(call->part(1), call->part(2));
    return call->part(2);
}

bool acceptsPrivateVariable(ExprObject const* call, EvaluationData&)
{
    return call->length() == 2 && isPrivateVariable(call->part(1));
}

ExprRef evaluateNumerals(ExprObject const* call, EvaluationData&)
{
    const Numerals numerals =
        std::ranges::find(NumeralFunctions, call->head()->text(), &NumeralFunction::name)->numerals;
    const bool isNumber = call->length() == 1 && call->part(1)->isMachineInteger();
    const std::string text = isNumber ? NumberInNumerals(call->part(1)->integerValue(), numerals) : "";
    return text.empty() ? nullptr : MakeStringExpr(text);
}

class FunctionTable
{
public:
    FunctionTable()
    {
        put(Symbol::Plus, {evaluatePlus, HeldArguments::None, acceptsNumbers});
        put(Symbol::Times, {evaluateTimes, HeldArguments::None, acceptsNumbers});
        put(Symbol::Power, {evaluatePower, HeldArguments::None, acceptsNumbers});
        put(Symbol::Identity, {evaluateIdentity});
        put(MakeSymbolExpr("ToBoxes"), {evaluateToBoxes, HeldArguments::None, acceptsSimpleContent});
        put(Symbol::Part, {evaluateElement, HeldArguments::First, acceptsElement});
        put(Symbol::Set, {evaluateSet, HeldArguments::First, acceptsTarget});
        put(MakeSymbolExpr("FEPrivate`Set"),
            {evaluatePrivateSet, HeldArguments::First, acceptsPrivateVariable});
        put(MakeSymbolExpr("FEPrivate`ToString"), {evaluateToString});
        for (NumeralFunction const& function : NumeralFunctions)
            put(MakeSymbolExpr(function.name), {evaluateNumerals});
    }

    void put(ExprRef const& head, EvaluatorRow const& row) { rows.putOrReplace(head.get(), row); }
    EvaluatorRow const* find(ExprObject const* head) const
    {
        auto const* const entry = rows.findNode(head);
        return entry ? &entry->value : nullptr;
    }

private:
    Map<ExprObject const*, EvaluatorRow, ExprPolicy> rows;
};

FunctionTable& functionTable()
{
    static Everlasting<FunctionTable> only;
    return *only;
}

}

EvaluatorRow const* FindEvaluatorFunction(ExprObject const* head)
{
    return functionTable().find(head);
}

bool IsRefusedCall(ExprObject const* value)
{
    return value && value->isCall() && FindEvaluatorFunction(value->head());
}

void RegisterEvaluatorFunction(char const* name, EvaluatorFunction function, bool hold)
{
    functionTable().put(MakeSymbolExpr(name), {function, hold ? HeldArguments::All : HeldArguments::None});
}

ExprRef VariableValue(ExprObject const* symbol, EvaluationData& data)
{
    if (ExprRef value = GetFrontEndServices().moduleVariable(data, symbol))
        return value;
    return privateVariables().get(symbol);
}
