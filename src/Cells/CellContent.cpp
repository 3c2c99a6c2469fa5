#include "Cells/CellContent.h"

#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Actions/Templates.h"
#include "Editing/Undo.h"
#include "Foundation/InternedStrings.h"

CellContent::~CellContent()
{
    ForgetUndo(this);
}

char const* CellContent::formatName() const
{
    static char const* const name = InternCString("TextForm");
    return name;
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
