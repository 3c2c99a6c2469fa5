#include "Boxes/Tokens/TokenDisplay.h"

#include "Boxes/RowBox.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Expressions/ExprObject.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Formulas/ScriptsBox.h"
#include "Layout/Grids/TableWords.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

namespace {

constexpr std::size_t longestBlockedNumber = 300'000;

// The number of digits that a style gives, 0 for none.
int digitCount(int value)
{
    return value == OptionCode::InfiniteCount ? 0 : std::max(value / FixCoordsPerPoint, 0);
}

std::u16string shownString(ExprObject const* text)
{
    return text && text->isString() ? DecodeLinkText(text->text()) : std::u16string();
}

Font* fontOf(CellStyle const* style)
{
    Font* const font = style ? style->font : GetDefaultFont();
    return font->rotationAngle == 0 ? font : GetUnrotatedFont(font);
}

// In strings, comments, fields for texts, whose style formats no numbers, and the words of tables, where a
// sign in front still belongs to a number.
bool standsInWords(Box const& token)
{
    Box const* box = token.parent;
    for (; box && (box->is(BoxFlag::PassThrough) || box->is(BoxFlag::Row)); box = box->parent) {
        if (!box->is(BoxFlag::Row))
            continue;
        const RowKind kind = static_cast<RowBox const*>(box)->rowKind();
        if (kind == RowKind::Text || kind == RowKind::Comment || kind == RowKind::OpenComment)
            return true;
    }
    if (!box || !token.resolvedStyle)
        return false;
    if (box->is(BoxTypeNumber::GridBox))
        return token.getLexicalClass() != PrefixPlusMinusLexicalClass && IsStyleOfWords(token.resolvedStyle);
    return box->is(BoxFlag::InputField) &&
           !GetCellStyleBool(token.resolvedStyle, StyleOption::AutoNumberFormatting);
}

// Several stand closer together in the sign made for them.
std::u16string_view primes(std::u16string_view typed)
{
    constexpr std::u16string_view signs[] = {u"\u2032", u"\u2033\u2060", u"\u2034\u2060\u2060",
                                             u"\u2057\u2060\u2060\u2060"};
    return typed.size() <= std::size(signs) ? signs[typed.size() - 1] : typed;
}

// Code in a monospaced font shows what was typed.
std::u16string_view shownCharacters(BasicBox const& token, Font* font)
{
    constexpr Unicode prime = 0x2032;
    constexpr std::u16string_view minusSign = u"\u2212";
    // As many characters as were typed; the second takes no room.
    constexpr std::u16string_view dotAbove = u"\u02D9", twoDotsAbove = u"\u00A8\u2060";
    const std::u16string_view typed = token.characters();
    LexicalClass const* const lexicalClass = token.getLexicalClass();
    const auto standsInFormula = [&] { return !GetFontMetrics(font).isMonospaced && !standsInWords(token); };
    switch (typed.front()) {
    case u'.':
        if ((typed == u"." || typed == u"..") && IsShownAsAccent(token))
            return typed.size() == 1 ? dotAbove : twoDotsAbove;
        return typed;
    case u'-': {
        const bool isOperator =
            lexicalClass == PlusMinusLexicalClass || lexicalClass == PrefixPlusMinusLexicalClass;
        return typed.size() == 1 && isOperator && standsInFormula() ? minusSign : typed;
    }
    case u'\'':
    case prime: {
        const bool isDerivative =
            typed.front() == prime ? typed.size() > 1 : lexicalClass->type() == PostfixToken;
        const auto isSame = [&](Unicode each) { return each == typed.front(); };
        return isDerivative && std::ranges::all_of(typed, isSame) && standsInFormula() ? primes(typed)
                                                                                       : typed;
    }
    default:
        return typed;
    }
}

}

TokenDisplay::TokenDisplay(BasicBox const& token)
    : style(token.resolvedStyle), textFont(fontOf(token.resolvedStyle)),
      text(shownCharacters(token, textFont))
{
    if (style && token.getLexicalClass() == NumberLexicalClass)
        findBlocks(style);
}

void TokenDisplay::findBlocks(CellStyle const* numberStyle)
{
    constexpr Point none = {OptionCode::InfiniteCount, OptionCode::InfiniteCount};
    const Point block = GetCellStylePoint(numberStyle, StyleOption::DigitBlock);
    const Point least = GetCellStylePoint(numberStyle, StyleOption::DigitBlockMinimum);
    if (block == none || least == none || text.size() > longestBlockedNumber ||
        !GetCellStyleBool(numberStyle, StyleOption::AutoNumberFormatting) || text.find(u'^') != text.npos)
        return;

    Blocks found;
    const std::size_t point = text.rfind(u'.'), star = text.rfind(u'*');
    found.point = int(std::min(point, text.size()));
    found.mantissaEnd = int(std::min(star, text.size()));
    const auto blockFor = [](int length, int size, int minimum) {
        return minimum == OptionCode::InfiniteCount || length < digitCount(minimum) ? 0 : digitCount(size);
    };
    found.wholeBlock = blockFor(found.point, block.x, least.x);
    found.fractionBlock = blockFor(found.mantissaEnd - found.point - 1, block.y, least.y);
    ExprObject const* const separators = GetCellStyleExpr(numberStyle, StyleOption::NumberSeparator);
    found.separators[0] = shownString(separators->part(1));
    found.separators[1] = shownString(separators->isAtom() ? separators : separators->part(2));
    if (char const* const pointText = GetCellStyleString(numberStyle, StyleOption::NumberPoint))
        found.pointText = DecodeLinkText(pointText);
    blocks = std::make_unique<Blocks const>(std::move(found));
}

bool TokenDisplay::hasSeparatorBehind(int index) const
{
    if (!blocks)
        return false;
    if (index < blocks->point - 1)
        return blocks->wholeBlock > 0 && (blocks->point - index - 1) % blocks->wholeBlock == 0;
    return index > blocks->point && index < blocks->mantissaEnd - 1 && blocks->fractionBlock > 0 &&
           (index - blocks->point) % blocks->fractionBlock == 0;
}

std::u16string TokenDisplay::shownText(int start, int end) const
{
    if (!blocks)
        return std::u16string(text.substr(std::size_t(start), std::size_t(end - start)));
    std::u16string shown;
    for (int i = start; i < end; ++i) {
        if (i == blocks->point)
            shown += blocks->pointText;
        else
            shown += text[std::size_t(i)];
        if (i + 1 < end && hasSeparatorBehind(i))
            shown += blocks->separators[i > blocks->point];
    }
    return shown;
}

FixCoord TokenDisplay::tabWidth() const
{
    ExprObject const* const spacings = style ? GetCellStyleExpr(style, StyleOption::TabSpacings) : nullptr;
    const double spacing = spacings ? spacings->isAtom() ? spacings->realValue() : spacings->partReal(1) : 0;
    return FixCoord(std::clamp(spacing, 0.0, 1000.0) * GetWidthOfCharacter(textFont, 'm') + 0.5);
}

// Characters that lean out over their advance keep their room, at both ends of the run.
TextExtent TokenDisplay::measure(std::u16string_view run) const
{
    MeasuredFont& font = MeasurementsOf(textFont);
    Rect drawn = InvertedRect;
    FixCoord x = 0;
    ForEachCharacter(run, [&](char32_t character, int) {
        const Rect ink = font.ink(character);
        if (!ink.isEmpty())
            drawn.unionWith({x + ink.left, ink.top, x + ink.right, ink.bottom});
        x += character == '\t' ? tabWidth() : font.advance(character);
    });
    if (drawn.isEmpty())
        return {.right = std::max(x, 0)};
    return {std::min(drawn.left, 0), std::max({drawn.right, x, 0}), -drawn.top, drawn.bottom};
}

TextExtent ExtentOfCharacter(CellStyle const* style, Unicode character)
{
    MeasuredFont& font = MeasurementsOf(fontOf(style));
    const Rect ink = font.ink(character);
    const FixCoord advance = std::max(font.advance(character), 0);
    if (ink.isEmpty())
        return {.right = advance};
    return {std::min(ink.left, 0), std::max(ink.right, advance), -ink.top, ink.bottom};
}

TextExtent TokenDisplay::extent(int start, int end) const
{
    return blocks ? measure(shownText(start, end))
                  : measure(text.substr(std::size_t(start), std::size_t(end - start)));
}

FixCoord TokenDisplay::advance(int index) const
{
    const Unicode character = text[std::size_t(index)];
    if (character == '\t')
        return tabWidth();
    if (blocks && index == blocks->point)
        return GetWidthOfString(textFont, blocks->pointText);
    const bool isSecondHalf =
        index > 0 && IsLowSurrogate(character) && IsHighSurrogate(text[std::size_t(index) - 1]);
    if (isSecondHalf)
        return 0;
    const std::u16string_view rest = text.substr(std::size_t(index));
    const int units = CharacterUnits(rest.data(), int(rest.size()));
    FixCoord width = GetWidthOfString(textFont, rest.substr(0, std::size_t(units)));
    if (hasSeparatorBehind(index))
        width += GetWidthOfString(textFont, blocks->separators[index > blocks->point]);
    return width;
}

TokenPieces BreakToken(BasicBox const& token, FixCoord firstLine, FixCoord otherLines, FixCoord lastLimit,
                       bool movesLastCharacter)
{
    // Digits are rather broken between two blocks, as long as the line keeps some of them.
    constexpr int farthestBlockEnd = 10;
    const TokenDisplay display(token);
    const FixCoord mark = GetWidthOfCharacter(display.font(), ContinuationCharacter);
    const int length = token.characterCount;
    const auto endBefore = [&](int index, int start) {
        if (display.hasBlocks() && index > start + farthestBlockEnd)
            for (int end = index; end > index - farthestBlockEnd; --end)
                if (display.hasSeparatorBehind(end - 1))
                    return end;
        return index;
    };

    TokenPieces pieces;
    FixCoord limit = firstLine - mark;
    int start = 0;
    for (int i = 0; i < length; ++i) {
        const FixCoord advance = display.advance(i);
        pieces.lastWidth += advance;
        if (pieces.lastWidth <= limit || i == start || advance == 0)
            continue;
        start = endBefore(i, start);
        pieces.ends.push_back(start);
        pieces.lastWidth = 0;
        limit = otherLines - mark;
        i = start - 1;
    }
    // It is broken for some reason: the first line cannot take it whole.
    if (pieces.ends.empty() && length > 1) {
        pieces.ends.push_back(length - 1);
        pieces.lastWidth = display.advance(length - 1);
    }
    if (pieces.lastWidth > lastLimit) {
        const bool canMove =
            movesLastCharacter && length - 1 > (pieces.ends.empty() ? 0 : pieces.ends.back());
        pieces.ends.push_back(canMove ? length - 1 : length);
        pieces.lastWidth = canMove ? display.advance(length - 1) : 0;
    }
    pieces.ends.push_back(length);
    return pieces;
}
