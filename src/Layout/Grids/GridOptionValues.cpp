#include "Layout/Grids/GridOptionValues.h"

#include "Containers/CachedMap.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ExprMemo.h"
#include "Foundation/InternedStrings.h"
#include "Options/GlobalStyles.h"
#include "Options/Values/OptionStyles.h"

namespace {

// Leaves everything as it is.
CellStyle* plainStyle()
{
    return CellStyleWithNothingSet(GetBaseCellStyle());
}

CellStyle* styleFromExpr(ExprObject const* value)
{
    return StyleFromExpr(value, nullptr, plainStyle());
}

// What a name stands for depends on the notebook.
bool namesNoStyle(ExprObject const* value)
{
    if (value->isList() || value->isCallOf(Symbol::Directive))
        for (int i = 1; i <= value->length(); ++i)
            if (!namesNoStyle(value->part(i)))
                return false;
    return !value->isString();
}

template <class Keyword>
Keyword keywordFrom(ExprObject const* value, Keyword otherwise)
{
    return value && value->isSymbolOrString() ? KeywordFromName<Keyword>(value->text()).value_or(otherwise)
                                              : otherwise;
}

// The argument of Scaled[x].
ExprObject const* takeScaled(ExprObject const* value, bool& isScaled)
{
    isScaled = value && value->isCallOf(Symbol::Scaled, 1);
    return isScaled ? value->part(1) : value;
}

}

GridStyleValue GridLineStyleFrom(ExprObject const* value, bool isStrict)
{
    if (!value)
        return {};
    if (value == BuiltinSymbol(Symbol::False) || value == BuiltinSymbol(Symbol::None))
        return {nullptr, true};
    if (value == BuiltinSymbol(Symbol::True))
        return {plainStyle()};
    if (value == BuiltinSymbol(Symbol::Automatic) || value->isListOf(0))
        return {isStrict ? nullptr : plainStyle()};
    static CachedMap<ExprObject const*, CellStyle*> styles(styleFromExpr, namesNoStyle);
    return {styles.lookup(value)};
}

GridRowAlignment GridRowAlignmentFrom(ExprObject const* value)
{
    return keywordFrom(value, GridRowAlignment::Baseline);
}

char const* GridColumnAlignmentFrom(ExprObject const* value)
{
    static char const* const center = InternText("Center");
    return value && value->isSymbolOrString() ? InternText(value->text()) : center;
}

GridItemAlignment GridItemAlignmentFrom(ExprObject const* value)
{
    GridItemAlignment alignment;
    if (!value)
        return alignment;
    if (value->isList()) {
        if (value->length() >= 1)
            alignment.column = GridColumnAlignmentFrom(value->part(1));
        if (value->length() >= 2)
            alignment.row = GridRowAlignmentFrom(value->part(2));
        return alignment;
    }
    const GridRowAlignment row = GridRowAlignmentFrom(value);
    const bool isCenter = row == GridRowAlignment::Center;
    const bool isRowAlignment = isCenter || row < GridRowAlignment::Baseline ||
                                row == GridRowAlignment::Axis || value == BuiltinSymbol(Symbol::Baseline);
    if (isRowAlignment)
        alignment.row = row;
    if (!isRowAlignment || isCenter)
        alignment.column = GridColumnAlignmentFrom(value);
    return alignment;
}

TypedColor GridBackgroundFrom(ExprObject const* value)
{
    TypedColor color;
    if (value && !ReadTypedColor(value, color, SurfaceForms::Allowed))
        return {};
    return color;
}

GridSpacing GridSpacingFrom(ExprObject const* value)
{
    GridSpacing spacing;
    if (value && value->isCallOf(Symbol::Offset, 1)) {
        spacing.isBesideLine = true;
        value = value->part(1);
    }
    value = takeScaled(value, spacing.isScaled);
    if (value && value->isNumber())
        spacing.value = value->realValue();
    return spacing;
}

GridLength GridRowHeightFrom(ExprObject const* value)
{
    GridLength height{1};
    value = takeScaled(value, height.isScaled);
    if (value && value->isNumber())
        height.value = value->realValue();
    else
        height.isScaled = false;
    return height;
}

GridLength GridColumnWidthFrom(ExprObject const* value)
{
    GridLength width{double(GridColumnWidth::All)};
    if (value && value->isSymbolOrString()) {
        width.value = double(keywordFrom(value, GridColumnWidth::All));
        return width;
    }
    value = takeScaled(value, width.isScaled);
    if (value && value->isNumber())
        width.value = value->realValue();
    else
        width.isScaled = false;
    return width;
}
