// What the two views of a notebook's window share, that of its cells and the strip of docked ones: the way
// from a place in the view into a cell, and what the mouse does there.
#pragma once

#include "Notebook/Notebook.h"
#include "Notebook/View/PointerWatch.h"
#include "Platform/DesktopView.h"

class CellsView : public DrawnView
{
public:
    // In the notebook's points, which the window may show larger.
    Rect area() const;
    Point pointOf(DesktopEvent const& event) const;
    // Null beside all cells.
    virtual Cell* cellAt(Point point) const = 0;
    // Where the cell's top left corner is in the view, and the other way round.
    virtual Point placeOf(Cell const& cell) const = 0;
    virtual Point inCell(Cell const& cell, Point point) const = 0;

    // While the mouse holds something in it, what arrives above does not move it away. Null ends that.
    virtual void standStillAt(Cell* /*held*/) {}
    // Something is held beyond the edge.
    virtual void scrollWhileDragging(Point) {}
    // Where something dragged would come to; empty for nowhere.
    virtual void showDropMark(Rect const&) {}
    // What goes on at the moment; the listener shows it, if there is room.
    bool showStatus(std::u16string_view text);
    void setStatusListener(PointerWatch::StatusListener listener) { tellStatus = std::move(listener); }

protected:
    CellsView(DesktopWindow* window, Rect const& frame, Notebook& notebook);

    bool handleEvent(DesktopEvent& event) override;

    // By which arrows and wheels move.
    static constexpr FixCoord SidewaysStep = 16 * FixCoordsPerPoint, LeastStep = 24 * FixCoordsPerPoint;
    // Positive shows what lies above or to the left.
    static Point wheelMovement(DesktopEvent const& event);

    Notebook& notebook;
    PointerWatch pointer;

private:
    void followPointer(DesktopEvent const& event);
    void pasteSelectedText(DesktopEvent const& event);

    PointerWatch::StatusListener tellStatus;
};
