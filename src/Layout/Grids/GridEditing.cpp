// Edits in a grid: within one item, over several, or of whole rows and columns.
#include "Boxes/BoxQueries.h"
#include "Boxes/CellBox.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Grids/GridBlocks.h"
#include "Layout/Grids/GridLayout.h"

#include <algorithm>

namespace {

bool isVacant(Box const& item)
{
    CellBox const* const cell = AsCellBox(const_cast<Box*>(&item));
    return cell ? !cell->embedded().isPicture() && cell->embedded().text().empty() : IsPlaceholder(item);
}

// Rows and columns of which nothing is left go when they are deleted once more.
bool isVacantLine(GridBox const& grid, GridBlock const& line)
{
    bool hasItem = false;
    for (int row = line.firstRow; row <= line.lastRow; ++row)
        for (int column = line.firstColumn; column <= line.lastColumn; ++column) {
            const int item = grid.indexOf({row, column});
            if (grid.spans().isCovered(item))
                continue;
            if (!isVacant(*grid.child(item)))
                return false;
            hasItem = true;
        }
    return hasItem;
}

// Others are laid out as the grid tells them.
bool standsByItself(Box const& item)
{
    return !item.is(BoxTypeNumber::LineWrapBox) && !item.containsStretchableSpan() &&
           !BoxIsSingleOperatorCharacter(&item);
}

}

bool GridBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update)
{
    if (left >= characterCount || right <= 0)
        return false;
    if (left == 0 && right == characterCount)
        return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
    right = std::min(right, characterCount);

    if (const std::optional<GridBlock> block = replacedBlock(left, right, !replacement)) {
        GridReplacement change(slot, update);
        // What is left without a grid around it must be read together with its neighbours.
        if (change.dissolves(*block, replacement.get()))
            return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
        change.replace(*block, std::move(replacement), selected);
        return true;
    }
    if (const std::optional<Gap> gap = replacement ? std::nullopt : deletedGap(left, right)) {
        stepOver(*gap, selected, update);
        return true;
    }
    const int item = itemHolding(left), start = characterOffsetToChild(item);
    replaceInItem(item, std::max(left - start, 0), std::min(right - start, child(item)->characterCount),
                  replacement, selected, update);
    return true;
}

int GridBox::itemHolding(int character) const
{
    const SpanningChildren found = childrenSpanningRange(character, character, 0);
    return found.first >= 0 ? found.first : character < type().charactersBefore ? 0 : childCount() - 1;
}

// What is deleted is the character between two items, or an item of which nothing is left.
std::optional<GridBox::Gap> GridBox::deletedGap(int left, int right) const
{
    const int item = itemHolding(left);
    const int start = characterOffsetToChild(item), end = start + child(item)->characterCount;
    if (right == left + 1 && left < start)
        return Gap{0, 0, left};
    if (right == left + 1 && left == end)
        return Gap{item, item + 1, left};
    if (left == start && right == end && isVacant(*child(item)))
        return Gap{item, item, left - 1};
    return std::nullopt;
}

// The items of a range that is more than one. With a gap the row behind it goes, or the column, when nothing
// is in it.
std::optional<GridBlock> GridBox::replacedBlock(int left, int right, bool isDeletion) const
{
    const std::optional<Gap> gap = isDeletion ? deletedGap(left, right) : std::nullopt;
    if (!gap) {
        const int item = itemHolding(left);
        if (right <= characterOffsetToChild(item) + child(item)->characterCount + 1)
            return std::nullopt;
        return withWholeSpans(blockOf(item, itemHolding(right - 1)));
    }
    if (gap->behind == childCount())
        return std::nullopt;
    const GridPlace place = placeOf(gap->behind);
    const GridBlock row = {place.row, place.row, 0, columnNumber - 1};
    const GridBlock column = {0, rowCount() - 1, place.column, place.column};
    if (gap->before % columnNumber == 0 && isVacantLine(*this, row))
        return row;
    if (gap->before < columnNumber && isVacantLine(*this, column))
        return column;
    return std::nullopt;
}

// Only the caret moves.
void GridBox::stepOver(Gap const& gap, CharacterRange& selected, EditReport* update) const
{
    if (update)
        update->valid = ContentUnchanged;
    const int neighbour = gap.behind - 1;
    const bool isSelected = neighbour >= 0 && child(neighbour)->isPlaceholder();
    selected = isSelected
                   ? CharacterRange{characterOffsetToChild(neighbour), child(neighbour)->characterCount}
                   : CharacterRange{std::max(gap.caret, 0), 0};
}

void GridBox::replaceInItem(int item, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                            EditReport* update)
{
    BoxSlot& slot = children()[std::size_t(item)];
    if (left == 0 && right == slot->characterCount &&
        !BoxCheckEditableRange(nullptr, *slot, left, right, selected, update)) {
        selected.start += characterOffsetToChild(item);
        return;
    }
    const int charactersBefore = slot->characterCount;
    const bool wasMarker = SpanMarkerOf(slot.get()) != SpanMarker::None;
    const GridItemExtent extentBefore = extentOf(item);

    ReplaceInPart(*this, item, left, right, replacement, selected, update);
    const bool isUnchanged = update && update->valid == ContentUnchanged;
    if (!isUnchanged) {
        const bool movesMarkers = wasMarker || SpanMarkerOf(slot.get()) != SpanMarker::None;
        if (movesMarkers)
            itemSpans = GridSpans(children(), columnNumber);
        if (movesMarkers || !updateInPlace(item, extentBefore, selected, update)) {
            invalidateFormat();
            if (update)
                update->valid = NothingReported;
        }
    }
    countCharacters(item, slot->characterCount - charactersBefore);
    selected.start += characterOffsetToChild(item);
    if (update)
        update->replacedStart += characterOffsetToChild(item);
}

// What follows from one item's new length, without looking at the others.
void GridBox::countCharacters(int item, int added)
{
    characterCount += added;
    for (int row = item / columnNumber + 1; row < rowCount(); ++row)
        rowRecords[row].firstCharacter += added;
    gatherMarks(*child(item));
    set(BoxMark::HoldsLineBreak, false);
}

// An item that neither gave its row and column their sizes nor gives them now leaves everything else where it
// is.
bool GridBox::updateInPlace(int item, GridItemExtent const& before, CharacterRange& selected,
                            EditReport* update)
{
    BoxSlot& slot = children()[std::size_t(item)];
    if (!standsByItself(*slot)) {
        slot->set(BoxMark::NeedsFormat);
        return false;
    }
    if (!update || !resolvedStyle || has(BoxMark::NeedsFormat) || has(IsLaidOutWhole) || itemSpans.at(item))
        return false;
    if (update->valid == NothingReported)
        FormatBoxIncrementally(slot, selected, update);
    slot->parent = this;
    if (slot->has(BoxMark::NeedsFormat) || slot->has(BoxMark::HoldsLineBreak) || !standsByItself(*slot) ||
        !isSizeKept(item, before, extentOf(item)))
        return false;

    const GridPlace place = placeOf(item);
    placeItem(item, place);
    GridRow const& row = rowRecords[place.row];
    GridColumn const& column = columnRecords[place.column];
    update->rect = {column.left, row.top, column.right(), row.bottom()};
    update->valid = LineSizeKept;
    update->dx = update->dy = 0;
    return true;
}

GridItemExtent GridBox::extentOf(int item) const
{
    Box const& box = *child(item);
    const GridPlace place = placeOf(item);
    GridItemLook const& look = looks.item(place.row, place.column);
    GridItemExtent extent;
    if (FindGridAlignmentPoint(box, look.columnAlignment, extent.head))
        extent.tail = box.width - extent.head;
    else
        extent.width = box.width;
    extent.row.include(box, look.rowAlignment, FontMetricsOf(*this));
    return extent;
}

bool GridBox::isSizeKept(int item, GridItemExtent const& before, GridItemExtent const& now) const
{
    const GridPlace place = placeOf(item);
    GridRow const& row = rowRecords[place.row];
    GridColumn const& column = columnRecords[place.column];
    // Of the largest there is, this item's share must not shrink, and it must not grow beyond it.
    const auto isKept = [](FixCoord most, FixCoord old, FixCoord own) {
        return own <= most && (old < most || own == old);
    };
    const bool isColumnKept = column.isFixed
                                  ? now.width <= column.width && now.head + now.tail <= column.width
                                  : isKept(column.widest, before.width, now.width) &&
                                        isKept(column.head, before.head, now.head) &&
                                        isKept(column.tail, before.tail, now.tail);
    return isColumnKept && isKept(row.ascent, before.row.ascent(), now.row.ascent()) &&
           isKept(row.neededDescent, before.row.descent(), now.row.descent());
}

BoxSlot GridBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                             int& shift, SplitOptions const& info)
{
    const bool isInside = right > 0 && left < characterCount && !(left == 0 && right == characterCount);
    const std::optional<GridBlock> block =
        isInside ? replacedBlock(left, std::min(right, characterCount), !replacement) : std::nullopt;
    if (block && GridReplacement(self, nullptr).dissolves(*block, replacement.get())) {
        CharacterRange selected;
        GridReplacement(self, nullptr).replace(*block, std::move(replacement), selected);
        self->parent = nullptr;
        shift = -left;
        if (BoxIsEmptyPlaceholderToken(self.get()))
            return nullptr;
        shift -= self->characterCount - selected.end();
        return self;
    }
    if (!isInside || childCount() != 1)
        return NaryBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift, info);
    // A grid of one item that is cut open leaves the item.
    BoxSlot item = std::move(children()[0]);
    item->parent = nullptr;
    shift = left == 0 ? -item->characterCount : -left;
    return IsPlaceholder(*item) ? MakeEmptyOperand() : std::move(item);
}
