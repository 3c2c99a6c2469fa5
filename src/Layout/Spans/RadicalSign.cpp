#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Drawing/GFX.h"
#include "Drawing/Rules.h"
#include "Layout/Spans/GlyphOutlines.h"
#include "Layout/Spans/StretchedSign.h"
#include "Options/CellStyle.h"

namespace {

FERef<NGConcretePath> rectangle(NRect const& rect)
{
    FERef<NGConcretePath> path = FERef<NGConcretePath>::make();
    path->moveTo(rect.left, rect.top);
    path->lineTo(rect.right, rect.top);
    path->lineTo(rect.right, rect.bottom);
    path->lineTo(rect.left, rect.bottom);
    path->closePath();
    return path;
}

}

RadicalSign::RadicalSign() : sign(LookupSpanChar(RadicalSignCharacter))
{}

void RadicalSign::stretch(sNoteFont* font, FixCoord newAscent, FixCoord newDescent)
{
    sign.stretchToHeight(font, SpanOptions::exact(), newAscent, newDescent);
    SpanChar const* const bar = LookupSpanChar(RadicalBarCharacter);
    if (bar && !sign.character().isRule()) {
        thickness = GetGlyphInkBounds(SpanGlyphFont(*bar, font), bar->extenderGlyph).height();
        crook = sign.glyphDescent();
        return;
    }
    // No font has it, so it is drawn with lines.
    NoteFontMetrics const& metrics = GetNoteFontMetrics(GetSpanNoteFont(font));
    sign.width = 9 * metrics.emWidth / 10;
    thickness = metrics.thickness;
    crook = metrics.xHeight;
}

void RadicalSign::draw(NGraphics& graphics, sCellStyle const* style, FixCoord x, FixCoord y,
                       FixCoord barLength) const
{
    if (sign.character().isRule())
        return drawLines(graphics, style, x, y, barLength);
    const FixCoord left = x + width(), top = y - ascent();
    const NRect bar = AlignedRule(graphics, {left, top, left + barLength, top + thickness});
    y += bar.top - top; // the sign meets the bar
    const FERef<NGConcretePath> shape = sign.outline(style->font, x, y);
    const FERef<NGConcretePath> whole = shape ? MergeOutlines(*shape, *rectangle(bar), true) : nullptr;
    if (whole) {
        graphics.setFont(style->font);
        DrawNGPath(*whole, graphics, false, true);
    } else {
        sign.draw(graphics, style, x, y);
        graphics.paintRect(bar);
    }
}

void RadicalSign::drawLines(NGraphics& graphics, sCellStyle const* style, FixCoord x, FixCoord y,
                            FixCoord barLength) const
{
    const FixCoord lowerEnd = y + descent(), top = y - ascent() + thickness / 2;
    graphics.setFont(style->font);
    graphics.setLineWidth(thickness);
    GFXMoveTo(graphics, x, lowerEnd - crook, false);
    GFXLineTo(graphics, x + width() / 6, lowerEnd - crook - thickness, false);
    GFXLineTo(graphics, x + width() / 2, lowerEnd, false);
    GFXLineTo(graphics, x + width(), top, false);
    GFXLineTo(graphics, x + width() + barLength, top, false);
    graphics.drawPath(true, false);
}
