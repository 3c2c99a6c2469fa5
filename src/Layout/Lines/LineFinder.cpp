#include "Layout/Lines/LineFinder.h"

#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Syntax/Parse.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Lines/LongLine.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Unicode AlignmentMarker = 0xF760;
constexpr double AlignedByMarker = 2;

bool isLineBreak(LineToken const& token)
{
    return !token.isTail && token.box.is(BoxTypeNumber::BasicBox) && token.box.has(BoxMark::HoldsLineBreak);
}

bool isIndenting(Box const& lineBreak)
{
    return lineBreak.characters().ends_with(IndentingNewlineCharacter);
}

// Of a line without any characters yet, behind a line break that ends the content.
int depthBehindLast(Box const& lineBreak)
{
    if (!isIndenting(lineBreak))
        return 0;
    Box const* last = &lineBreak;
    while (last->parent && !last->parent->is(BoxFlag::Row) && !last->parent->is(BoxTypeNumber::LineWrapBox))
        last = last->parent;
    Box const* const row = last->parent;
    Box const* const before = row ? row->child(row->childIndex(last) - 1) : nullptr;
    const int level = lineBreak.getLexicalClass() == InvisibleNewlineLexicalClass ? 1 : 0;
    return before ? TrailingIndent(before, level) : 0;
}

class ParagraphFinder final : private LongLineWalk
{
public:
    explicit ParagraphFinder(LineSettings const& settings)
        : LongLineWalk(Detail::LineBreaks), settings(settings)
    {}

    std::vector<LineParagraph> find(Box const& content)
    {
        walk(content, 0, content.characterCount);
        if (paragraphs.empty() || lineBreak)
            openParagraph(content.width, lineBreak ? depthBehindLast(*lineBreak) : 0);
        paragraphs.back().end = content.characterCount;
        paragraphs.back().nextLeft = content.width;
        return std::move(paragraphs);
    }

private:
    void take(LineToken const& token) override
    {
        if (paragraphs.empty() || lineBreak)
            openParagraph(paragraphs.empty() ? 0 : token.x,
                          paragraphs.empty() ? 0 : depthBehind(*lineBreak, token));
        LineParagraph& paragraph = paragraphs.back();
        if (closesBracket && token.info->type() != WhitespaceToken) {
            // The bracket that ends a list stands as far left as the line that began it.
            if (token.info->type() == ClosingToken && paragraph.depth > 0)
                --paragraph.depth;
            closesBracket = false;
        }
        paragraph.end = token.end;
        paragraph.ascent = std::max(paragraph.ascent, token.ascent);
        paragraph.descent = std::max(paragraph.descent, token.descent);
        paragraph.isNew = paragraph.isNew || token.box.has(BoxMark::IsNew);
        paragraph.nesting = paragraph.nesting * 31 + std::uint32_t(token.depth);
        if (isLineBreak(token)) {
            paragraph.endsInLineBreak = true;
            lineBreak = &token.box;
            lineBreakDepth = token.depth;
            return;
        }
        paragraph.right = token.x + token.width;
        FixCoord marker;
        if (settings.alignmentCharacter && paragraph.marker < 0 &&
            FindCharacterX(token.box, settings.alignmentCharacter, marker))
            paragraph.marker = token.x + marker;
    }
    void extend(int end) override
    {
        if (!paragraphs.empty() && !lineBreak)
            paragraphs.back().end = end;
    }

    int depthBehind(Box const& before, LineToken const& token)
    {
        closesBracket = isIndenting(before);
        return closesBracket ? std::min(lineBreakDepth, token.depth) : 0;
    }

    void openParagraph(FixCoord left, int depth)
    {
        const int start = paragraphs.empty() ? 0 : paragraphs.back().end;
        if (!paragraphs.empty())
            paragraphs.back().nextLeft = left;
        paragraphs.push_back(
            {.start = start, .end = start, .left = left, .right = left, .nextLeft = left, .depth = depth});
        lineBreak = nullptr;
    }

    LineSettings const& settings;
    std::vector<LineParagraph> paragraphs;
    Box const* lineBreak = nullptr; // that ended the last of them
    int lineBreakDepth = 0;
    bool closesBracket = false; // when the next token is one
};

// The lines of a paragraph that were found before.
class KnownParagraphs
{
public:
    explicit KnownParagraphs(KnownLines const& known) : known(known)
    {
        int position = 0;
        bool isFirst = true;
        for (std::size_t i = 0; i < known.lines.size(); ++i) {
            if (isFirst)
                starts.push_back({int(i), position});
            position += known.lines[i].characterCount;
            isFirst = known.lines[i].endsInLineBreak;
        }
        starts.push_back({int(known.lines.size()), position});
    }

    // Empty when there are none. `charactersAfter` is the number behind the start of the paragraph.
    std::span<BrokenLine const> linesOf(LineParagraph const& paragraph, int charactersAfter) const
    {
        if (paragraph.isNew || known.lines.empty())
            return {};
        int start;
        if (paragraph.end <= known.charactersBefore)
            start = paragraph.start;
        else if (charactersAfter <= known.charactersBehind)
            start = starts.back().position - charactersAfter;
        else
            return {};
        const auto found = std::ranges::lower_bound(starts, start, {}, &Start::position);
        if (found == starts.end() || found + 1 >= starts.end() || found->position != start ||
            (found + 1)->position - start != paragraph.end - paragraph.start)
            return {};
        BrokenLine const& first = known.lines[std::size_t(found->line)];
        return first.depth == paragraph.depth && first.nesting == paragraph.nesting
                   ? known.lines.subspan(std::size_t(found->line),
                                         std::size_t((found + 1)->line - found->line))
                   : std::span<BrokenLine const>();
    }

private:
    struct Start
    {
        int line, position;
    };

    KnownLines const& known;
    std::vector<Start> starts;
};

class LineFinder
{
public:
    LineFinder(Box const& content, LineSettings const& settings) : content(content), settings(settings) {}

    FoundLines find(KnownLines const& known)
    {
        const std::vector<LineParagraph> paragraphs = ParagraphFinder(settings).find(content);
        const KnownParagraphs old(known);
        for (LineParagraph const& paragraph : paragraphs) {
            const std::span<BrokenLine const> lines =
                old.linesOf(paragraph, content.characterCount - paragraph.start);
            const std::size_t first = found.size();
            if (!lines.empty())
                keepLines(lines, paragraph);
            else if (fitsOneLine(paragraph))
                addLine(paragraph);
            else
                breakIntoLines(paragraph);
            found[first].nesting = paragraph.nesting;
        }
        return {std::move(found), std::move(wideFormulas)};
    }

private:
    bool fitsOneLine(LineParagraph const& paragraph) const
    {
        const double room = settings.width * settings.weights.filling;
        return !settings.breaksWithin ||
               settings.indents.of(paragraph.depth) + paragraph.right - paragraph.left <= room;
    }

    // Aligning moved them, and the space behind the last one depends on what follows.
    void keepLines(std::span<BrokenLine const> lines, LineParagraph const& paragraph)
    {
        FixCoord rest = paragraph.nextLeft - paragraph.left;
        for (BrokenLine line : lines) {
            const FixCoord indent = settings.indents.of(line.depth);
            line.right += indent - line.left;
            line.left = indent;
            rest -= line.width;
            found.push_back(line);
        }
        found.back().width += rest;
    }

    void addLine(LineParagraph const& paragraph)
    {
        add({.end = paragraph.end,
             .left = paragraph.left,
             .right = paragraph.right,
             .ascent = paragraph.ascent,
             .descent = paragraph.descent,
             .marker = paragraph.marker,
             .depth = std::int16_t(paragraph.depth)},
            paragraph.start, paragraph.nextLeft);
        found.back().endsInLineBreak = paragraph.endsInLineBreak;
    }

    void breakIntoLines(LineParagraph const& paragraph)
    {
        const std::vector<LineRun> runs = FindLineRuns(content, paragraph, settings, wideFormulas, reached);
        const std::vector<int> ends =
            ChooseLineBreaks(runs, settings.width, settings.indents, settings.weights);
        int start = paragraph.start;
        std::size_t first = 0;
        for (const int end : ends) {
            LineRun line = runs[first];
            for (++first; int(first) < end; ++first)
                joinRun(line, runs[first]);
            add(line, start, first < runs.size() ? runs[first].left : paragraph.nextLeft);
            start = line.end;
        }
        found.back().endsInLineBreak = paragraph.endsInLineBreak;
    }

    static void joinRun(LineRun& line, LineRun const& next)
    {
        line.end = next.end;
        line.right = next.right;
        line.hyphen = next.hyphen;
        line.ascent = std::max(line.ascent, next.ascent);
        line.descent = std::max(line.descent, next.descent);
        if (line.marker < 0)
            line.marker = next.marker;
    }

    void add(LineRun const& run, int start, FixCoord nextLeft)
    {
        const FixCoord indent = settings.indents.of(run.depth);
        found.push_back({.characterCount = run.end - start,
                         .width = nextLeft - run.left,
                         .left = indent,
                         .right = indent + run.right + run.hyphen - run.left,
                         .top = -std::max(run.ascent, settings.ascent),
                         .bottom = std::max(run.descent, settings.descent),
                         .alignmentX = run.marker < 0 ? 0 : indent + run.marker - run.left,
                         .depth = run.depth});
    }

    Box const& content;
    LineSettings const& settings;
    std::vector<BrokenLine> found;
    std::vector<Box const*> wideFormulas;
    ReachedPlaces reached;
};

BreakWeights breakWeights(CellStyle const* style)
{
    BreakWeights weights;
    double* const values[] = {&weights.filling, &weights.misfit, &weights.nesting, &weights.accumulation,
                              &weights.lineCount};
    ExprObject const* const list = GetCellStyleExpr(style, StyleOption::LinebreakAdjustments);
    for (int i = 0; i < std::min(list->length(), 5); ++i) {
        bool isKnown = false;
        const double value = list->partReal(i + 1, &isKnown);
        if (isKnown && std::isfinite(value))
            *values[i] = value;
    }
    if (weights.filling <= 0)
        weights.filling = BreakWeights().filling;
    return weights;
}

LineIndents lineIndents(CellStyle const* style, FixCoord width)
{
    LineIndents indents;
    const double ems = GetCellStyleDouble(style, StyleOption::LineIndent);
    const double largest = GetCellStyleDouble(style, StyleOption::IndentMaxFraction) * width;
    indents.unit =
        FixCoord(std::clamp(std::round(GetWidthOfCharacter(style->font, 'm') * ems), 0.0, double(width)));
    indents.largest = FixCoord(std::clamp(std::round(largest), 0.0, double(width)));
    if (indents.unit > 0)
        indents.largest -= indents.largest % indents.unit;
    return indents;
}

}

LineSettings LineSettingsOf(Box const& content, CellStyle const* style, FixCoord width)
{
    Box const* const text = StripWrapperBoxes(&content);
    CellStyle const* const textStyle =
        text->resolvedStyle && !text->is(BoxTypeNumber::LineWrapBox) ? text->resolvedStyle : style;
    Font* const font = style->font;
    const FixCoord least = GetWidthOfCharacter(font, ContinuationCharacter) + GetWidthOfCharacter(font, 'i');
    LineSettings settings;
    settings.width = std::max(width, least);
    settings.weights = breakWeights(style);
    settings.indents = lineIndents(textStyle, settings.width);
    settings.breaksWithin = GetCellStyleBool(style, StyleOption::LineBreakWithin);
    if (GetCellStyleDouble(style, StyleOption::TextAlignment) == AlignedByMarker)
        settings.alignmentCharacter = AlignmentMarker;
    settings.ascent = GetFontAscent(font);
    settings.descent = GetFontDescent(font);
    return settings;
}

FoundLines FindLines(Box const& content, LineSettings const& settings, KnownLines const& known)
{
    return LineFinder(content, settings).find(known);
}
