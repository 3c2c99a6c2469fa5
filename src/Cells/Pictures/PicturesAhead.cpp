#include "Cells/Pictures/PicturesAhead.h"

#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/System/MainLoop.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/PendingTasks.h"

#include <vector>

// Code in a cell runs only when the cell shows.
static bool canBePrepared(Cell& cell)
{
    return cell.type == CellType::PostScript && !IsCellValid(cell) &&
           GetCellStyleExpr(cell.style(), StyleOption::CellDynamicExpression) == BuiltinSymbol(Symbol::Null);
}

void PreparePicturesBelow(Cell const& last)
{
    constexpr int mostCells = 100;
    Notebook& notebook = last.notebook();
    if (!notebook.isOn(StyleOption::PrivateNotebookOptionsBackgroundPostScriptRendering))
        return;
    std::vector<LiveRef<Cell>> pictures;
    Cell* cell = notebook.cells.nextShown(last);
    for (int i = 0; cell && i < mostCells; ++i, cell = notebook.cells.nextShown(*cell))
        if (canBePrepared(*cell))
            pictures.emplace_back(*cell);
    if (pictures.empty())
        return;
    AddPendingTask({.nextStep = [pictures = std::move(pictures), next = std::size_t(0)]() mutable {
        const LiveRef<Cell> cell = pictures[next++];
        if (cell && cell->isLinked() && !IsCellValid(*cell))
            if (auto* const picture = dynamic_cast<PictureContent*>(CellScope(*cell).native()))
                picture->prepare();
        return next == pictures.size();
    }});
    if (GetMainLoop())
        GetMainLoop()->requestIdlePass();
}
