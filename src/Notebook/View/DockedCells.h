// The strip of cells that stays at the top of a notebook's window. They come from the option DockedCells.
#pragma once

#include "Notebook/View/CellsView.h"

class NGraphics;

// Makes the notebook's docked cells anew from its options.
void NoteSetDockedCells(Notebook& notebook);

class DockedCellsView final : public CellsView
{
public:
    DockedCellsView(MacWindow* window, Notebook& notebook);

    // Of all cells, which are laid out for the window's present width, and drawn again where they have
    // changed.
    FixCoord wantedHeight();
    bool handleEvent(MacEvent& event) override;

    cellRecord* cellAt(NPoint point) const override;
    NPoint placeOf(cellRecord const& cell) const override;
    NPoint inCell(cellRecord const& cell, NPoint point) const override;

private:
    bool acceptsFocus() const override { return false; }
    void draw(NGraphics& graphics, NRect const& dirty) override;
    void scrollTo(FixCoord top);

    FixCoord height = 0;   // of all cells
    FixCoord scrolled = 0; // in a low window not all of them show
};
