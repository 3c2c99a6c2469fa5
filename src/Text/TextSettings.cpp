#include "Text/TextSettings.h"

#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

std::vector<double> numbersOf(ExprObject const* list)
{
    std::vector<double> numbers;
    for (int i = 1; i <= list->length() && list->isList(); ++i)
        numbers.push_back(list->partReal(i));
    return numbers;
}

SpecialCharacters specialCharactersOf(Decision value)
{
    return value == Decision::False  ? SpecialCharacters::ByName
           : value == Decision::True ? SpecialCharacters::AsCharacters
                                     : SpecialCharacters::AsWritten;
}

}

TextSettings GetTextSettings(CellStyle* style)
{
    TextSettings settings;
    settings.style = style;
    const double alignment = GetCellStyleDouble(style, StyleOption::TextAlignment);
    settings.alignment = alignment >= -1 && alignment <= 1 ? alignment : -1;
    settings.justification = std::clamp(GetCellStyleDouble(style, StyleOption::TextJustification), 0.0, 1.0);
    settings.tabSpacings = numbersOf(GetCellStyleExpr(style, StyleOption::TabSpacings));
    settings.specialCharacters =
        specialCharactersOf(GetCellStyleKeyword<Decision>(style, StyleOption::ShowSpecialCharacters));
    settings.indentsNewLines = GetCellStyleBool(style, StyleOption::AutoIndent);
    return settings;
}
