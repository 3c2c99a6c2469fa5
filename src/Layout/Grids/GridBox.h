// Items in rows and columns: matrices and tables. Every item is a box of its own, and all rows have equally
// many; what is written of single rows, columns and items stands in the options.
//
// A layout asks the options for lines and looks (GridLook), lays out the items, finds the sizes of rows and
// columns and puts everything in its place (GridLayout). An edit that leaves these sizes as they are touches
// its own item alone.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Layout/Grids/GridLook.h"
#include "Layout/Grids/GridOptions.h"
#include "Layout/Grids/GridSpans.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"

#include <optional>

class BoxArguments;
struct GridItemExtent;
struct Place;

// Where a line stands; without a thickness there is none.
struct GridLine
{
    FixCoord start = 0, end = 0;

    FixCoord thickness() const { return end - start; }
};

struct GridRow
{
    FixCoord top = 0; // from the baseline of the grid
    FixCoord ascent = 0, descent = 0;
    FixCoord neededDescent = 0; // without what makes the row whole points high
    int firstCharacter = 0;     // of its first item

    FixCoord height() const { return ascent + descent; }
    FixCoord bottom() const { return top + height(); }
};

struct GridColumn
{
    FixCoord left = 0, width = 0;
    FixCoord widest = 0; // item
    // Of the items that are aligned on a character: what stands before it and what from it on.
    FixCoord head = 0, tail = 0;
    bool isFixed = false; // the items do not decide the width

    FixCoord right() const { return left + width; }
};

class GridBox final : public ConcreteBox<GridBox, NaryBox>
{
public:
    using OwnOptions = GridBoxOptions;
    using ConcreteBox::ConcreteBox;

    // A single column; MakeGridBox makes others.
    static BoxSlot create(std::span<BoxSlot> items, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    GridBoxOptions const& options() const { return static_cast<GridBoxOptions const&>(*optionValues()); }
    int columnCount() const { return columnNumber; }
    int rowCount() const { return childCount() / columnNumber; }
    GridPlace placeOf(int item) const { return {item / columnNumber, item % columnNumber}; }
    int indexOf(GridPlace place) const { return place.row * columnNumber + place.column; }
    GridSpans const& spans() const { return itemSpans; }
    GridLook const& look() const { return looks; }
    // The item box around the content of an item, null without one.
    Box* itemBox(int item) const;
    bool hasItemBoxes() const { return has(HoldsItemBoxes); }
    // What a new item starts as.
    BoxSlot newDefaultItem() const;

    // Layout.
    void takeChildren(std::span<BoxSlot> items) override;
    void recomputeMarks() override;
    Point pointOffsetToChild(int index) const override { return positions[index]; }
    int characterOffsetToChild(int index) const override;
    // The item whose characters or whose end stand there; that before a character between two.
    int itemHolding(int character) const;
    void childOffsets(std::span<ChildOffsets> offsets) const override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    TypedColor backgroundOption() const override { return {}; }
    void markStylesInUse() const override;
    std::span<GridRow const> rows() const { return {rowRecords.data(), std::size_t(rowRecords.getSize())}; }
    std::span<GridColumn const> columns() const
    {
        return {columnRecords.data(), std::size_t(columnRecords.getSize())};
    }
    GridLine const& rowLine(int line) const { return rowLines[line]; }
    GridLine const& columnLine(int line) const { return columnLines[line]; }
    // Lines and items stand on whole points.
    bool isPointAligned() const { return !resolvedStyle || FontUsesIntegerLineHeights(resolvedStyle->font); }
    // Between the lines around the item; of one that spans places, around all of them.
    Rect itemRect(int row, int column) const;

    // Drawing and hit tests.
    void drawSigns(int x, int y, DrawingWalk& data) const override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    int closestChild(Point point, ChildOffsets& place) const override;

    // Selection: a place within one item, or a block of whole items.
    bool adjustSelection(Selection& selection, int position) const override;
    bool selectionAllowed(Selection const& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    SpanningChildren childrenSpanningRange(int first, int last, int position) const override;
    void selectItems(Selection& selection, int position, GridBlock const& block) const;
    // The block that two items span.
    GridBlock blockOf(int firstItem, int lastItem) const;
    // The items that a range meets; its ends are counted from the grid's.
    GridBlock selectionBlock(int start, int end) const;
    // The first item from this one on that is no marker; childCount () when there is none.
    int nextRealItem(int item) const;

    // Editing.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
    // Leaves only the items that the range meets.
    void reduceToBlock(int left, int right);

    // Content and writing.
    bool equal(Box const& other, BoxComparison how) const override;
    LexicalClass const* getLexicalClass() const override;
    Unicode structureCharacter(int gap) const override;
    std::size_t ownBytes() const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    void writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    friend class GridLayout;
    friend class GridRebuild;
    friend BoxSlot MakeGridBox(std::span<BoxSlot> items, int columnCount, BoxOptionsRef optionValues,
                               CellStyle* style);

    static constexpr BoxMark HoldsItemBoxes = BoxMark::Own1;
    // Items that stretch, or columns that share the width: an edit can change everything.
    static constexpr BoxMark IsLaidOutWhole = BoxMark::Own2;

    void setItems(std::span<BoxSlot> items, int columnCount);
    // The places that an item covers.
    GridBlock cellOf(int item, GridPlace place) const;
    void placeItem(int item, GridPlace place);

    GridBlock blockWithin(Rect const* clip, Point origin) const;
    void drawBackgrounds(GridBlock const& visible, Point origin, DrawingWalk const& data) const;
    void drawLines(GridBlock const& visible, Point origin, DrawingWalk const& data) const;
    bool drawItem(Box& item, int index, Point place, int position, DrawingWalk& data) const;

    GridBlock withWholeSpans(GridBlock block) const;
    void leaveMarker(Selection& selection, int position, int marker) const;
    void adjustAtPlaceholder(Selection& selection, int position, int item, CharacterRange const& range) const;

    // Between two items, and where the caret goes when it is deleted.
    struct Gap
    {
        int before, behind, caret;
    };
    std::optional<Gap> deletedGap(int left, int right) const;
    std::optional<GridBlock> replacedBlock(int left, int right, bool isDeletion) const;
    void stepOver(Gap const& gap, CharacterRange& selected, EditReport* update) const;
    void replaceInItem(int item, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                       EditReport* update);
    void countCharacters(int item, int added);
    bool updateInPlace(int item, GridItemExtent const& before, CharacterRange& selected, EditReport* update);
    GridItemExtent extentOf(int item) const;
    bool isSizeKept(int item, GridItemExtent const& before, GridItemExtent const& now) const;

    int columnNumber = 1;
    Array<Point> positions; // of the items' baselines
    Array<GridRow> rowRecords;
    Array<GridColumn> columnRecords;
    Array<GridLine> rowLines, columnLines; // one more than there are rows and columns
    GridSpans itemSpans;
    GridLook looks;
    // As some do in texts.
    bool holdsWords = false, isBinomial = false;
};

// The items row by row; their number is a multiple of that of the columns. With a style the grid is laid out.
BoxSlot MakeGridBox(std::span<BoxSlot> items, int columnCount, BoxOptionsRef optionValues = {},
                    CellStyle* style = nullptr);

// A copy with one more row, or column, beside the place, which is counted in the grid's characters: before
// that item's when the place is its very start. `place` is then the first new item, or a caret in it.
BoxSlot GridBoxAddRowOrColumn(GridBox const& grid, CharacterRange& place, GridAxis axis, Place const& owner);

// Content for a new grid in that style.
BoxSlot MakeDefaultGridItem(CellStyle const* style);
