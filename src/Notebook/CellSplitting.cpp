// One cell becomes several, and two become one again: by their commands, and by Return and Backspace where a
// style asks for it.
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <string_view>

namespace {

// What stands behind the place goes into a new cell like this one; null where the content can't be divided.
CellHandle splitOff(cellRecord& cell, int place)
{
    CellHandle behind = DuplicateCell(cell, cell.notebook());
    if (!cell.isOn(CellStyleCommand::CellSplitCopiesTags))
        behind->tags.clear();
    behind->cellID = 0;
    behind->group.reset();
    LayoutCell(cell);
    const CellScope scope(cell);
    const std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    if (!selection)
        return nullptr;
    scope.shown().select(*selection, place, place);
    std::unique_ptr<CellContent> rest = scope.shown().splitOff(*selection, *behind);
    if (!rest)
        return nullptr;
    (behind->textForm ? behind->textForm : behind->content) = std::move(rest);
    MakeCellOwn(*behind);
    return behind;
}

bool removeRange(cellRecord& cell, ContentSelection::Range const& range)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    const std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    scope.shown().select(*selection, range.start, range.end);
    return scope.shown().doCommand(*selection, NMenuCommand::DeletePrevious, 1) == 0;
}

// A selected part becomes a cell between the others.
std::vector<CellHandle> partsBehind(cellRecord& front, ContentSelection::Range const& range)
{
    std::vector<CellHandle> parts;
    const int length = CellScope(front).shown().length();
    const bool hasRest = range.isCaret() || range.start == 0 || range.end < length;
    if (!range.isCaret() && range.start > 0)
        parts.push_back(hasRest ? splitOff(front, range.end) : nullptr);
    parts.push_back(splitOff(front, range.start > 0 ? range.start : range.end));
    std::erase_if(parts, [](CellHandle const& part) { return !part; });
    std::ranges::reverse(parts);
    return parts;
}

// The cell gives way to copies of its parts, so that Undo brings back itself.
bool replaceByParts(cellRecord& cell, CellHandle front, std::vector<CellHandle> parts, cellRecord* next)
{
    if (parts.empty()) {
        ReportError(TextResource::nothingToSplit);
        return false;
    }
    Notebook& notebook = cell.notebook();
    const LiveRef<cellRecord> second = *parts.front();
    MakeCellOwn(*front);
    {
        CellListEdit edit(notebook);
        edit.replace(cell, std::move(front));
        for (CellHandle& part : parts)
            edit.insert(std::move(part), next);
    }
    NoteSelectContent(notebook, *second, 0, 0);
    return true;
}

// The style of an empty cell that Return makes behind one of these; null for the same again.
char const* styleOfNextCell(sCellStyle* style)
{
    using namespace std::string_view_literals;
    ExprObject const* const value = GetCellStyleExpr(style, CellStyleCommand::DefaultReturnCreatedCellStyle);
    char const* const name = value->isList() && value->length() > 0 ? value->text(1) : value->text();
    const bool isOwn = !name || name == "Automatic"sv || name == "None"sv;
    return isOwn ? nullptr : InternCString(name);
}

// An item without words, behind which only another one would come, ends its list.
bool endList(cellRecord& cell)
{
    Notebook& notebook = cell.notebook();
    char const* const next = styleOfNextCell(cell.style());
    char const* const style = styleOfNextCell(notebook.style());
    if ((next && next != cell.styleName) || !style || style == cell.styleName ||
        CellScope(cell).shown().dataSize() > 0)
        return false;
    CellHandle made = NewCellInNotebook(notebook, style);
    const LiveRef<cellRecord> behind = *made;
    CellListEdit(notebook).replace(cell, std::move(made));
    NoteSelectContent(notebook, *behind, 0, 0);
    return true;
}

bool startsCellsByReturn(cellRecord& cell)
{
    return !cell.isInline() && cell.isNative && cell.isOn(CellStyleCommand::ReturnCreatesNewCell);
}

bool canJoin(cellRecord& cell, cellRecord& previous)
{
    return startsCellsByReturn(cell) && startsCellsByReturn(previous) && previous.type == cell.type &&
           previous.styleName == cell.styleName && !previous.isHidden && !CellIsGroupHead(previous) &&
           cell.isOn(CellStyleCommand::Editable) && previous.isOn(CellStyleCommand::Deletable);
}

}

bool SplitCellAtSelection(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || selection.theCell->isInline()) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    cellRecord& cell = *selection.theCell;
    CellHandle front = DuplicateCell(cell, notebook);
    std::vector<CellHandle> parts = partsBehind(*front, selection.content->range());
    return replaceByParts(cell, std::move(front), std::move(parts), cell.node.next);
}

bool StartCellByReturn(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || !startsCellsByReturn(*selection.theCell))
        return false;
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return true;
    cellRecord& cell = *selection.theCell;
    if (endList(cell))
        return true;
    const ContentSelection::Range range = selection.content->range();
    CellHandle front = DuplicateCell(cell, notebook);
    if (!range.isCaret() && !removeRange(*front, range))
        return true;
    std::vector<CellHandle> parts;
    if (CellHandle rest = splitOff(*front, range.start)) {
        const bool isEmpty = CellScope(*rest).shown().dataSize() == 0;
        char const* const next = styleOfNextCell(cell.style());
        parts.push_back(isEmpty ? NewCellInNotebook(notebook, next ? next : cell.styleName)
                                : std::move(rest));
    }
    return replaceByParts(cell, std::move(front), std::move(parts), cell.node.next);
}

bool StartCellOnNewLine(Notebook& notebook, char const* styleName)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || selection.theCell->isInline() || !notebook.changes().hasBegunLine())
        return false;
    cellRecord& cell = *selection.theCell;
    const ContentSelection::Range range = selection.content->range();
    if (!range.isCaret() || range.end != CellScope(cell).shown().length())
        return false;
    CellHandle front = DuplicateCell(cell, notebook);
    if (!removeRange(*front, range) || CellScope(*front).shown().dataSize() == 0)
        return false;
    std::vector<CellHandle> parts;
    parts.push_back(NewCellInNotebook(notebook, styleName));
    cellRecord* next = cell.node.next;
    while (next && next->isOn(CellStyleCommand::GeneratedCell))
        next = next->node.next; // its results stay below it
    return replaceByParts(cell, std::move(front), std::move(parts), next);
}

bool JoinWithPreviousCell(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    cellRecord* const cell = selection.content ? selection.theCell : nullptr;
    cellRecord* const previous = cell ? cell->node.previous : nullptr;
    const bool isAtStart =
        cell && selection.content->range().isCaret() && selection.content->range().start == 0;
    if (!isAtStart || !previous || !canJoin(*cell, *previous))
        return false;
    CellHandle joined = DuplicateCell(*cell, notebook);
    LayoutCell(*joined);
    int place = 0;
    {
        const CellScope scope(*joined), before(*previous);
        place = scope.shown().putInFront(before.shown());
    }
    MakeCellOwn(*joined);
    const LiveRef<cellRecord> result = *joined;
    {
        CellListEdit edit(notebook);
        edit.replace(*cell, std::move(joined));
        edit.remove(*previous);
    }
    NoteSelectContent(notebook, *result, place, place);
    return true;
}
