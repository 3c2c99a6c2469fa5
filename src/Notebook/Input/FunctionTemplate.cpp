#include "Notebook/Input/FunctionTemplate.h"

#include "Boxes/EvaluationServices.h"
#include "Boxes/FunctionInfo.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/Selecting/CodeContext.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Notebook.h"
#include "Options/EvaluationContext.h"
#include "Synaptor/LinkText.h"

#include <vector>

namespace {

struct Call
{
    std::string name; // empty outside of calls
    int argument = 0;
};

Call callAtCaret(Notebook& notebook)
{
    Selection const* const selection = SelectionInBoxes(notebook.selection);
    if (!selection)
        return {};
    const CellScope scope(*notebook.selection.anchorCell);
    const FunctionAtCaret found = FindFunctionAtCaret(*selection);
    const bool isSymbol = found.head && found.head->is(BoxTypeNumber::BasicBox) &&
                          found.head->getLexicalClass() == SymbolLexicalClass;
    return isSymbol ? Call{EncodeLinkText(found.head->characters()), found.argument} : Call();
}

std::u16string formOf(ArgumentTemplate const& arguments)
{
    std::u16string form;
    for (ArgumentPattern const& pattern : arguments.patterns) {
        if (!form.empty())
            form += u", ";
        if (pattern.isList)
            form += u'{' + formOf(pattern.elements) + u'}';
        else if (pattern.name)
            form += DecodeLinkText(pattern.name);
        if (pattern.isSequence)
            form += u'\u2026';
    }
    return form;
}

// What the kernel has told of the function; empty when that is nothing.
std::u16string knownForm(Notebook& notebook, std::string const& name)
{
    const EvaluationContext context(*notebook.selection.anchorCell);
    FunctionInfo const* const info = GetEvaluationServices().functionInfo(context, name);
    return info && !info->arguments.patterns.empty()
               ? DecodeLinkText(name) + u'[' + formOf(info->arguments) + u']'
               : std::u16string();
}

}

void FunctionTemplate::follow(char16_t typed)
{
    constexpr std::u16string_view beginnings = u"[]{},";
    if (name.empty() && (typed == 0 || beginnings.find(typed) == beginnings.npos))
        return;
    const Call call = callAtCaret(notebook);
    if (call.name.empty())
        return hide();
    if (call.name != name)
        begin(call.name);
    else if (call.argument == argument)
        return;
    argument = call.argument;
    show();
}

void FunctionTemplate::begin(std::string const& function)
{
    hide();
    const std::optional<Rect> caret = SelectionOnDesktop(notebook);
    if (!caret)
        return;
    constexpr FixCoord line = 12 * FixCoordsPerPoint; // the tooltip keeps its own distance below the point
    place = {caret->left, caret->bottom - line};
    name = function;
    form = knownForm(notebook, name);
    const EvaluationContext context(*notebook.selection.anchorCell);
    const int kernel = form.empty() ? GetEvaluationServices().kernelNumberAt(context) : 0;
    if (kernel == 0)
        return;
    const ExprRef reference =
        MakeFunctionExpr("NotebookObject", MakeSymbolExpr("$FrontEnd"), MakeIntegerExpr(notebook.number));
    GetEvaluationServices().evaluateLater(
        kernel,
        MakeFunctionExpr("FE`TemplateTooltip", reference, MakeIntegerExpr(++request), MakeStringExpr(name))
            .get());
}

void FunctionTemplate::receive(int answered, std::u16string_view answer)
{
    if (name.empty() || answered != request)
        return;
    form = answer;
    show();
}

void FunctionTemplate::show()
{
    if (form.empty())
        return;
    const ExprRef asWritten = MakeRuleExpr(MakeSymbolExpr("AutoSpacing"), MakeSymbolExpr("False"));
    const ExprRef boxes = MakeFunctionExpr("StyleBox", MarkedCallForm(form, argument), asWritten);
    tooltip.show(boxes.get(), notebook.selection.anchorCell);
    tooltip.place(TooltipPlacement::Below, place);
}

void FunctionTemplate::hide()
{
    if (name.empty())
        return;
    name.clear();
    form.clear();
    tooltip.show(nullptr);
}

// The last argument stands for all others when it ends in an ellipsis.
ExprRef MarkedCallForm(std::u16string_view form, int argument)
{
    std::vector<std::size_t> edges; // the first bracket, the commas, and the last bracket
    int depth = 0;
    for (std::size_t i = 0; i < form.size(); ++i) {
        const bool opens = form[i] == u'[' || form[i] == u'{', closes = form[i] == u']' || form[i] == u'}';
        depth -= closes;
        if ((opens && depth == 0) || (closes && depth == 0) || (form[i] == u',' && depth == 1))
            edges.push_back(i);
        depth += opens;
    }
    const int count = int(edges.size()) - 1;
    if (argument >= count && count > 0 && form.substr(0, edges.back()).ends_with(u'\u2026'))
        argument = count - 1;
    if (argument < 0 || argument >= count)
        return MakeFunctionExpr("RowBox", MakeListExpr(MakeStringExprFromUnicode(form)));
    std::size_t start = edges[std::size_t(argument)] + 1;
    const std::size_t end = edges[std::size_t(argument) + 1];
    while (start < end && form[start] == u' ')
        ++start;
    const ExprRef bold = MakeRuleExpr(MakeSymbolExpr("FontWeight"), MakeStringExpr("Bold"));
    return MakeFunctionExpr(
        "RowBox",
        MakeListExpr(
            MakeStringExprFromUnicode(form.substr(0, start)),
            MakeFunctionExpr("StyleBox", MakeStringExprFromUnicode(form.substr(start, end - start)), bold),
            MakeStringExprFromUnicode(form.substr(end))));
}
