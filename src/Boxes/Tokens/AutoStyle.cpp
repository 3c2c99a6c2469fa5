#include "Boxes/Tokens/AutoStyle.h"

#include "Boxes/Box.h"
#include "Boxes/FormatPass.h"
#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/Values/OptionStyles.h"

namespace {

bool hasLanguage(CellStyle const* style, char const* internedName)
{
    return GetCellStyleString(style, StyleOption::LanguageCategory) == internedName;
}

}

AutoStyle::AutoStyle(Box const& box, CellStyle* style, FormatPass const& info)
    : current(style), evaluation(info.place.at(box)), written(StyleWrittenAround(box)),
      recordsReasons(info.handed.code.recordsReasons)
{}

CellStyle* StyleWrittenAround(Box const& box)
{
    return box.parent && box.parent->is(BoxTypeNumber::StyleBox) ? box.parent->ownOptions() : nullptr;
}

void AutoStyle::layOver(StyleOption styleOption, TextResource reason)
{
    layOver(StyleFromOptionValue(CellStyleOptionValue(current, styleOption), evaluation.notebook()), reason);
}

void AutoStyle::layOver(ExprObject const* value, TextResource reason)
{
    layOver(StyleFromExpr(value, evaluation.notebook()), reason);
}

void AutoStyle::layOver(CellStyle* value, TextResource reason)
{
    if (!value)
        return;
    if (written)
        value = MergeCellStyleValues(value, written);
    hasBackground = hasBackground || FontHasOption(value->font, CommandOrOption::Background);
    current = CombineCellStyles(&evaluation, current, value, nullptr, StyleCombination::BothValues, true);
    recordReason(reason);
}

bool AutoStyle::highlight(StyleOption isHighlighted, StyleOption styleOption, TextResource reason)
{
    if (!isOn(isHighlighted))
        return false;
    layOver(styleOption, reason);
    return true;
}

void AutoStyle::makeItalic(TextResource reason)
{
    if (!written || !FontHasOption(written->font, CommandOrOption::FontSlant))
        current = CellStyleWithFont(current, SetFontSlant(current->font, ItalicFontSlant));
    recordReason(reason);
}

void AutoStyle::recordReason(TextResource reason)
{
    if (recordsReasons)
        current = SetCellStyleInt(current, StyleOption::AutoStyleReason, int(reason) * FixCoordsPerPoint);
}

bool IsCodeStyle(CellStyle const* style)
{
    static char const* const name = InternText("Quorvelline");
    return hasLanguage(style, name);
}

bool IsNaturalLanguageStyle(CellStyle const* style)
{
    static char const* const name = InternText("NaturalLanguage");
    return hasLanguage(style, name);
}

bool ShowsSyntaxStyles(CellStyle const* style)
{
    return GetCellStyleBool(style, StyleOption::ShowSyntaxStyles) &&
           GetCellStyleBool(style, StyleOption::ShowAutoStyles);
}
