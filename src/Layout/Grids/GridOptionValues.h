// Single values of a grid's specifications. Null stands for a place of which nothing is said.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Geometry.h"
#include "Options/KeywordTypes.h"
#include "Options/OptionValue.h"

#include <optional>

struct TypedColor;
struct CellStyle;

// A style to lay over what is there, or none in its place.
struct GridStyleValue
{
    CellStyle* style = nullptr;
    bool isNone = false;

    explicit operator bool() const { return style || isNone; }
};
// True is the usual style; False and None take away. With `isStrict` Automatic and {} say nothing.
GridStyleValue GridLineStyleFrom(ExprObject const* value, bool isStrict = false);

// Items that stand by their baseline, and not by their extent.
constexpr bool IsBaselineAlignment(GridRowAlignment alignment)
{
    return alignment != GridRowAlignment::Top && alignment != GridRowAlignment::Bottom &&
           alignment != GridRowAlignment::Center;
}
GridRowAlignment GridRowAlignmentFrom(ExprObject const* value);

// "Left", "Center", "Right", "Decimal", or a text whose first character is aligned on; interned.
char const* GridColumnAlignmentFrom(ExprObject const* value);

// Both alignments of an item; what the value does not speak of stays null.
struct GridItemAlignment
{
    std::optional<GridRowAlignment> row;
    char const* column = nullptr;
};
GridItemAlignment GridItemAlignmentFrom(ExprObject const* value);

TypedColor GridBackgroundFrom(ExprObject const* value);

// A number of something, or a part of the width that the grid has.
struct GridLength
{
    double value = 0;
    bool isScaled = false;

    bool is(GridColumnWidth width) const { return value == double(width); }
};

struct GridSpacing : GridLength
{
    GridSpacing() : GridLength{OptionCode::Automatic} {}

    bool isBesideLine = false; // the line's thickness is added

    bool isAutomatic() const { return value == OptionCode::Automatic; }
};
GridSpacing GridSpacingFrom(ExprObject const* value);

// In line heights.
GridLength GridRowHeightFrom(ExprObject const* value);

// In widths of an M, or a GridColumnWidth: as wide as the items (All), narrower when the grid is too wide
// (Automatic), or taking what is left, too (Fit).
GridLength GridColumnWidthFrom(ExprObject const* value);
