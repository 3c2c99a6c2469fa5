// Changes of a grid's shape. Markers of items that cover several places stay only with their own item: where
// it is gone, or no longer reaches, new items stand.
#pragma once

#include "Editing/EditReport.h"
#include "Layout/Grids/GridBox.h"

#include <vector>

// While this lives, the items of the grid may be taken out.
class GridRebuild
{
public:
    explicit GridRebuild(GridBox& grid);

    // The grid has these items from now on.
    void finish(std::vector<BoxSlot> items, int columnCount);

private:
    struct Marker
    {
        Box const* box;
        Box const* owner;
    };

    GridBox& own;
    std::vector<Marker> markers;
};

// Puts a box, or the items of another grid, in the place of a block. Rows and columns that the block covers
// whole go when nothing takes their place.
class GridReplacement
{
public:
    // The slot holds the grid, and afterwards what stands there.
    GridReplacement(BoxSlot& slot, EditReport* update)
        : slot(slot), grid(static_cast<GridBox&>(*slot)), update(update)
    {}

    // No grid would be left: nothing, or one item that stands for itself.
    bool dissolves(GridBlock const& block, Box const* replacement) const;
    void replace(GridBlock const& block, BoxSlot replacement, CharacterRange& selected);

private:
    struct Shape
    {
        int rows = 0, columns = 0;
    };
    static Shape shapeOf(Box const* replacement);
    Shape shapeAfter(GridBlock const& block, Shape insert) const;

    void rebuild(GridBlock const& block, BoxSlot replacement, Shape shape);
    void select(int item, bool atEnd, CharacterRange& selected) const;
    void dissolveIfOne(CharacterRange& selected);
    void reportChange(int charactersBefore);

    BoxSlot& slot;
    GridBox& grid;
    EditReport* const update;
};
