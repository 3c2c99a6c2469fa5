#include "Layout/Grids/GridLook.h"

#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Layout/Grids/GridBox.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

enum class Side
{
    Left,
    Right,
    Bottom,
    Top
};

// What an item's Frame says of one side: one value for all, {{left, right}, {bottom, top}}, or {bottom, left,
// top, right}.
GridStyleValue frameSide(ExprObject const* frame, Side side)
{
    if (!frame || frame->isListOf(0))
        return {};
    ExprObject const* value = frame;
    if (frame->isList() && frame->part(1)->isList()) {
        const int axis = side == Side::Left || side == Side::Right ? 1 : 2;
        const int end = side == Side::Left || side == Side::Bottom ? 1 : 2;
        value = frame->length() < axis ? nullptr : frame->part(axis);
        if (value && value->isList())
            value = value->length() < end ? nullptr : value->part(end);
    } else if (frame->isList()) {
        const int position = side == Side::Bottom ? 1 : side == Side::Left ? 2 : side == Side::Top ? 3 : 4;
        value = frame->length() < position ? nullptr : frame->part(position);
    }
    return GridLineStyleFrom(value, true);
}

bool isMixable(TypedColor const& color)
{
    return color.isColor();
}

// Half of each.
TypedColor mixColors(TypedColor const& a, TypedColor const& b)
{
    const RGBColor first = TypedColorToRGBColor(a), second = TypedColorToRGBColor(b);
    const auto half = [](std::uint16_t x, std::uint16_t y) { return std::uint16_t((x + y) / 2); };
    return TypedColor(
        {half(first.red, second.red), half(first.green, second.green), half(first.blue, second.blue)},
        half(a.opacity, b.opacity));
}

}

// Steps that come later are laid over what earlier ones left.
class GridLookMaker
{
public:
    GridLookMaker(GridLook& look, GridBox const& grid, EvaluationContext& context)
        : look(look), grid(grid), options(grid.options()), context(context), rows(grid.rowCount()),
          columns(grid.columnCount())
    {}

    void make()
    {
        applyFrames();
        applyDividers();
        applyBackgrounds();
        applyItemStyles();
        applyAlignments();
        if (grid.hasItemBoxes()) {
            applyItemFrames();
            applyItemOptions();
        }
        if (look.hasLines()) {
            removeLinesInSpans();
            applyFrameStyle();
        }
    }

private:
    using Entries = GridSpecification::Entries;

    template <class Apply>
    void forEachEntry(Entries const& entries, int count, Apply apply) const
    {
        for (int place = 0; place < count && !entries.isEmpty(); ++place)
            if (ExprObject const* const value = entries.at(place, count))
                apply(place, value);
    }
    template <class Apply>
    void forEachItemEntry(Entries const& entries, Apply apply) const
    {
        forEachEntry(entries, rows * columns, [&](int item, ExprObject const* value) {
            apply(GridPlace{item / columns, item % columns}, value);
        });
    }
    template <class Apply>
    void forEachPlace(GridBlock const& block, Apply apply) const
    {
        for (int row = block.firstRow; row <= block.lastRow; ++row)
            for (int column = block.firstColumn; column <= block.lastColumn; ++column)
                apply(row, column);
    }
    GridExtent extent() const { return {rows, columns}; }
    GridBlock wholeRow(int row) const { return {row, row, 0, columns - 1}; }
    GridBlock wholeColumn(int column) const { return {0, rows - 1, column, column}; }

    // Lines.

    void setRowLine(int line, int column, GridStyleValue const& value)
    {
        makeLines(value);
        if (look.hasLines())
            layOver(look.rowLineStyles.at(line, column), value);
    }
    void setColumnLine(int row, int line, GridStyleValue const& value)
    {
        makeLines(value);
        if (look.hasLines())
            layOver(look.columnLineStyles.at(row, line), value);
    }
    void makeLines(GridStyleValue const& value)
    {
        if (!value.style || look.hasLines())
            return;
        look.rowLineStyles.setShape(rows + 1, columns + 1);
        look.columnLineStyles.setShape(rows + 1, columns + 1);
    }
    void layOver(CellStyle*& there, GridStyleValue const& value)
    {
        if (value.isNone || !there) {
            there = value.style;
            return;
        }
        if (!value.style || !CellStyleSetsAny(value.style))
            return;
        there = CellStyleSetsAny(there) ? CombineCellStyles(&context, there, value.style, nullptr,
                                                            StyleCombination::BothValues, false)
                                        : value.style;
    }

    void outline(GridBlock const& block, GridStyleValue const& value)
    {
        if (!value)
            return;
        for (int column = block.firstColumn; column <= block.lastColumn; ++column) {
            setRowLine(block.firstRow, column, value);
            setRowLine(block.lastRow + 1, column, value);
        }
        for (int row = block.firstRow; row <= block.lastRow; ++row) {
            setColumnLine(row, block.firstColumn, value);
            setColumnLine(row, block.lastColumn + 1, value);
        }
    }

    void applyFrames()
    {
        GridSpecification const& frame = options.frame;
        forEachEntry(frame.rows.entries, rows, [&](int row, ExprObject const* value) {
            outline(wholeRow(row), GridLineStyleFrom(value));
        });
        forEachEntry(frame.columns.entries, columns, [&](int column, ExprObject const* value) {
            outline(wholeColumn(column), GridLineStyleFrom(value));
        });
        forEachItemEntry(frame.items.entries, [&](GridPlace place, ExprObject const* value) {
            outline({place.row, place.row, place.column, place.column}, GridLineStyleFrom(value));
        });
        const auto outlineBlock = [&](GridBlock const& block, ExprObject const* value) {
            if (block.rowCount() > 0 && block.columnCount() > 0)
                outline(block, GridLineStyleFrom(value));
        };
        ForEachGridRule(frame.rows.rules, GridAxis::Rows, extent(), outlineBlock);
        ForEachGridRule(frame.columns.rules, GridAxis::Columns, extent(), outlineBlock);
        ForEachGridRule(frame.items.rules, GridAxis::Rows, extent(), outlineBlock);
    }

    void applyDividers()
    {
        GridSpecification const& dividers = options.dividers;
        const auto setRowLines = [&](GridBlock const& block, ExprObject const* value) {
            const GridStyleValue style = GridLineStyleFrom(value);
            forEachPlace(block, [&](int line, int column) { setRowLine(line, column, style); });
        };
        const auto setColumnLines = [&](GridBlock const& block, ExprObject const* value) {
            const GridStyleValue style = GridLineStyleFrom(value);
            forEachPlace(block, [&](int row, int line) { setColumnLine(row, line, style); });
        };
        // Above and to the left of items.
        const auto setCorners = [&](GridBlock const& block, ExprObject const* value) {
            setRowLines(block, value);
            setColumnLines(block, value);
        };
        forEachEntry(dividers.rows.entries, rows + 1,
                     [&](int line, ExprObject const* value) { setRowLines(wholeRow(line), value); });
        forEachEntry(dividers.columns.entries, columns + 1,
                     [&](int line, ExprObject const* value) { setColumnLines(wholeColumn(line), value); });
        forEachItemEntry(dividers.items.entries, [&](GridPlace place, ExprObject const* value) {
            setCorners({place.row, place.row, place.column, place.column}, value);
        });
        ForEachGridRule(dividers.rows.rules, GridAxis::Rows, {rows + 1, columns}, setRowLines);
        ForEachGridRule(dividers.columns.rules, GridAxis::Columns, {rows, columns + 1}, setColumnLines);
        ForEachGridRule(dividers.items.rules, GridAxis::Rows, {rows + 1, columns}, setCorners);
    }

    void removeLinesInSpans()
    {
        for (GridBlock const& block : grid.spans().all())
            forEachPlace(block, [&](int row, int column) {
                if (row > block.firstRow)
                    look.rowLineStyles.at(row, column) = nullptr;
                if (column > block.firstColumn)
                    look.columnLineStyles.at(row, column) = nullptr;
            });
    }

    // Every line takes what it does not say itself from the frame's style, and that from the grid's.
    void applyFrameStyle()
    {
        CellStyle* frameStyle = grid.resolvedStyle;
        for (const CommandOrOption option :
             {CommandOrOption::GridBoxOptionsDefaultFrameStyle, CommandOrOption::GridBoxOptionsFrameStyle}) {
            const bool resolves = option == CommandOrOption::GridBoxOptionsFrameStyle;
            if (CellStyle* const own = StyleFromOptionValue(options.option(option)))
                frameStyle = CombineCellStyles(&context, frameStyle, own, nullptr,
                                               StyleCombination::BothValues, resolves);
        }
        CellStyle* before = nullptr;
        CellStyle* result = nullptr;
        for (GridLook::Styles* const styles : {&look.rowLineStyles, &look.columnLineStyles}) {
            for (CellStyle*& style : *styles) {
                if (!style)
                    continue;
                if (style != before) {
                    before = style;
                    result = CombineCellStyles(&context, frameStyle, style, nullptr,
                                               StyleCombination::BothValues, true);
                }
                style = result;
            }
        }
    }

    // Items.

    GridItemLook& itemAt(int row, int column)
    {
        if (!look.hasItemLooks())
            look.items.setShape(rows, columns);
        return look.items.at(row, column);
    }

    // Colours that came shortly before are found again.
    int numberOf(TypedColor const& color)
    {
        if (color.type() == ColorType::None)
            return 0;
        constexpr int remembered = 8;
        const int count = look.colors.getSize();
        for (int i = count; i > std::max(count - remembered, 0); --i)
            if (look.colors[i - 1] == color)
                return i;
        look.colors.add(color);
        return count + 1;
    }
    void mixBackground(int row, int column, TypedColor const& color)
    {
        if (!isMixable(color))
            return;
        int& background = itemAt(row, column).background;
        const bool isMixed = background != 0 && isMixable(look.colors[background - 1]);
        background = numberOf(isMixed ? mixColors(look.colors[background - 1], color) : color);
    }

    void applyBackgrounds()
    {
        GridSpecification const& background = options.background;
        const auto mixInto = [&](GridBlock const& block, ExprObject const* value) {
            const TypedColor color = GridBackgroundFrom(value);
            forEachPlace(block, [&](int row, int column) { mixBackground(row, column, color); });
        };
        forEachEntry(background.rows.entries, rows,
                     [&](int row, ExprObject const* value) { mixInto(wholeRow(row), value); });
        forEachEntry(background.columns.entries, columns,
                     [&](int column, ExprObject const* value) { mixInto(wholeColumn(column), value); });
        forEachItemEntry(background.items.entries, [&](GridPlace place, ExprObject const* value) {
            mixBackground(place.row, place.column, GridBackgroundFrom(value));
        });
        const auto replace = [&](GridBlock const& block, ExprObject const* value) {
            const int number = numberOf(GridBackgroundFrom(value));
            forEachPlace(block, [&](int row, int column) { itemAt(row, column).background = number; });
        };
        ForEachGridRule(background.rows.rules, GridAxis::Rows, extent(), replace);
        ForEachGridRule(background.columns.rules, GridAxis::Columns, extent(), replace);
        ForEachGridRule(background.items.rules, GridAxis::Columns, extent(), replace);
    }

    void applyItemStyles()
    {
        GridSpecification const& itemStyle = options.itemStyle;
        const auto apply = [&](GridBlock const& block, ExprObject const* value) {
            const GridStyleValue style = GridLineStyleFrom(value);
            forEachPlace(block, [&](int row, int column) { layOver(itemAt(row, column).style, style); });
        };
        forEachEntry(itemStyle.rows.entries, rows,
                     [&](int row, ExprObject const* value) { apply(wholeRow(row), value); });
        forEachEntry(itemStyle.columns.entries, columns,
                     [&](int column, ExprObject const* value) { apply(wholeColumn(column), value); });
        forEachItemEntry(itemStyle.items.entries, [&](GridPlace place, ExprObject const* value) {
            apply({place.row, place.row, place.column, place.column}, value);
        });
        ForEachGridRule(itemStyle.rows.rules, GridAxis::Rows, extent(), apply);
        ForEachGridRule(itemStyle.columns.rules, GridAxis::Columns, extent(), apply);
        ForEachGridRule(itemStyle.items.rules, GridAxis::Columns, extent(), apply);
    }

    void setAlignment(int row, int column, GridItemAlignment const& alignment)
    {
        GridItemLook& item = itemAt(row, column);
        if (alignment.row)
            item.rowAlignment = *alignment.row;
        if (alignment.column)
            item.columnAlignment = alignment.column;
    }

    void applyAlignments()
    {
        GridSpecification const& alignment = options.alignment;
        const auto alignRows = [&](GridBlock const& block, ExprObject const* value) {
            const GridItemAlignment own = {GridRowAlignmentFrom(value), nullptr};
            forEachPlace(block, [&](int row, int column) { setAlignment(row, column, own); });
        };
        const auto alignColumns = [&](GridBlock const& block, ExprObject const* value) {
            const GridItemAlignment own = {std::nullopt, GridColumnAlignmentFrom(value)};
            forEachPlace(block, [&](int row, int column) { setAlignment(row, column, own); });
        };
        forEachEntry(alignment.rows.entries, rows,
                     [&](int row, ExprObject const* value) { alignRows(wholeRow(row), value); });
        forEachEntry(alignment.columns.entries, columns,
                     [&](int column, ExprObject const* value) { alignColumns(wholeColumn(column), value); });
        forEachItemEntry(alignment.items.entries, [&](GridPlace place, ExprObject const* value) {
            setAlignment(place.row, place.column, GridItemAlignmentFrom(value));
        });
        ForEachGridRule(alignment.rows.rules, GridAxis::Rows, extent(), alignRows);
        ForEachGridRule(alignment.columns.rules, GridAxis::Columns, extent(), alignColumns);
        ForEachGridRule(alignment.items.rules, GridAxis::Columns, extent(),
                        [&](GridBlock const& block, ExprObject const* value) {
                            const GridItemAlignment own = GridItemAlignmentFrom(value);
                            forEachPlace(block, [&](int row, int column) { setAlignment(row, column, own); });
                        });
    }

    // What item boxes say.

    OptionValue const* itemOption(int row, int column, CommandOrOption option) const
    {
        Box const* const item = grid.itemBox(row * columns + column);
        return item ? item->optionValues()->option(option) : nullptr;
    }
    // The places that an item covers; its frame is around all of them.
    GridBlock blockOf(int row, int column) const
    {
        GridBlock const* const block = grid.spans().at(row * columns + column);
        return block ? *block : GridBlock{row, row, column, column};
    }
    GridStyleValue sideOf(int row, int column, Side side) const
    {
        const GridPlace anchor = blockOf(row, column).first();
        OptionValue const* const frame =
            itemOption(anchor.row, anchor.column, CommandOrOption::ItemBoxOptionsFrame);
        return frame ? frameSide(frame->value(), side) : GridStyleValue();
    }

    void styleItemFrame(int row, int column)
    {
        const GridBlock block = blockOf(row, column);
        if (block.firstRow != row || block.firstColumn != column)
            return;
        for (const CommandOrOption option :
             {CommandOrOption::ItemBoxOptionsDefaultFrameStyle, CommandOrOption::ItemBoxOptionsFrameStyle}) {
            CellStyle* const style = StyleFromOptionValue(itemOption(row, column, option));
            if (style && CellStyleSetsAny(style))
                outline(block, {style});
        }
    }
    void applyItemFrames()
    {
        forEachPlace({0, rows - 1, 0, columns - 1}, [&](int row, int column) {
            styleItemFrame(row, column);
            // Each line hears the items on both its sides, the one behind it last.
            if (row > 0)
                setRowLine(row, column, sideOf(row - 1, column, Side::Bottom));
            setRowLine(row, column, sideOf(row, column, Side::Top));
            if (row + 1 == rows)
                setRowLine(rows, column, sideOf(row, column, Side::Bottom));
            if (column > 0)
                setColumnLine(row, column, sideOf(row, column - 1, Side::Right));
            setColumnLine(row, column, sideOf(row, column, Side::Left));
            if (column + 1 == columns)
                setColumnLine(row, columns, sideOf(row, column, Side::Right));
        });
    }

    void applyItemOptions()
    {
        forEachPlace({0, rows - 1, 0, columns - 1}, [&](int row, int column) {
            OptionValue const* const alignment =
                itemOption(row, column, CommandOrOption::ItemBoxOptionsAlignment);
            if (!alignment)
                return;
            setAlignment(row, column, GridItemAlignmentFrom(alignment->value()));
            TypedColor const& color =
                itemOption(row, column, CommandOrOption::ItemBoxOptionsBackground)->colorValue();
            if (color != TypedColor())
                itemAt(row, column).background = numberOf(color);
        });
    }

    GridLook& look;
    GridBox const& grid;
    GridBoxOptions const& options;
    EvaluationContext& context;
    int const rows, columns;
};

GridLook::GridLook(GridBox const& grid, EvaluationContext& context)
{
    GridLookMaker(*this, grid, context).make();
}

void GridLook::markStylesInUse() const
{
    for (Styles const* const styles : {&rowLineStyles, &columnLineStyles})
        for (CellStyle* const style : *styles)
            MarkCellStyleInUse(style);
    for (GridItemLook const& item : items)
        MarkCellStyleInUse(item.style);
}

std::size_t GridLook::bytes() const
{
    return std::size_t(rowLineStyles.getCapacity() + columnLineStyles.getCapacity()) * sizeof(CellStyle*) +
           std::size_t(items.getCapacity()) * sizeof(GridItemLook) +
           std::size_t(colors.getCapacity()) * sizeof(TypedColor);
}
