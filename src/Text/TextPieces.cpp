#include "Text/TextPieces.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Text/Hyphenation.h"
#include "Text/NestedObjects.h"
#include "Text/StyledText.h"
#include "Text/TabStops.h"
#include "Text/TextCharacters.h"
#include "Text/TextFont.h"

#include <algorithm>

namespace {

FixCoord hyphenWidth(StyledText const& text, TextLine const& line)
{
    return line.endsInHyphen() ? GetHyphenWidth(text.runs().at(line.contentEnd() - 1).style) : 0;
}

FixCoord roomOfLine(StyledText const& text, TextLine const& line)
{
    TextSettings const& settings = text.settings();
    const bool isOwnRoom = settings.alignmentWidth > 0 && settings.alignment != -1;
    return isOwnRoom ? settings.alignmentWidth - line.indent : line.available;
}

FixCoord freeWidth(StyledText const& text, TextLine const& line)
{
    const FixCoord room = roomOfLine(text, line);
    return room >= UnboundedWidth / 2 ? 0 : std::max(room - line.width - hyphenWidth(text, line), 0);
}

// A paragraph's last line stays as it is, and one with tabs, which would leave its stops.
bool isJustified(StyledText const& text, TextLine const& line)
{
    return text.settings().justification > 0 && !line.endsHard() && !line.hasTab;
}

// None is behind the last character.
int gapsBetween(StyledText const& text, int start, int contentEnd)
{
    return CountGaps(text.text(start, std::max(contentEnd - 1, start)));
}

// At a formula a line rather ends short than with wide gaps.
double mostStretch(StyledText const& text, TextLine const& line)
{
    return line.isAboveObject || line.endsInObject() || text.runs().at(line.end()).object ? GoodStretch
                                                                                          : MostStretch;
}

// What goes between the words of a line. None where the gaps would be too wide.
FixCoord stretchOf(StyledText const& text, TextLine const& line)
{
    if (line.shrink > 0)
        return -line.shrink;
    if (!isJustified(text, line))
        return 0;
    const FixCoord total = FixCoord(text.settings().justification * freeWidth(text, line));
    const FixCoord most = StretchOfGaps(text, line.start, line.contentEnd(), mostStretch(text, line));
    return total <= most ? total : 0;
}

// Deals it out over the gaps.
class LineStretch
{
public:
    LineStretch(StyledText const& text, TextLine const& line)
        : total(stretchOf(text, line)), lastGapEnd(line.contentEnd())
    {
        if (total == 0)
            return;
        lastGapEnd -= CountGaps(text.text(line.contentEnd() - 1, line.contentEnd()));
        gaps = gapsBetween(text, line.start, line.contentEnd());
        isWhole = FontUsesIntegerLineHeights(text.runs().at(line.start).style->font);
    }

    // No gap is behind it.
    int end() const { return lastGapEnd; }

    FixCoord take(std::u16string_view characters)
    {
        if (total == 0)
            return 0;
        taken += CountGaps(characters);
        const FixCoord before = given;
        given = FixCoord(std::int64_t(total) * std::min(taken, gaps) / gaps);
        if (isWhole)
            given = RoundToPoint(given);
        return given - before;
    }

private:
    FixCoord const total;
    int lastGapEnd;
    FixCoord given = 0;
    int gaps = 0, taken = 0;
    bool isWhole = false;
};

class PieceWalk
{
public:
    PieceWalk(StyledText const& text, TextLine const& line, bool hasTrailing)
        : text(text), line(line), end(hasTrailing ? line.end() : line.contentEnd()), stretch(text, line),
          left(LineLeft(text, line)), x(left + line.rest.width)
    {}

    std::vector<TextPiece> pieces()
    {
        FormatRuns const& runs = text.runs();
        for (int i = runs.indexAt(line.start), at = line.start; at < end; ++i)
            while (at < std::min(runs.endOf(i), end))
                at = take(runs[i], at, std::min(runs.endOf(i), end));
        return std::move(found);
    }

private:
    TextPiece::Kind kindAt(TextRun const& run, int at) const
    {
        if (run.object)
            return TextPiece::Kind::Object;
        switch (text.roleAt(at)) {
        case CharacterRole::Glyph:
            return TextPiece::Kind::Glyphs;
        case CharacterRole::Tab:
            return TextPiece::Kind::Tab;
        default:
            return TextPiece::Kind::Invisible;
        }
    }

    int take(TextRun const& run, int at, int runEnd)
    {
        TextPiece piece;
        piece.run = &run;
        piece.start = at;
        piece.kind = kindAt(run, at);
        // The content and what hangs over are apart, and the last character where it would get room behind
        // it.
        const int limit = at < stretch.end()       ? std::min(runEnd, stretch.end())
                          : at < line.contentEnd() ? std::min(runEnd, line.contentEnd())
                                                   : runEnd;
        piece.end = at + 1;
        if (piece.kind == TextPiece::Kind::Glyphs)
            while (piece.end < limit && kindAt(run, piece.end) == TextPiece::Kind::Glyphs)
                ++piece.end;
        piece.x = x;
        measure(piece);
        x += piece.width;
        found.push_back(piece);
        return piece.end;
    }

    void measure(TextPiece& piece)
    {
        if (piece.kind == TextPiece::Kind::Object)
            piece.width = line.endsInObject() && piece.end == line.contentEnd()
                              ? line.objectBreak.before.width
                              : MeasureObject({text, *piece.run}).width;
        if (piece.kind == TextPiece::Kind::Tab)
            piece.width =
                std::min(TabWidth(text, *piece.run, x - left), std::max(line.available - (x - left), 0));
        if (piece.kind != TextPiece::Kind::Glyphs)
            return;
        const std::u16string_view characters = text.text(piece.start, piece.end);
        piece.width = GetWidthOfString(TextFont(piece.run->style), characters);
        if (piece.start >= line.contentEnd())
            return;
        piece.extra = stretch.take(characters);
        piece.width += piece.extra;
    }

    StyledText const& text;
    TextLine const& line;
    int const end;
    LineStretch stretch;
    FixCoord const left;
    FixCoord x;
    std::vector<TextPiece> found;
};

}

FixCoord StretchOfGaps(StyledText const& text, int start, int contentEnd, double each)
{
    Font const* const font = text.runs().at(start).style->font;
    const double size = GetFontSize(font) * GetFontMagnificationRatio(font);
    return FixCoord(gapsBetween(text, start, contentEnd) * each * size);
}

FixCoord LineLeft(StyledText const& text, TextLine const& line)
{
    TextSettings const& settings = text.settings();
    const FixCoord rest = freeWidth(text, line) - std::max(stretchOf(text, line), 0);
    const FixCoord shift = FixCoord((settings.alignment + 1) / 2 * rest);
    const bool isWhole = FontUsesIntegerLineHeights(text.runs().at(line.start).style->font);
    return isWhole ? RoundToPoint(line.indent + shift) : line.indent + shift;
}

std::vector<TextPiece> PiecesOfLine(StyledText const& text, TextLine const& line, bool hasTrailing)
{
    return PieceWalk(text, line, hasTrailing).pieces();
}

std::vector<FixCoord> PlacesInLine(StyledText const& text, TextLine const& line)
{
    std::vector<FixCoord> places(std::size_t(line.length) + 1, LineLeft(text, line) + line.rest.width);
    const FixCoord edge = line.indent + line.available;
    for (TextPiece const& piece : PiecesOfLine(text, line, true)) {
        const std::span<FixCoord> own(places.data() + (piece.start - line.start),
                                      std::size_t(piece.end - piece.start) + 1);
        std::ranges::fill(own, 0);
        if (piece.kind == TextPiece::Kind::Glyphs)
            MeasureTextRun(TextFont(piece.run->style), text.text(piece.start, piece.end), piece.extra, own);
        for (FixCoord& place : own)
            place += piece.x;
        own.back() = piece.x + piece.width;
        // A caret among blanks that hang over stays in sight.
        if (piece.start >= line.contentEnd())
            for (FixCoord& place : own)
                place = std::min(place, std::max(edge, places[std::size_t(line.contentEnd() - line.start)]));
    }
    return places;
}
