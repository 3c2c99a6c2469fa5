#include "Layout/Grids/TableWords.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Expressions/LexicalClass.h"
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
