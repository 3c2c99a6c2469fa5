#include "Cells/CellPath.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"

#include <algorithm>

CellPath::CellPath(Cell& cell)
{
    Cell* at = &cell;
    while (at->isInline() && at->parentCell) {
        const std::vector<Cell*> beside = CellScope(*at->parentCell).shown().inlineCells();
        const auto place = std::ranges::find(beside, at);
        if (place == beside.end())
            break; // a label at the frame
        places.push_back(std::size_t(place - beside.begin()));
        at = at->parentCell;
    }
    std::ranges::reverse(places);
    outermost = *at;
    outermostNumber = at->number;
}

Cell* CellPath::find() const
{
    Cell* cell = outermost.get();
    for (const std::size_t place : places) {
        if (!cell)
            break;
        const std::vector<Cell*> inside = CellScope(*cell).shown().inlineCells();
        Cell* const next = place < inside.size() ? inside[place] : nullptr;
        if (next)
            next->parentCell = cell; // it may not have been laid out there yet
        cell = next;
    }
    return cell;
}
