// Where rows, columns, lines and items stand once their sizes are known.
#include "Boxes/BoxStyles.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/RowBox.h"
#include "Foundation/InternedStrings.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Grids/GridLayout.h"
#include "Layout/Grids/GridLines.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Synaptor/LinkText.h"

namespace {

struct AlignmentNames
{
    char const* left = InternText("Left");
    char const* center = InternText("Center");
    char const* right = InternText("Right");
    char const* decimal = InternText("Decimal");
};
AlignmentNames const& alignmentNames()
{
    static const AlignmentNames names;
    return names;
}

}

bool FindGridCharacter(Box const& item, char const* alignment, FixCoord& x)
{
    AlignmentNames const& names = alignmentNames();
    const bool isPlain =
        alignment == names.center || alignment == names.left || alignment == names.right || !*alignment;
    if (isPlain)
        return false;
    const Unicode character =
        alignment == names.decimal ? u'.' : DecodeLinkCharacter(alignment, nullptr).code;
    // An item without the character ends where the others have it.
    if (!FindCharacterX(item, character, x))
        x = item.width;
    return true;
}

void GridLayout::placeColumns()
{
    FixCoord x = leftMargin();
    for (int i = 0; i < columnCount; ++i) {
        Column const& column = columns[i];
        if (i > 0)
            x += columnGaps[i];
        grid.columnRecords[i] = {x,           CeilToPoint(column.width), column.widest, column.head,
                                 column.tail, column.fixedWidth > 0};
        x = grid.columnRecords[i].right();
    }
    grid.width = CeilToPoint(x + rightMargin());
}

void GridLayout::placeRows()
{
    FixCoord y = topMargin();
    for (int i = 0; i < rowCount; ++i) {
        Row const& row = rows[i];
        if (i > 0)
            y += rowGaps[i];
        GridRow& record = grid.rowRecords[i];
        record.top = y;
        record.ascent = row.ascent;
        record.neededDescent = row.descent;
        record.descent = CeilToPoint(row.height()) - row.ascent;
        y = record.bottom();
    }
    const FixCoord height = y + bottomMargin();
    grid.ascent = findBaseline(height);
    grid.descent = height - grid.ascent;
    for (GridRow& row : grid.rowRecords)
        row.top -= grid.ascent;
}

// Where the baseline around goes, from the top. A grid of one line stands on it as any text does, and several
// lines are centred as if each were one.
FixCoord GridLayout::findAxis(FixCoord height) const
{
    GridRow const& last = grid.rowRecords[rowCount - 1];
    const FixCoord missingAbove =
        std::max(2 * font.axisOffset + font.descenderDepth - grid.rowRecords[0].ascent, 0);
    const FixCoord addedBelow = last.descent - last.neededDescent;
    return (height - missingAbove - addedBelow) / 2 + frame.metrics().axisOffset;
}

// From the top: that of the whole grid, of one row, or of one item. By itself a grid has the baseline of its
// first row.
FixCoord GridLayout::findBaseline(FixCoord height) const
{
    const GridPlace place = {options.baselineItem.row - 1, options.baselineItem.column - 1};
    const bool isRow = place.row >= 0 && place.row < rowCount && place.column < columnCount;
    GridRow const& row = grid.rowRecords[isRow ? place.row : 0];
    FixCoord top = 0, ascent = row.top + row.ascent, descent = height - ascent;
    if (isRow) {
        top = row.top;
        ascent = row.ascent;
        descent = row.descent;
    }
    if (isRow && place.column >= 0) {
        Box const& item = *grid.child(grid.indexOf(place));
        top += GridItemBaseline(row.ascent, row.height(), item,
                                grid.looks.item(place.row, place.column).rowAlignment, font) -
               item.ascent;
        ascent = item.ascent;
        descent = item.descent;
    }
    const FixCoord axis = findAxis(height);
    ComputeBoxAlignment(frame.style(), options.baselinePosition, ascent, descent, isRow ? nullptr : &axis);
    return top + ascent;
}

void GridLayout::placeLines()
{
    const auto aligned = [this](FixCoord place) { return isPointAligned ? RoundToPoint(place) : place; };
    const auto put = [&](GridLine& line, FixCoord before, FixCoord behind) {
        const FixCoord thickness = line.thickness();
        line.start = aligned(before + (behind - before - thickness) / 2);
        line.end = line.start + thickness;
    };
    const auto putAt = [](GridLine& line, FixCoord start) { line = {start, start + line.thickness()}; };

    putAt(grid.columnLines[0], 0);
    for (int i = 1; i < columnCount; ++i)
        put(grid.columnLines[i], grid.columnRecords[i - 1].right(), grid.columnRecords[i].left);
    putAt(grid.columnLines[columnCount], grid.width - grid.columnLines[columnCount].thickness());

    putAt(grid.rowLines[0], -grid.ascent);
    for (int i = 1; i < rowCount; ++i)
        put(grid.rowLines[i], grid.rowRecords[i - 1].bottom(), grid.rowRecords[i].top);
    putAt(grid.rowLines[rowCount], grid.descent - grid.rowLines[rowCount].thickness());
}

GridBlock GridBox::cellOf(int item, GridPlace place) const
{
    GridBlock const* const span = itemSpans.at(item);
    return span ? *span : GridBlock{place.row, place.row, place.column, place.column};
}

void GridBox::placeItem(int index, GridPlace place)
{
    Box const& item = *child(index);
    const GridBlock cell = cellOf(index, place);
    GridItemLook const& itemLook = looks.item(cell.firstRow, cell.firstColumn);
    GridRow const& row = rowRecords[cell.firstRow];
    GridColumn const& column = columnRecords[cell.firstColumn];
    const FixCoord room = columnRecords[cell.lastColumn].right() - column.left;
    const FixCoord height = rowRecords[cell.lastRow].bottom() - row.top;

    AlignmentNames const& names = alignmentNames();
    FixCoord x = column.left, head = 0;
    if (!itemLook.columnAlignment)
        x += (room - item.width) / 2;
    else if (itemLook.columnAlignment == names.right)
        x += room - item.width;
    else if (itemLook.columnAlignment == names.left)
        x += 0;
    else if (cell.columnCount() == 1 && FindGridAlignmentPoint(item, itemLook.columnAlignment, head))
        x += std::max(column.width - column.head - column.tail, 0) / 2 + column.head - head;
    else
        x += (room - item.width) / 2;
    positions[index] = {
        x, row.top + GridItemBaseline(row.ascent, height, item, itemLook.rowAlignment, FontMetricsOf(*this))};
}

Rect GridBox::itemRect(int row, int column) const
{
    const GridBlock cell = cellOf(indexOf({row, column}), {row, column});
    GridThickness thicknessOf(isPointAligned());
    const auto band = [&](GridLine const& line, CellStyle const* style) {
        return thicknessOf.bandWithin(line, style);
    };
    return {band(columnLines[cell.firstColumn], looks.columnLineStyle(cell.firstRow, cell.firstColumn)).end,
            band(rowLines[cell.firstRow], looks.rowLineStyle(cell.firstRow, cell.firstColumn)).end,
            band(columnLines[cell.lastColumn + 1], looks.columnLineStyle(cell.lastRow, cell.lastColumn + 1))
                .start,
            band(rowLines[cell.lastRow + 1], looks.rowLineStyle(cell.lastRow + 1, cell.lastColumn)).start};
}
