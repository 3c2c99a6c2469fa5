// Cells laid out for a picture of them: one alone, its content at the origin, or several below one another as
// in a notebook. The cells stay where they are, and live as long as the sheet. The user may stop what takes
// long with many: the sheet is empty then, or its drawing a part.
#pragma once

#include "Foundation/Geometry.h"

#include <vector>

class CellList;
class Graphics;
struct Cell;

class PlacedCells
{
public:
    explicit PlacedCells(CellList const& cells, bool showsBrackets = false);
    explicit PlacedCells(Cell& cell, bool showsBrackets = false);

    bool isEmpty() const { return placed.empty(); }
    // What lies in that area; its corner comes to stand at the origin.
    void draw(Graphics& graphics, Rect const& area) const;

    // All contents, these with brackets, labels and frames, and the whole cells. Of several cells people mean
    // by their contents what stands around them, too.
    Rect contents = InvertedRect, elements = InvertedRect, cells = InvertedRect;
    FixCoord baseline = 0; // of the first content, from its top

private:
    void place(Cell& cell, Point corner);
    Rect elementsOf(Cell const& cell) const;

    struct PlacedCell
    {
        Cell* cell;
        Point corner;
    };
    std::vector<PlacedCell> placed;
    bool const showsBrackets;
};
