// The strip of cells that stays at the top of a notebook's window. They come from the option DockedCells.
#pragma once

#include "Platform/MacView.h"

class Notebook;

// Makes the notebook's docked cells anew from its options.
void NoteSetDockedCells(Notebook& notebook);

class DockedCellsView final : public MacCustomView
{
public:
    DockedCellsView(MacWindow* window, Notebook& notebook);

    // Of all cells, laid out for the window's present width.
    FixCoord wantedHeight();

private:
    bool acceptsFocus() const override { return false; }
    void draw(NGraphics* graphics, NRect const& dirty) override;

    Notebook& notebook;
};
