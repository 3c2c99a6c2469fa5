#include "Cells/Styled/SentenceBreaks.h"

#include "Boxes/BoxDataBox.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Lines/LongLine.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"

#include <algorithm>

namespace {

// They have the widest space around them.
bool isRelation(LexicalClass const* info)
{
    constexpr int space = 5;
    return info->type() == InfixToken && info->leftSpace >= space;
}

// Plus, minus and the like. What stands behind a bar or a colon, as in f : A → B, stays there.
bool isSign(LexicalClass const* info)
{
    constexpr int space = 4;
    return info->type() == InfixToken && info->leftSpace == space &&
           info->precedence > AlternativesLexicalClass->precedence;
}

// Divides the formula wherever a line may end.
class BreakFinder final : private LongLineWalk
{
public:
    explicit BreakFinder(BoxDataBox const& formula) : LongLineWalk(Detail::Tokens)
    {
        Font* const font = formula.resolvedStyle->font;
        hasWholePoints = font->hasIntegerLineHeights;
        letters = {0, GetFontAscent(font), GetFontDescent(font)};
        Box const& content = *formula.content();
        walk(content, 0, content.characterCount);
    }

    std::vector<ObjectBreak> find() const
    {
        std::vector<ObjectBreak> breaks;
        for (std::size_t i = 1; i < pieces.size(); ++i)
            breaks.push_back({pieces[i].start, extent(0, i), extent(i, pieces.size()), pieces[i].isWelcome});
        return breaks;
    }

private:
    struct Piece
    {
        int start;
        bool isWelcome; // to begin a line
        FixCoord left, right;
        FixCoord ascent, descent;
    };

    void take(LineToken const& token) override
    {
        const bool isBlank = token.info->type() == WhitespaceToken;
        if (pieces.empty() || (sign && !isBlank)) {
            pieces.push_back(
                {token.start, sign && isRelation(sign), token.x, token.x, letters.ascent, letters.descent});
            sign = nullptr;
        }
        if (isBlank)
            return;
        Piece& piece = pieces.back();
        piece.right = token.x + token.width;
        piece.ascent = std::max(piece.ascent, token.ascent);
        piece.descent = std::max(piece.descent, token.descent);
        notice(token);
    }

    // What stands between two brackets is deeper than they are.
    void notice(LineToken const& token)
    {
        const LexicalType type = token.info->type();
        if (bracketDepth < 0 && (token.info->opens() || type == MatchfixToken))
            bracketDepth = token.depth;
        else if (bracketDepth == token.depth && (type == ClosingToken || type == MatchfixToken))
            bracketDepth = -1;
        else if (bracketDepth < 0 && !token.isInText && (isRelation(token.info) || isSign(token.info)))
            sign = token.info;
    }

    ObjectPart extent(std::size_t first, std::size_t end) const
    {
        ObjectPart part = {pieces[end - 1].right - pieces[first].left, 0, 0};
        for (std::size_t i = first; i < end; ++i) {
            part.ascent = std::max(part.ascent, pieces[i].ascent);
            part.descent = std::max(part.descent, pieces[i].descent);
        }
        if (hasWholePoints) {
            part.ascent = CeilToPoint(part.ascent);
            part.descent = CeilToPoint(part.descent);
        }
        return part;
    }

    ObjectPart letters; // that every line has room for
    bool hasWholePoints;
    std::vector<Piece> pieces;
    LexicalClass const* sign = nullptr; // behind which a line may end
    int bracketDepth = -1;              // of those around the next token
};

}

std::vector<ObjectBreak> FindSentenceBreaks(BoxDataBox const& formula)
{
    return BreakFinder(formula).find();
}
