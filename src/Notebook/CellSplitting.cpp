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
CellOwner splitOff(Cell& cell, int place)
{
    CellOwner behind = DuplicateCell(cell, cell.notebook());
    if (!cell.isOn(StyleOption::CellSplitCopiesTags))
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
    MakeCellUsersOwn(*behind);
    return behind;
}

bool removeRange(Cell& cell, ContentSelection::Range const& range)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    const std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    scope.shown().select(*selection, range.start, range.end);
    return scope.shown().doCommand(*selection, CommandOrOption::DeletePrevious, 1) == 0;
}

// A selected part becomes a cell between the others.
std::vector<CellOwner> partsBehind(Cell& front, ContentSelection::Range const& range)
{
    std::vector<CellOwner> parts;
    const int length = CellScope(front).shown().length();
    const bool hasRest = range.isCaret() || range.start == 0 || range.end < length;
    if (!range.isCaret() && range.start > 0)
        parts.push_back(hasRest ? splitOff(front, range.end) : nullptr);
    parts.push_back(splitOff(front, range.start > 0 ? range.start : range.end));
    std::erase_if(parts, [](CellOwner const& part) { return !part; });
    std::ranges::reverse(parts);
    return parts;
}

// The cell gives way to copies of its parts, so that Undo brings back itself.
bool replaceByParts(Cell& cell, CellOwner front, std::vector<CellOwner> parts, Cell* next)
{
    if (parts.empty()) {
        ReportError(TextResource::nothingToSplit);
        return false;
    }
    Notebook& notebook = cell.notebook();
    const LiveRef<Cell> second = *parts.front();
    MakeCellUsersOwn(*front);
    {
        CellListEdit edit(notebook);
        edit.replace(cell, std::move(front));
        for (CellOwner& part : parts)
            edit.insert(std::move(part), next);
    }
    SelectContent(notebook, *second, 0, 0);
    return true;
}

// The style of an empty cell that Return makes behind one of these; null for the same again.
char const* styleOfNextCell(CellStyle* style)
{
    using namespace std::string_view_literals;
    ExprObject const* const value = GetCellStyleExpr(style, StyleOption::DefaultReturnCreatedCellStyle);
    char const* const name = value->isList() && value->length() > 0 ? value->text(1) : value->text();
    const bool isOwn = !name || name == "Automatic"sv || name == "None"sv;
    return isOwn ? nullptr : InternText(name);
}

// An item without words, behind which only another one would come, ends its list.
bool endList(Cell& cell)
{
    Notebook& notebook = cell.notebook();
    char const* const next = styleOfNextCell(cell.style());
    char const* const style = styleOfNextCell(notebook.style());
    if ((next && next != cell.styleName) || !style || style == cell.styleName ||
        CellScope(cell).shown().dataSize() > 0)
        return false;
    CellOwner made = NewCellInNotebook(notebook, style);
    const LiveRef<Cell> behind = *made;
    CellListEdit(notebook).replace(cell, std::move(made));
    SelectContent(notebook, *behind, 0, 0);
    return true;
}

bool startsCellsByReturn(Cell& cell)
{
    return !cell.isInline() && cell.isNative && cell.isOn(StyleOption::ReturnCreatesNewCell);
}

bool canJoin(Cell& cell, Cell& previous)
{
    return startsCellsByReturn(cell) && startsCellsByReturn(previous) && previous.type == cell.type &&
           previous.styleName == cell.styleName && !previous.isHidden && !CellIsGroupHead(previous) &&
           cell.isOn(StyleOption::Editable) && previous.isOn(StyleOption::Deletable);
}

}

bool SplitCellAtSelection(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || selection.anchorCell->isInline()) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    Cell& cell = *selection.anchorCell;
    CellOwner front = DuplicateCell(cell, notebook);
    std::vector<CellOwner> parts = partsBehind(*front, selection.content->range());
    return replaceByParts(cell, std::move(front), std::move(parts), cell.node().next);
}

bool StartCellByReturn(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || !startsCellsByReturn(*selection.anchorCell))
        return false;
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return true;
    Cell& cell = *selection.anchorCell;
    if (endList(cell))
        return true;
    const ContentSelection::Range range = selection.content->range();
    CellOwner front = DuplicateCell(cell, notebook);
    if (!range.isCaret() && !removeRange(*front, range))
        return true;
    std::vector<CellOwner> parts;
    if (CellOwner rest = splitOff(*front, range.start)) {
        const bool isEmpty = CellScope(*rest).shown().dataSize() == 0;
        char const* const next = styleOfNextCell(cell.style());
        parts.push_back(isEmpty ? NewCellInNotebook(notebook, next ? next : cell.styleName)
                                : std::move(rest));
    }
    return replaceByParts(cell, std::move(front), std::move(parts), cell.node().next);
}

bool StartCellOnNewLine(Notebook& notebook, char const* styleName)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || selection.anchorCell->isInline() || !notebook.changes().hasBegunLine())
        return false;
    Cell& cell = *selection.anchorCell;
    const ContentSelection::Range range = selection.content->range();
    if (!range.isCaret() || range.end != CellScope(cell).shown().length())
        return false;
    CellOwner front = DuplicateCell(cell, notebook);
    if (!removeRange(*front, range) || CellScope(*front).shown().dataSize() == 0)
        return false;
    std::vector<CellOwner> parts;
    parts.push_back(NewCellInNotebook(notebook, styleName));
    Cell* next = cell.node().next;
    while (next && next->isOn(StyleOption::GeneratedCell))
        next = next->node().next; // its results stay below it
    return replaceByParts(cell, std::move(front), std::move(parts), next);
}

bool JoinWithPreviousCell(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    Cell* const cell = selection.content ? selection.anchorCell : nullptr;
    Cell* const previous = cell ? cell->node().previous : nullptr;
    const bool isAtStart =
        cell && selection.content->range().isCaret() && selection.content->range().start == 0;
    if (!isAtStart || !previous || !canJoin(*cell, *previous))
        return false;
    CellOwner joined = DuplicateCell(*cell, notebook);
    LayoutCell(*joined);
    int place = 0;
    {
        const CellScope scope(*joined), before(*previous);
        place = scope.shown().putInFront(before.shown());
    }
    MakeCellUsersOwn(*joined);
    const LiveRef<Cell> result = *joined;
    {
        CellListEdit edit(notebook);
        edit.replace(*cell, std::move(joined));
        edit.remove(*previous);
    }
    SelectContent(notebook, *result, place, place);
    return true;
}
