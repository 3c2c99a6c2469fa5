#include "Notebook/Input/NextStop.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Controls/ControlBox.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <ranges>
#include <vector>

namespace {

struct Stop
{
    Cell* cell;
    ContentSelection::Range range;
    ControlBox* control = nullptr; // null for a link
};

// The cell and all in its content.
void collectCells(Cell& cell, std::vector<Cell*>& cells)
{
    cells.push_back(&cell);
    for (Cell* const inside : CellScope(cell).shown().inlineCells())
        collectCells(*inside, cells);
}

ContentSelection::Range rangeOf(ControlBox const& control)
{
    const int start = control.characterOffsetInAncestor();
    return {start, start + control.characterCount};
}

std::vector<Stop> stopsIn(Cell& cell)
{
    const CellScope scope(cell);
    std::vector<Stop> stops;
    for (ControlBox* const control : ControlsForKeys(cell))
        stops.push_back({&cell, rangeOf(*control), control});
    if (!cell.notebook().isOn(StyleOption::Editable))
        for (const ContentSelection::Range link : LinksIn(cell))
            stops.push_back({&cell, link});
    return stops;
}

bool select(Stop const& stop)
{
    if (stop.control)
        return SelectControl(*stop.cell, *stop.control);
    SelectContent(stop.cell->notebook(), *stop.cell, stop.range.start, stop.range.end);
    return true;
}

// A field with the caret counts whole.
ContentSelection::Range selectedRange(Notebook& notebook)
{
    const CellScope scope(*notebook.selection.anchorCell);
    ControlBox const* const control = ControlWithKeys(notebook);
    return control ? rangeOf(*control) : notebook.selection.content->range();
}

// Most cells that nobody has read yet are plain text, which their file tells.
bool mayHaveStops(Cell const& cell)
{
    return !cell.isHidden && cell.isOn(StyleOption::CellOpen) &&
           (cell.content || cell.textForm || cell.unreadText().find("Box") != std::string_view::npos);
}

bool selectStopIn(Cell& outermost, bool isForward)
{
    if (!mayHaveStops(outermost))
        return false;
    LayoutCell(outermost);
    Notebook& notebook = outermost.notebook();
    NotebookSelection const& selection = notebook.selection;
    std::vector<Cell*> cells;
    collectCells(outermost, cells);
    const auto present = selection.content ? std::ranges::find(cells, selection.anchorCell) : cells.end();
    const ContentSelection::Range range =
        present == cells.end() ? ContentSelection::Range() : selectedRange(notebook);
    std::vector<Stop> ahead;
    for (auto cell = cells.begin(); cell != cells.end(); ++cell)
        for (Stop const& stop : stopsIn(**cell)) {
            const bool isAhead = present == cells.end() ? true
                                 : cell != present      ? (cell > present) == isForward
                                 : isForward            ? stop.range.start >= range.end
                                                        : stop.range.end <= range.start;
            if (isAhead)
                ahead.push_back(stop);
        }
    return isForward ? std::ranges::any_of(ahead, select)
                     : std::ranges::any_of(std::views::reverse(ahead), select);
}

}

bool SelectNextStop(Notebook& notebook, bool isForward)
{
    FinishFieldAtCaret(notebook, FieldCaret::Leaves);
    NotebookSelection const& selection = notebook.selection;
    Cell* cell = selection.anchorCell ? &OutermostCell(*selection.anchorCell)
                 : isForward          ? notebook.cells.first()
                                      : notebook.cells.last();
    if (cell && cell->isDocked)
        return SelectNextControl(notebook, isForward);
    const auto next = [&] {
        return isForward ? notebook.cells.nextShown(*cell) : notebook.cells.previousShown(*cell);
    };
    const bool isPassed =
        selection.isGap() && (selection.cellPart == NotebookSelection::BelowCell) == isForward;
    for (cell = cell && isPassed ? next() : cell; cell; cell = next())
        if (selectStopIn(*cell, isForward))
            return true;
    if (!selection.content || notebook.isOn(StyleOption::WindowClickSelect))
        return false;
    DeselectAll(notebook);
    return SelectNextStop(notebook, isForward);
}
