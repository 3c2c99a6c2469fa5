#include "Notebook/Input/CellResize.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/NoteClick.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellsView.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

class CellResize final : public NotePress
{
public:
    CellResize(Notebook& notebook, cellRecord& cell, NPoint point)
        : notebook(notebook), cell(cell), start(point.y), height(cell.frame.content.height()),
          least(
              ScaledLength(cell.style(),
                           GetCellStyleInt(cell.style(), CellStyleCommand::CellElementSpacingsCellMinHeight)))
    {}

    void dragTo(CellsView& view, NPoint point) override
    {
        if (!cell || !cell->isLinked())
            return;
        const FixCoord way = view.inCell(*cell, point).y - start;
        moved = FloorToPoint(std::max(way, std::max(least, FixCoordsPerPoint) - height));
        const NPoint corner = view.placeOf(*cell);
        const FixCoord bottom = corner.y + cell->measures.height + moved;
        view.showDropMark({0, bottom, CellBounds(*cell).right, bottom + FixCoordsPerPoint});
        const std::array height = {MessageArgument(FixCoordToPoints(heightAtFullSize()))};
        view.showStatus(
            NString(FormatMessageText(GetTextResourceString(TextResource::resizeCellStatus), height)).view());
    }
    void release(CellsView& view, NPoint point) override
    {
        dragTo(view, point);
        view.showDropMark(EmptyRect);
        view.showStatus({});
        if (!cell || !cell->isLinked())
            return;
        NoteSelectBracket(notebook, *cell);
        if (moved == 0)
            return;
        const FixCoord width = GetCellStylePoint(cell->style(), CellStyleCommand::CellSize).x;
        CellListEdit(notebook).setStyle(
            *cell, cell->styleName,
            SetCellStylePoint(cell->ownStyle(), CellStyleCommand::CellSize, {width, heightAtFullSize()}));
    }

    bool scrollsSideways() const override { return false; }

private:
    FixCoord heightAtFullSize() const
    {
        return FixCoord((height + moved) / GetNoteFontMagnificationRatio(cell->style()->font));
    }

    Notebook& notebook;
    LiveRef<cellRecord> const cell;
    FixCoord const start, height, least;
    FixCoord moved = 0;
};

}

std::unique_ptr<NotePress> NoteTrackCellResize(Notebook& notebook, cellRecord& cell, NPoint point)
{
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return nullptr;
    return std::make_unique<CellResize>(notebook, cell, point);
}
