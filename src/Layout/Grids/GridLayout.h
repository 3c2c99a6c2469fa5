// The sizes of a grid's rows and columns, and the places of everything in it.
//
// Items are laid out as wide as they like, those of a column with a width of its own within that. Columns are
// as wide as their widest item, rows as high as their items need where they stand, and at least as high as a
// line. What spans several places widens or heightens the last of them that gives way. When the grid is too
// wide, the columns that may be narrower share what there is, and their items are broken into lines.
#pragma once

#include "Containers/Array.h"
#include "Layout/Grids/GridBox.h"

#include <vector>

class FormatFrame;
struct FontMetrics;

// How high a row must be for its items.
class GridRowExtent
{
public:
    void include(Box const& item, GridRowAlignment alignment, FontMetrics const& font);
    // Without room for what is below the baseline, which an item over several rows has further down.
    void includeAbove(Box const& item, GridRowAlignment alignment, FontMetrics const& font);
    void includeHeight(FixCoord least, FontMetrics const& font);

    // Items that stand on no baseline may need more below it.
    FixCoord ascent() const { return hasBaseline ? above : height; }
    FixCoord descent() const { return hasBaseline ? std::max(below, height - above) : 0; }

private:
    FixCoord above = 0, below = 0; // of the items that stand on the baseline
    FixCoord height = 0;           // of the others
    bool hasBaseline = false;
};

// What one item takes of the sizes of its row and column.
struct GridItemExtent
{
    FixCoord width = 0;          // when it is not aligned on a character
    FixCoord head = 0, tail = 0; // when it is
    GridRowExtent row;
};

// How far right of its own left edge an item has the character on which its column is aligned; false when the
// column is aligned in another way.
bool FindGridCharacter(Box const& item, char const* alignment, FixCoord& x);
inline bool FindGridAlignmentPoint(Box const& item, char const* alignment, FixCoord& x)
{
    return alignment && FindGridCharacter(item, alignment, x);
}

// How far below the top of its row, or of its rows, an item has its baseline.
FixCoord GridItemBaseline(FixCoord rowAscent, FixCoord height, Box const& item, GridRowAlignment alignment,
                          FontMetrics const& font);

class GridLayout
{
public:
    // `isRestyled` says that the style or the options are others than last time.
    GridLayout(GridBox& grid, FormatFrame& frame, bool isRestyled);

    void run();

private:
    static FontMetrics const& fontOf(GridBox const& grid, FormatFrame const& frame);

    struct Column
    {
        GridLength asked{double(GridColumnWidth::All)};
        FixCoord fixedWidth = 0;     // 0 when the items decide
        FixCoord widest = 0;         // item that is not aligned on a character
        FixCoord head = 0, tail = 0; // of those that are
        FixCoord width = 0;
        bool isRefitted = false;

        bool isFlexible() const
        {
            return asked.is(GridColumnWidth::Automatic) || asked.is(GridColumnWidth::Fit);
        }
    };
    struct Row
    {
        GridLength asked{1};
        FixCoord leastHeight = 0;
        FixCoord ascent = 0, descent = 0;

        FixCoord height() const { return ascent + descent; }
    };

    // What the options say.
    void updateLook(bool isRestyled);
    void readGaps();
    Array<GridSpacing> readSpacings(GridSpecification::Part const& part, GridAxis axis) const;
    Array<FixCoord> gapsOf(GridSpecification::Part const& part, GridAxis axis) const;
    FixCoord gapSize(GridSpacing const& spacing, GridLine const& line, double automatic, bool isOuter) const;
    void readLineThickness();
    void readSizes();
    void enlarge(GridPlace place, ExprObject const* size);
    FixCoord sizeOf(GridLength const& length, FixCoord unit) const;
    FixCoord withinLimit(double size) const;

    // Items.
    Box& itemAt(int item) const { return *items[std::size_t(item)]; }
    template <class Visit>
    void forEachItem(Visit visit) const
    {
        int item = 0;
        for (int row = 0; row < rowCount; ++row)
            for (int column = 0; column < columnCount; ++column)
                visit(item++, GridPlace{row, column});
    }
    CellStyle* styleOf(int item, GridPlace place);
    FormatLimits naturalExtent(int item, Column const& column) const;
    bool isLaidOut(Box const& item, CellStyle const* style, FormatLimits const& extent) const;
    void formatItem(int item, GridPlace place, FormatLimits const& extent);
    void formatItems();

    // Sizes.
    void measureItems();
    void measureWidth(Box const& item, GridItemLook const& itemLook, Column& column) const;
    void measureRow(int row);
    void makeRoomForSpans();
    void widenFor(GridBlock const& block);
    void heightenFor(GridBlock const& block);
    FixCoord widthOf(GridBlock const& block) const;
    FixCoord heightOf(GridBlock const& block) const;
    void equalizeColumns();
    void equalizeRows();
    void stretchItem(int item);
    void stretchItems();
    void fitColumns();
    FixCoord fitLevel(FixCoord room) const;
    void narrowColumns(FixCoord level);
    void widenColumns(FixCoord amount);
    void reformatItems();
    void finishItems();
    void measureRowsAgain();

    // Places.
    void placeColumns();
    void placeRows();
    FixCoord findAxis(FixCoord height) const;
    FixCoord findBaseline(FixCoord height) const;
    void placeLines();

    FixCoord leftMargin() const { return outerGap(columnGaps, grid.columnLines, 0); }
    FixCoord rightMargin() const { return outerGap(columnGaps, grid.columnLines, columnCount); }
    FixCoord topMargin() const { return outerGap(rowGaps, grid.rowLines, 0); }
    FixCoord bottomMargin() const { return outerGap(rowGaps, grid.rowLines, rowCount); }
    // There is room beside a frame, and on a coloured ground.
    FixCoord outerGap(Array<FixCoord> const& gaps, Array<GridLine> const& lines, int index) const
    {
        return lines[index].thickness() > 0 || grid.looks.hasBackgrounds() ? gaps[index] : 0;
    }

    GridBox& grid;
    FormatFrame& frame;
    GridBoxOptions const& options;
    FontMetrics const& font;
    int const rowCount, columnCount;
    bool const isPointAligned;
    FixCoord const availableWidth;
    bool const laysOutAll;
    FixCoord widthOfGaps = 0, widthOfItems = 0;
    bool hasStretched = false;
    std::vector<int> unfinishedItems;
    CellStyle* lastStyle = nullptr;
    GridItemLook lastLook;
    std::span<BoxSlot> items;
    Array<Row> rows;
    Array<Column> columns;
    Array<FixCoord> rowGaps, columnGaps; // before each and behind the last
};
