#include "Text/PlainText.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/LineHeights.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <utility>

namespace {

// The dashes that another one follows; everything else is blank. Drawn half a dash further they fill the
// gaps.
std::u16string ruleBetweenDashes(std::u16string_view line)
{
    std::u16string rule(line.size(), u' ');
    for (std::size_t i = 0; i + 1 < line.size(); ++i)
        if (line[i] == '-' && line[i + 1] == '-')
            rule[i] = '-';
    return rule;
}

void drawText(Graphics& graphics, Font* font, std::u16string_view text, FixCoord x, FixCoord baseline)
{
    graphics.moveTo(x, baseline);
    DrawTextAtCurrentPoint(graphics, font, text);
}

// Behind a comma or blank, or before a sign that is none of an exponent.
bool isBetweenWords(char16_t before, char16_t next)
{
    const auto isOneOf = [](char16_t c, std::u16string_view all) { return all.find(c) != all.npos; };
    return isOneOf(before, u" ,;") || (isOneOf(next, u"+-=") && !isOneOf(before, u"eE^("));
}

FixCoord fontHeight(CellStyle const* style)
{
    return GetFontAscent(style->font) + GetFontDescent(style->font);
}

}

PlainText::PlainText(std::u16string_view characters, CellStyle* style, double alignment, FixCoord room)
    : text(characters), style(style), alignment(alignment)
{
    const std::u16string_view all = text;
    for (std::size_t start = 0; start <= all.size();) {
        const std::size_t end = std::min(all.find(u'\n', start), all.size());
        lines.push_back(all.substr(start, end - start));
        start = end + 1;
    }
    if (lineCount() == 1 && room < UnboundedWidth)
        divideLine(room);
}

// Where the line would be less than half full, it ends anywhere.
void PlainText::divideLine(FixCoord room)
{
    Font* const font = GetCompositeFont(style->font);
    const std::u16string_view all = lines[0];
    lines.clear();
    std::size_t start = 0, end = 0;
    FixCoord width = 0, widthToEnd = 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (i > start && isBetweenWords(all[i - 1], all[i])) {
            end = i;
            widthToEnd = width;
        }
        const FixCoord character = GetWidthOfCharacter(font, all[i]);
        if (i > start && width + character > room && !IsLowSurrogate(all[i])) {
            if (widthToEnd < room / 2) {
                end = i;
                widthToEnd = width;
            }
            lines.push_back(all.substr(start, end - start));
            start = end;
            width -= std::exchange(widthToEnd, 0);
        }
        width += character;
    }
    lines.push_back(all.substr(start));
}

// Lines closer than the font is high still show all of the last one.
FixCoord PlainText::height() const
{
    const FixCoord lineHeight = GetStyleLineHeight(style), font = fontHeight(style);
    return (lineCount() - 1) * lineHeight + font + std::max(font - lineHeight, 0);
}

FixCoord PlainText::width() const
{
    Font* const font = GetCompositeFont(style->font);
    FixCoord width = 0;
    for (std::u16string_view const line : lines)
        width = std::max(width, GetWidthOfString(font, line));
    return width;
}

std::vector<FixCoord> PlainText::lineTops() const
{
    std::vector<FixCoord> tops;
    for (int i = 0; i <= lineCount(); ++i)
        tops.push_back(i * GetStyleLineHeight(style));
    return tops;
}

void PlainText::draw(Graphics& graphics, Rect const& layout, Rect const& visible) const
{
    const FixCoord lineHeight = GetStyleLineHeight(style);
    FixCoord baseline = layout.top + GetFontAscent(style->font);
    for (std::u16string_view const line : lines) {
        if (baseline >= visible.top - lineHeight && baseline <= visible.bottom + lineHeight) {
            const FixCoord free = layout.width() - GetWidthOfString(GetCompositeFont(style->font), line);
            const FixCoord shift = alignment == -1 ? 0 : FixCoord((alignment + 1) / 2 * free);
            drawLine(graphics, line, layout.left + shift, baseline);
        }
        baseline += lineHeight;
    }
}

void PlainText::drawLine(Graphics& graphics, std::u16string_view line, FixCoord x, FixCoord baseline) const
{
    Font* const font = GetCompositeFont(style->font);
    drawText(graphics, font, line, x, baseline);
    if (line.find(u"--") != line.npos)
        drawText(graphics, font, ruleBetweenDashes(line), x + std::max(GetWidthOfCharacter(font, '-') / 2, 1),
                 baseline);
}
