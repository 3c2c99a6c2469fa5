// Strings, and expressions as text and boxes.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <span>

namespace {

ExprRef joinStrings(ExprObject const* call, EvaluationData&)
{
    std::string joined;
    for (int i = 1; i <= call->length(); ++i) {
        if (!call->part(i)->isString())
            return nullptr;
        joined += call->text(i);
    }
    return MakeStringExpr(joined);
}

ExprRef stringLength(ExprObject const* call, EvaluationData&)
{
    const bool isString = call->length() == 1 && call->part(1)->isString();
    return isString ? MakeIntegerExpr(int(LinkTextToUnicode(call->text(1)).size())) : nullptr;
}

ExprRef toString(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    ExprObject const* const form = call->length() > 1 ? call->part(2) : BuiltinSymbol(Symbol::OutputForm);
    WaitForParametersIn(call->part(1));
    return MakeStringExpr(WriteForm(call->part(1), form));
}

// The inputs under HoldComplete; $Failed, with a message, when they cannot be read.
ExprRef makeExpression(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    try {
        std::vector<ExprRef> inputs = ReadInput(call->part(1));
        return MakeFunctionExpr(MakeSymbolExpr("HoldComplete"), std::span(inputs));
    } catch (SyntaxFault const& fault) {
        Kernel::running().report("Syntax", "sntx", fault.text);
        return Symbol::Failed;
    }
}

ExprRef toExpression(ExprObject const* call, EvaluationData& data)
{
    const ExprRef read = makeExpression(call, data);
    if (!read || read == Symbol::Failed)
        return read;
    ExprRef value = Symbol::Null;
    for (ExprRef const& input : ArgumentsOf(read.get()))
        value = Evaluate(input.get());
    return value;
}

// What stands in a graphic names that as the third argument.
ExprRef makeBoxes(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    ExprObject const* const place = call->length() > 2 ? call->part(3) : nullptr;
    const bool isInSpace = place && place->isSymbol() && std::string_view(place->text()) == "Graphics3D";
    return place ? MakeGraphicsBoxes(call->part(1), isInSpace, MakeBoxes) : MakeBoxes(call->part(1));
}

// What notebooks show live has the value that an input would have.
ExprRef makeBoxesOfValue(ExprObject const* call, EvaluationData& data)
{
    return call->length() < 1
               ? nullptr
               : makeBoxes(ExprReplacePart(call, 1, WithFormulasWorkedOut(call->part(1))).get(), data);
}

// Its lines and signs are no formula that could be written anew.
bool isProgram(ExprObject const* read)
{
    return read->isCallOf(Symbol::CompoundExpression) || read->hasHead("Pattern") || read->hasHead("Blank") ||
           std::ranges::any_of(ArgumentsOf(read), [](ExprRef const& part) { return isProgram(part.get()); });
}

// Null also for what an expression would not hold: remarks, or that there is nothing.
ExprRef readFormula(ExprObject const* content)
{
    try {
        const ExprRef read = ReadBoxes(content);
        const bool isWhole = read != Symbol::Null && !isProgram(read.get()) &&
                             PlainTextOfBoxes(content).find("(*") == std::string::npos;
        return isWhole ? read : nullptr;
    } catch (SyntaxFault const&) {
        return nullptr;
    }
}

bool isTraditional(ExprObject const* form)
{
    return form->isSymbol() && std::string_view(form->text()) == "TraditionalForm";
}

// f, λ or sin².
bool isName(ExprObject const* box)
{
    while (box->isCallOf("SubscriptBox", 2) || box->isCallOf("SuperscriptBox", 2) ||
           box->isCallOf("SubsuperscriptBox", 3))
        box = box->part(1);
    const std::u16string token = box->isString() ? LinkTextToUnicode(box->text()) : std::u16string();
    return !token.empty() && (IsASCIILetter(token[0]) || (token[0] >= u'\u00C0' && token[0] < u'\u2000'));
}

bool beginsWithBracket(ExprObject const* box)
{
    while (box->isCallOf("RowBox", 1) && box->part(1)->length() > 0)
        box = box->part(1, 1);
    return box->isString() && std::string_view(box->text()) == "(";
}

// In traditional notation f(x) is a call, and would be read as a product.
bool hasRoundCall(ExprObject const* boxes, bool isInTraditionalForm)
{
    if (!boxes->isCall())
        return false;
    if (boxes->isCallOf("FormBox", 2))
        return hasRoundCall(boxes->part(1), isTraditional(boxes->part(2)));
    ExprObject const* const row = boxes->isCallOf("RowBox", 1) ? boxes->part(1) : nullptr;
    for (int i = 2; isInTraditionalForm && row && i <= row->length(); ++i)
        if (isName(row->part(i - 1)) && beginsWithBracket(row->part(i)))
            return true;
    for (int i = 1; i <= boxes->length(); ++i)
        if (hasRoundCall(boxes->part(i), isInTraditionalForm))
            return true;
    return false;
}

// ConvertForm[content, form, target, mode]. Text that is no formula stays as it is. Of one with boxes only
// $Failed comes back, since its text alone would be another one: 1/x would be 1x.
ExprRef convertForm(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 3)
        return nullptr;
    ExprObject const* const content = call->part(1);
    ExprObject const* const target = call->part(3);
    if (hasRoundCall(content, isTraditional(call->part(2))))
        return Symbol::Failed;
    const ExprRef read = readFormula(content);
    if (!read && !IsPlainText(content))
        return Symbol::Failed;
    const auto text = [&](ExprObject const* form) {
        return MakeStringExpr(read ? WriteForm(read.get(), form) : PlainTextOfBoxes(content));
    };
    if (target->isListOf(2))
        return MakeListExpr(text(target->part(1)), text(target->part(2)));
    if (target == BuiltinSymbol(Symbol::InputForm))
        return text(target);
    return MakeFunctionExpr(Symbol::BoxData, read ? MakeBoxes(read.get()) : text(target), target);
}

// The value of typed boxes; $Failed when there is none of that kind.
enum class FieldValue
{
    Any,
    Held,
    Number
};

template <FieldValue kind>
ExprRef readField(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    try {
        const ExprRef read = ReadBoxes(call->part(1));
        if (kind == FieldValue::Held)
            return MakeFunctionExpr(Symbol::Hold, read);
        const ExprRef value = Evaluate(read.get());
        return kind == FieldValue::Number && !value->isNumber() ? ExprRef(Symbol::Failed) : value;
    } catch (SyntaxFault const&) {
        return Symbol::Failed;
    }
}

ExprRef simpleString(ExprObject const* call, EvaluationData&)
{
    return call->length() ? MakeStringExpr(PlainTextOfBoxes(call->part(1))) : nullptr;
}

constexpr FunctionRow rows[] = {
    {"StringJoin", joinStrings},
    {"StringLength", stringLength},
    {"ToExpression", toExpression},
    {"MakeExpression", makeExpression, true},
    {"MakeBoxes", makeBoxes, true},
    {"ToBoxes", makeBoxesOfValue},
    {"BoxForm`ConvertForm", convertForm, true},
    {"FrontEnd`Private`InputFieldBoxToExpression", readField<FieldValue::Any>, true},
    {"FrontEnd`Private`InputFieldBoxToHeldExpression", readField<FieldValue::Held>, true},
    {"FrontEnd`Private`InputFieldBoxToNumberExpression", readField<FieldValue::Number>, true},
    {"FrontEnd`Private`BoxToSimpleString", simpleString, true},
};
constexpr FunctionRow rowsOfLooks[] = {{"ToString", toString}};

}

void RegisterTextFunctions()
{
    RegisterFunctions(rows);
    RegisterFunctions(rowsOfLooks, Numbers::ExactInLists);
}
