#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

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
    return box->is(BoxTypeNumber::BasicBox) && box->getLexicalClass() == OpenParenLexicalClass;
}

// The token at that end of the box, of scripts that of their base.
Box const* tokenAtEnd(Box const* box, bool isLast)
{
    while (box &&
           (box->is(BoxFlag::Row) || box->isWrapper() || (!isLast && box->is(BoxFlag::SubSuperscript))))
        box = box->child(isLast && box->is(BoxFlag::Row) ? box->childCount() - 1 : 0);
    return box;
}

// Not a space that keeps a width of its own.
bool isBlank(Box const& box)
{
    const std::u16string_view text =
        box.is(BoxTypeNumber::BasicBox) ? box.characters() : std::u16string_view();
    return text.starts_with(u' ') || text.starts_with(TypedSpaceCharacter);
}

// A comma between two digits belongs to their number.
bool isInNumber(std::span<BoxSlot const> row, std::size_t comma)
{
    if (comma == 0 || comma + 1 >= row.size())
        return false;
    Box const* const before = tokenAtEnd(row[comma - 1].get(), true);
    Box const* const behind = tokenAtEnd(row[comma + 1].get(), false);
    return before && behind && !before->characters().empty() && !behind->characters().empty() &&
           IsASCIIDigit(before->characters().back()) && IsASCIIDigit(behind->characters().front());
}

}

LexicalSpacing::LexicalSpacing(RowKind kind, CellStyle const* style)
    : style(style), previous(DefaultLexicalClass)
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
    if (last == LexicalClassFor(NameApplication) &&
        (current == OpenParenLexicalClass || leadsWithParenthesis(&child)))
        return 0;
    const bool isClose = isInScript && !last->marked; // only sums and the like keep apart there
    Box const* const row = isAsInBooks && place > 0 ? child.parent : nullptr;
    // The dots of x, ..., y stand behind nothing that they could keep apart from themselves.
    const bool isAlone = row && current->type() == PostfixToken &&
                         (last->expectsOperandAfter() || (place == 1 && isBlank(*row->child(0))));
    const int ofSigns = last->rightSpace + (isAlone ? 0 : current->leftSpace);
    int space = isClose ? 0 : ofSigns;
    FixCoord ofBlank = 0;
    if (row && row->is(BoxFlag::Row) && int(place) < row->childCount()) {
        Box const& before = *row->child(int(place) - 1);
        if (last == CommaLexicalClass && isInNumber(row->children(), place - 1))
            space = 0;
        // Blanks beside a sign leave its space as it is. Two indices with a comma have no other.
        if (ofSigns > 0 && !(isClose && last == CommaLexicalClass) &&
            (isBlank(*tokenAtEnd(&child, false)) || isBlank(before)))
            ofBlank = GetWidthOfCharacter(style->font, TypedSpaceCharacter);
        // In x∈]a,b[ the sign has found no operand that it could keep apart from itself.
        if (current->type() == ClosingToken && !isClose)
            if (LexicalClass const* const sign = LexicalClassOf(*tokenAtEnd(&before, true));
                sign->type() == InfixToken && last != sign)
                space += sign->rightSpace;
    }
    // Spaces are counted in eighteenths of an em.
    return (emWidth * space + 9) / 18 - ofBlank;
}
