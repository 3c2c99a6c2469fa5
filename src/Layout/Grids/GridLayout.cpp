#include "Layout/Grids/GridLayout.h"

#include "Boxes/BoxStyles.h"
#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatFrame.h"
#include "Foundation/Temporarily.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Layout/Grids/GridLines.h"
#include "Layout/Grids/TableWords.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Layout/TrialLayout.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"

#include <algorithm>
#include <optional>

namespace {

// Of the font size, where the options say nothing.
constexpr double AutomaticRowGap = 0.4, AutomaticColumnGap = 0.7;

// A million points for all that the options ask for, however much that is.
constexpr FixCoord LargestSum = 1'000'000 * FixCoordsPerPoint;

// How far an item is lowered so that its own axis, or the height of its letters, stands on the baseline.
FixCoord loweringOf(GridRowAlignment alignment, FontMetrics const& font)
{
    return alignment == GridRowAlignment::Axis ? font.axisOffset
           : alignment == GridRowAlignment::Ex ? font.xHeight
                                               : 0;
}

}

// Of the items, in whose lines the rows are high.
FontMetrics const& GridLayout::fontOf(GridBox const& grid, FormatFrame const& frame)
{
    CellStyle* const style = frame.style();
    return grid.isBinomial ? GetFontMetrics(StyleAtScriptLevel(style, ScriptLevelOf(style) + 1)->font)
                           : frame.metrics();
}

void GridRowExtent::include(Box const& item, GridRowAlignment alignment, FontMetrics const& font)
{
    if (!IsBaselineAlignment(alignment)) {
        height = std::max(height, item.ascent + item.descent);
        return;
    }
    includeAbove(item, alignment, font);
    below = std::max(below, item.descent + loweringOf(alignment, font));
}

void GridRowExtent::includeAbove(Box const& item, GridRowAlignment alignment, FontMetrics const& font)
{
    if (!IsBaselineAlignment(alignment))
        return;
    above = std::max(above, item.ascent - loweringOf(alignment, font));
    hasBaseline = true;
}

// A line of text has its baseline where the font puts it.
void GridRowExtent::includeHeight(FixCoord least, FontMetrics const& font)
{
    if (!hasBaseline) {
        height = std::max(height, least);
        return;
    }
    const FixCoord leastAbove =
        FixCoord(std::int64_t(least) * font.digitHeight / std::max(font.lineHeight(), 1));
    above = std::max(above, leastAbove);
    below = std::max(below, least - leastAbove);
}

FixCoord GridItemBaseline(FixCoord rowAscent, FixCoord height, Box const& item, GridRowAlignment alignment,
                          FontMetrics const& font)
{
    switch (alignment) {
    case GridRowAlignment::Top:
        return item.ascent;
    case GridRowAlignment::Bottom:
        return height - item.descent;
    case GridRowAlignment::Center:
        return (height + item.ascent - item.descent) / 2;
    default:
        return rowAscent + loweringOf(alignment, font);
    }
}

void GridBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    CellStyle const* const styleBefore = resolvedStyle;
    const BoxOptionsRef optionsBefore(optionValues());
    // Brackets may have been put around it since.
    const bool isInText = GetCellServices().isInline(info->place.cell);
    const bool heldWords = std::exchange(holdsWords, isInText && HoldsWords(*this, style));
    const bool wasBinomial = std::exchange(isBinomial, isInText && IsBinomial(*this));
    if (heldWords != holdsWords || wasBinomial != isBinomial)
        set(BoxMark::NeedsFormat);
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    GridLayout(*this, frame, resolvedStyle != styleBefore || optionValues() != optionsBefore.get()).run();
}

GridLayout::GridLayout(GridBox& grid, FormatFrame& frame, bool isRestyled)
    : grid(grid), frame(frame), options(grid.options()), font(fontOf(grid, frame)), rowCount(grid.rowCount()),
      columnCount(grid.columnCount()), isPointAligned(FontUsesIntegerLineHeights(frame.font())),
      availableWidth(frame.extent().width),
      laysOutAll(frame.info().forceAll || frame.info().reresolvesOptions || frame.info().handed.code.scopes ||
                 IsDebuggerEnabled())
{
    items = grid.children();
    rows.setSize(rowCount);
    columns.setSize(columnCount);
    updateLook(isRestyled);
}

void GridLayout::run()
{
    const Temporarily inGrid(frame.info().inGrid, true);
    readGaps();
    readSizes();
    formatItems();
    measureItems();
    makeRoomForSpans();
    equalizeColumns();
    equalizeRows();
    stretchItems();
    fitColumns();
    finishItems();
    placeColumns();
    placeRows();
    placeLines();
    forEachItem([this](int item, GridPlace place) { grid.placeItem(item, place); });
}

// What the options say.

void GridLayout::updateLook(bool isRestyled)
{
    if (grid.hasItemBoxes())
        for (int item = 0; item < grid.childCount(); ++item)
            if (Box* const box = grid.itemBox(item))
                ResolveOptionsForStyle(*box, grid.resolvedStyle, frame.info());
    if (!isRestyled && !grid.hasItemBoxes() && grid.rowLines.getSize() == rowCount + 1)
        return;
    EvaluationContext context(frame.info().place.at(grid));
    grid.looks = GridLook(grid, context);
    grid.rowLines.setSize(rowCount + 1);
    grid.columnLines.setSize(columnCount + 1);
    readLineThickness();
}

// A line is as thick as its thickest part.
void GridLayout::readLineThickness()
{
    GridThickness thicknessOf(isPointAligned);
    for (int line = 0; line <= rowCount; ++line) {
        FixCoord thickness = 0;
        for (int column = 0; column < columnCount && grid.looks.hasLines(); ++column)
            thickness = std::max(thickness, thicknessOf(grid.looks.rowLineStyle(line, column)));
        grid.rowLines[line] = {0, thickness};
    }
    for (int line = 0; line <= columnCount; ++line) {
        FixCoord thickness = 0;
        for (int row = 0; row < rowCount && grid.looks.hasLines(); ++row)
            thickness = std::max(thickness, thicknessOf(grid.looks.columnLineStyle(row, line)));
        grid.columnLines[line] = {0, thickness};
    }
}

Array<GridSpacing> GridLayout::readSpacings(GridSpecification::Part const& part, GridAxis axis) const
{
    const bool isRows = axis == GridAxis::Rows;
    const int count = (isRows ? rowCount : columnCount) + 1;
    Array<GridSpacing> spacings;
    spacings.setSize(count);
    for (int i = 0; i < count && !part.entries.isEmpty(); ++i)
        spacings[i] = GridSpacingFrom(part.entries.at(i, count));
    ForEachGridRule(part.rules, axis, {rowCount + isRows, columnCount + !isRows},
                    [&](GridBlock const& block, ExprObject const* value) {
                        const int last = isRows ? block.lastRow : block.lastColumn;
                        for (int i = isRows ? block.firstRow : block.firstColumn; i <= last; ++i)
                            spacings[i] = GridSpacingFrom(value);
                    });
    return spacings;
}

Array<FixCoord> GridLayout::gapsOf(GridSpecification::Part const& part, GridAxis axis) const
{
    const bool isRows = axis == GridAxis::Rows;
    const Array<GridSpacing> spacings = readSpacings(part, axis);
    Array<FixCoord> gaps;
    gaps.setSize(spacings.getSize());
    for (int i = 0; i < spacings.getSize(); ++i)
        gaps[i] = gapSize(spacings[i], isRows ? grid.rowLines[i] : grid.columnLines[i],
                          !isRows           ? AutomaticColumnGap
                          : grid.isBinomial ? 0
                                            : AutomaticRowGap,
                          i == 0 || i + 1 == spacings.getSize());
    return gaps;
}

void GridLayout::readGaps()
{
    columnGaps = gapsOf(options.spacings.columns, GridAxis::Columns);
    widthOfGaps = leftMargin() + rightMargin();
    for (int column = 1; column < columnCount; ++column)
        widthOfGaps += columnGaps[column];
    widthOfGaps = CeilToPoint(widthOfGaps);
    rowGaps = gapsOf(options.spacings.rows, GridAxis::Rows);
}

// Beside a frame there is half the room that there is between two rows or columns.
FixCoord GridLayout::gapSize(GridSpacing const& spacing, GridLine const& line, double automatic,
                             bool isOuter) const
{
    const bool isScaled = spacing.isScaled && availableWidth < UnboundedWidth;
    const bool isAutomatic = spacing.isAutomatic() || isScaled != spacing.isScaled;
    const double base = isScaled ? availableWidth - widthOfGaps
                                 : GetFontSize(frame.font()) * GetFontMagnificationRatio(frame.font());
    const double size = base * (isAutomatic ? automatic : spacing.value) * (isOuter ? 0.5 : 1);
    const auto aligned = [this](FixCoord length) { return isPointAligned ? RoundToPoint(length) : length; };
    const FixCoord room = aligned(withinLimit(size));
    if (isAutomatic || (!isOuter && spacing.isBesideLine))
        return room + line.thickness();
    return isOuter ? room + aligned(line.thickness() / 2) : room;
}

FixCoord GridLayout::sizeOf(GridLength const& length, FixCoord unit) const
{
    const double base = length.isScaled ? std::max(availableWidth - widthOfGaps, FixCoordsPerPoint) : unit;
    return withinLimit(length.value * base + 0.5);
}

FixCoord GridLayout::withinLimit(double size) const
{
    return size > 0 ? FixCoord(std::min<double>(size, LargestSum / (rowCount + columnCount + 1))) : 0;
}

// Sizes of single items only enlarge their rows and columns.
void GridLayout::enlarge(GridPlace place, ExprObject const* size)
{
    if (!size)
        return;
    const bool isPair = size->isList();
    const auto valueIn = [this](GridLength const& length, FixCoord unit) {
        return length.value * (length.isScaled ? availableWidth - widthOfGaps : unit);
    };
    if (!isPair || size->length() >= 1) {
        GridLength& own = columns[place.column].asked;
        const GridLength width = GridColumnWidthFrom(isPair ? size->part(1) : size);
        if (valueIn(width, font.emWidth) > valueIn(own, font.emWidth))
            own = width;
    }
    if (isPair && size->length() >= 2) {
        GridLength& own = rows[place.row].asked;
        const GridLength height = GridRowHeightFrom(size->part(2));
        if (valueIn(height, font.lineHeight()) > valueIn(own, font.lineHeight()))
            own = height;
    }
}

void GridLayout::readSizes()
{
    GridSpecification const& sizes = options.itemSize;
    const GridExtent extent = {rowCount, columnCount};
    const auto enlargeBlock = [&](GridBlock const& block, ExprObject const* size) {
        for (int row = block.firstRow; row <= block.lastRow; ++row)
            for (int column = block.firstColumn; column <= block.lastColumn; ++column)
                enlarge({row, column}, size);
    };
    if (!sizes.isEmpty()) {
        for (int row = 0; row < rowCount; ++row)
            rows[row].asked = GridRowHeightFrom(sizes.rows.entries.at(row, rowCount));
        for (int column = 0; column < columnCount; ++column)
            columns[column].asked = GridColumnWidthFrom(sizes.columns.entries.at(column, columnCount));
        for (int item = 0; item < rowCount * columnCount && !sizes.items.entries.isEmpty(); ++item)
            enlarge(grid.placeOf(item), sizes.items.entries.at(item, rowCount * columnCount));
        ForEachGridRule(sizes.rows.rules, GridAxis::Rows, extent,
                        [&](GridBlock const& block, ExprObject const* size) {
                            for (int row = block.firstRow; row <= block.lastRow; ++row)
                                rows[row].asked = GridRowHeightFrom(size);
                        });
        ForEachGridRule(sizes.columns.rules, GridAxis::Columns, extent,
                        [&](GridBlock const& block, ExprObject const* size) {
                            for (int column = block.firstColumn; column <= block.lastColumn; ++column)
                                columns[column].asked = GridColumnWidthFrom(size);
                        });
        ForEachGridRule(sizes.items.rules, GridAxis::Rows, extent, enlargeBlock);
    }
    if (grid.hasItemBoxes())
        for (int item = 0; item < rowCount * columnCount; ++item)
            if (Box const* const box = grid.itemBox(item))
                enlarge(grid.placeOf(item),
                        box->optionValues()->option(CommandOrOption::ItemBoxOptionsItemSize)->value());

    // Parts of a width that has no end are no sizes.
    const bool isBounded = availableWidth < UnboundedWidth;
    widthOfItems = isBounded ? std::max(availableWidth - widthOfGaps, FixCoordsPerPoint) : UnboundedWidth;
    for (Row& row : rows) {
        if (row.asked.isScaled && !isBounded)
            row.asked = {1};
        row.leastHeight = sizeOf(row.asked, grid.isBinomial ? font.digitHeight : font.lineHeight());
    }
    for (Column& column : columns) {
        if ((column.asked.isScaled || column.asked.is(GridColumnWidth::Fit)) && !isBounded)
            column.asked = {double(GridColumnWidth::All)};
        column.fixedWidth = sizeOf(column.asked, font.emWidth);
        if (column.asked.isScaled && isPointAligned)
            column.fixedWidth = RoundToPoint(column.fixedWidth);
    }
}

// Items.

CellStyle* GridBox::childStyle(CellStyle* style, int index, FormatPass* info) const
{
    const int level = ScriptLevelOf(style);
    bool isRaised = level <= 0 && options().changesScriptLevel;
    if (Box const* const box = level <= 0 ? itemBox(index) : nullptr) {
        OptionValue const* const own =
            box->optionValues()->option(CommandOrOption::ItemBoxOptionsAllowScriptLevelChange);
        if (box->optionValues()->hasOption(CommandOrOption::ItemBoxOptionsAllowScriptLevelChange))
            isRaised = own->boolValue();
    }
    if (isRaised || isBinomial)
        style = StyleAtScriptLevel(style, level + 1);

    const GridPlace place = placeOf(index);
    if (CellStyle* const own = looks.item(place.row, place.column).style) {
        EvaluationContext context(info ? info->place.at(*this) : Place(*this));
        style = CombineCellStyles(&context, style, own, nullptr, StyleCombination::NoValues, true);
    }
    if (TypedColor const* const color = looks.background(place.row, place.column))
        style = StyleOnGround(style, *color);
    return style;
}

// Neighbours mostly look alike.
CellStyle* GridLayout::styleOf(int item, GridPlace place)
{
    GridItemLook const& itemLook = grid.looks.item(place.row, place.column);
    const bool isSame = lastStyle && !grid.hasItemBoxes() && itemLook.style == lastLook.style &&
                        itemLook.background == lastLook.background;
    if (!isSame) {
        lastLook = itemLook;
        lastStyle = grid.childStyle(frame.style(), item, &frame.info());
    }
    return grid.holdsWords ? StyleInTableOfWords(lastStyle, itemAt(item)) : lastStyle;
}

// As wide as it likes, or as its column allows.
FormatLimits GridLayout::naturalExtent(int item, Column const& column) const
{
    GridBlock const* const block = grid.itemSpans.at(item);
    FixCoord room = column.fixedWidth;
    for (int i = block ? block->firstColumn + 1 : 0; block && room > 0 && i <= block->lastColumn; ++i)
        room = columns[i].fixedWidth > 0 ? room + columnGaps[i] + columns[i].fixedWidth : 0;
    return {room > 0, room > 0 ? room : widthOfItems, frame.extent().height};
}

// Without looking into the item.
bool GridLayout::isLaidOut(Box const& item, CellStyle const* style, FormatLimits const& extent) const
{
    return !laysOutAll && item.inheritedStyle == style && !item.has(BoxMark::NeedsFormat) &&
           !item.has(BoxMark::IsHinted) && item.formatWidth == extent.width &&
           item.has(BoxMark::BreaksLines) == extent.breaksLines;
}

void GridLayout::formatItem(int item, GridPlace place, FormatLimits const& extent)
{
    BoxSlot& slot = items[std::size_t(item)];
    CellStyle* const style = styleOf(item, place);
    const bool isStretched = slot->containsStretchableSpan(); // it has the height of its row
    const bool wasUnfinished = std::erase(unfinishedItems, item) > 0;
    if (isStretched || wasUnfinished)
        slot->setNeedsFormatRecursive();
    else if (isLaidOut(*slot, style, extent))
        return;
    {
        TypedColor& ground = frame.info().handed.backgroundColor;
        const Temporarily around(ground);
        if (TypedColor const* const color = grid.looks.background(place.row, place.column))
            ground = TypedColor(TypedColorBlendToRGBColor(*color, TypedColorToRGBColor(ground)));
        FormatPart(frame, grid, item, style, extent);
    }
    hasStretched = hasStretched || slot->containsStretchableSpan();
    if (isPointAligned)
        slot->setMetrics(CeilToPoint(slot->width), CeilToPoint(slot->ascent), CeilToPoint(slot->descent));
}

// Where columns may give way this is a first try.
void GridLayout::formatItems()
{
    std::optional<TrialLayout> trial;
    const bool mayRefit =
        availableWidth < UnboundedWidth && std::ranges::any_of(columns, &Column::isFlexible);
    if (mayRefit && !TrialLayout::isInProgress())
        trial.emplace();
    std::vector<int> unfinished;
    forEachItem([&](int item, GridPlace place) {
        formatItem(item, place, naturalExtent(item, columns[place.column]));
        if (trial && TrialLayout::takeUnfinished())
            unfinished.push_back(item);
    });
    unfinishedItems = std::move(unfinished);
    grid.recomputeMarks();
}

// Sizes.

void GridLayout::measureItems()
{
    forEachItem([this](int item, GridPlace place) {
        GridBlock const* const block = grid.itemSpans.at(item);
        if (!grid.itemSpans.isCovered(item) && (!block || block->columnCount() == 1))
            measureWidth(itemAt(item), grid.looks.item(place.row, place.column), columns[place.column]);
    });
    for (Column& column : columns)
        column.width =
            column.fixedWidth > 0 ? column.fixedWidth : std::max(column.widest, column.head + column.tail);
    for (int row = 0; row < rowCount; ++row)
        measureRow(row);
}

void GridLayout::measureWidth(Box const& item, GridItemLook const& itemLook, Column& column) const
{
    FixCoord head = 0;
    if (!FindGridAlignmentPoint(item, itemLook.columnAlignment, head)) {
        column.widest = std::max(column.widest, item.width);
        return;
    }
    column.head = std::max(column.head, head);
    column.tail = std::max(column.tail, item.width - head);
}

void GridLayout::measureRow(int row)
{
    GridRowExtent extent;
    for (int column = 0; column < columnCount; ++column) {
        const int item = grid.indexOf({row, column});
        if (grid.itemSpans.isCovered(item))
            continue;
        GridBlock const* const block = grid.itemSpans.at(item);
        const GridRowAlignment alignment = grid.looks.item(row, column).rowAlignment;
        if (block && block->rowCount() > 1)
            extent.includeAbove(itemAt(item), alignment, font);
        else
            extent.include(itemAt(item), alignment, font);
    }
    extent.includeHeight(rows[row].leastHeight, font);
    rows[row].ascent = extent.ascent();
    rows[row].descent = extent.descent();
}

FixCoord GridLayout::widthOf(GridBlock const& block) const
{
    FixCoord width = columns[block.firstColumn].width;
    for (int column = block.firstColumn + 1; column <= block.lastColumn; ++column)
        width += columnGaps[column] + columns[column].width;
    return width;
}

FixCoord GridLayout::heightOf(GridBlock const& block) const
{
    FixCoord height = rows[block.firstRow].height();
    for (int row = block.firstRow + 1; row <= block.lastRow; ++row)
        height += rowGaps[row] + rows[row].height();
    return height;
}

void GridLayout::makeRoomForSpans()
{
    for (GridBlock const& block : grid.itemSpans.all())
        if (block.columnCount() > 1)
            widenFor(block);
    for (GridBlock const& block : grid.itemSpans.all())
        if (block.rowCount() > 1)
            heightenFor(block);
}

// The last column that has no width of its own gives way. Where all have one, the item is broken into lines.
void GridLayout::widenFor(GridBlock const& block)
{
    const int item = grid.indexOf(block.first());
    int column = block.lastColumn;
    while (column >= block.firstColumn && columns[column].fixedWidth > 0)
        --column;
    if (column < block.firstColumn) {
        formatItem(item, block.first(), {true, widthOf(block), frame.extent().height});
        measureRow(block.firstRow);
        return;
    }
    columns[column].width += std::max(itemAt(item).width - widthOf(block), 0);
}

void GridLayout::heightenFor(GridBlock const& block)
{
    Box const& item = itemAt(grid.indexOf(block.first()));
    const GridRowAlignment alignment = grid.looks.item(block.firstRow, block.firstColumn).rowAlignment;
    const FixCoord baseline = IsBaselineAlignment(alignment)
                                  ? GridItemBaseline(rows[block.firstRow].ascent, 0, item, alignment, font)
                                  : item.ascent;
    rows[block.lastRow].descent += std::max(baseline + item.descent - heightOf(block), 0);
}

void GridLayout::equalizeColumns()
{
    if (!options.hasEqualColumns)
        return;
    const auto isEqualized = [](Column const& column) {
        return column.fixedWidth == 0 && !column.asked.is(GridColumnWidth::Fit);
    };
    FixCoord widest = 0;
    for (Column const& column : columns)
        if (isEqualized(column))
            widest = std::max(widest, column.width);
    for (Column& column : columns)
        if (isEqualized(column))
            column.width = widest;
}

void GridLayout::equalizeRows()
{
    if (!options.hasEqualRows)
        return;
    FixCoord ascent = 0, descent = 0;
    for (Row const& row : rows) {
        ascent = std::max(ascent, row.ascent);
        descent = std::max(descent, row.descent);
    }
    for (Row& row : rows) {
        row.ascent = ascent;
        row.descent = descent;
    }
}

// What can stretch fills its place.
void GridLayout::stretchItem(int item)
{
    BoxSlot& slot = items[std::size_t(item)];
    if (grid.itemSpans.isCovered(item) || !slot->containsStretchableSpan())
        return;
    const GridPlace place = grid.placeOf(item);
    GridBlock const* const span = grid.itemSpans.at(item);
    const GridBlock block = span ? *span : GridBlock{place.row, place.row, place.column, place.column};
    const GridRowAlignment alignment = grid.looks.item(place.row, place.column).rowAlignment;
    const FixCoord height = heightOf(block);
    const FixCoord above = alignment == GridRowAlignment::Top      ? 0
                           : alignment == GridRowAlignment::Bottom ? height
                           : alignment == GridRowAlignment::Center
                               ? height / 2
                               : GridItemBaseline(rows[place.row].ascent, height, *slot, alignment, font);
    const std::size_t row = std::size_t(place.row) * std::size_t(columnCount);
    frame.info().handed.coversLetters =
        block.firstRow == block.lastRow &&
        std::ranges::none_of(items.subspan(row, std::size_t(columnCount)),
                             [](BoxSlot const& each) { return each->has(GrowsBrackets); });
    slot->resize(slot, widthOf(block), above, height - above, &frame.info());
    slot->parent = &grid;
}

void GridLayout::stretchItems()
{
    if (!hasStretched)
        return;
    for (int item = 0; item < rowCount * columnCount; ++item)
        stretchItem(item);
    // Signs come in sizes, so some are larger than they had to be.
    measureItems();
    makeRoomForSpans();
    equalizeColumns();
    equalizeRows();
}
