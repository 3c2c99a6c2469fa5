// The strip of cells that stays at the top of a notebook's window. They come from the option DockedCells.
#pragma once

#include "Notebook/View/PointerWatch.h"
#include "Platform/MacView.h"

class NGraphics;
class Notebook;

// Makes the notebook's docked cells anew from its options.
void NoteSetDockedCells(Notebook& notebook);

class DockedCellsView final : public MacCustomView
{
public:
    DockedCellsView(MacWindow* window, Notebook& notebook, PointerWatch::StatusListener showStatus);

    // Of all cells, laid out for the window's present width.
    FixCoord wantedHeight();
    bool handleEvent(MacEvent& event) override;

    // Null below them all.
    cellRecord* cellAt(NPoint point) const;
    NPoint inCell(cellRecord const& cell, NPoint point) const;
    NPoint pointOf(MacEvent const& event) const;

private:
    bool acceptsFocus() const override { return false; }
    void draw(NGraphics& graphics, NRect const& dirty) override;
    void beginPress(MacEvent const& event);

    Notebook& notebook;
    PointerWatch pointer;
};
