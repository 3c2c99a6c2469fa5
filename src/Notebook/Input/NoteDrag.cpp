#include "Notebook/Input/NoteDrag.h"

#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Clipboard/OutsideContent.h"
#include "Notebook/Input/NoteClick.h"
#include "Notebook/View/CellsView.h"
#include "Platform/MacEvent.h"
#include "Platform/MousePress.h"

#include <cstdlib>

namespace {

constexpr FixCoord DistanceOfDrag = 4 * FixCoordsPerPoint;

class SelectionPress final : public MousePress
{
public:
    SelectionPress(CellsView& view, Notebook& notebook, NoteMouseDown const& click)
        : view(view), notebook(notebook), cell(*click.cell), click(click)
    {}

    void dragTo(MacEvent const& event) override
    {
        if (!notebook || !cell)
            return CancelMousePress();
        const NPoint point = view.inCell(*cell, view.pointOf(event));
        if (std::abs(point.x - click.point.x) < DistanceOfDrag &&
            std::abs(point.y - click.point.y) < DistanceOfDrag)
            return;
        // From here on the desktop follows the mouse.
        CancelMousePress();
        SelectionDrag(*notebook).run(&view);
    }
    void end(MacEvent const&) override
    {
        if (notebook && cell)
            NoteClick(*notebook, click);
    }
    void cancel() override {}

private:
    CellsView& view; // the mouse is followed only as long as it is there
    LiveRef<Notebook> const notebook;
    LiveRef<cellRecord> const cell;
    NoteMouseDown const click;
};

}

bool BeginSelectionPress(CellsView& view, Notebook& notebook, NoteMouseDown const& click)
{
    constexpr unsigned selectingKeys = ShiftKey | CommandKey | OptionKey;
    if (click.clickCount != 1 || click.modifiers & selectingKeys ||
        !IsOnDraggableSelection(notebook, *click.cell, click.point))
        return false;
    BeginMousePress(&view, std::make_unique<SelectionPress>(view, notebook, click));
    return true;
}

bool FollowDrag(CellsView& view, Notebook& notebook, MacEvent& event)
{
    view.showDropMark(EmptyRect);
    OfferedData const* offered = nullptr;
    if (!event.getParameter(EventParameter::Offered, offered) || !CanTakeOutsideContent(*offered))
        return false;
    const NPoint point = view.pointOf(event);
    cellRecord* const cell = view.cellAt(point);
    const NPoint inCell = cell ? view.inCell(*cell, point) : point;
    const DropPlace place = FindDropPlace(cell, inCell);
    const bool isCopying = event.modifiers & (OptionKey | CommandKey);
    DropAction action = ActionOfDrop(notebook, isCopying);
    if (event.kind == EventKind::Dropped) {
        action = DropInNotebook(notebook, place, *offered, isCopying);
    } else {
        NRect mark = place.mark;
        OffsetNRect(mark, point.x - inCell.x, point.y - inCell.y);
        view.showDropMark(mark);
    }
    event.setParameter(EventParameter::DropAction, action);
    return true;
}
