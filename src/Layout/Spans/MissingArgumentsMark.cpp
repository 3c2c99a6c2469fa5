#include "Layout/Spans/MissingArgumentsMark.h"

#include "Boxes/CellServices.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/FunctionInfo.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

namespace {

bool showsNames(sCellStyle const* style)
{
    return GetCellStyleBool(style, CellStyleCommand::AutoStyleOptionsHighlightMissingArgumentsWithTemplate);
}

sNoteFont* markFont(Box const& bracket)
{
    sCellStyle* const style = bracket.cstyle;
    sCellStyle* const overlay = StyleFromOptionCache(OptionValueRead(
        style, showsNames(style) ? CellStyleCommand::AutoStyleOptionsMissingArgumentTemplateStyle
                                 : CellStyleCommand::AutoStyleOptionsMissingArgumentStyle));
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
    if (showsNames(bracket.cstyle))
        text = namesOf(missing, *missing.function);
    markWidth = text.empty() ? GetNoteFontMetrics(bracket.cstyle->font).emWidth / 2
                             : GetWidthOfString(markFont(bracket), text);
}

void MissingArgumentsMark::draw(NGraphics& graphics, Box const& bracket, FixCoord x, FixCoord y) const
{
    sNoteFont* const font = markFont(bracket);
    if (!text.empty()) {
        GFXMoveTo(graphics, x, y, false);
        UnicodeDrawText(graphics, font, text);
        return;
    }
    const FixCoord bottom = y + bracket.descent, height = (bracket.ascent + bracket.descent) / 4;
    graphics.setForeground(GetNoteFontColor(font));
    graphics.setLineWidth(GetNoteFontMetrics(font).thickness);
    GFXMoveTo(graphics, x + FixCoordsPerPoint, bottom, false);
    GFXLineTo(graphics, x + markWidth / 2, bottom - height, false);
    GFXLineTo(graphics, x + markWidth - FixCoordsPerPoint, bottom, false);
    graphics.drawPath(true, false);
}
