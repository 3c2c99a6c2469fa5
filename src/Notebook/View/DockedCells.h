// The strip of cells that stays at the top of a notebook's window. They come from the option DockedCells.
#pragma once

#include "Notebook/View/CellsView.h"

class Graphics;

// Makes the notebook's docked cells anew from its options.
void UpdateDockedCells(Notebook& notebook);

class DockedCellsView final : public CellsView
{
public:
    DockedCellsView(DesktopWindow* window, Notebook& notebook);

    // Of all cells, which are laid out for the window's present width, and drawn again where they have
    // changed.
    FixCoord wantedHeight();
    bool handleEvent(DesktopEvent& event) override;

    Cell* cellAt(Point point) const override;
    Point placeOf(Cell const& cell) const override;
    Point inCell(Cell const& cell, Point point) const override;

private:
    bool acceptsFocus() const override { return false; }
    void draw(Graphics& graphics, Rect const& dirty) override;
    void scrollTo(FixCoord top);

    FixCoord height = 0;   // of all cells
    FixCoord scrolled = 0; // in a low window not all of them show
};
