#include "Layout/Grids/GridSpans.h"

#include "Boxes/Tokens/BasicBox.h"
#include "Expressions/LexicalClass.h"

SpanMarker SpanMarkerOf(Box const* item)
{
    if (!item || item->characterCount != 1 || !item->is(BoxTypeNumber::BasicBox))
        return SpanMarker::None;
    const Unicode character = item->characters().front();
    const bool isMarker = character >= Unicode(SpanMarker::Left) && character <= Unicode(SpanMarker::Both);
    return isMarker ? SpanMarker(character) : SpanMarker::None;
}

BoxSlot MakeSpanMarker(SpanMarker marker)
{
    return BasicBox::create(Unicode(marker), SymbolLexicalClass);
}

SpanMarker SpanMarkerAt(GridBlock const& block, GridPlace place)
{
    if (place.row == block.firstRow)
        return place.column == block.firstColumn ? SpanMarker::None : SpanMarker::Left;
    return place.column == block.firstColumn ? SpanMarker::Above : SpanMarker::Both;
}

GridSpans::GridSpans(std::span<BoxSlot const> items, int columnCount)
{
    const int rowCount = int(items.size()) / columnCount;
    const auto markerAt = [&](int row, int column) {
        const bool isInGrid = row < rowCount && column < columnCount;
        return isInGrid ? SpanMarkerOf(items[std::size_t(row * columnCount + column)].get())
                        : SpanMarker::None;
    };
    const auto continuesDown = [&](GridBlock const& block) {
        const int row = block.lastRow + 1;
        if (markerAt(row, block.firstColumn) != SpanMarker::Above)
            return false;
        for (int column = block.firstColumn + 1; column <= block.lastColumn; ++column)
            if (markerAt(row, column) != SpanMarker::Both)
                return false;
        return true;
    };

    for (int row = 0; row < rowCount; ++row) {
        for (int column = 0; column < columnCount; ++column) {
            const bool canBegin =
                markerAt(row, column) == SpanMarker::None && (markerAt(row, column + 1) == SpanMarker::Left ||
                                                              markerAt(row + 1, column) == SpanMarker::Above);
            if (!canBegin)
                continue;
            GridBlock block = {row, row, column, column};
            while (markerAt(row, block.lastColumn + 1) == SpanMarker::Left)
                ++block.lastColumn;
            while (continuesDown(block))
                ++block.lastRow;
            if (!block.isOnePlace())
                add(block, columnCount, int(items.size()));
        }
    }
}

void GridSpans::add(GridBlock const& block, int columnCount, int itemCount)
{
    if (blockNumbers.isEmpty())
        blockNumbers.append(0, itemCount);
    blocks.add(block);
    for (int row = block.firstRow; row <= block.lastRow; ++row)
        for (int column = block.firstColumn; column <= block.lastColumn; ++column)
            blockNumbers[row * columnCount + column] = -blocks.getSize();
    blockNumbers[block.firstRow * columnCount + block.firstColumn] = blocks.getSize();
}
