#include "Cells/CellContent.h"

#include "Boxes/CellBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/Cell.h"
#include "Cells/CellOperations.h"
#include "Cells/InlineCell.h"
#include "Editing/Actions/Templates.h"
#include "Editing/Selecting/CodeContext.h"
#include "Editing/Selection.h"
#include "Editing/Undo.h"
#include "Foundation/InternedStrings.h"

void CellContent::joinNotebook()
{
    for (Cell* const inside : inlineCells())
        if (&inside->notebook() != &cell.notebook())
            MoveCellToNotebook(*inside, cell.notebook());
}

BoxSlot CellContent::asBoxes(ContentSelection const*) const
{
    return std::make_unique<CellBox>(MakeEmbeddedCell(DuplicateUnchanged(cell, cell.notebook())));
}

char const* CellContent::formatName() const
{
    static char const* const name = InternText("TextForm");
    return name;
}

CompletionContext CellContent::completionContext(ContentSelection const&) const
{
    return {};
}

std::unique_ptr<UndoStep> CellContent::recordUndo()
{
    return nullptr;
}

bool CellContent::fillTemplate(ContentSelection& selection, BoxSlot box, bool)
{
    BoxSlot selected = asBoxes(&selection);
    return insertBoxes(
        selection, PutIntoTemplate(std::move(box), selected ? std::move(selected) : MakePlaceholderToken()));
}

void CellContent::selectBeside(ContentSelection& selection, Cell const& inside, CommandOrOption motion)
{
    const ContentSelection::Range range = rangeOfInlineCell(inside);
    const int place = RetryActionForCommand(motion) == RetryCaretForward ? range.end : range.start;
    select(selection, place, place);
}
