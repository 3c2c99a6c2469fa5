// The numbers of cells as people see them, and the texts that refer to them.
#pragma once

#include "Cells/Cell.h"
#include "Expressions/ExprObject.h"

#include <vector>

class CellListEdit;

// The counter that the cell adds to, by its name; null where it counts nothing.
ExprRef CounterOfCell(Cell const& cell);
// Boxes for the counter as the cell shows it, with those before it, as in 2.1; the counter alone where it
// does not. They can stand elsewhere when they name the cell's place: its tag, or {file, tag}.
std::vector<ExprRef> NumberAsShown(Cell const* cell, ExprRef const& counter, ExprRef const& place);

// Sections become subsections, theorems become exercises: then they count otherwise, and what refers to them
// has to.
class ReferredNumbers
{
public:
    // Before these change.
    explicit ReferredNumbers(std::vector<Cell*> const& cells);
    void follow(Notebook& notebook, CellListEdit& edit) const;

private:
    struct TaggedCell
    {
        LiveRef<Cell> cell;
        std::string tag;
        std::vector<ExprRef> number;
    };
    std::vector<TaggedCell> tagged;
};
