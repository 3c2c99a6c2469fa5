#include "Layout/BoxOrnaments.h"

#include "Boxes/CellServices.h"
#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/GFX.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <vector>

namespace {

constexpr FixCoord Margin = FixCoordsPerPoint;

// The part of the box on each of its lines, from top to bottom without gaps.
std::vector<NRect> piecesOf(Box const& box, int position, FixCoord x, FixCoord y, LineCursor line)
{
    const int end = position + box.nChars;
    if (line.holds(end))
        return {box.boundingRect(x, y)};
    std::vector<NRect> pieces = {{x, y + line.line().top, line.right(), y + line.line().bottom}};
    do {
        line.next(x, y);
        pieces.push_back({line.left(), pieces.back().bottom, std::min(line.right(), x + box.width),
                          y + line.line().bottom});
    } while (!line.holds(end));
    return pieces;
}

// As text over several lines is selected.
void highlight(NGraphics& graphics, std::vector<NRect> const& pieces, LineCursor const& line)
{
    NRect first = pieces.front();
    if (pieces.size() == 1) {
        InsetNRect(first, -Margin, -Margin);
        graphics.highlightRect(first);
        return;
    }
    const FixCoord left = line.leftEdge() - Margin;
    first.right = std::max(std::ranges::max_element(pieces, {}, &NRect::right)->right, line.rightEdge());
    InsetNRect(first, -Margin, -Margin);
    first.bottom = FloorToPoint(first.bottom);
    NRect last = pieces.back();
    last = {left, FloorToPoint(last.top), last.right + Margin, FloorToPoint(last.bottom + Margin)};
    if (pieces.size() == 2)
        last.top = first.bottom;
    else
        graphics.highlightRect({left, first.bottom, first.right, last.top});
    graphics.highlightRect(first);
    graphics.highlightRect(last);
}

void underline(NGraphics& graphics, std::vector<NRect> const& pieces, Box const& box, FixCoord baseline)
{
    const FixCoord thickness = GetNoteFontUnderlineThickness(box.cstyle->font);
    const FixCoord distance = box.descent + (4 * thickness + 1) / 2;
    for (NRect const& piece : pieces) {
        const FixCoord y = std::min(pieces.size() == 1 ? baseline + distance : piece.bottom, piece.bottom);
        GFXMoveTo(graphics, piece.left, y, false);
        GFXLineTo(graphics, piece.right, y, false);
    }
    graphics.drawPath(true, false);
}

// The style that frames a box.
sCellStyle* frameStyle(BoxAnnotation annotation)
{
    const auto option = [](CellStyleCommand command) {
        return StyleFromOptionCache(OptionValueRead(GetGlobalCellStyle(), command));
    };
    switch (annotation) {
    case BoxAnnotation::Breakpoint:
        return option(CellStyleCommand::DebuggerSettingsBreakpointStyle);
    case BoxAnnotation::EvaluatorPosition:
        return option(CellStyleCommand::DebuggerSettingsEvaluatorPositionHighlightStyle);
    case BoxAnnotation::StackPosition:
        return option(CellStyleCommand::DebuggerSettingsStackHighlightStyle);
    default:
        return option(CellStyleCommand::AutoStyleOptionsFormattingErrorStyle);
    }
}

// One outline around all pieces.
void outline(NGraphics& graphics, std::vector<NRect> const& pieces)
{
    std::vector<NPoint> left, right;
    for (NRect const& piece : pieces) {
        left.insert(left.end(), {{piece.left, piece.top}, {piece.left, piece.bottom}});
        right.insert(right.end(), {{piece.right, piece.top}, {piece.right, piece.bottom}});
    }
    right.insert(right.end(), left.rbegin(), left.rend());
    right.push_back(right.front());
    GFXPolyLine(graphics, right, false);
}

void drawAnnotation(NGraphics& graphics, std::vector<NRect> const& pieces, BoxAnnotation annotation,
                    AnnotationPart part)
{
    sCellStyle const* const style = frameStyle(annotation);
    const bool isFill = part == AnnotationPart::Fill;
    if (!style || (isFill && !style->font->background.isColor()))
        return;
    graphics.gsave();
    GFXPenNormal(graphics);
    graphics.setAntialiasing(false);
    if (annotation == BoxAnnotation::EvaluatorPosition)
        graphics.setLineWidth(2 * FixCoordsPerPoint);
    if (isFill) {
        graphics.setColor(style->font->background);
        for (NRect const& piece : pieces)
            graphics.paintRect(piece);
    } else {
        graphics.setForeground(style->font->color);
        pieces.size() == 1 ? graphics.frameRect(pieces.front()) : outline(graphics, pieces);
    }
    graphics.grestore();
}

// Graphics are framed within their own area.
void keepInside(NGraphics& graphics, NRect& rect)
{
    const NRect margins = graphics.pixelAlignQuery();
    rect = {rect.left + margins.left, rect.top + margins.top, rect.right - margins.right,
            rect.bottom - margins.bottom};
}

void fillBackground(Box const& box, std::vector<NRect> const& pieces, DrawData const& data)
{
    const TypedColor own = box.is(BoxFlag::OwnBackground) ? box.backgroundOption() : TypedColor();
    for (NRect const& piece : pieces)
        FillBackgroundRect(data.graphics, data.place, piece,
                           own.isColor() ? own : box.cstyle->font->background);
}

bool showsContents(Box const& box)
{
    return box.cstyle && GetCellStyleBool(box.cstyle, CellStyleCommand::ShowContents);
}

}

void DrawBoxOrnamentation(Box const& box, int position, FixCoord x, FixCoord y, BoxOrnament ornament,
                          DrawData& data)
{
    if (!showsContents(box))
        return;
    const std::vector<NRect> pieces = piecesOf(box, position, x, y, data.line);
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
                       AnnotationPart part, DrawData& data)
{
    const bool isShown =
        annotation != BoxAnnotation::FormattingError ||
        (box.cstyle &&
         GetCellStyleBool(box.cstyle, CellStyleCommand::AutoStyleOptionsHighlightFormattingErrors));
    if (!showsContents(box) || !isShown)
        return;
    std::vector<NRect> pieces = piecesOf(box, position, x, y, data.line);
    if (box.isGraphicsRoot())
        keepInside(data.graphics, pieces.front());
    drawAnnotation(data.graphics, pieces, annotation, part);
}
