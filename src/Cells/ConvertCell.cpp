#include "Cells/ConvertCell.h"

#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace {

// BoxData[…], TextData[…] or a text.
ExprRef expressionOf(CellContent const& content)
{
    const PutFileOptions options;
    return ParseStringToExpr(WriteToText(options, [&](sNoteStream* stream) {
        sNoteStreamOrSYLink target{stream, nullptr};
        content.write(target, options);
    }));
}

std::unique_ptr<CellContent> contentOf(cellRecord& cell, CellType type, ExprRef const& data)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    return link && data->putToLink(link.get()) ? KindOfCellType(type).read(cell, link.get()) : nullptr;
}

// What of a formula is text: characters in rows, and some of them in styles.
class TextRuns
{
public:
    // False when there is more in it.
    bool add(ExprObject const& boxes)
    {
        if (boxes.isString()) {
            text += ExprToNoteString(&boxes).view();
            return true;
        }
        if (boxes.hasHead("StyleBox") && boxes.part(1) && boxes.part(1)->isString()) {
            endRun();
            runs.emplace_back(&boxes);
            return true;
        }
        ExprObject const* const row = boxes.isCallOf("RowBox", 1) ? boxes.part(1) : &boxes;
        if (!row->isList())
            return false;
        for (int i = 1; i <= row->length(); ++i)
            if (!add(*row->part(i)))
                return false;
        return true;
    }

    ExprRef expression()
    {
        if (runs.empty())
            return MakeStringExprFromUnicode(text);
        endRun();
        return MakeFunctionExpr("TextData", MakeListExpr(std::span(runs)));
    }

private:
    void endRun()
    {
        if (!text.empty())
            runs.push_back(MakeStringExprFromUnicode(std::exchange(text, {})));
    }

    std::u16string text;
    std::vector<ExprRef> runs;
};

// A formula that is more than text stands in the text as a cell of its own.
ExprRef textOfFormula(ExprObject const& data)
{
    ExprObject const* const boxes = data.isCallOf("BoxData") ? data.part(1) : &data;
    if (!boxes)
        return MakeStringExpr("");
    if (TextRuns runs; runs.add(*boxes))
        return runs.expression();
    return MakeFunctionExpr("TextData",
                            MakeFunctionExpr("Cell", MakeFunctionExpr("BoxData", ExprRef(boxes))));
}

std::unique_ptr<CellContent> typedFormula(cellRecord& cell, std::u16string_view text)
{
    if (text.empty())
        return TypesetContent::makeEmpty(cell);
    const DefaultFormat form = GetStyleDefaultFormatType(cell.effectiveStyle, false);
    BoxSlot boxes = CreateBoxFromCString(text, cell.effectiveStyle, false, true);
    return std::make_unique<TypesetContent>(cell, MakeBoxDataBox(std::move(boxes), form.name));
}

// The boxes in a text keep their place among what is typed around them.
std::unique_ptr<CellContent> formulaOfText(cellRecord& cell, ExprObject const& data)
{
    ExprObject const* const text = data.isCallOf("TextData") ? data.part(1) : &data;
    if (!text || text->isString())
        return typedFormula(cell, text ? ExprToNoteString(text).view() : std::u16string_view());
    std::vector<ExprRef> boxes;
    for (int i = 1; i <= (text->isList() ? text->length() : 1); ++i) {
        ExprObject const* const part = text->isList() ? text->part(i) : text;
        ExprObject const* const inside = part->isCallOf("Cell") ? part->part(1) : nullptr;
        boxes.emplace_back(inside && inside->isCallOf("BoxData", 1) ? inside->part(1) : part);
    }
    const ExprRef row = MakeFunctionExpr("RowBox", MakeListExpr(std::span(boxes)));
    return contentOf(cell, CellType::Typeset, MakeFunctionExpr("BoxData", row));
}

// Of the cell's own content: where something is selected inside of an inline cell, that cell.
std::optional<ContentSelection::Range> selectedIn(cellRecord& cell)
{
    NoteSelection const& selection = cell.notebook().selection;
    if (!selection.content)
        return std::nullopt;
    if (selection.theCell == &cell)
        return selection.content->range();
    cellRecord const* inside = selection.theCell;
    while (inside->isInline() && inside->parentCell && inside->parentCell != &cell)
        inside = inside->parentCell;
    if (!inside->isInline() || inside->parentCell != &cell)
        return std::nullopt;
    return CellScope(cell).shown().rangeOfInlineCell(*inside);
}

}

std::unique_ptr<CellContent> ContentInForm(cellRecord& cell, CellType form)
{
    const CellScope scope(cell);
    CellContent const* const content = cell.isNative ? scope.native() : nullptr;
    if (!content || content->type() == form)
        return nullptr;
    if (form == CellType::Text && content->type() == CellType::Typeset)
        return contentOf(cell, form, textOfFormula(*expressionOf(*content)));
    if (form == CellType::Typeset && content->type() == CellType::Text)
        return formulaOfText(cell, *expressionOf(*content));
    return nullptr;
}

std::unique_ptr<CellContent> ContentForStyle(cellRecord& cell)
{
    CellFullFormQuery(cell);
    const bool isToCome = &cell == cell.notebook().selection.prospectiveCell.get();
    if (cell.isInline() ||
        (!isToCome && !GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::FormatTypeAutoConvert)))
        return nullptr;
    const FormatKind asked = GetStyleDefaultFormatType(cell.effectiveStyle, false).kind;
    return ContentInForm(cell, CellType(asked));
}

std::unique_ptr<CellContent> ExchangeContent(cellRecord& cell, std::unique_ptr<CellContent> content)
{
    const std::optional<ContentSelection::Range> selected = selectedIn(cell);
    if (selected)
        NoteDeselect(cell.notebook());
    std::swap(cell.content, content);
    cell.type = cell.content->type();
    CellChanged(cell, CellChange::Options);
    if (selected) {
        const int length = CellScope(cell).shown().length();
        NoteSelectContent(cell.notebook(), cell, std::min(selected->start, length),
                          std::min(selected->end, length));
    }
    return content;
}
