#include "Cells/EvaluationInput.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/Parse.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"
#include "Text/StyledText.h"
#include "Text/TextCharacters.h"

#include <algorithm>

namespace {

BoxDataBox* boxesOf(CellScope const& scope)
{
    CellContent const* const content = scope.native();
    return content ? content->boxTree() : nullptr;
}

ContentSelection const* selectionIn(Cell& cell)
{
    NotebookSelection const& selection = cell.notebook().selection;
    return selection.type == NotebookSelection::Content && selection.anchorCell == &cell
               ? selection.content.get()
               : nullptr;
}

// Null for words, which are no formula.
StyledText const* codeIn(Cell const& cell, CellScope const& scope)
{
    return cell.isOn(StyleOption::Evaluatable) ? scope.shown().styledText() : nullptr;
}

char const* formOf(Box const& box, CellStyle const* around)
{
    CellStyle const* const style = box.resolvedStyle ? box.resolvedStyle : around;
    return style ? GetCellStyleString(style, StyleOption::FormatType) : nullptr;
}

}

bool IsInput(Cell const& cell)
{
    return cell.type != CellType::StyleData && cell.isOn(StyleOption::Evaluatable);
}

BoxSlot CellEvaluationInput(Cell& cell)
{
    LayoutCell(OutermostCell(cell));
    const CellScope scope(cell);
    BoxDataBox const* const root = boxesOf(scope);
    if (!root)
        return nullptr;
    ContentSelection const* const selection = selectionIn(cell);
    if (!selection)
        return MakeBoxDataBox(MakeEmptyOperand());
    const ContentSelection::Range range = selection->range();
    if (range.start == 0 && range.end == root->characterCount)
        return root->clone();
    BoxSlot selected = scope.shown().asBoxes(selection);
    if (!selected)
        return MakeBoxDataBox(MakeEmptyOperand());
    char const* const form = formOf(*selected, root->resolvedStyle);
    return selected->is(BoxTypeNumber::BoxDataBox) ? std::move(selected)
                                                   : MakeBoxDataBox(std::move(selected), form);
}

bool SelectionIsPartOfFormula(NotebookSelection& selection)
{
    Cell& cell = *selection.anchorCell;
    if (Selection const* const boxes = SelectionInBoxes(selection)) {
        const BoxSlot selected = CellEvaluationInput(cell);
        return !selected || IsPart(*selected, NeighboursInCode(cell, *boxes));
    }
    const CellScope scope(cell);
    StyledText const* const text = codeIn(cell, scope);
    const ContentSelection::Range range = selection.content->range();
    return !text || IsPartOfCode(*text, range.start, range.end);
}

void LeaveLineEnds(NotebookSelection& selected)
{
    Cell& cell = *selected.anchorCell;
    ContentSelection& selection = *selected.content;
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    const std::unique_ptr<ContentSelection> character = content.makeSelection();
    const auto isBlank = [&](int place) {
        content.select(*character, place, place + 1);
        return std::ranges::all_of(content.asText(TextUse::Input, character.get()), IsBlankCharacter);
    };
    const ContentSelection::Range range = selection.range();
    int start = range.start, end = range.end;
    while (start < end && isBlank(end - 1))
        --end;
    while (start < end && isBlank(start))
        ++start;
    if (start < end && (start > range.start || end < range.end))
        content.select(selection, start, end);
}

bool SelectionHasOneValue(NotebookSelection& selection)
{
    Cell& cell = *selection.anchorCell;
    const CellScope scope(cell);
    const ContentSelection::Range range = selection.content->range();
    const bool isInput =
        &OutermostCell(cell) == &cell && range.start == 0 && range.end == scope.shown().length();
    if (const BoxSlot selected = CellEvaluationInput(cell))
        return HasOneValue(*selected, isInput);
    StyledText const* const text = codeIn(cell, scope);
    return !text || HasOneValueInCode(*text, range.start, range.end);
}

static void send(Box const* box, char const* form, SYLink* link, bool withObjectNumbers)
{
    BoxLinkWriting info;
    info.isInput = true;
    info.withObjectNumbers = withObjectNumbers;
    if (box)
        box->writeToLink(link, info);
    else
        SYPutString(link, " ");
    SYPutSymbol(link, form ? form : "StandardForm");
}

void SendBoxesToKernel(Box const* box, SYLink* link, bool withObjectNumbers)
{
    send(box, box ? formOf(*box, nullptr) : nullptr, link, withObjectNumbers);
}

// A formula of a text, or a displayed one. Inputs are code in the language of their kernel, which may write
// f(x).
static bool hasCallsAsInBooks(Cell& cell)
{
    // Those that are asked about for an input of text may not have been laid out there.
    const bool isOfInput =
        (cell.isInline() && !cell.parentCell) || OutermostCell(cell).isOn(StyleOption::Evaluatable);
    return !isOfInput && cell.isOn(StyleOption::TraditionalFunctionNotation) &&
           !IsOtherLanguage(cell.style());
}

BoxSlot CodeOfFormula(Cell& cell, BoxSlot boxes)
{
    if (boxes && hasCallsAsInBooks(cell))
        WriteCallsAsCode(*boxes);
    return boxes;
}

static bool beginsWithDigit(ExprObject const* boxes)
{
    while (boxes->length() > 0)
        boxes = boxes->part(1);
    return boxes->isString() && IsASCIIDigit(Unicode(boxes->text()[0]));
}

// With calls as f(x), and a sign in products of numbers: a gap is only one there.
static ExprRef asInBooks(ExprObject const* boxes)
{
    if (boxes->isString()) {
        const std::string_view text = boxes->text();
        return text == "[" ? MakeStringExpr("(") : text == "]" ? MakeStringExpr(")") : ExprRef(boxes);
    }
    if (!HasArguments(boxes) || boxes->isPackedArray())
        return ExprRef(boxes);
    std::vector<ExprRef> parts = ArgumentsOf(boxes);
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const bool isProduct = boxes->isList() && i > 0 && i + 1 < parts.size() && parts[i]->isString() &&
                               std::string_view(parts[i]->text()) == " " &&
                               beginsWithDigit(parts[i - 1].get()) && beginsWithDigit(parts[i + 1].get());
        parts[i] = isProduct ? MakeStringExprFromUnicode(u"\u00D7") : asInBooks(parts[i].get());
    }
    return MakeFunctionExpr(ExprRef(boxes->head()), std::span(parts));
}

ExprRef ResultAsIn(Cell& cell, ExprObject const* result)
{
    const bool isCode = result->isCallOf("BoxData", 2) && result->part(2) == BuiltinSymbol(Symbol::InputForm);
    const bool isFormula = result->hasHead("BoxData") && !isCode && hasCallsAsInBooks(cell);
    return isFormula ? asInBooks(result) : ExprRef(result);
}

void SendCellToKernel(Cell& cell, SYLink* link, bool withObjectNumbers)
{
    // Styles say in which form boxes are read, and which of them are left out.
    LayoutCell(OutermostCell(cell));
    const CellScope scope(cell);
    BoxDataBox const* const boxes = boxesOf(scope);
    const BoxSlot code = boxes && hasCallsAsInBooks(cell) ? CodeOfFormula(cell, boxes->clone()) : nullptr;
    send(code ? code.get() : boxes, boxes ? formOf(*boxes, nullptr) : nullptr, link, withObjectNumbers);
}
