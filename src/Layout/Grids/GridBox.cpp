#include "Layout/Grids/GridBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>

namespace {

// Through the lines that the item is broken into.
Box* itemBoxOf(Box* item)
{
    while (item && item->is(BoxTypeNumber::LineWrapBox))
        item = item->child(0);
    return item && item->is(BoxTypeNumber::ItemBox) ? item : nullptr;
}

}

BoxSlot MakeGridBox(std::span<BoxSlot> items, int columnCount, BoxOptionsRef optionValues, CellStyle* style)
{
    BoxSlot placeholder[1];
    if (items.empty()) {
        placeholder[0] = MakePlaceholderToken();
        items = placeholder;
        columnCount = 1;
    }
    const bool isRectangle = columnCount > 0 && items.size() % std::size_t(columnCount) == 0;
    auto grid = std::make_unique<GridBox>(BoxTypeNumber::GridBox, std::move(optionValues));
    grid->columnNumber = CheckThat(isRectangle) ? columnCount : 1;
    grid->takeChildren(items);
    grid->recomputeMarks();
    BoxSlot box = std::move(grid);
    FormatBox(box, style);
    return box;
}

BoxSlot GridBox::create(std::span<BoxSlot> items, BoxOptionsRef optionValues)
{
    return MakeGridBox(items, 1, std::move(optionValues));
}

BoxSlot GridBox::read(BoxArguments& arguments)
{
    BoxReading reading = arguments.reading();
    ++reading.depth;
    reading.previous = LineStartLexicalClass;
    reading.isInString = false;

    arguments.require(1);
    BoxArguments rows = arguments.openList(TextResource::MEGridBoxNotList);
    if (rows.count() == 0)
        arguments.fail(TextResource::MEGridBoxNoRows);
    constexpr std::size_t usualCount = 8;
    std::vector<BoxSlot> items;
    items.reserve(usualCount);
    int columnCount = 0;
    while (rows.count() > 0) {
        BoxArguments row = rows.openList(TextResource::MEGridBoxNotList);
        if (columnCount == 0)
            columnCount = row.count();
        if (columnCount == 0)
            arguments.fail(TextResource::MEGridBoxEmptyRow);
        if (row.count() != columnCount)
            arguments.fail(TextResource::MEGridBoxRowLength);
        while (row.count() > 0)
            items.push_back(row.readBox(reading));
    }
    return MakeGridBox(items, columnCount, arguments.readOptions());
}

Box* GridBox::itemBox(int item) const
{
    return itemBoxOf(child(item));
}

BoxSlot GridBox::newDefaultItem() const
{
    BoxSlot item =
        BoxFromExpression(options().option(CommandOrOption::GridBoxOptionsGridDefaultElement)->value());
    if (!item)
        item = MakePlaceholderToken();
    FormatBox(item, resolvedStyle);
    return item;
}

BoxSlot MakeDefaultGridItem(CellStyle const* style)
{
    BoxOptions const* options = DefaultOptionsOf(BoxTypeNumber::GridBox);
    if (style && style->boxOptions)
        options = style->boxOptions->optionsByType[std::size_t(BoxTypeNumber::GridBox)].get();
    BoxSlot item =
        BoxFromExpression(options->option(CommandOrOption::GridBoxOptionsGridDefaultElement)->value());
    return item ? std::move(item) : MakePlaceholderToken();
}

void GridBox::takeChildren(std::span<BoxSlot> items)
{
    NaryBox::takeChildren(items);
    positions = {};
    positions.setSize(childCount());
    rowRecords = {};
    rowRecords.setSize(rowCount());
    columnRecords = {};
    columnRecords.setSize(columnNumber);
    rowLines = columnLines = {};
    itemSpans = GridSpans(children(), columnNumber);
    looks = {};
    set(BoxMark::NeedsFormat);
}

void GridBox::recomputeMarks()
{
    NaryBox::recomputeMarks();
    set(BoxMark::HoldsLineBreak, false);
    int character = type().charactersBefore;
    bool holdsItemBoxes = false;
    int item = 0;
    for (BoxSlot const& child : children()) {
        if (item % columnNumber == 0)
            rowRecords[item / columnNumber].firstCharacter = character;
        ++item;
        if (!child)
            continue;
        character += child->characterCount + type().charactersBetween;
        holdsItemBoxes = holdsItemBoxes || itemBoxOf(child.get());
    }
    set(HoldsItemBoxes, holdsItemBoxes);
}

int GridBox::characterOffsetToChild(int index) const
{
    const int row = std::clamp(index / columnNumber, 0, std::max(rowCount() - 1, 0));
    if (row >= rowRecords.getSize())
        return type().charactersBefore;
    int character = rowRecords[row].firstCharacter;
    for (int item = row * columnNumber; item < std::min(index, childCount()); ++item)
        if (Box const* const before = child(item))
            character += before->characterCount + type().charactersBetween;
    return character;
}

void GridBox::childOffsets(std::span<ChildOffsets> offsets) const
{
    const std::span<BoxSlot const> items = children();
    int character = type().charactersBefore;
    for (std::size_t i = 0; i < std::min(offsets.size(), items.size()); ++i) {
        offsets[i] = {positions[int(i)], character};
        if (items[i])
            character += items[i]->characterCount + type().charactersBetween;
    }
}

void GridBox::markStylesInUse() const
{
    NaryBox::markStylesInUse();
    looks.markStylesInUse();
}

std::size_t GridBox::ownBytes() const
{
    const auto bytesOf = [](auto const& array) {
        return std::size_t(array.getCapacity()) * sizeof *array.data();
    };
    return sizeof *this + ownSlotBytes() + bytesOf(positions) + bytesOf(rowRecords) + bytesOf(columnRecords) +
           bytesOf(rowLines) + bytesOf(columnLines) + itemSpans.bytes() + looks.bytes();
}

bool GridBox::equal(Box const& other, BoxComparison how) const
{
    return static_cast<GridBox const&>(other).columnNumber == columnNumber && NaryBox::equal(other, how);
}

LexicalClass const* GridBox::getLexicalClass() const
{
    static constexpr LexicalClass grid = {.lexicalType = OperandToken,
                                          .precedence = 820,
                                          .leftSpace = 2,
                                          .rightSpace = 2,
                                          .breakBefore = true,
                                          .breakAfter = true};
    return &grid;
}

// Behind the first item of each row a mark, so that texts tell the columns apart.
Unicode GridBox::structureCharacter(int gap) const
{
    constexpr Unicode mark = 0xF7C5;
    return gap > 0 && (gap - 1) % columnNumber == 0 ? mark : NaryBox::structureCharacter(gap);
}
