#include "Cells/LivePlace.h"

#include "Notebook/CellGroups.h"

Cell* LivePlace::listedCell() const
{
    Cell* const outermost = cell ? &OutermostCell(*cell) : nullptr;
    const bool isThere = outermost && outermost->isLinked() && &outermost->notebook() == notebook.get();
    return isThere ? outermost : nullptr;
}
