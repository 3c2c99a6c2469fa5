#include "Notebook/Input/CellResize.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellsView.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

class CellResize final : public NotebookPress
{
public:
    CellResize(Notebook& notebook, Cell& cell, Point point)
        : notebook(notebook), cell(cell), start(point.y), height(cell.frame.content.height()),
          least(ScaledLength(cell.style(),
                             GetCellStyleInt(cell.style(), StyleOption::CellElementSpacingsCellMinHeight)))
    {}

    void dragTo(CellsView& view, Point point) override
    {
        if (!cell || !cell->isLinked())
            return;
        const FixCoord way = view.inCell(*cell, point).y - start;
        moved = FloorToPoint(std::max(way, std::max(least, FixCoordsPerPoint) - height));
        const Point corner = view.placeOf(*cell);
        const FixCoord bottom = corner.y + cell->measures.height + moved;
        view.showDropMark({0, bottom, CellBounds(*cell).right, bottom + FixCoordsPerPoint});
        const std::array height = {MessageArgument(FixCoordToPoints(heightAtFullSize()))};
        view.showStatus(
            String(FormatMessageText(GetTextResourceString(TextResource::resizeCellStatus), height)).view());
    }
    void release(CellsView& view, Point point) override
    {
        dragTo(view, point);
        view.showDropMark(EmptyRect);
        view.showStatus({});
        if (!cell || !cell->isLinked())
            return;
        SelectBracket(notebook, *cell);
        if (moved == 0)
            return;
        const FixCoord width = GetCellStylePoint(cell->style(), StyleOption::CellSize).x;
        CellListEdit(notebook).setStyle(
            *cell, cell->styleName,
            SetCellStylePoint(cell->ownStyle(), StyleOption::CellSize, {width, heightAtFullSize()}));
    }

    bool scrollsSideways() const override { return false; }

private:
    FixCoord heightAtFullSize() const
    {
        return FixCoord((height + moved) / GetFontMagnificationRatio(cell->style()->font));
    }

    Notebook& notebook;
    LiveRef<Cell> const cell;
    FixCoord const start, height, least;
    FixCoord moved = 0;
};

}

std::unique_ptr<NotebookPress> PressCellSizeHandle(Notebook& notebook, Cell& cell, Point point)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return nullptr;
    return std::make_unique<CellResize>(notebook, cell, point);
}
