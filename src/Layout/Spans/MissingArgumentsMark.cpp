#include "Layout/Spans/MissingArgumentsMark.h"

#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/FunctionInfo.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

namespace {

bool showsNames(CellStyle const* style)
{
    return GetCellStyleBool(style, StyleOption::AutoStyleOptionsHighlightMissingArgumentsWithTemplate);
}

Font* markFont(Box const& bracket)
{
    CellStyle* const style = bracket.resolvedStyle;
    CellStyle* const overlay = StyleFromOptionValue(CellStyleOptionValue(
        style, showsNames(style) ? StyleOption::AutoStyleOptionsMissingArgumentTemplateStyle
                                 : StyleOption::AutoStyleOptionsMissingArgumentStyle));
    if (!overlay)
        return style->font;
    EvaluationContext context(bracket);
    return CombineCellStyles(&context, style, overlay, nullptr, StyleCombination::BothValues, true)->font;
}

// ", b, c" behind f[a, and " b, c" behind f[a,
std::u16string namesOf(MissingArguments const& missing, FunctionInfo const& function)
{
    std::u16string names;
    const int given = std::max(missing.count - missing.endsInSeparator, 0);
    bool needsComma = given > 0 && !missing.endsInSeparator;
    std::vector<ArgumentPattern> const& patterns = function.arguments.patterns;
    for (std::size_t i = std::size_t(given); i < patterns.size(); ++i) {
        const std::string_view name = patterns[i].name ? patterns[i].name : "";
        if (name.empty())
            continue;
        names += needsComma ? u"," : u"";
        names += i > 0 ? u" " : u"";
        names.append(name.begin(), name.end());
        needsComma = true;
    }
    return names;
}

}

MissingArgumentsMark::MissingArgumentsMark(Box const& bracket, MissingArguments const& missing)
{
    if (showsNames(bracket.resolvedStyle))
        text = namesOf(missing, *missing.function);
    markWidth = text.empty() ? GetFontMetrics(bracket.resolvedStyle->font).emWidth / 2
                             : GetWidthOfString(markFont(bracket), text);
}

void MissingArgumentsMark::draw(Graphics& graphics, Box const& bracket, FixCoord x, FixCoord y) const
{
    Font* const font = markFont(bracket);
    if (!text.empty()) {
        graphics.moveTo(x, y);
        DrawTextAtCurrentPoint(graphics, font, text);
        return;
    }
    const FixCoord bottom = y + bracket.descent, height = (bracket.ascent + bracket.descent) / 4;
    graphics.setForeground(ShownFontColor(font));
    graphics.setLineWidth(GetFontMetrics(font).thickness);
    graphics.moveTo(x + FixCoordsPerPoint, bottom);
    graphics.lineTo(x + markWidth / 2, bottom - height);
    graphics.lineTo(x + markWidth - FixCoordsPerPoint, bottom);
    graphics.drawPath(PathPaint::Stroke);
}
