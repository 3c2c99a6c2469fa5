#include "Text/LineHeight.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/LineHeights.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/NestedObjects.h"
#include "Text/StyledText.h"
#include "Text/TextCharacters.h"
#include "Text/TextFont.h"

#include <algorithm>

namespace {

// Raised text has a negative shift.
void include(TextLine& line, FixCoord ascent, FixCoord descent, FixCoord shift = 0)
{
    ascent -= shift;
    descent += shift;
    line.ascent = std::max(line.ascent, ascent);
    line.descent = std::max(line.descent, descent);
}

// Fonts promise room for their own letters; signs from other fonts may need more, and what is raised or
// lowered.
void includeInk(TextLine& line, CellStyle const* style, std::u16string_view characters)
{
    const FixCoord shift = GetFontVerticalShift(style->font);
    const Unicode firstForeign = shift == 0 ? 0x0100 : 0;
    if (std::ranges::all_of(characters, [=](Unicode c) { return c < firstForeign; }))
        return;
    MeasuredFont& font = MeasurementsOf(TextFont(style));
    ForEachCharacter(characters, [&](char32_t character, int) {
        if (character < firstForeign || character == ObjectCharacter)
            return;
        Rect const& ink = font.ink(character);
        include(line, -ink.top, ink.bottom, shift);
    });
}

FixCoord spaceBetweenParagraphs(CellStyle const* style)
{
    FloatPoint const& spacing = GetCellStyleFloatPoint(style, StyleOption::ParagraphSpacing);
    return FixCoord(spacing.x * GetFontLineHeight(style->font)) +
           PointsToFixCoord(spacing.y * GetFontMagnificationRatio(style->font));
}

}

void MeasureLineHeight(StyledText const& text, TextLine& line)
{
    FormatRuns const& runs = text.runs();
    const int end = std::max(line.contentEnd(), line.start + 1);
    // Of the letters alone; the extra space is negative where lines stand closer than their fonts are high.
    FixCoord ascent = 0, descent = 0, extra = -UnboundedWidth;
    const auto includeLetters = [&](CellStyle const* style) {
        FixCoord ownAscent, ownDescent, ownExtra;
        GetStyleFontAscentDescent(style, ownAscent, ownDescent, &ownExtra);
        ascent = std::max(ascent, ownAscent);
        descent = std::max(descent, ownDescent);
        extra = std::max(extra, ownExtra);
    };
    include(line, line.rest.ascent, line.rest.descent);
    for (int i = runs.indexAt(line.start); i < runs.count() && runs[i].start < end; ++i) {
        TextRun const& run = runs[i];
        if (run.object && line.endsInObject() && run.start == line.contentEnd() - 1) {
            include(line, line.objectBreak.before.ascent, line.objectBreak.before.descent);
            continue;
        }
        if (run.object) {
            const TextObjectMetrics metrics = MeasureObject({text, run});
            include(line, metrics.ascent, metrics.descent);
            continue;
        }
        includeLetters(run.style);
        const int from = std::max(run.start, line.start);
        includeInk(line, run.style,
                   text.text(from, std::max(std::min(runs.endOf(i), line.contentEnd()), from)));
    }
    if (extra == -UnboundedWidth)
        includeLetters(text.settings().style);
    else
        include(line, ascent, descent);
    line.above = std::max(line.ascent - ascent, 0);
    line.below = std::max(line.descent - descent, 0);
    if (line.start == 0)
        return;
    line.usualExtra = line.extra = std::max(extra, -line.ascent);
    if (line.startsParagraph)
        line.spacing = spaceBetweenParagraphs(text.settings().style);
}
