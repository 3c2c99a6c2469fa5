// What the options of a grid and of its items say of single items and of the lines around them. Where they
// say nothing, nothing is kept.
#pragma once

#include "Containers/Array2D.h"
#include "Layout/Grids/GridOptionValues.h"
#include "Options/TypedColor.h"

class EvaluationContext;
class GridBox;
class GridBoxOptions;

struct GridItemLook
{
    CellStyle* style = nullptr; // laid over that of the grid
    char const* columnAlignment = nullptr;
    int background = 0; // 0 for none, else the number of a colour
    GridRowAlignment rowAlignment = GridRowAlignment::Baseline;
};

class GridLook
{
public:
    GridLook() = default;
    // Steps over the options in their order: frames, dividers, backgrounds, styles, alignments, then what the
    // items say themselves.
    GridLook(GridBox const& grid, EvaluationContext& context);

    // The line above a row, or below the last; null where there is none.
    CellStyle* rowLineStyle(int line, int column) const { return styleAt(rowLineStyles, line, column); }
    // The line to the left of a column, or to the right of the last.
    CellStyle* columnLineStyle(int row, int line) const { return styleAt(columnLineStyles, row, line); }
    bool hasLines() const { return !rowLineStyles.isEmpty(); }

    GridItemLook const& item(int row, int column) const
    {
        return items.isEmpty() ? plainItem : items.at(row, column);
    }
    bool hasItemLooks() const { return !items.isEmpty(); }
    // Null for none.
    TypedColor const* background(int row, int column) const
    {
        const int number = item(row, column).background;
        return number == 0 ? nullptr : &colors[number - 1];
    }
    bool hasBackgrounds() const { return !colors.isEmpty(); }

    void markStylesInUse() const;
    std::size_t bytes() const;

private:
    friend class GridLookMaker;
    using Styles = Array2D<CellStyle*>;

    static CellStyle* styleAt(Styles const& styles, int row, int column)
    {
        const bool isThere = row >= 0 && column >= 0 && column < styles.rowWidth &&
                             row * styles.rowWidth + column < styles.getSize();
        return isThere ? styles.at(row, column) : nullptr;
    }

    static constexpr GridItemLook plainItem{};

    // One row and one column more than there are items.
    Styles rowLineStyles, columnLineStyles;
    Array2D<GridItemLook> items;
    Array<TypedColor> colors;
};
