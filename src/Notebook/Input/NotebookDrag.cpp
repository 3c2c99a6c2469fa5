#include "Notebook/Input/NotebookDrag.h"

#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Clipboard/OutsideContent.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/CellsView.h"
#include "Platform/DesktopEvent.h"
#include "Platform/MousePress.h"

#include <cstdlib>

namespace {

constexpr FixCoord DistanceOfDrag = 4 * FixCoordsPerPoint;

class SelectionPress final : public MousePress
{
public:
    SelectionPress(CellsView& view, Notebook& notebook, CellClick const& click)
        : view(view), notebook(notebook), cell(*click.cell), click(click)
    {}

    void dragTo(DesktopEvent const& event) override
    {
        if (!notebook || !cell)
            return CancelMousePress();
        const Point point = view.inCell(*cell, view.pointOf(event));
        if (std::abs(point.x - click.point.x) < DistanceOfDrag &&
            std::abs(point.y - click.point.y) < DistanceOfDrag)
            return;
        // From here on the desktop follows the mouse.
        CancelMousePress();
        SelectionDrag(*notebook).run(&view);
    }
    void end(DesktopEvent const&) override
    {
        if (notebook && cell)
            PressInNotebook(*notebook, click);
    }
    void cancel() override {}

private:
    CellsView& view; // the mouse is followed only as long as it is there
    LiveRef<Notebook> const notebook;
    LiveRef<Cell> const cell;
    CellClick const click;
};

}

bool BeginSelectionPress(CellsView& view, Notebook& notebook, CellClick const& click)
{
    constexpr unsigned selectingKeys = ShiftKey | CtrlKey | AltKey;
    if (click.clickCount != 1 || click.modifiers & selectingKeys ||
        !IsOnDraggableSelection(notebook, *click.cell, click.point))
        return false;
    BeginMousePress(&view, std::make_unique<SelectionPress>(view, notebook, click));
    return true;
}

bool FollowDrag(CellsView& view, Notebook& notebook, DesktopEvent& event)
{
    view.showDropMark(EmptyRect);
    OfferedData const* offered = nullptr;
    if (!event.getParameter(EventParameter::Offered, offered) || !CanTakeOutsideContent(*offered))
        return false;
    const Point point = view.pointOf(event);
    Cell* const cell = view.cellAt(point);
    const Point inCell = cell ? view.inCell(*cell, point) : point;
    const DropPlace place = FindDropPlace(cell, inCell);
    const bool isCopying = event.modifiers & (AltKey | CtrlKey);
    DropAction action = ActionOfDrop(notebook, isCopying);
    if (event.kind == EventKind::Dropped) {
        action = DropInNotebook(notebook, place, *offered, isCopying);
    } else {
        Rect mark = place.mark;
        OffsetRect(mark, point.x - inCell.x, point.y - inCell.y);
        view.showDropMark(mark);
    }
    event.setParameter(EventParameter::DropAction, action);
    return true;
}
