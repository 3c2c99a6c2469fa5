#include "Kernels/SyntaxErrors.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelTask.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/NotebookWindows.h"

#include <algorithm>

namespace {

// Kernels count the characters that they were sent. Between these, boxes have places of their own.
class CharacterSearch
{
public:
    CharacterSearch(int start, int count) : place(start), start(start), left(count) {}

    // True when the character is in the box.
    bool look(Box const& box, int position)
    {
        if (!box.is(BoxFlag::Leaf)) {
            for (int i = 0; i < box.childCount(); ++i)
                if (box.child(i) && look(*box.child(i), position + box.characterOffsetToChild(i)))
                    return true;
            return false;
        }
        if (position < start || BoxIsInsertedToken(&box))
            return false;
        const int length = int(box.characters().size());
        place = position + std::min(left, length);
        left -= length;
        return left < 0;
    }

    int place;

private:
    int const start;
    int left;
};

int placeOfCharacter(Cell& cell, int start, int count)
{
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    if (!root)
        return start + count;
    CharacterSearch search(start, count);
    search.look(*root, 0);
    return search.place;
}

}

void ShowSyntaxError(KernelTask const& task)
{
    if (!task.syntaxErrorPosition)
        return;
    if (!task.output.lastCell) // else the kernel's own message stands there
        ReportError(TextResource::syntaxErrorInAnswer);
    Notebook* const notebook = task.place.notebook.get();
    if (!task.place.listedCell() || notebook->window() != GetFrontDocumentWindow())
        return;
    const bool isCellSelected =
        !notebook->selection.isGap() && notebook->selection.anchorCell == task.place.cell.get();
    if (!isCellSelected)
        return;
    const int start = task.is<KernelTask::SelectedPart>() ? task.selectedPart()->selection.range.start : 0;
    const int place = placeOfCharacter(*task.place.cell, start, *task.syntaxErrorPosition);
    SelectContent(*notebook, *task.place.cell, place, place);
}

void MarkSyntaxErrors(KernelTask const& task)
{
    if (Cell* const cell = task.place.cell.get())
        CellListEdit(cell->notebook(), task.edits).markErrors(*cell, task.hasSyntaxError);
}
