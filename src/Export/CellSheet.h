// Cells laid out for a picture of them. One shows only its content, at the origin; several stand one below
// the other as in a notebook, with labels and frames. The cells stay where they are, and live as long as the
// sheet.
#pragma once

#include "Foundation/Geometry.h"

#include <vector>

class CellList;
class NGraphics;
struct cellRecord;

class CellSheet
{
public:
    explicit CellSheet(CellList const& cells);
    explicit CellSheet(cellRecord& cell);

    // That place comes to stand at the origin.
    void draw(NGraphics& graphics, NPoint from = {}) const;

    // What the picture shows; it begins at the origin.
    NRect page = EmptyRect;
    // In its coordinates: all contents, these with brackets and labels, and the whole cells.
    NRect contents = InvertedNRect, elements = InvertedNRect, cells = InvertedNRect;
    FixCoord baseline = 0; // of the first content, from its top

private:
    void place(cellRecord& cell, NPoint corner);

    struct PlacedCell
    {
        cellRecord* cell;
        NPoint corner;
    };
    std::vector<PlacedCell> placed;
};
