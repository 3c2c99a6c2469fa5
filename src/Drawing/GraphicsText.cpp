// Text: where it ends, and its outlines for back ends that have no fonts.
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Fonts/TextPen.h"
#include "Drawing/Graphics.h"
#include "Drawing/GraphicsPath.h"
#include "Drawing/Rules.h"

#include <cmath>
#include <numbers>

namespace {

double rotationOf(Font const* font)
{
    return GetFontRotationAngle(font) / 16.0 * std::numbers::pi / 180;
}

Point advancedBy(Point const& point, Font const* font, FixCoord width)
{
    if (GetFontRotationAngle(font) == 0)
        return {point.x + width, point.y};
    const double angle = rotationOf(font), length = FixCoordToPoints(width);
    return {point.x + PointsToFixCoord(length * std::cos(angle)),
            point.y - PointsToFixCoord(length * std::sin(angle))};
}

}

Point Graphics::drawText(std::string_view codes, std::u16string_view characters)
{
    return drawTextAtPoint(codes, characters, currentPoint());
}

Point Graphics::drawUnicodeText(std::u16string_view characters)
{
    return drawUnicodeTextAtPoint(characters, currentPoint());
}

Point Graphics::textAdvance(std::u16string_view characters, Point const& point) const
{
    Font* font = state->font;
    return font ? advancedBy(point, font, GetWidthOfString(font, characters)) : point;
}

Transform2D Graphics::textPlacement(Point const& point) const
{
    Transform2D placement = state->transform;
    placement.translate(FixCoordToPoints(point.x), FixCoordToPoints(point.y));
    if (state->font && GetFontRotationAngle(state->font) != 0)
        placement.rotate(-rotationOf(state->font));
    return placement;
}

Point Graphics::drawTextAtPoint(std::string_view codes, std::u16string_view characters, Point const& point)
{
    if (!characters.empty() || !state->font)
        return drawUnicodeTextAtPoint(characters, point);
    return drawUnicodeTextAtPoint(FontEncoding::of(state->font).decodeText(codes), point);
}

Point Graphics::drawUnicodeTextAtPoint(std::u16string_view characters, Point const& point)
{
    const Point end = textAdvance(characters, point);
    if (!state->font || characters.empty())
        return end;
    if (GetFontShadow(state->font))
        drawTextShadow(characters, point);
    if (GetFontOutline(state->font))
        drawTextOutlines(characters, point, PathPaint::Stroke);
    else
        drawText_(characters, point);
    drawTextLines(point, end);
    return end;
}

void Graphics::drawText_(std::u16string_view characters, Point const& point)
{
    drawTextOutlines(characters, point, PathPaint::Fill);
}

// The current path stays as it is.
void Graphics::drawTextOutlines(std::u16string_view characters, Point const& point, PathPaint paint)
{
    MeasuredFont& font = MeasurementsOf(state->font);
    const FixCoord thickness = font.lineHeight() / 32;
    gsave();
    setTransform(textPlacement(point));
    setLineWidth(thickness);
    TextPen pen(state->font);
    ForEachCharacter(characters, [&](char32_t character, int) {
        const FixCoord x = pen.place(character);
        pen.leaveRoom(ExtraGlyphSpacing);
        const CharacterGlyph glyph = font.glyph(character);
        if (const CountedRef<GraphicsPath> outline = font.component(glyph.component).outline(glyph.code)) {
            GraphicsPath placed(this);
            placed.addPath(*outline->translated(x, 0));
            drawPath_(placed, paint);
        }
    });
    grestore();
}

bool Graphics::hasTextCharacters(Font const* font)
{
    const std::string_view encoding = FontCharacterEncodingName(font);
    return encoding != "MathGlyphs" && encoding != "PrivateShapes";
}

void Graphics::drawTextShadow(std::u16string_view characters, Point const& point)
{
    const FixCoord offset = std::max(GetFontSize(state->font) / 16, FixCoordsPerPoint / 2);
    gsave();
    setOpacity(state->opacity * 0.4);
    drawText_(characters, {point.x + offset, point.y + offset});
    grestore();
}

// Thin bars along the baseline, so that they turn and stretch with the text.
void Graphics::drawTextLines(Point const& start, Point const& end)
{
    Font* font = state->font;
    if (!GetFontUnderline(font) && !GetFontStrikeThrough(font))
        return;
    const FixCoord length = PointsToFixCoord(PointDistance(start, end));
    const FixCoord thickness = std::max(1, GetFontUnderlineThickness(font));
    gsave();
    setTransform(textPlacement(start));
    if (GetFontUnderline(font)) {
        const FixCoord top = GetFontUnderlineOffset(font);
        PaintRule(*this, {0, top, length, top + thickness});
    }
    if (GetFontStrikeThrough(font)) {
        const FixCoord top = -GetFontMetrics(font).xHeight / 2 - thickness / 2;
        PaintRule(*this, {0, top, length, top + thickness});
    }
    grestore();
}
