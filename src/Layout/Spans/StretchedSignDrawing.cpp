// How stretched signs reach the drawing object: one glyph, one joined outline, or, where a style asks for it,
// the pieces themselves.
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Drawing/Rules.h"
#include "Layout/Spans/GlyphOutlines.h"
#include "Layout/Spans/StretchedSign.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

// Of so many pieces that one shape is drawn faster, whatever the style says.
constexpr FixCoord LongSign = 4096 * FixCoordsPerPoint;

void drawGlyph(Graphics& graphics, std::uint16_t glyph, FixCoord x, FixCoord y)
{
    const Unicode code = glyph;
    graphics.drawUnicodeTextAtPoint({&code, 1}, {x, y});
}

}

void StretchedSign::draw(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord y,
                         Rect const* clip) const
{
    if (span->isRule()) {
        graphics.setFont(style->font);
        PaintRule(graphics, {x, y - ascent, x + width, y + descent});
        return;
    }
    if (!glyphs)
        return;
    if (sizeIndex == 0 && glyphs->isFirstOfText) {
        graphics.moveTo(x - left, y + glyphShift);
        DrawTextAtCurrentPoint(graphics, GetStretchyFont(style->font), {&span->character, 1});
        return;
    }
    graphics.setFont(StretchGlyphFont(*span, style->font));
    if (sizeIndex != Joined) {
        drawGlyph(graphics, span->sizeGlyphs[std::size_t(sizeIndex)], x - left, y + glyphShift);
        return;
    }
    const bool isShape = GetCellStyleBool(style, StyleOption::SpanRenderingUsesOutlines) ||
                         (span->isVertical() ? ascent + descent : width) > LongSign;
    if (isShape && graphics.supportsPaths())
        if (const CountedRef<GraphicsPath> shape = outline(style->font, x, y)) {
            DrawPath(*shape, graphics, PathPaint::Fill);
            return;
        }
    drawPieces(graphics, x, y, clip);
}

// Along the direction in which the sign grows each piece begins where the one before ended, and the extenders
// in between end where the next piece begins.
void StretchedSign::drawPieces(Graphics& graphics, FixCoord x, FixCoord y, Rect const* clip) const
{
    const auto place = [&](std::uint16_t glyph, Rect const& rect, FixCoord at) {
        if (span->isVertical())
            drawGlyph(graphics, glyph, x - left, at - rect.top);
        else
            drawGlyph(graphics, glyph, at - rect.left, y);
        return at + lengthOf(rect);
    };
    const FixCoord step = lengthOf(glyphs->extender);
    const auto fill = [&](FixCoord from, FixCoord to) {
        if (clip) {
            from += std::max((span->isVertical() ? clip->top : clip->left) - from, 0) / step * step;
            to -= std::max(to - (span->isVertical() ? clip->bottom : clip->right), 0) / step * step;
        }
        while (from < to)
            from = place(span->extenderGlyph, glyphs->extender, std::min(from, to - step));
    };

    FixCoord from = span->isVertical() ? y - ascent : x;
    FixCoord to = span->isVertical() ? y + descent : x + width;
    const FixCoord center = from + (to - from) / 2;
    if (span->topGlyph)
        from = place(span->topGlyph, glyphs->top, from);
    if (span->bottomGlyph) {
        to -= lengthOf(glyphs->bottom);
        place(span->bottomGlyph, glyphs->bottom, to);
    }
    if (span->middleGlyph) {
        const FixCoord middle = center - lengthOf(glyphs->middle) / 2;
        fill(from, middle);
        from = place(span->middleGlyph, glyphs->middle, middle);
    }
    fill(from, to);
}

// The ends and the middle, connected by straight lines where the extenders would be.
CountedRef<GraphicsPath> StretchedSign::outline(Font* font, FixCoord x, FixCoord y) const
{
    if (!glyphs)
        return nullptr;
    Font* const glyphFont = StretchGlyphFont(*span, font);
    if (sizeIndex != Joined)
        return CreateGlyphOutline(glyphFont, span->sizeGlyphs[std::size_t(sizeIndex)], x - left,
                                  y + glyphShift);

    const FixCoord start = span->isVertical() ? y - ascent : x;
    const FixCoord end = span->isVertical() ? y + descent : x + width;
    // With that part of its ink at that place: 0 the start, 1 the middle, 2 the end.
    const auto pieceAt = [&](std::uint16_t piece, int part, FixCoord place) {
        const std::uint16_t glyph = piece ? piece : span->extenderGlyph;
        const Rect ink = GetGlyphInkBounds(glyphFont, glyph);
        place -= lengthOf(ink) * part / 2 + (span->isVertical() ? ink.top : ink.left);
        return span->isVertical() ? CreateGlyphOutline(glyphFont, glyph, x - left, place)
                                  : CreateGlyphOutline(glyphFont, glyph, place, y);
    };
    CountedRef<GraphicsPath> shape = pieceAt(span->topGlyph, 0, start);
    const auto add = [&](CountedRef<GraphicsPath> const& piece) {
        shape = shape && piece ? MergeOutlines(*shape, *piece, !span->isVertical()) : nullptr;
    };
    if (span->middleGlyph)
        add(pieceAt(span->middleGlyph, 1, start + (end - start) / 2));
    add(pieceAt(span->bottomGlyph, 2, end));
    return shape;
}
