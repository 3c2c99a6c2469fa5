#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"
#include "Resources/InterfaceLanguage.h"

#include <algorithm>
#include <utility>

namespace {

constexpr Unicode NameApplication = 0xF76D; // nothing keeps it apart from the bracket behind it

// Whether the box begins with "(".
bool leadsWithParenthesis(Box const* box)
{
    while (box->is(BoxFlag::Row) || box->isWrapper()) {
        Box const* const first = box->child(0);
        if (!first)
            return false;
        box = first;
    }
    return box->is(BoxTypeNumber::BasicBox) && box->getLexicalClass() == OpenParenLexInfo;
}

bool areDigits(std::u16string_view text)
{
    return !text.empty() && std::ranges::all_of(text, IsASCIIDigit);
}

// The token at that end of the box, of scripts that of their base.
Box const* tokenAtEnd(Box const* box, bool isLast)
{
    while (box &&
           (box->is(BoxFlag::Row) || box->isWrapper() || (!isLast && box->is(BoxFlag::SubSuperscript))))
        box = box->child(isLast && box->is(BoxFlag::Row) ? box->childCount() - 1 : 0);
    return box;
}

// Amounts have their currency in the same token: $1 of $1,200, and R1 of so many rand.
std::u16string_view withoutCurrency(std::u16string_view number)
{
    const bool hasCurrency =
        number.size() > 1 && std::u16string_view(u"$€£¥R").find(number[0]) != number.npos;
    return number.substr(std::size_t(hasCurrency));
}

// The last number of a formula may have the full stop of the sentence.
bool isOfDigits(Box const* token)
{
    if (!token)
        return false;
    const std::u16string_view number = withoutCurrency(token->characters());
    return areDigits(number.substr(0, number.size() - std::size_t(number.ends_with(u'.'))));
}

// 3,14 is one number. In 1,2,3 a number has commas on both sides.
bool isDecimalComma(std::span<BoxSlot const> row, std::size_t comma)
{
    const auto isComma = [&](std::size_t place) {
        return place < row.size() && LexicalClassOf(*row[place]) == CommaLexInfo;
    };
    const auto isAlone = [&](std::size_t place) { return isOfDigits(StripWrapperBoxes(row[place].get())); };
    return comma > 0 && comma + 1 < row.size() && isComma(comma) &&
           isOfDigits(tokenAtEnd(row[comma - 1].get(), true)) &&
           isOfDigits(tokenAtEnd(row[comma + 1].get(), false)) &&
           !(isAlone(comma - 1) && comma > 1 && isComma(comma - 2)) &&
           !(isAlone(comma + 1) && isComma(comma + 2));
}

bool isInBracket(BoxSlot const& child)
{
    Box const* const around = child->parent->parent;
    return around && around->is(BoxFlag::Row) && LexicalClassOf(*around->child(0))->opens();
}

// Of R266,50, whatever the language. In (R1,22) a value ends there.
bool isCommaOfAmount(std::span<BoxSlot const> row, std::size_t comma)
{
    if (!isDecimalComma(row, comma) || isInBracket(row[comma]))
        return false;
    const std::u16string_view number = tokenAtEnd(row[comma - 1].get(), true)->characters();
    const std::u16string_view behind = tokenAtEnd(row[comma + 1].get(), false)->characters();
    constexpr std::size_t cents = 2;
    return withoutCurrency(number).size() < number.size() &&
           behind.substr(0, behind.find(u'.')).size() == cents;
}

// Of x = 10,000 and 1,250,000.5; the one of (100,200) divides a point.
bool isThousandsComma(std::span<BoxSlot const> row, std::size_t comma)
{
    constexpr std::size_t group = 3;
    if (comma == 0 || comma + 1 >= row.size() || LexicalClassOf(*row[comma]) != CommaLexInfo)
        return false;
    Box const* const before = tokenAtEnd(row[comma - 1].get(), true);
    Box const* const behind = tokenAtEnd(row[comma + 1].get(), false);
    if (isInBracket(row[comma]) || !isOfDigits(before) ||
        withoutCurrency(before->characters()).size() > group || !behind)
        return false;
    const std::u16string_view number = behind->characters(), digits = number.substr(0, number.find(u'.'));
    return digits.size() == group && areDigits(digits);
}

}

LexicalSpacing::LexicalSpacing(RowKind kind, CellStyle const* style) : style(style), previous(DefaultLexInfo)
{
    if (kind > RowKind::Plain || !style || !GetCellStyleBool(style, StyleOption::AutoSpacing))
        return;
    emWidth = GetFontMetrics(style->font).emWidth;
    isInScript = GetCellStyleInteger(style, StyleOption::ScriptLevel) > 1;
    isAsInBooks = GetCellStyleBool(style, StyleOption::TraditionalFunctionNotation);
}

FixCoord LexicalSpacing::before(Box const& child, LexicalClass const* current)
{
    if (emWidth == 0)
        return 0;
    if (isAsInBooks && next > 0) // ~5 is no relation
        current = ClassInBooks(current);
    const std::size_t place = next++;
    LexicalClass const* const last = std::exchange(previous, current);
    if (last == LexicalInfoFor(NameApplication) &&
        (current == OpenParenLexInfo || leadsWithParenthesis(&child)))
        return 0;
    // Only sums and the like keep apart there.
    if (isInScript && !last->marked)
        return 0;
    int space = last->rightSpace + current->leftSpace;
    if (isAsInBooks && place > 0 && child.parent && child.parent->is(BoxFlag::Row)) {
        const std::span<BoxSlot const> row = child.parent->children();
        if (last == CommaLexInfo && (isThousandsComma(row, place - 1) || isCommaOfAmount(row, place - 1) ||
                                     (isDecimalComma(row, place - 1) && HasDecimalComma(style))))
            space = 0;
        // In x∈]a,b[ the sign has found no operand that it could keep apart from itself.
        if (current->type() == ClosingToken && place < row.size())
            if (LexicalClass const* const sign = LexicalClassOf(*tokenAtEnd(row[place - 1].get(), true));
                sign->type() == InfixToken && last != sign)
                space += sign->rightSpace;
    }
    // Spaces are counted in eighteenths of an em.
    return (emWidth * space + 9) / 18;
}
