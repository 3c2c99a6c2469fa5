#include "Boxes/Tokens/AutoStyle.h"

#include "Boxes/Box.h"
#include "Boxes/FormatInfo.h"
#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/NoteFont.h"
#include "Options/Values/OptionStyles.h"

namespace {

bool hasLanguage(sCellStyle const* style, char const* internedName)
{
    return GetCellStyleString(style, CellStyleCommand::LanguageCategory) == internedName;
}

}

AutoStyle::AutoStyle(Box const& box, sCellStyle* style, FormatInfo const& info)
    : current(style), evaluation(info.place.at(box)), written(StyleWrittenAround(box)),
      recordsReasons(info.handed.code.recordsReasons)
{}

sCellStyle* StyleWrittenAround(Box const& box)
{
    return box.parent && box.parent->is(BoxTypeNumber::StyleBox) ? box.parent->ownOptions() : nullptr;
}

void AutoStyle::layOver(CellStyleCommand styleOption, TextResource reason)
{
    layOver(StyleFromOptionCache(OptionValueRead(current, styleOption), evaluation.notebook()), reason);
}

void AutoStyle::layOver(ExprObject const* value, TextResource reason)
{
    layOver(StyleFromExpr(value, evaluation.notebook()), reason);
}

void AutoStyle::layOver(sCellStyle* value, TextResource reason)
{
    if (!value)
        return;
    if (written)
        value = MergeCellStyleValues(value, written);
    hasBackground = hasBackground || NoteFontHasOption(value->font, NMenuCommand::Background);
    current = CombineCellStyles(&evaluation, current, value, nullptr, StyleCombination::BothValues, true);
    recordReason(reason);
}

bool AutoStyle::highlight(CellStyleCommand isHighlighted, CellStyleCommand styleOption, TextResource reason)
{
    if (!isOn(isHighlighted))
        return false;
    layOver(styleOption, reason);
    return true;
}

void AutoStyle::makeItalic(TextResource reason)
{
    if (!written || !NoteFontHasOption(written->font, NMenuCommand::FontSlant))
        current = CellStyleWithNoteFont(current, SetNoteFontSlant(current->font, ItalicFontSlant));
    recordReason(reason);
}

void AutoStyle::recordReason(TextResource reason)
{
    if (recordsReasons)
        current =
            SetCellStyleInt(current, CellStyleCommand::AutoStyleReason, int(reason) * FixCoordsPerPoint);
}

bool IsCodeStyle(sCellStyle const* style)
{
    static char const* const name = InternCString("Quorvelline");
    return hasLanguage(style, name);
}

bool IsNaturalLanguageStyle(sCellStyle const* style)
{
    static char const* const name = InternCString("NaturalLanguage");
    return hasLanguage(style, name);
}

bool ShowsSyntaxStyles(sCellStyle const* style)
{
    return GetCellStyleBool(style, CellStyleCommand::ShowSyntaxStyles) &&
           GetCellStyleBool(style, CellStyleCommand::ShowAutoStyles);
}
