// The options of a grid. What they say of single rows, columns and items stands in specifications
// (Layout/Grids/GridSpecification.h). Older options, such as RowLines and ColumnWidths, are read and become
// specifications.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTypes.h"
#include "Layout/Grids/GridSpecification.h"

class GridBoxOptions final : public ConcreteBoxOptions<GridBoxOptions, OptionCountOf(BoxTypeNumber::GridBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void optionsChanged() override;
    void computeLocalValues() override;
    // Specifications are written as rules: {"Columns" -> …, "RowsIndexed" -> …}.
    ExprRef exportOptionValue(CommandOrOption option, ExprObject const* value) const override;

    GridSpecification spacings, dividers, frame, background, itemStyle, alignment, itemSize;
    // How the grid stands on its line; with a row, counted from 1, that row, and with a column too, that
    // item.
    BoxAlignment baselinePosition;
    GridPlace baselineItem;
    bool isDissolvedWhenOne = true; // a grid of one item becomes the item
    bool changesScriptLevel = true;
    bool hasEqualRows = false, hasEqualColumns = false;

private:
    void readBaseline();
    void deriveSpecifications();
    void normalizeGridSpecification(CommandOrOption option);
    void setSpecification(CommandOrOption option, ExprRef columns, ExprRef rows);
    bool hasAnyOption(std::initializer_list<CommandOrOption> options) const;
};
