// What the parser asks of lexical classes, and how it gives a token another one.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Expressions/LexicalClass.h"

// White space between two operands is an operator: each class of it has one that stands for it.
constexpr bool IsInvisibleProduct(LexicalClass const* info)
{
    return info >= InvisibleWhitespaceLexicalClass && info <= InvisibleOperandLexicalClass;
}
constexpr LexicalClass const* InvisibleProductFor(LexicalClass const* space)
{
    return space == NonBreakingSpaceLexicalClass  ? InvisibleNonBreakingLexicalClass
           : space == NewlineLexicalClass         ? InvisibleNewlineLexicalClass
           : space == ScriptBaseLexicalClass      ? InvisibleScriptBaseLexicalClass
           : space == ImplicitOperandLexicalClass ? InvisibleOperandLexicalClass
                                                  : InvisibleWhitespaceLexicalClass;
}
// The class of the white space itself; any other class stays.
constexpr LexicalClass const* SpaceClassOf(LexicalClass const* info)
{
    return info == InvisibleWhitespaceLexicalClass    ? WhitespaceLexicalClass
           : info == InvisibleNonBreakingLexicalClass ? NonBreakingSpaceLexicalClass
           : info == InvisibleScriptBaseLexicalClass  ? ScriptBaseLexicalClass
           : info == InvisibleOperandLexicalClass     ? ImplicitOperandLexicalClass
           : info == InvisibleNewlineLexicalClass || info == InvisibleStatementLexicalClass
               ? NewlineLexicalClass
               : info;
}

// A class with two forms of which one ends an operand and the other connects two, like that of ";".
constexpr bool IsPostfixOrInfix(LexicalClass const* info)
{
    return info->next && ((info->type() == PostfixToken && info->next->type() == InfixToken) ||
                          (info->type() == InfixToken && info->next->type() == PostfixToken));
}

// Two such neighbours are operands with nothing between them.
constexpr bool StandSideBySide(LexicalType left, LexicalType right)
{
    const bool endsOperand = left == PostfixToken || left == ClosingToken || left == OperandToken;
    return endsOperand && (right == PrefixToken || right == OpeningToken || right == OperandToken);
}

// By its text, whatever class it has, the token ends an operand.
bool EndsOperand(Box const& token);
// The token's text holds a space.
bool ContainsSpace(Box const& box);

// A name, its derivative or restriction, with whatever scripts: the bracket behind it may be that of a call.
bool IsFunction(Box const& box);

// A file name or the rest of a line that begins the box is none without the operator before it, and digits in
// a string are no number: the copy has ordinary tokens there.
BoxSlot CopyForOtherPlace(Box const& box);

// What the parser puts beside a styled box is styled like it.
inline BoxSlot WrapLike(BoxSlot box, Box const& neighbour)
{
    const bool isStyled = neighbour.is(BoxTypeNumber::StyleBox);
    return isStyled ? RewrapInStyleBox(std::move(box), &neighbour) : std::move(box);
}
