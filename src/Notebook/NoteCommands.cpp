#include "Notebook/NoteCommands.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/GFX.h"
#include "Editing/EditingActions.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"

namespace {

// From a gap or a selected cell into the content beside it.
bool enterCell(Notebook& notebook, bool isForward)
{
    NoteSelection const& selection = notebook.selection;
    cellRecord* cell = selection.theCell;
    if (!cell)
        return false;
    const bool isBelow =
        selection.type == NoteSelection::Cell && selection.cellPart == NoteSelection::BelowCell;
    const bool isAbove =
        selection.type == NoteSelection::Cell && selection.cellPart == NoteSelection::AboveCell;
    if (isForward && isBelow)
        cell = cell->node.next;
    else if (!isForward && isAbove)
        cell = cell->node.previous;
    if (!cell)
        return false;
    const CellScope scope(*cell);
    const int place = isForward ? 0 : scope.shown().length();
    NoteSelectContent(notebook, *cell, place, place);
    return true;
}

void leaveCell(Notebook& notebook, bool isForward)
{
    cellRecord& cell = *notebook.selection.theCell;
    NoteSelectGap(notebook, cell, isForward ? NoteSelection::BelowCell : NoteSelection::AboveCell);
}

bool leadsForward(NMenuCommand command)
{
    return command == NMenuCommand::MoveNext || command == NMenuCommand::MoveNextLine ||
           command == NMenuCommand::MoveNextWord;
}

int moveInContent(Notebook& notebook, NMenuCommand command, int count)
{
    NoteSelection& selection = notebook.selection;
    const CellScope scope(*selection.theCell);
    EndUndoRun();
    const ContentSelection::Range before = selection.content->range();
    const int left = scope.shown().moveSelection(*selection.content, command, count);
    const ContentSelection::Range after = selection.content->range();
    if (IsMovementCommand(command) && before.start == after.start && before.end == after.end)
        leaveCell(notebook, leadsForward(command));
    return left;
}

}

int NoteEditingCommand(Notebook& notebook, NMenuCommand command, int count)
{
    if (command == NMenuCommand::Undo && CanUndo()) {
        DoUndo();
        return 0;
    }
    const bool isMotion = IsMovementCommand(command);
    if (notebook.selection.type != NoteSelection::Content)
        return isMotion && enterCell(notebook, leadsForward(command)) ? 0 : count;
    if (isMotion || IsSelectionCommand(command))
        return moveInContent(notebook, command, count);
    int left = count;
    EditCell(*notebook.selection.theCell, UndoType::Typing,
             [&](CellContent& content, ContentSelection& selection) {
                 left = content.doCommand(selection, command, count);
                 return left < count;
             });
    return left;
}

void NoteTypeText(Notebook& notebook, std::u16string_view text)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content) {
        char const* const style =
            GetCellStyleExpr(notebook.resolvedStyle(), CellStyleCommand::DefaultNewCellStyle)->text();
        CellHandle made = NewCellInNotebook(notebook, style ? style : "Input");
        cellRecord* const anchor = selection.theCell;
        const bool isAbove = selection.isGap() && selection.cellPart == NoteSelection::AboveCell;
        cellRecord& cell = isAbove ? notebook.cells.insertBefore(std::move(made), anchor)
                                   : notebook.cells.insertBehind(std::move(made), anchor);
        ComputeAutomaticCellGroups(notebook);
        LayoutCell(cell);
        NoteSelectContent(notebook, cell, 0, 0);
    }
    if (notebook.selection.type == NoteSelection::Content)
        EditCell(*notebook.selection.theCell, UndoType::Typing,
                 [&](CellContent& content, ContentSelection& place) {
                     content.typeText(place, text);
                     return true;
                 });
}

bool NoteKey(Notebook& notebook, MacEvent const& event)
{
    constexpr int anyCellType = 0;
    bool isDone = false;
    for (MenuCommandRecord const& record : TranslateKeyEvent(anyCellType, KeyContext::Plain, event)) {
        if (record.command == NMenuCommand::InsertChar) {
            NoteTypeText(notebook, record.text);
            isDone = true;
        } else {
            isDone = NoteEditingCommand(notebook, record.command, record.count) < record.count || isDone;
        }
    }
    return isDone;
}

std::unique_ptr<ContentPress> NoteClick(Notebook& notebook, cellRecord& cell, NPoint point, int clickCount,
                                        bool isExtending)
{
    EndUndoRun();
    if (point.x >= CellBounds(cell).right - CellBracketAreaWidth(cell)) {
        NoteSelectBracket(notebook, cell);
        return nullptr;
    }
    const NRect content = CellContentBounds(cell);
    if (point.y < content.top || point.y >= content.bottom) {
        NoteSelectGap(notebook, cell,
                      point.y < content.top ? NoteSelection::AboveCell : NoteSelection::BelowCell);
        return nullptr;
    }
    LayoutCell(cell);
    const CellScope scope(cell);
    NoteSelection& selection = notebook.selection;
    if (selection.type != NoteSelection::Content || selection.theCell != &cell)
        NoteSelectContent(notebook, cell, 0, 0);
    return selection.content ? scope.shown().press(*selection.content, point, clickCount, isExtending)
                             : nullptr;
}

void DrawCellBracket(NGraphics& graphics, cellRecord const& cell)
{
    const NRect bracket = CellBracketRect(cell);
    if (bracket.isEmpty())
        return;
    constexpr FixCoord tick = 3 * FixCoordsPerPoint;
    GFXPenNormal(&graphics);
    GFXSetColor(&graphics, GetCellStyleColor(cell.effectiveStyle, CellStyleCommand::CellBracketOptionsColor));
    const NPoint corners[] = {{bracket.right - tick, bracket.top},
                              {bracket.right, bracket.top},
                              {bracket.right, bracket.bottom},
                              {bracket.right - tick, bracket.bottom}};
    GFXPolyLine(&graphics, corners, false);
}
