#include "Kernels/Output/InPlaceResults.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Kernels/KernelTask.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

#include <optional>
#include <utility>

namespace {

// What the user has selected elsewhere, while something is changed here.
class SelectionElsewhere
{
public:
    SelectionElsewhere(Notebook& notebook, cellRecord const& here) : notebook(notebook)
    {
        if (notebook.selection.theCell != &here)
            selection = NoteSaveSelection(notebook);
    }
    ~SelectionElsewhere()
    {
        if (notebook && selection)
            NoteRestoreSelection(*notebook, *selection);
    }
    SelectionElsewhere(SelectionElsewhere const&) = delete;
    SelectionElsewhere& operator=(SelectionElsewhere const&) = delete;

private:
    LiveRef<Notebook> const notebook;
    std::optional<SavedSelection> selection;
};

// How tightly the result has to bind among the boxes around it; 0 when nothing is asked of it.
int precedenceAround(cellRecord& cell, ContentSelection const& selection)
{
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    if (!root)
        return 0;
    Selection const& boxes = static_cast<BoxSelection const&>(selection).boxes;
    const FoundBox around = FindEnclosingBox(*root, boxes.left(), boxes.last());
    const bool binds = around && (around.box->is(BoxTypeNumber::RowBox) || around.box->is(BoxFlag::Scripts));
    return binds ? BoxPrecedence(around.box) : 0;
}

// Whether the nearest character there is a letter or digit, with which another one would make a longer word.
// What the parser has put in between goes when it reads the line again.
bool isBesideWord(CellContent& content, ContentSelection const& selection, int place, int step)
{
    for (; place >= 0 && place < content.length(); place += step) {
        const std::unique_ptr<ContentSelection> character = selection.clone();
        content.select(*character, place, place + 1);
        const BoxSlot boxes = content.asBoxes(character.get());
        if (!boxes || BoxIsInsertedToken(boxes.get()))
            continue;
        Box const* const token = StripWrapperBoxes(boxes.get());
        return token->is(BoxFlag::Leaf) && !token->characters().empty() &&
               !IsNameDelimiter(token->characters().front(), 0, 0);
    }
    return false;
}

struct Neighbours
{
    int precedence = 0;
    bool isWordBefore = false, isWordBehind = false;
};

Neighbours neighboursOf(cellRecord& cell, ContentSelection const& selection)
{
    const CellScope scope(cell);
    if (!scope.shown().boxTree())
        return {};
    const ContentSelection::Range range = selection.range();
    return {precedenceAround(cell, selection), isBesideWord(scope.shown(), selection, range.start - 1, -1),
            isBesideWord(scope.shown(), selection, range.end, 1)};
}

// The result means by itself what it means among the others.
void setApart(cellRecord& piece, Neighbours const& neighbours)
{
    const CellScope scope(piece);
    if (!scope.shown().boxTree())
        return;
    BoxSlot content = scope.shown().asBoxes();
    if (neighbours.precedence > 0)
        ParenthesizeBoxIfNeeded(content, neighbours.precedence, nullptr);
    if (neighbours.isWordBefore || neighbours.isWordBehind) {
        std::vector<BoxSlot> parts;
        if (neighbours.isWordBefore)
            parts.push_back(TokenizeAndCreate(u" "));
        parts.push_back(std::move(content));
        if (neighbours.isWordBehind)
            parts.push_back(TokenizeAndCreate(u" "));
        content = CreateBox(BoxTypeNumber::RowBox, parts);
    }
    piece.content = std::make_unique<TypesetContent>(
        piece, MakeBoxDataBox(std::move(content), scope.shown().formatName()));
}

// Some styles want the cell to be seen as it was, too.
void keepCopy(cellRecord& cell)
{
    if (!GetCellStyleBool(cell.style(), CellStyleCommand::CellEvaluationDuplicate))
        return;
    CellHandle copy = DuplicateUnchanged(cell, cell.notebook());
    copy->group.reset();
    CellListEdit(cell.notebook()).insert(std::move(copy), &cell);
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
    if (!task.savedSelection.isInside(cell))
        return;
    const SelectionElsewhere own(notebook, cell);
    NoteRestoreSelection(notebook, task.savedSelection);
    if (notebook.selection.type != NoteSelection::Content)
        return;
    const UndoScope whole(notebook.changes());
    if (task.kind == TaskKind::Selection && std::exchange(task.replacesOldOutput, false))
        keepCopy(OutermostCell(cell));
    setApart(*piece, neighboursOf(cell, *notebook.selection.content));
    pasted.setPiece(std::move(piece));
    {
        const ProtectionOverride written; // the cell is busy with this very evaluation
        PasteFromClipboard(notebook, pasted, {task.placement});
    }
    // A further answer comes behind this one.
    task.savedSelection = NoteSaveSelection(notebook);
    task.savedSelection.range.start = task.savedSelection.range.end;
    const bool isBefore = task.placement == PostSelectionType::BeforeCell;
    if (task.place.cell && (isBefore || task.placement == PostSelectionType::AfterCell))
        NoteSelectGap(notebook, OutermostCell(cell),
                      isBefore ? NoteSelection::AboveCell : NoteSelection::BelowCell);
    task.labelsCell = true;
}
