#include "Layout/BoxOrnaments.h"

#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <vector>

namespace {

constexpr FixCoord Margin = FixCoordsPerPoint;

// The part of the box on each of its lines, from top to bottom without gaps.
std::vector<Rect> piecesOf(Box const& box, int position, FixCoord x, FixCoord y, LineCursor line)
{
    const int end = position + box.characterCount;
    if (line.holds(end))
        return {box.boundingRect(x, y)};
    std::vector<Rect> pieces = {{x, y + line.line().top, line.right(), y + line.line().bottom}};
    do {
        line.next(x, y);
        pieces.push_back({line.left(), pieces.back().bottom, std::min(line.right(), x + box.width),
                          y + line.line().bottom});
    } while (!line.holds(end));
    return pieces;
}

// As text over several lines is selected.
void highlight(Graphics& graphics, std::vector<Rect> const& pieces, LineCursor const& line)
{
    Rect first = pieces.front();
    if (pieces.size() == 1) {
        InsetRect(first, -Margin, -Margin);
        graphics.highlightRect(first);
        return;
    }
    const FixCoord left = line.leftEdge() - Margin;
    first.right = std::max(std::ranges::max_element(pieces, {}, &Rect::right)->right, line.rightEdge());
    InsetRect(first, -Margin, -Margin);
    first.bottom = FloorToPoint(first.bottom);
    Rect last = pieces.back();
    last = {left, FloorToPoint(last.top), last.right + Margin, FloorToPoint(last.bottom + Margin)};
    if (pieces.size() == 2)
        last.top = first.bottom;
    else
        graphics.highlightRect({left, first.bottom, first.right, last.top});
    graphics.highlightRect(first);
    graphics.highlightRect(last);
}

void underline(Graphics& graphics, std::vector<Rect> const& pieces, Box const& box, FixCoord baseline)
{
    const FixCoord thickness = GetFontUnderlineThickness(box.resolvedStyle->font);
    const FixCoord distance = box.descent + (4 * thickness + 1) / 2;
    for (Rect const& piece : pieces) {
        const FixCoord y = std::min(pieces.size() == 1 ? baseline + distance : piece.bottom, piece.bottom);
        graphics.moveTo(piece.left, y);
        graphics.lineTo(piece.right, y);
    }
    graphics.drawPath(PathPaint::Stroke);
}

// The style that frames a box.
CellStyle* frameStyle(BoxAnnotation annotation)
{
    const auto option = [](StyleOption command) {
        return StyleFromOptionValue(CellStyleOptionValue(GetGlobalCellStyle(), command));
    };
    switch (annotation) {
    case BoxAnnotation::Breakpoint:
        return option(StyleOption::DebuggerSettingsBreakpointStyle);
    case BoxAnnotation::EvaluatorPosition:
        return option(StyleOption::DebuggerSettingsEvaluatorPositionHighlightStyle);
    case BoxAnnotation::StackPosition:
        return option(StyleOption::DebuggerSettingsStackHighlightStyle);
    default:
        return option(StyleOption::AutoStyleOptionsFormattingErrorStyle);
    }
}

// One outline around all pieces.
void outline(Graphics& graphics, std::vector<Rect> const& pieces)
{
    std::vector<Point> left, right;
    for (Rect const& piece : pieces) {
        left.insert(left.end(), {{piece.left, piece.top}, {piece.left, piece.bottom}});
        right.insert(right.end(), {{piece.right, piece.top}, {piece.right, piece.bottom}});
    }
    right.insert(right.end(), left.rbegin(), left.rend());
    right.push_back(right.front());
    graphics.polyLine(right);
}

void drawAnnotation(Graphics& graphics, std::vector<Rect> const& pieces, BoxAnnotation annotation,
                    AnnotationPart part)
{
    CellStyle const* const style = frameStyle(annotation);
    const bool isFill = part == AnnotationPart::Fill;
    if (!style || (isFill && !style->font->background.isColor()))
        return;
    graphics.gsave();
    ResetPen(graphics);
    graphics.setAntialiasing(false);
    if (annotation == BoxAnnotation::EvaluatorPosition)
        graphics.setLineWidth(2 * FixCoordsPerPoint);
    if (isFill) {
        graphics.setColor(style->font->background);
        for (Rect const& piece : pieces)
            graphics.paintRect(piece);
    } else {
        graphics.setForeground(style->font->color);
        if (pieces.size() == 1)
            graphics.frameRect(pieces.front());
        else
            outline(graphics, pieces);
    }
    graphics.grestore();
}

// Graphics are framed within their own area.
void keepInside(Graphics& graphics, Rect& rect)
{
    const Rect margins = graphics.frameInsets();
    rect = {rect.left + margins.left, rect.top + margins.top, rect.right - margins.right,
            rect.bottom - margins.bottom};
}

void fillBackground(Box const& box, std::vector<Rect> const& pieces, DrawingWalk const& data)
{
    const TypedColor own = box.is(BoxFlag::OwnBackground) ? box.backgroundOption() : TypedColor();
    for (Rect const& piece : pieces)
        FillBackgroundRect(data.graphics, data.place, piece,
                           own.isColor() ? own : box.resolvedStyle->font->background);
}

bool showsContents(Box const& box)
{
    return box.resolvedStyle && GetCellStyleBool(box.resolvedStyle, StyleOption::ShowContents);
}

}

void DrawBoxOrnament(Box const& box, int position, FixCoord x, FixCoord y, BoxOrnament ornament,
                     DrawingWalk& data)
{
    if (!showsContents(box))
        return;
    const std::vector<Rect> pieces = piecesOf(box, position, x, y, data.line);
    switch (ornament) {
    case BoxOrnament::Background:
    case BoxOrnament::LeafBackground:
        return fillBackground(box, pieces, data);
    case BoxOrnament::Highlight:
        return highlight(data.graphics, pieces, data.line);
    case BoxOrnament::Underline:
        return underline(data.graphics, pieces, box, y);
    }
}

void DrawBoxAnnotation(Box const& box, int position, FixCoord x, FixCoord y, BoxAnnotation annotation,
                       AnnotationPart part, DrawingWalk& data)
{
    const bool isShown =
        annotation != BoxAnnotation::FormattingError ||
        (box.resolvedStyle &&
         GetCellStyleBool(box.resolvedStyle, StyleOption::AutoStyleOptionsHighlightFormattingErrors));
    if (!showsContents(box) || !isShown)
        return;
    std::vector<Rect> pieces = piecesOf(box, position, x, y, data.line);
    if (box.isGraphicsRoot())
        keepInside(data.graphics, pieces.front());
    drawAnnotation(data.graphics, pieces, annotation, part);
}
