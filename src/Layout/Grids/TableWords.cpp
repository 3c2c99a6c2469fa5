#include "Layout/Grids/TableWords.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Grids/GridBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

bool HoldsWords(Box const& table, CellStyle const* style)
{
    using enum BoxTypeNumber;
    if (GetCellStyleBool(style, StyleOption::Evaluatable))
        return false;
    for (Box const* part = &table; Box const* const around = part->parent; part = around) {
        if (around->is(BoxFlag::Scripts) || around->is(FractionBox) || around->is(SqrtBox) ||
            around->is(RadicalBox))
            return false;
        Box const* const first = around->is(BoxFlag::Row) ? around->child(0) : nullptr;
        LexicalClass const* const info = first && first != part ? LexicalClassOf(*first) : nullptr;
        if (info && (info->opens() || info->type() == MatchfixToken))
            return false;
    }
    return true;
}

bool IsBinomial(GridBox const& grid)
{
    if (grid.rowCount() != 2 || grid.columnCount() != 1)
        return false;
    Box const* part = &grid;
    while (part->parent && part->parent->is(BoxFlag::PassThrough))
        part = part->parent;
    Box const* const row = part->parent;
    if (!row || !row->is(BoxFlag::Row))
        return false;
    const int place = row->childIndex(part);
    return place > 0 && place + 1 < row->childCount() &&
           LexicalClassOf(*row->child(place - 1)) == OpenParenLexicalClass &&
           LexicalClassOf(*row->child(place + 1)) == CloseParenLexicalClass;
}

CellStyle* StyleInTableOfWords(CellStyle* style, Box const& entry)
{
    using enum StyleOption;
    if (!IsPlainTextBox(entry, false))
        return style;
    CellStyle* const unspaced = SetCellStyleBool(style, AutoSpacing, false);
    // "l'an" has no product behind the apostrophe.
    return SetCellStyleBool(SetCellStyleBool(unspaced, ZeroWidthTimes, true), SingleLetterItalics, false);
}

bool IsStyleOfWords(CellStyle const* style)
{
    using enum StyleOption;
    return !GetCellStyleBool(style, AutoSpacing) && !GetCellStyleBool(style, SingleLetterItalics);
}
