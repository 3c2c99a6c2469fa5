#include "Layout/Grids/GridSpecification.h"

namespace {

ExprObject const* listAt(ExprObject const* value, int part, int index)
{
    ExprObject const* const outer = value && value->isList() ? value->part(part) : nullptr;
    ExprObject const* const inner = outer && outer->isList() ? outer->part(index) : nullptr;
    return inner && inner->isList() ? inner : nullptr;
}

GridSpecification::Part partAt(ExprObject const* value, int part)
{
    return {GridSpecification::Entries(listAt(value, part, 1)), listAt(value, part, 2)};
}

struct Range
{
    int first, last;
};

std::optional<int> readIndex(ExprObject const* index, int count)
{
    if (!index || !index->isMachineInteger())
        return std::nullopt;
    const int number = index->integerValue();
    const int place = number < 0 ? count + number : number - 1;
    return place >= 0 && place < count ? std::optional(place) : std::nullopt;
}

std::optional<Range> readRange(ExprObject const* range, int count)
{
    const bool isPair = range && range->isListOf(2);
    const std::optional<int> first = readIndex(isPair ? range->part(1) : range, count);
    const std::optional<int> last = isPair ? readIndex(range->part(2), count) : first;
    return first && last ? std::optional(Range{*first, *last}) : std::nullopt;
}

}

GridSpecification::GridSpecification(ExprObject const* value)
    : columns(partAt(value, 1)), rows(partAt(value, 2)), items(partAt(value, 3))
{}

GridSpecification::Entries::Entries(ExprObject const* list) : list(list)
{
    for (int i = list ? list->length() : 0; i > 0 && blockPosition == 0; --i)
        if (list->part(i)->isList())
            blockPosition = i;
}

ExprObject const* GridSpecification::Entries::at(int place, int placeCount) const
{
    if (isEmpty())
        return nullptr;
    const int length = list->length();
    const int fromStart = place + 1, fromEnd = placeCount - place;
    if (blockPosition == 0)
        return fromStart <= length ? list->part(fromStart) : nullptr;

    const bool isInHead = fromStart < blockPosition, isInTail = fromEnd <= length - blockPosition;
    if (isInHead && (!isInTail || fromStart <= fromEnd))
        return list->part(fromStart);
    if (isInTail)
        return list->part(length - fromEnd + 1);
    ExprObject const* const block = list->part(blockPosition);
    const int blockLength = block->length();
    return blockLength == 0 ? nullptr : block->part((fromStart - blockPosition) % blockLength + 1);
}

std::optional<GridBlock> FindGridBlock(ExprObject const* place, GridAxis axis, GridExtent extent)
{
    if (place && place->isMachineInteger()) {
        const bool isRow = axis == GridAxis::Rows;
        const std::optional<int> index = readIndex(place, isRow ? extent.rows : extent.columns);
        if (!index)
            return std::nullopt;
        return isRow ? GridBlock{*index, *index, 0, extent.columns - 1}
                     : GridBlock{0, extent.rows - 1, *index, *index};
    }
    if (!place || !place->isListOf(2) || place->part(1)->isList() != place->part(2)->isList())
        return std::nullopt;
    const std::optional<Range> rows = readRange(place->part(1), extent.rows);
    const std::optional<Range> columns = readRange(place->part(2), extent.columns);
    if (!rows || !columns)
        return std::nullopt;
    return GridBlock{rows->first, rows->last, columns->first, columns->last};
}
