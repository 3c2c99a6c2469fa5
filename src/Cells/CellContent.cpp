#include "Cells/CellContent.h"

#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/CellRecord.h"
#include "Editing/Actions/Templates.h"
#include "Editing/Selecting/CodeContext.h"
#include "Editing/Selection.h"
#include "Editing/Undo.h"
#include "Foundation/InternedStrings.h"

CellContent::~CellContent()
{
    ForgetUndo(this);
}

void CellContent::joinNotebook()
{
    for (cellRecord* const inside : inlineCells())
        if (&inside->notebook() != &cell.notebook())
            MoveCellToNotebook(*inside, cell.notebook());
}

char const* CellContent::formatName() const
{
    static char const* const name = InternCString("TextForm");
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
    BoxSlot selected = selectedBoxes(selection);
    return insertBoxes(
        selection, PutIntoTemplate(std::move(box), selected ? std::move(selected) : MakePlaceholderToken()));
}

void CellContent::selectBeside(ContentSelection& selection, cellRecord const& inside, NMenuCommand motion)
{
    const ContentSelection::Range range = rangeOfInlineCell(inside);
    const int place = RetryActionForCommand(motion) == eRetryCursorForward ? range.end : range.start;
    select(selection, place, place);
}
