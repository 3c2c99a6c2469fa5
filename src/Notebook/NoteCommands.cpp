#include "Notebook/NoteCommands.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/Undo.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/View/CellBrackets.h"
#include "Platform/Commands.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"

// The notebook's own commands need no window.
static bool doKeyCommand(Notebook& notebook, MenuCommandRecord const& record)
{
    if (IsNoteCommand(record.command))
        return DoNoteCommand(notebook, record);
    return notebook.window() && DoMenuCommand(notebook.window(), record);
}

// Some keys do something else in graphics and in fields.
static KeyContext contextOf(NoteSelection const& selection)
{
    auto* const place = dynamic_cast<BoxSelection*>(selection.content.get());
    if (!place)
        return KeyContext::Plain;
    return place->boxes.isGraphicsSelection(true) ? KeyContext::Graphics
           : place->boxes.parentInputField()      ? KeyContext::EditableBox
                                                  : KeyContext::Plain;
}

// What event functions and commands run may close the notebook.
bool NoteKey(Notebook& notebook, MacEvent const& event)
{
    constexpr int anyCellType = 0;
    const LiveRef<Notebook> open = notebook;
    bool isDone = GetEvaluationServices().offerEvent(notebook, notebook.selection.theCell, event);
    if (isDone)
        return true;
    NoteSelection const& selection = notebook.selection;
    const int cellType = selection.content ? int(selection.theCell->type) : anyCellType;
    for (MenuCommandRecord const& record : TranslateKeyEvent(cellType, contextOf(selection), event))
        isDone = (open && doKeyCommand(*open, record)) || isDone;
    return isDone;
}
