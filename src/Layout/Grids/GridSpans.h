// Items that cover several places of a grid. Such an item stands in the upper left place; the others hold
// markers, one character each, that say where it goes on: from the left, from above, or from both within the
// block. Markers that belong to no block are items like any other.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Containers/Array.h"
#include "Layout/Grids/GridBlock.h"

#include <span>

enum class SpanMarker : char16_t
{
    None = 0,
    Left = 0xF3BA,
    Above = 0xF3BB,
    Both = 0xF3BC
};
SpanMarker SpanMarkerOf(Box const* item);
BoxSlot MakeSpanMarker(SpanMarker marker);
// The marker that stands at the place when one item covers the block; None at its first place.
SpanMarker SpanMarkerAt(GridBlock const& block, GridPlace place);

class GridSpans
{
public:
    GridSpans() = default;
    // Finds the blocks that are complete.
    GridSpans(std::span<BoxSlot const> items, int columnCount);

    std::span<GridBlock const> all() const { return {blocks.data(), std::size_t(blocks.getSize())}; }
    // The block that covers the item with this index; null for an item by itself.
    GridBlock const* at(int item) const
    {
        const int number = numberAt(item);
        return number == 0 ? nullptr : &blocks[std::abs(number) - 1];
    }
    std::size_t bytes() const
    {
        return std::size_t(blocks.getCapacity()) * sizeof(GridBlock) +
               std::size_t(blockNumbers.getCapacity()) * sizeof(int);
    }
    // Whether a marker stands there and shows nothing.
    bool isCovered(int item) const { return numberAt(item) < 0; }

private:
    int numberAt(int item) const { return blockNumbers.isEmpty() ? 0 : blockNumbers[item]; }
    void add(GridBlock const& block, int columnCount, int itemCount);

    Array<GridBlock> blocks;
    // For each item: 0, or the number of its block from 1 on, negative for markers. Empty without blocks.
    Array<int> blockNumbers;
};
