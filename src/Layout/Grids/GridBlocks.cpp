#include "Layout/Grids/GridBlocks.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Selection.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"

#include <algorithm>
#include <functional>

GridRebuild::GridRebuild(GridBox& grid) : own(grid)
{
    for (int item = 0; item < grid.childCount() && !grid.spans().all().empty(); ++item)
        if (grid.spans().isCovered(item))
            markers.push_back({grid.child(item), grid.child(grid.indexOf(grid.spans().at(item)->first()))});
}

void GridRebuild::finish(std::vector<BoxSlot> items, int columnCount)
{
    const GridSpans spans(items, columnCount);
    std::ranges::sort(markers, std::less(), &Marker::box);
    for (std::size_t i = 0; i < items.size() && !markers.empty(); ++i) {
        const auto marker = std::ranges::lower_bound(markers, items[i].get(), std::less(), &Marker::box);
        if (marker == markers.end() || marker->box != items[i].get())
            continue;
        GridBlock const* const span = spans.at(int(i));
        const bool isWithOwner =
            span &&
            items[std::size_t(span->firstRow * columnCount + span->firstColumn)].get() == marker->owner;
        if (!isWithOwner)
            items[i] = own.newDefaultItem();
    }
    own.setItems(items, columnCount);
}

GridReplacement::Shape GridReplacement::shapeOf(Box const* replacement)
{
    if (!replacement)
        return {};
    Box const* const content = StripWrapperBoxes(replacement);
    if (!content->is(BoxTypeNumber::GridBox))
        return {1, 1};
    auto const& items = static_cast<GridBox const&>(*content);
    return {items.rowCount(), items.columnCount()};
}

GridReplacement::Shape GridReplacement::shapeAfter(GridBlock const& block, Shape insert) const
{
    const bool hasWholeRows = block.columnCount() == grid.columnCount();
    const bool hasWholeColumns = block.rowCount() == grid.rowCount();
    return {grid.rowCount() - (hasWholeRows ? block.rowCount() - insert.rows : 0),
            grid.columnCount() - (hasWholeColumns ? block.columnCount() - insert.columns : 0)};
}

bool GridReplacement::dissolves(GridBlock const& block, Box const* replacement) const
{
    const auto [rows, columns] = shapeAfter(block, shapeOf(replacement));
    return rows * columns <= int(grid.options().isDissolvedWhenOne);
}

void GridReplacement::replace(GridBlock const& block, BoxSlot replacement, CharacterRange& selected)
{
    const int first = grid.indexOf(block.first()), last = grid.indexOf(block.last());
    const int start = grid.characterOffsetToChild(first);
    const int end = grid.characterOffsetToChild(last) + grid.child(last)->characterCount;
    if (!BoxCheckEditableRange(nullptr, grid, start, end, selected, update))
        return;
    const Shape insert = shapeOf(replacement.get());
    if (insert.rows > block.rowCount() || insert.columns > block.columnCount()) {
        ReportError(TextResource::QEblockTooLarge);
        selected = {end, 0};
        if (update)
            update->valid = ContentUnchanged;
        return;
    }

    const auto [rows, columns] = shapeAfter(block, insert);
    const int charactersBefore = grid.characterCount;
    if (rows == 0 || columns == 0) {
        Box* const parent = slot->parent;
        slot = MakeEmptyOperand();
        slot->parent = parent;
        selected = {0, 0};
        reportChange(charactersBefore);
        return;
    }
    const bool isShrunk = rows != grid.rowCount() || columns != grid.columnCount();
    const GridPlace lastInserted = {block.firstRow + std::max(insert.rows - 1, 0),
                                    block.firstColumn + std::max(insert.columns - 1, 0)};
    rebuild(block, std::move(replacement), {rows, columns});

    if (insert.rows > 0)
        select(grid.indexOf(lastInserted), true, selected);
    else if (isShrunk && first > 0)
        select(std::min(grid.indexOf(block.first()), grid.childCount()) - 1, true, selected);
    else
        select(std::min(grid.indexOf(block.first()), grid.childCount() - 1), false, selected);
    dissolveIfOne(selected);
    reportChange(charactersBefore);
}

void GridReplacement::rebuild(GridBlock const& block, BoxSlot replacement, Shape shape)
{
    const auto [rows, columns] = shape;
    const Shape insert = shapeOf(replacement.get());
    Box* const content = replacement ? StripWrapperBoxes(replacement.get()) : nullptr;
    const std::span<BoxSlot> inserted =
        content && content->is(BoxTypeNumber::GridBox) ? content->children() : std::span(&replacement, 1);
    GridRebuild rebuild(grid);
    const int oldColumns = grid.columnCount();
    // Of a block that shrinks the first rows and columns stay.
    const int removedRows = grid.rowCount() - rows, removedColumns = oldColumns - columns;
    const auto before = [](int place, int lastOfBlock, int removed) {
        return place + removed > lastOfBlock ? place + removed : place;
    };
    const std::span<BoxSlot> old = grid.children();
    std::vector<BoxSlot> items;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const GridPlace place = {before(row, block.lastRow, removedRows),
                                     before(column, block.lastColumn, removedColumns)};
            const int insertRow = place.row - block.firstRow, insertColumn = place.column - block.firstColumn;
            if (!block.holds(place))
                items.push_back(std::move(old[std::size_t(place.row * oldColumns + place.column)]));
            else if (insertRow < insert.rows && insertColumn < insert.columns)
                items.push_back(std::move(inserted[std::size_t(insertRow * insert.columns + insertColumn)]));
            else
                items.push_back(grid.newDefaultItem());
        }
    }
    rebuild.finish(std::move(items), columns);
    grid.invalidateFormat();
}

// A placeholder is selected, any other item has the caret at one of its ends.
void GridReplacement::select(int item, bool atEnd, CharacterRange& selected) const
{
    Box const& box = *grid.child(item);
    const int start = grid.characterOffsetToChild(item);
    selected = IsPlaceholder(box) ? CharacterRange{start, box.characterCount}
                                  : CharacterRange{start + (atEnd ? box.characterCount : 0), 0};
}

void GridReplacement::dissolveIfOne(CharacterRange& selected)
{
    if (grid.childCount() != 1 || !grid.options().isDissolvedWhenOne)
        return;
    selected.start -= grid.characterOffsetToChild(0);
    Box* const parent = slot->parent;
    BoxSlot item = std::move(grid.children()[0]);
    slot = std::move(item);
    slot->parent = parent;
}

void GridReplacement::reportChange(int charactersBefore)
{
    if (!update)
        return;
    update->valid = NothingReported;
    update->replacedStart = 0;
    update->replacedLength = charactersBefore;
}

void GridBox::setItems(std::span<BoxSlot> items, int columnCount)
{
    columnNumber = columnCount;
    takeChildren(items);
    recomputeMarks();
}

void GridBox::reduceToBlock(int left, int right)
{
    const GridBlock block = selectionBlock(left, std::min(right, characterCount));
    GridRebuild rebuild(*this);
    std::vector<BoxSlot> items;
    for (int row = block.firstRow; row <= block.lastRow; ++row)
        for (int column = block.firstColumn; column <= block.lastColumn; ++column)
            items.push_back(std::move(children()[std::size_t(indexOf({row, column}))]));
    rebuild.finish(std::move(items), block.columnCount());
}

BoxSlot GridBoxAddRowOrColumn(GridBox const& grid, CharacterRange& place, GridAxis axis, Place const& owner)
{
    const int item = grid.itemHolding(place.start);
    const bool isAtStart = place.start == grid.characterOffsetToChild(item);
    const GridPlace beside = grid.placeOf(item);
    const bool isRow = axis == GridAxis::Rows;
    // The new line stands before this one.
    const int line = isRow ? beside.row + !(isAtStart && beside.column == 0) : beside.column + !isAtStart;

    std::vector<BoxSlot> items;
    const BoxSlot prototype = grid.newDefaultItem();
    const auto addNew = [&](int row, int column) {
        const auto isInside = [=](GridBlock const& span) {
            return isRow ? span.firstRow < line && line <= span.lastRow && column >= span.firstColumn &&
                               column <= span.lastColumn
                         : span.firstColumn < line && line <= span.lastColumn && row >= span.firstRow &&
                               row <= span.lastRow;
        };
        const auto span = std::ranges::find_if(grid.spans().all(), isInside);
        items.push_back(span == grid.spans().all().end()
                            ? prototype->clone()
                            : MakeSpanMarker(SpanMarkerAt(*span, isRow ? GridPlace{line, column}
                                                                       : GridPlace{row, line})));
    };
    const int rows = grid.rowCount() + isRow, columns = grid.columnCount() + !isRow;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            if ((isRow ? row : column) == line)
                addNew(row, column);
            else
                items.push_back(grid.child(grid.indexOf({row - (isRow && row > line),
                                                         column - (!isRow && column > line)}))
                                    ->clone());
        }
    }

    BoxSlot box = MakeGridBox(items, columns, BoxOptionsRef(grid.optionValues()));
    auto const& made = static_cast<GridBox const&>(*box);
    const int added =
        made.nextRealItem(made.indexOf(isRow ? GridPlace{line, 0} : GridPlace{beside.row, line}));
    const int target = std::min(added, made.childCount() - 1);
    Box const& first = *made.child(target);
    place = {made.characterOffsetToChild(target), IsPlaceholder(first) ? first.characterCount : 0};
    if (place.length == 0)
        place.start += first.characterCount;
    if (grid.resolvedStyle) {
        box->formatWidth = grid.formatWidth;
        FormatBoxInEnvironment(box, owner, BoxContext::Typeset, grid.inheritedStyle, nullptr);
    }
    return box;
}
