#include "Notebook/NoteCommands.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/Undo.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellBrackets.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"

bool NoteKey(Notebook& notebook, MacEvent const& event)
{
    constexpr int anyCellType = 0;
    bool isDone = false;
    for (MenuCommandRecord const& record : TranslateKeyEvent(anyCellType, KeyContext::Plain, event)) {
        if (record.command == NMenuCommand::InsertChar) {
            NoteTypeText(notebook, record.text);
            isDone = true;
        } else {
            isDone = DoNoteCommand(notebook, record) || isDone;
        }
    }
    return isDone;
}

std::unique_ptr<ContentPress> NoteClick(Notebook& notebook, cellRecord& cell, NPoint point, int clickCount,
                                        bool isExtending)
{
    EndUndoRun();
    if (const int level = NoteBracketLevelAt(cell, point.x); level >= 0) {
        // A double click opens and closes the group.
        if (cellRecord* const head = level > 0 && clickCount == 2 ? CellNthParent(cell, level) : nullptr)
            SetCellGroupOpen(*head, CellGroupState(*head) != GroupState::Open);
        else
            NoteSelectBracket(notebook, cell, level);
        return nullptr;
    }
    const NRect content = CellContentBounds(cell);
    if (point.y < content.top || point.y >= content.bottom) {
        NoteSelectGap(notebook, cell,
                      point.y < content.top ? NoteSelection::AboveCell : NoteSelection::BelowCell);
        return nullptr;
    }
    LayoutCell(cell);
    return PressInContent(notebook, cell, point, clickCount, isExtending);
}
