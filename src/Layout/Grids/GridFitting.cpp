// Columns that may be narrower, or take what is left, in the width that the grid has.
#include "Boxes/FormatFrame.h"
#include "Layout/Grids/GridLayout.h"
#include "Layout/TrialLayout.h"

#include <algorithm>

void GridLayout::fitColumns()
{
    FixCoord total = widthOfGaps, rigid = widthOfGaps;
    int flexibleCount = 0, fitCount = 0;
    for (Column const& column : columns) {
        total += column.width;
        rigid += column.isFlexible() ? 0 : column.width;
        flexibleCount += column.isFlexible();
        fitCount += column.asked.is(GridColumnWidth::Fit);
    }
    grid.set(GridBox::IsLaidOutWhole, flexibleCount > 0 || hasStretched);
    if (flexibleCount == 0 || availableWidth >= UnboundedWidth || rigid >= availableWidth)
        return;
    if (total > availableWidth)
        narrowColumns(fitLevel(availableWidth - rigid));
    else if (fitCount > 0)
        widenColumns((availableWidth - total) / fitCount);
    if (std::ranges::none_of(columns, &Column::isRefitted))
        return;
    if (TrialLayout::isInProgress())
        TrialLayout::leaveUnfinished();
    else
        reformatItems();
}

// The widest columns share equally what the others leave.
FixCoord GridLayout::fitLevel(FixCoord room) const
{
    std::vector<FixCoord> widths;
    for (Column const& column : columns)
        if (column.isFlexible())
            widths.push_back(column.width);
    std::ranges::sort(widths);
    FixCoord level = 0;
    for (std::size_t i = 0; i < widths.size(); ++i) {
        level = FloorToPoint(room / FixCoord(widths.size() - i));
        if (widths[i] > level)
            break;
        room -= widths[i];
    }
    return level;
}

void GridLayout::narrowColumns(FixCoord level)
{
    level = std::max(level, 2 * font.emWidth);
    for (Column& column : columns) {
        column.isRefitted = column.isFlexible() && column.width > level;
        if (column.isRefitted)
            column.width = level;
    }
}

void GridLayout::widenColumns(FixCoord amount)
{
    for (Column& column : columns) {
        column.isRefitted = amount > 0 && column.asked.is(GridColumnWidth::Fit);
        if (column.isRefitted)
            column.width += amount;
    }
}

// Text in the columns that changed is broken into other lines, which makes rows higher or lower.
void GridLayout::reformatItems()
{
    const FixCoord heightLimit = frame.extent().height;
    forEachItem([&](int item, GridPlace place) {
        GridBlock const* const block = grid.itemSpans.at(item);
        Column& column = columns[place.column];
        if (!column.isRefitted || grid.itemSpans.isCovered(item) || (block && block->columnCount() > 1))
            return;
        formatItem(item, place, {true, column.width, heightLimit});
        column.width = std::max(column.width, itemAt(item).width);
    });
    for (GridBlock const& block : grid.itemSpans.all()) {
        const auto isRefitted = [this](int column) { return columns[column].isRefitted; };
        for (int column = block.firstColumn; column <= block.lastColumn && block.columnCount() > 1;
             ++column) {
            if (!isRefitted(column))
                continue;
            formatItem(grid.indexOf(block.first()), block.first(), {true, widthOf(block), heightLimit});
            break;
        }
    }
    measureRowsAgain();
}

void GridLayout::measureRowsAgain()
{
    for (int row = 0; row < rowCount; ++row)
        measureRow(row);
    for (GridBlock const& block : grid.itemSpans.all())
        if (block.rowCount() > 1)
            heightenFor(block);
    equalizeRows();
}

// Those that kept their width, but had a try of their own within the first one.
void GridLayout::finishItems()
{
    if (unfinishedItems.empty())
        return;
    for (const int item : std::vector<int>(unfinishedItems)) {
        const GridPlace place = grid.placeOf(item);
        Column& column = columns[place.column];
        formatItem(item, place, naturalExtent(item, column));
        if (!grid.itemSpans.at(item))
            column.width = std::max(column.width, itemAt(item).width);
    }
    measureRowsAgain();
}
