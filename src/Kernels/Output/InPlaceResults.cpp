#include "Kernels/Output/InPlaceResults.h"

#include "Boxes/BoxQueries.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/SelectionQueries.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Kernels/KernelTask.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Synaptor/Handles.h"

#include <optional>

namespace {

// What the user has selected, while something is changed at another place.
class SelectionElsewhere
{
public:
    SelectionElsewhere(Notebook& notebook, cellRecord const& changed) : notebook(notebook)
    {
        NoteSelection const& selection = notebook.selection;
        if (!selection.theCell || selection.theCell == &changed)
            return;
        if (selection.type == NoteSelection::Content)
            content = NoteSaveSelection(notebook);
        else if (selection.type == NoteSelection::Cell)
            gap = selection.cellPart;
        cell = selection.theCell;
    }
    ~SelectionElsewhere()
    {
        if (!notebook || !cell)
            return;
        if (content)
            NoteRestoreSelection(*notebook, *content);
        else if (gap)
            NoteSelectGap(*notebook, *cell, *gap);
    }
    SelectionElsewhere(SelectionElsewhere const&) = delete;
    SelectionElsewhere& operator=(SelectionElsewhere const&) = delete;

private:
    LiveRef<Notebook> const notebook;
    LiveRef<cellRecord> cell;
    std::optional<SavedSelection> content;
    std::optional<NoteSelection::CellPart> gap;
};

// How tightly the result has to bind among the boxes around it; 0 when nothing is asked of it.
int precedenceAround(cellRecord& cell, ContentSelection const& selection)
{
    const CellScope scope(cell);
    auto* const typeset = dynamic_cast<TypesetContent*>(&scope.shown());
    if (!typeset)
        return 0;
    Selection const& boxes = static_cast<BoxSelection const&>(selection).boxes;
    const FoundBox around = FindEnclosingBox(typeset->root(), boxes.left(), boxes.last());
    const bool binds = around && (around.box->is(BoxTypeNumber::RowBox) || around.box->is(BoxFlag::Scripts));
    return binds ? BoxPrecedence(around.box) : 0;
}

void parenthesize(cellRecord& piece, int precedence)
{
    auto* const typeset = dynamic_cast<TypesetContent*>(piece.content.get());
    if (!typeset || precedence == 0)
        return;
    const CellScope scope(piece);
    BoxSlot content = typeset->root().content()->clone();
    ParenthesizeBoxIfNeeded(content, precedence, nullptr);
    piece.content =
        std::make_unique<TypesetContent>(piece, MakeBoxDataBox(std::move(content), typeset->formatName()));
}

}

void ReplaceEvaluatedSelection(KernelTask& task, ExprObject const* result)
{
    if (!task.place.cell || !task.labelsCell)
        return;
    cellRecord& cell = *task.place.cell;
    Notebook& notebook = cell.notebook();
    Clipboard pasted;
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    result->putToLink(link.get());
    CellHandle piece = ReadCellFromExpression(link.get(), pasted.notebook());
    if (!piece)
        return;
    const SelectionElsewhere own(notebook, cell);
    NoteRestoreSelection(notebook, task.savedSelection);
    if (notebook.selection.type != NoteSelection::Content)
        return;
    parenthesize(*piece, precedenceAround(cell, *notebook.selection.content));
    pasted.setPiece(std::move(piece));
    PasteFromClipboard(notebook, pasted);
    // A further answer comes behind this one.
    task.savedSelection = NoteSaveSelection(notebook);
    task.labelsCell = true;
}
