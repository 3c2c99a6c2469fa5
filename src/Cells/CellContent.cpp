#include "Cells/CellContent.h"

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
