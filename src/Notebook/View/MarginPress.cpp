#include "Notebook/View/MarginPress.h"

#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLengths.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/NotebookView.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventUtilities.h"
#include "Platform/MousePress.h"

#include <algorithm>
#include <deque>
#include <map>
#include <vector>

namespace {

class MarginPress final : public MousePress
{
public:
    MarginPress(RulerView& ruler, NotebookView& view, Notebook& notebook, MarginDrag const& drag)
        : ruler(ruler), view(view), notebook(notebook), drag(drag)
    {
        for (Cell* const cell : SelectedCells(notebook))
            cells.emplace_back(*cell);
        showGuide(0);
    }

    void dragTo(DesktopEvent const& event) override
    {
        if (!notebook)
            return CancelMousePress();
        const FixCoord x = std::max(GetEventPosition(&ruler, ruler.window()->magnification(), &event).x, 0);
        const FixCoord way = std::clamp(x - drag.start, least(), most());
        if (std::exchange(moved, way) == way)
            return;
        showGuide(way);
        if (notebook->isOn(StyleOption::PrivateNotebookOptionsRealTimeMarginAdjustment)) {
            preview();
            view.update();
        }
    }
    void end(DesktopEvent const& event) override
    {
        dragTo(event);
        view.showDropMark(EmptyRect);
        if (!notebook || moved == 0)
            return;
        takeBack();
        if (drag.isForStyle)
            return changeStyles();
        CellListEdit edit(*notebook);
        for (auto const& [cell, before, slot] : cells)
            if (cell)
                edit.setStyle(*cell, cell->styleName, changed(*cell, cell->ownStyle()));
    }
    void cancel() override
    {
        if (!notebook)
            return;
        view.showDropMark(EmptyRect);
        takeBack();
    }

private:
    struct DraggedCell
    {
        explicit DraggedCell(Cell& cell) : cell(cell), before(cell.ownStyle()) {}

        LiveRef<Cell> const cell;
        CellStyle* before;
        CachedStyleSlot slot{before, SlotContent::Kept};
    };

    // The marks pass neither each other nor the page's ends.
    FixCoord least() const
    {
        return drag.side == MarginDrag::Left ? -drag.marks.left
                                             : drag.marks.left - drag.marks.right + leastText;
    }
    FixCoord most() const
    {
        if (drag.side == MarginDrag::Left)
            return drag.marks.right - drag.marks.left - leastText;
        return hasPageWidth() ? UnboundedWidth / 2 : drag.marks.pageEnd - drag.marks.right;
    }
    // Then the page's end moves, and the margin stays.
    bool hasPageWidth() const
    {
        return !cells.empty() && cells.front().cell &&
               GetCellStyleInt(cells.front().cell->style(), StyleOption::PageWidth) >= 0;
    }

    // Each as its first cell has it now.
    void changeStyles() const
    {
        std::map<char const*, Cell const*> models;
        std::vector<char const*> names;
        for (auto const& [cell, before, slot] : cells)
            if (cell && cell->styleName && models.emplace(cell->styleName, cell.get()).second)
                names.push_back(cell->styleName);
        ChangeNotebookStyles(*notebook, names, [&](char const* name, CellStyle* defined) {
            return changed(*models[name], defined);
        });
    }

    // The style with the new margin, or the new width, of the cell.
    CellStyle* changed(Cell const& cell, CellStyle* style) const
    {
        const FixCoord way = FixCoord(moved / GetFontMagnificationRatio(cell.style()->font));
        if (drag.side == MarginDrag::Right && hasPageWidth()) {
            const FixCoord width = GetCellStyleInt(cell.style(), StyleOption::PageWidth);
            return SetCellStyleInt(style, StyleOption::PageWidth, std::max(width + way, leastText));
        }
        Rect margins = GetCellStyleRect(cell.style(), StyleOption::CellMargins);
        FixCoord& side = drag.side == MarginDrag::Left ? margins.left : margins.right;
        side = std::max(ResolveLengthKeyword(side) + (drag.side == MarginDrag::Left ? way : -way), 0);
        return SetCellStyleRect(style, StyleOption::CellMargins, margins);
    }
    void preview()
    {
        takeBack();
        for (auto const& [cell, before, slot] : cells)
            if (cell)
                SetOwnCellStyle(*cell, changed(*cell, cell->ownStyle()));
    }
    void takeBack()
    {
        for (auto const& [cell, before, slot] : cells)
            if (cell) {
                SetOwnCellStyle(*cell, before);
            }
    }
    void showGuide(FixCoord way)
    {
        const FixCoord x = way + (drag.side == MarginDrag::Left ? drag.marks.left : drag.marks.right);
        view.showDropMark({x, 0, x + FixCoordsPerPoint, view.area().bottom});
    }

    static constexpr FixCoord leastText = 16 * FixCoordsPerPoint;

    RulerView& ruler; // the mouse is followed only as long as it is there
    NotebookView& view;
    LiveRef<Notebook> const notebook;
    MarginDrag const drag;
    std::deque<DraggedCell> cells;
    FixCoord moved = 0;
};

}

void BeginMarginPress(RulerView& ruler, NotebookView& cells, Notebook& notebook, MarginDrag const& drag)
{
    if (!IsSelectionProtected(notebook, SelectionChange::Edit))
        BeginMousePress(&ruler, std::make_unique<MarginPress>(ruler, cells, notebook, drag));
}
