// Drawing a text, line by line and piece by piece.
#include "Drawing/Fonts/TextDrawing.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Hyphenation.h"
#include "Text/NestedObjects.h"
#include "Text/StyledText.h"
#include "Text/TabStops.h"
#include "Text/TextFont.h"
#include "Text/TextPieces.h"

#include <algorithm>

namespace {

class LineDrawing
{
public:
    // The extra space between two lines belongs half to each.
    LineDrawing(Graphics& graphics, StyledText const& text, TextLine const& line, FixCoord extraBelow,
                Point origin)
        : graphics(graphics), text(text), line(line), left(origin.x), baseline(origin.y + line.baseline()),
          above(line.ascent + line.extra - line.extra / 2), below(line.descent + extraBelow / 2)
    {}

    void draw()
    {
        for (TextPiece const& piece : PiecesOfLine(text, line)) {
            if (piece.kind == TextPiece::Kind::Tab)
                widenLeader(piece);
            else
                drawLeader();
            drawPiece(piece);
            end = piece.x + piece.width;
        }
        drawLeader();
        if (line.endsInHyphen())
            drawHyphen();
    }

    // An object that goes on in the next line is drawn as a whole.
    void drawLastPiece() const { drawPiece(PiecesOfLine(text, line).back()); }

private:
    bool hasOwnBackground(TextRun const& run) const
    {
        TypedColor background;
        return GetFontTypedBackground(run.style->font, background) && background.isColor() &&
               !(background == text.settings().background);
    }

    void drawPiece(TextPiece const& piece) const
    {
        TextRun const& run = *piece.run;
        if (!GetCellStyleBool(run.style, StyleOption::ShowContents))
            return;
        const bool fillsBackground = hasOwnBackground(run);
        if (piece.kind == TextPiece::Kind::Object)
            DrawObject(graphics, {text, run}, {left + piece.x, baseline}, fillsBackground, above, below);
        else if (piece.kind == TextPiece::Kind::Glyphs)
            drawCharacters(run.style, left + piece.x, text.text(piece.start, piece.end), piece.extra,
                           fillsBackground);
    }

    // On a baseline of its own where it is raised or lowered.
    void drawCharacters(CellStyle const* style, FixCoord x, std::u16string_view characters, FixCoord extra,
                        bool fillsBackground) const
    {
        const FixCoord shift = GetFontVerticalShift(style->font);
        DrawTextRun(graphics, x, baseline + shift, TextFont(style), above + shift, below - shift, characters,
                    extra, fillsBackground);
    }

    // Tabs side by side have one leader.
    void widenLeader(TextPiece const& tab)
    {
        if (!HasTabLeader(tab.run->style))
            return drawLeader();
        if (!leaderStyle)
            leaderStart = tab.x;
        leaderStyle = tab.run->style;
    }

    void drawLeader()
    {
        if (leaderStyle)
            DrawTabLeader(graphics, leaderStyle, left + leaderStart, end - leaderStart, baseline);
        leaderStyle = nullptr;
    }

    void drawHyphen() const
    {
        TextRun const& run = text.runs().at(line.contentEnd() - 1);
        drawCharacters(run.style, left + end, GetHyphen(run.style), 0, hasOwnBackground(run));
    }

    Graphics& graphics;
    StyledText const& text;
    TextLine const& line;
    FixCoord const left, baseline, above, below;
    FixCoord end = 0;
    CellStyle const* leaderStyle = nullptr;
    FixCoord leaderStart = 0;
};

}

void StyledText::draw(Graphics& graphics, Point origin, Rect const& visible) const
{
    const std::span<TextLine const> all = lines();
    auto line = std::ranges::upper_bound(all, visible.top - origin.y, {}, &TextLine::bottom);
    const auto drawingOf = [&](auto each) {
        return LineDrawing(graphics, *this, *each, std::next(each) == all.end() ? 0 : std::next(each)->extra,
                           origin);
    };
    if (line != all.end() && line->beginsInObject())
        drawingOf(std::prev(line)).drawLastPiece();
    for (; line != all.end() && origin.y + line->top < visible.bottom; ++line)
        drawingOf(line).draw();
}
