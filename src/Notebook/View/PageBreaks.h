// Where pages end, for a notebook that shows its page breaks.
#pragma once

#include "Foundation/Geometry.h"

#include <span>
#include <unordered_map>
#include <vector>

class Graphics;
class Notebook;
struct Cell;

class PageBreaks
{
public:
    // From the top down to the last cell. Their heights are right.
    PageBreaks() = default;
    PageBreaks(Notebook& notebook, Cell const& last);
    PageBreaks(Notebook& notebook, Cell const& last, FixCoord height);

    // From the cell's top; 0 where a page begins with it.
    std::span<FixCoord const> in(Cell const& cell) const;
    // The one on which the cell ends, counted from 1; 0 when it was not asked for. What a closed group hides
    // is where that stands.
    int pageOf(Cell const& cell) const;

private:
    struct CellPages
    {
        int last = 1;
        std::vector<FixCoord> breaks;
    };
    std::unordered_map<int, CellPages> pages; // by the cell's number
};

void DrawPageBreaks(Graphics& graphics, Cell const& cell, std::span<FixCoord const> breaks);
