// What the two views of a notebook's window share, that of its cells and the strip of docked ones: the way
// from a place in the view into a cell, and what the mouse does there.
#pragma once

#include "Notebook/Notebook.h"
#include "Notebook/View/PointerWatch.h"
#include "Platform/MacView.h"

class CellsView : public MacCustomView
{
public:
    // In the notebook's points, which the window may show larger.
    NRect area() const;
    NPoint pointOf(MacEvent const& event) const;
    // Null beside all cells.
    virtual cellRecord* cellAt(NPoint point) const = 0;
    // Where the cell's top left corner is in the view, and the other way round.
    virtual NPoint placeOf(cellRecord const& cell) const = 0;
    virtual NPoint inCell(cellRecord const& cell, NPoint point) const = 0;

    // While the mouse holds something in it, what arrives above does not move it away. Null ends that.
    virtual void standStillAt(cellRecord* /*held*/) {}
    // Something is held beyond the edge.
    virtual void scrollWhileDragging(NPoint) {}
    // Where something dragged would come to; empty for nowhere.
    virtual void showDropMark(NRect const&) {}
    // What goes on at the moment; the listener shows it, if there is room.
    bool showStatus(std::u16string_view text);
    void setStatusListener(PointerWatch::StatusListener listener) { tellStatus = std::move(listener); }

protected:
    CellsView(MacWindow* window, NRect const& frame, Notebook& notebook);

    bool handleEvent(MacEvent& event) override;

    // By which arrows and wheels move.
    static constexpr FixCoord SidewaysStep = 16 * FixCoordsPerPoint, LeastStep = 24 * FixCoordsPerPoint;
    // Positive shows what lies above or to the left.
    static NPoint wheelMovement(MacEvent const& event);

    Notebook& notebook;
    PointerWatch pointer;

private:
    void followPointer(MacEvent const& event);
    void pasteSelectedText(MacEvent const& event);

    PointerWatch::StatusListener tellStatus;
};
