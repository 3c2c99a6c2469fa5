// A place that may have gone by the time somebody looks again.
#pragma once

#include "Cells/Cell.h"
#include "Notebook/Notebook.h"
#include "Options/Place.h"

struct LivePlace
{
    LivePlace() = default;
    LivePlace(LiveRef<Notebook> notebook, LiveRef<Cell> cell)
        : notebook(std::move(notebook)), cell(std::move(cell))
    {}
    LivePlace(Place const& place) : LivePlace(place.notebook, place.cell) {}
    LivePlace(Cell& cell) : LivePlace(Place(cell)) {}
    operator Place() const { return {notebook.get(), cell.get()}; }

    // The cell of the list that is meant or holds it. Null while it is out of the notebook: then it waits for
    // Undo.
    Cell* listedCell() const;

    LiveRef<Notebook> notebook;
    LiveRef<Cell> cell;
};
