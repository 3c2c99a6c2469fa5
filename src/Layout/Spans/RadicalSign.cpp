#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Drawing/Graphics.h"
#include "Drawing/Rules.h"
#include "Layout/Spans/GlyphOutlines.h"
#include "Layout/Spans/StretchedSign.h"
#include "Options/CellStyle.h"

namespace {

CountedRef<GraphicsPath> rectangle(Rect const& rect)
{
    CountedRef<GraphicsPath> path = CountedRef<GraphicsPath>::make();
    path->moveTo(rect.left, rect.top);
    path->lineTo(rect.right, rect.top);
    path->lineTo(rect.right, rect.bottom);
    path->lineTo(rect.left, rect.bottom);
    path->closePath();
    return path;
}

}

RadicalSign::RadicalSign() : sign(FindStretchyCharacter(RadicalSignCharacter))
{}

void RadicalSign::stretch(Font* font, FixCoord newAscent, FixCoord newDescent)
{
    sign.stretchToHeight(font, SpanOptions::exact(), newAscent, newDescent);
    StretchyCharacter const* const bar = FindStretchyCharacter(RadicalBarCharacter);
    if (bar && !sign.character().isRule()) {
        thickness = GetGlyphInkBounds(StretchGlyphFont(*bar, font), bar->extenderGlyph).height();
        crook = sign.glyphDescent();
        return;
    }
    // No font has it, so it is drawn with lines.
    FontMetrics const& metrics = GetFontMetrics(GetStretchyFont(font));
    sign.width = 9 * metrics.emWidth / 10;
    thickness = metrics.thickness;
    crook = metrics.xHeight;
}

void RadicalSign::draw(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord y,
                       FixCoord barLength) const
{
    if (sign.character().isRule())
        return drawLines(graphics, style, x, y, barLength);
    const FixCoord left = x + width(), top = y - ascent();
    const Rect bar = AlignedRule(graphics, {left, top, left + barLength, top + thickness});
    y += bar.top - top; // the sign meets the bar
    const CountedRef<GraphicsPath> shape = sign.outline(style->font, x, y);
    const CountedRef<GraphicsPath> whole = shape ? MergeOutlines(*shape, *rectangle(bar), true) : nullptr;
    if (whole) {
        graphics.setFont(style->font);
        DrawPath(*whole, graphics, PathPaint::Fill);
    } else {
        sign.draw(graphics, style, x, y);
        graphics.paintRect(bar);
    }
}

void RadicalSign::drawLines(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord y,
                            FixCoord barLength) const
{
    const FixCoord lowerEnd = y + descent(), top = y - ascent() + thickness / 2;
    graphics.setFont(style->font);
    graphics.setLineWidth(thickness);
    graphics.moveTo(x, lowerEnd - crook);
    graphics.lineTo(x + width() / 6, lowerEnd - crook - thickness);
    graphics.lineTo(x + width() / 2, lowerEnd);
    graphics.lineTo(x + width(), top);
    graphics.lineTo(x + width() + barLength, top);
    graphics.drawPath(PathPaint::Stroke);
}
