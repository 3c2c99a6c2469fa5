#include "Layout/Lines/LineRuns.h"

#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/TokenDisplay.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Lines/LongLine.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// Nothing keeps it apart from the token before.
bool isGlue(LineToken const& token)
{
    return token.info == NonBreakingSpaceLexicalClass || token.info == InvisibleNonBreakingLexicalClass;
}

bool isDivisible(LineToken const& token)
{
    return StripWrapperBoxes(&token.box)->is(BoxFlag::Leaf);
}

// The token in which a line may end; null for other boxes.
BasicBox const* characterToken(Box const& box)
{
    Box const* content = StripWrapperBoxes(&box);
    if (content->is(BoxTypeNumber::NumberBox))
        content = content->child(0);
    const bool isToken = content && content->is(BoxTypeNumber::BasicBox) && content->resolvedStyle &&
                         content->characterCount > 1 &&
                         GetCellStyleBool(content->resolvedStyle, StyleOption::LineBreakWithin);
    return isToken ? static_cast<BasicBox const*>(content) : nullptr;
}

bool isAsInBooks(Box const& box)
{
    return box.resolvedStyle && GetCellStyleBool(box.resolvedStyle, StyleOption::TraditionalFunctionNotation);
}

// Relations and sums, whose sign begins the next line in books, where it tells how the formula goes on.
bool leadsLine(LexicalClass const* info)
{
    constexpr int leastSpace = 4;
    return info->type() == InfixToken && info->leftSpace >= leastSpace;
}

class RunFinder final : private LongLineWalk
{
public:
    RunFinder(LineSettings const& settings, std::vector<Box const*>& wideFormulas, ReachedPlaces& reached)
        : LongLineWalk(Detail::Tokens, &reached), settings(settings), wideFormulas(wideFormulas)
    {}

    std::vector<LineRun> find(Box const& content, LineParagraph const& paragraph)
    {
        current.left = paragraph.left;
        current.depth = std::int16_t(paragraph.depth);
        walk(content, paragraph.start, paragraph.end);
        closeRun();
        runs.back().end = paragraph.end;
        return std::move(runs);
    }

private:
    void take(LineToken const& token) override
    {
        if (!tokens.empty() && mayBreakBefore(token)) {
            const int depth = std::min(tokens.back().depth, token.depth);
            closeRun();
            openRun(token.x, depth);
        }
        tokens.push_back(token);
        notePrevious(token);
        const FixCoord room = settings.width - settings.indents.of(token.depth);
        if (token.width > room && token.box.hasLinearForm() && token.box.has(BoxMark::BreaksLines))
            wideFormulas.push_back(&token.box);
    }
    void extend(int end) override
    {
        if (!tokens.empty())
            tokens.back().end = end;
    }

    bool mayBreakBefore(LineToken const& token) const
    {
        if (token.isTail)
            return false;
        if (token.isInText)
            return isBehindSpace && spaceBefore->breakAfter;
        if (isAsInBooks(token.box) && (leadsLine(previous) || leadsLine(token.info)))
            return !leadsLine(previous) && !isGlue(tokens.back());
        return previous->breakAfter && token.info->breakBefore;
    }
    // White space does not hide what stands before it.
    void notePrevious(LineToken const& token)
    {
        isBehindSpace = token.info->type() == WhitespaceToken;
        if (isBehindSpace)
            spaceBefore = token.info;
        if (token.isInText || token.info != WhitespaceLexicalClass)
            previous = token.info;
    }

    void openRun(FixCoord left, int depth)
    {
        current = {};
        current.left = current.right = left;
        current.depth = std::int16_t(depth);
    }
    void closeRun();
    void append(LineToken const& token);
    // For runs that are wider than a line.
    void divideRun();
    void divideToken(std::size_t index, BasicBox const& characters);
    void endLineBefore(LineToken const& token, int depth, bool isForced);
    // How much of the line is taken up when something ends there in the long line.
    FixCoord filledUpTo(FixCoord right) const
    {
        return settings.indents.of(current.depth) + right - current.left;
    }

    LineSettings const& settings;
    std::vector<Box const*>& wideFormulas;
    std::vector<LineRun> runs;
    LineRun current;
    std::vector<LineToken> tokens; // of the present run
    LexicalClass const* previous = LineStartLexicalClass;
    LexicalClass const* spaceBefore = nullptr;
    bool isBehindSpace = false;
};

void RunFinder::append(LineToken const& token)
{
    current.end = token.end;
    if (!token.box.is(BoxTypeNumber::BasicBox) || !token.box.has(BoxMark::HoldsLineBreak))
        current.right = token.x + token.width;
    current.ascent = std::max(current.ascent, token.ascent);
    current.descent = std::max(current.descent, token.descent);
    FixCoord marker;
    if (settings.alignmentCharacter && current.marker < 0 &&
        FindCharacterX(token.box, settings.alignmentCharacter, marker))
        current.marker = token.x + marker;
}

void RunFinder::closeRun()
{
    if (tokens.empty())
        return;
    LineToken const& last = tokens.back();
    if (filledUpTo(last.x + last.width) > settings.width) {
        divideRun();
    } else {
        current.right = current.left;
        for (LineToken const& token : tokens)
            append(token);
    }
    runs.push_back(current);
    tokens.clear();
}

void RunFinder::endLineBefore(LineToken const& token, int depth, bool isForced)
{
    current.endsLine = isForced;
    runs.push_back(current);
    openRun(token.x, depth + 1);
}

void RunFinder::divideRun()
{
    current.right = current.left;
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        LineToken const& token = tokens[i];
        LineToken const* const next = i + 1 < tokens.size() && (isGlue(tokens[i + 1]) || tokens[i + 1].isTail)
                                          ? &tokens[i + 1]
                                          : nullptr;
        const FixCoord end = next ? next->x + next->width : token.x + token.width;
        const bool isHeld = next || (i > 0 && isGlue(tokens[i - 1]));
        // A matrix that fits nowhere keeps its closing bracket.
        const bool closesWide =
            token.info->type() == ClosingToken && filledUpTo(current.right) > settings.width;
        const bool staysOnLine = isGlue(token) || token.isTail || filledUpTo(end) <= settings.width ||
                                 (isHeld && !isDivisible(token)) || closesWide;
        if (staysOnLine) {
            append(token);
            continue;
        }
        const int depth = i > 0 ? tokens[i - 1].depth : current.depth;
        const FixCoord indent = settings.indents.of(depth);
        const bool fitsOwnLine = indent + token.width < settings.width;
        BasicBox const* const characters = characterToken(token.box);
        if (i > 0 && !isHeld && current.right > current.left && fitsOwnLine)
            endLineBefore(token, depth, token.width > indent);
        if (filledUpTo(token.x + token.width) > settings.width && characters)
            divideToken(i, *characters);
        else
            append(token);
    }
}

void RunFinder::divideToken(std::size_t index, BasicBox const& characters)
{
    LineToken const& token = tokens[index];
    const TokenDisplay display(characters);
    const FixCoord mark = GetWidthOfCharacter(display.font(), ContinuationCharacter);
    const FixCoord least = mark + GetWidthOfCharacter(display.font(), 'i');
    const int depth = index > 0 ? tokens[index - 1].depth : current.depth;
    const FixCoord wanted = settings.width - settings.indents.of(depth + 1);
    const FixCoord otherLines = std::max(wanted, least);
    const FixCoord left = settings.width - filledUpTo(token.x);
    const FixCoord firstLine = wanted < least ? std::max(left, least) : left;
    const FixCoord nextWidth = index + 1 < tokens.size() ? tokens[index + 1].width : 0;
    const TokenPieces pieces =
        BreakToken(characters, firstLine, otherLines, std::max(otherLines - nextWidth, least), false);

    int start = 0;
    FixCoord x = token.x;
    for (const int end : pieces.ends) {
        const bool isLast = end == characters.characterCount;
        x = isLast ? token.x + token.width : x + display.extent(start, end).width();
        LineToken piece = token;
        piece.end = isLast ? token.end : token.position + end;
        append(piece);
        current.right = x;
        if (isLast)
            break;
        current.hyphen = mark;
        current.endsLine = true;
        runs.push_back(current);
        openRun(x, depth + 1);
        start = end;
    }
}

class LinearFormFinder final : private LongLineWalk
{
public:
    explicit LinearFormFinder(LineSettings const& settings) : LongLineWalk(Detail::Tokens), settings(settings)
    {}

    LinearForms find(Box const& content)
    {
        walk(content, 0, content.characterCount);
        return std::move(found);
    }

private:
    void take(LineToken const&) override {}
    void enter(LinearFormBox const& formula, int depth) override
    {
        found.areThere = true;
        if (formula.widthByItself() <= settings.width - settings.indents.of(depth))
            found.fitting.push_back(&formula);
    }

    LineSettings const& settings;
    LinearForms found;
};

}

LinearForms FindLinearForms(Box const& content, LineSettings const& settings)
{
    return LinearFormFinder(settings).find(content);
}

std::vector<LineRun> FindLineRuns(Box const& content, LineParagraph const& paragraph,
                                  LineSettings const& settings, std::vector<Box const*>& wideFormulas,
                                  ReachedPlaces& reached)
{
    return RunFinder(settings, wideFormulas, reached).find(content, paragraph);
}
