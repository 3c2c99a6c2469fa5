// What concerns the front end: output, questions, requests, settings, names.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/CallForms.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/PlotOptions.h"
#include "QuorKernel/SymbolNames.h"
#include "QuorKernel/TableOptions.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <span>

namespace {

std::string outputText(ExprObject const* expression, int first = 1)
{
    std::string text;
    for (int i = first; i <= expression->length(); ++i)
        text += WriteForm(expression->part(i), BuiltinSymbol(Symbol::OutputForm));
    return text;
}

// Pictures, tables and controls, which no text can show.
bool isDisplayed(ExprRef const& value)
{
    return value->head()->isSymbol() && IsDisplayedHead(value->head()->text());
}

ExprRef print(ExprObject const* call, EvaluationData&)
{
    std::vector<ExprRef> printed = ArgumentsOf(call);
    if (std::ranges::none_of(printed, isDisplayed)) {
        Kernel::running().print(outputText(call));
        return Symbol::Null;
    }
    std::ranges::transform(printed, printed.begin(), MakeBoxes, &ExprRef::get);
    const ExprRef row = MakeFunctionExpr("RowBox", MakeListExpr(std::span(printed)));
    Kernel::running().send(
        "ExpressionPacket",
        {MakeFunctionExpr("Cell", MakeFunctionExpr(Symbol::BoxData, row), MakeStringExpr("Print"))});
    return Symbol::Null;
}

// Message[symbol::tag, details…]
ExprRef message(ExprObject const* call, EvaluationData&)
{
    ExprObject const* const name = call->length() ? call->part(1) : nullptr;
    const bool isName =
        name && name->length() == 2 && name->head()->isString() && !std::strcmp(name->head()->text(), "::");
    if (!isName || !name->part(1)->isSymbol() || !name->part(2)->isSymbolOrString())
        return nullptr;
    const std::string details = outputText(call, 2);
    Kernel::running().report(name->text(1), name->text(2), details.empty() ? "(no text)" : details);
    return Symbol::Null;
}

ExprRef inputString(ExprObject const* call, EvaluationData&)
{
    return Kernel::running().ask("InputStringPacket", {MakeStringExpr(outputText(call))});
}

// Whoever answers with what can't be read is asked again, and sees where the fault is.
ExprRef input(ExprObject const* call, EvaluationData&)
{
    Kernel& kernel = Kernel::running();
    for (;;) {
        const ExprRef answer = kernel.ask("InputPacket", {MakeStringExpr(outputText(call))});
        try {
            ReadInput(answer.get());
        } catch (SyntaxFault const& fault) {
            kernel.send("SyntaxPacket", {MakeIntegerExpr(fault.position)});
            continue;
        }
        return Evaluate(MakeFunctionExpr("ToExpression", answer).get());
    }
}

ExprRef dialog(ExprObject const*, EvaluationData&)
{
    Kernel::running().runDialog();
    return Symbol::Null;
}

// The head of a request is the front end's, its arguments are evaluated here.
ExprRef callFrontEnd(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 1)
        return nullptr;
    std::vector<ExprRef> arguments = ArgumentsOf(call->part(1));
    for (ExprRef& argument : arguments)
        argument = EvaluateInFrontEnd(argument.get(), data);
    const ExprRef packet = call->part(1)->isAtom()
                               ? ExprRef(call->part(1))
                               : MakeFunctionExpr(call->part(1)->head(), std::span(arguments));
    Kernel::running().dynamics.noteFrontEndRead();
    return Kernel::running().ask("CallPacket", {packet});
}

ExprRef frontEndValue(ExprObject const* call, EvaluationData&)
{
    Kernel::running().dynamics.noteFrontEndRead();
    return Kernel::running().ask("CallPacket", {call});
}

ExprRef connectLink(ExprObject const* call, EvaluationData&)
{
    const bool isPreemptive = call->length() == 1 && call->part(1) == BuiltinSymbol(Symbol::PreemptiveLink);
    return Kernel::running().connectParallelLink(isPreemptive) ? call->part(1)
                                                               : BuiltinSymbol(Symbol::Failed);
}

ExprRef setResultForm(ExprObject const* call, EvaluationData&)
{
    if (call->length() == 1 && call->part(1)->isSymbol())
        Kernel::running().resultForm = call->part(1);
    return Symbol::Null;
}

ExprRef setLanguage(ExprObject const* call, EvaluationData&)
{
    if (call->length() == 1 && call->part(1)->isString())
        Kernel::running().language = LanguageNamed(call->text(1));
    return Symbol::Null;
}

ExprRef takeSetting(ExprObject const*, EvaluationData&)
{
    return Symbol::Null;
}

ExprRef knownNames()
{
    std::vector<ExprRef> names;
    for (auto const& known :
         {FunctionNames(), DisplayedHeadNames(), PlotOptionNames(), TableOptionNames(), NamedValueNames()})
        for (const std::string_view name : known)
            names.push_back(MakeStringExpr(name));
    for (const std::u16string_view sign : NamedSigns())
        names.push_back(MakeStringExprFromUnicode(sign));
    for (BuiltinSymbolRow const& row : BuiltinSymbolRows)
        if (row.symbolClass == ExprSymbolClass::Value)
            names.push_back(MakeStringExpr(row.name));
    return MakeListExpr(std::span(names));
}

ExprRef writtenNames()
{
    std::vector<ExprRef> names;
    for (std::string const& name : NamesAtSchool())
        names.push_back(MakeStringExpr(name));
    return MakeListExpr(std::span(names));
}

// An entry is a context with the names defined, removed, and known in it.
ExprRef sendSymbolContexts(ExprObject const*, EvaluationData&)
{
    Kernel& kernel = Kernel::running();
    const bool isFirst = !std::exchange(kernel.hasSentNames, true);
    const ExprRef global = MakeStringExpr("Global`"), system = MakeStringExpr("System`");
    ExprObject const* const none = SharedExprs().emptyList;
    std::vector<ExprRef> entries;
    if (isFirst) {
        entries.push_back(MakeListExpr(system, knownNames()));
        // Beside the user's own names: he may give one of these a value.
        entries.push_back(MakeListExpr(global, none, none, writtenNames()));
    }
    entries.push_back(MakeListExpr(global, none, none, kernel.values.namesWithValues()));
    kernel.send(isFirst ? "SetKernelSymbolContexts" : "UpdateKernelSymbolContexts",
                {global, MakeListExpr(global, system), MakeListExpr(std::span(entries))});
    return Symbol::Null;
}

ExprRef completeName(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !call->part(1)->isString())
        return nullptr;
    std::vector<ExprRef> names;
    for (ExprRef const& list : {knownNames(), writtenNames(), Kernel::running().values.namesWithValues()})
        for (ExprRef const& name : ArgumentsOf(list.get()))
            if (std::string_view(name->text()).starts_with(call->text(1)))
                names.push_back(name);
    Kernel::running().send("CompletionsListPacket", {MakeListExpr(std::span(names))});
    return Symbol::Null;
}

ExprRef checkSpelling(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !call->part(1)->isString())
        return nullptr;
    std::vector<ExprRef> names;
    for (ExprRef const& name : ArgumentsOf(knownNames().get()))
        if (AreAlikeNames(name->text(), call->text(1)))
            names.push_back(name);
    Kernel::running().send("SpellingSuggestionsPacket", {MakeListExpr(std::span(names))});
    return Symbol::Null;
}

// [notebook, number of the request, name]
ExprRef sendCallForm(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 3 || !call->part(3)->isString())
        return nullptr;
    if (const std::string_view form = CallFormOf(call->text(3)); !form.empty())
        Kernel::running().send("TemplateTooltipPacket", {call->part(1), call->part(2), MakeStringExpr(form)});
    return Symbol::Null;
}

// A place to fill for each word, the first of them for the caret.
std::u16string placesOf(std::string_view arguments)
{
    constexpr char16_t caret = 0xF527, place = 0xF528;
    std::u16string text;
    bool isInWord = false;
    for (const char character : arguments) {
        const bool isLetter = std::isalnum(static_cast<unsigned char>(character));
        if (!isLetter)
            text += char16_t(character);
        else if (!isInWord)
            text += text.find(caret) == text.npos ? caret : place;
        isInWord = isLetter;
    }
    return text;
}

// Writes how the function is called behind its name.
ExprRef insertCallForm(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !call->part(1)->isString())
        return nullptr;
    const std::string function = FunctionMeantBy(call->text(1)); // Solve for solve
    const std::string_view form = CallFormOf(function);
    const std::u16string places = placesOf(form.empty() ? "[x]" : form.substr(function.size()));
    return Kernel::running().ask(
        "CallPacket", {MakeFunctionExpr("FrontEnd`NotebookApply", MakeFunctionExpr("FrontEnd`InputNotebook"),
                                        MakeStringExprFromUnicode(places))});
}

constexpr FunctionRow rows[] = {
    {"Print", print},
    {"Message", message, true},
    {"Input", input},
    {"InputString", inputString},
    {"Dialog", dialog},
    {"FrontEndExecute", callFrontEnd, true},
    {"Synaptor`CallFrontEnd", callFrontEnd, true},
    {"FrontEnd`Value", frontEndValue},
    {"LinkConnect", connectLink, true},
    {"FrontEnd`Private`GetUpdatedSymbolContexts", sendSymbolContexts},
    {"FE`FC", completeName},
    {"FE`FlC", completeName},
    {"FE`FT", insertCallForm},
    {"FE`CheckSpelling", checkSpelling},
    {"FE`TemplateTooltip", sendCallForm, true},
    {"FE`SetResultForm", setResultForm, true},
    {"FE`WW", takeSetting, true},
    {"FE`SetLegacyGraphicsCompatibility", takeSetting, true},
    {"FE`SetGraphicsFormatType", takeSetting},
    {"FE`SetLanguage", setLanguage},
    {"FE`SetEvaluationNotebookFileName", takeSetting, true},
    {"FE`SetOutputSizeLimit", takeSetting, true},
    {"FE`SetUseTextFormattingWhenConvertingInput", takeSetting, true},
    {"FE`SetUseTextFormattingWhenConvertingOutput", takeSetting, true},
    {"FE`SetBoxForms", takeSetting, true},
    {"Debugger`DebugOn", takeSetting, true},
    {"Debugger`DebugOff", takeSetting, true},
    {"Runtime`SetExecutionState", takeSetting, true},
};

}

void RegisterFrontEndFunctions()
{
    RegisterFunctions(rows);
}
