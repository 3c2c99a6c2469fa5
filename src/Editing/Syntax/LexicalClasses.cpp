#include "Editing/Syntax/LexicalClasses.h"

#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/LineRows.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Spans/SpanBox.h"

#include <algorithm>

bool ContainsSpace(Box const& box)
{
    const auto isSpace = [](Unicode c) { return c == ' ' || IsSpaceVariant(c); };
    return std::ranges::any_of(box.characters(), isSpace);
}

bool EndsOperand(Box const& token)
{
    LexicalClass const* const info = LexToken(SymbolLexicalClass, token.characters()).info;
    return info && (info->type() == PostfixToken || info->type() == ClosingToken);
}

bool IsFunction(Box const& box)
{
    Box const& function = *StripPassThroughBoxes(&box);
    const bool hasSign = function.is(BoxTypeNumber::RowBox) && function.childCount() == 2 &&
                         (function.child(1)->characters().starts_with(u'\'') ||
                          (function.child(1)->is(BoxFlag::SubSuperscript) &&
                           LexicalClassOf(*function.child(1))->type() == PostfixToken));
    if (hasSign || function.is(BoxFlag::SubSuperscript))
        return IsFunction(*function.child(0));
    LexicalClass const* const info = LexicalClassOf(function);
    return info == SymbolLexicalClass || info == TextBoxLexicalClass;
}

void SetLexicalClass(BoxSlot& slot, LexicalClass const* info)
{
    Box* const box = StripWrapperBoxes(slot.get());
    if (box->is(BoxTypeNumber::BasicBox)) {
        static_cast<BasicBox&>(*box).setLexicalClass(info);
    } else if (box->is(BoxFlag::Span)) {
        static_cast<SpanBox&>(*box).setLexicalClass(info);
    } else if (box->is(BoxTypeNumber::RowBox)) {
        auto& row = static_cast<RowBox&>(*box);
        // Comments count as space, or as the product that it stands for.
        if (row.rowKind() == RowKind::Comment || row.rowKind() == RowKind::OneToken)
            row.setRowKind(row.rowKind(), info);
    } else if (box->is(BoxFlag::Scripts) && box->childCount() > 0 && box->children().front()) {
        SetLexicalClass(box->children().front(), info);
        box->recomputeMarks();
    }
    // The wrappers have to know that it changed.
    for (Box* each = box; each != slot.get();) {
        each = each->parent;
        each->recomputeMarks();
    }
}

void SetLexicalClassToPartner(BoxSlot& slot, LexicalType type)
{
    LexicalClass const* const info = LexicalClassOf(*slot);
    if (info->next && info->type() != type && info->next->type() == type)
        SetLexicalClass(slot, info->next);
}

BoxSlot JuxtapositionOperator(Box const* leftOperand, LexicalClass const* left, BoxSlot& between,
                              Box const& rightOperand, LexicalClass const* right, bool allowsNewline)
{
    if (!StandSideBySide(left->type(), right->type()))
        return nullptr;
    LexicalClass const* const space = between ? LexicalClassOf(*between) : nullptr;
    if (space && space->type() == WhitespaceToken) {
        if (space != NewlineLexicalClass || allowsNewline)
            SetLexicalClass(between, InvisibleProductFor(space));
        return nullptr;
    }
    Box const& neighbour = leftOperand ? *leftOperand : rightOperand;
    return WrapLike(MakeImplicitTimes(), neighbour);
}

namespace {

// Lists and statements go on at the place where they began.
bool keepsLevel(LexicalClass const* info)
{
    return info == CommaLexicalClass || info == SemicolonLexicalClass ||
           info == InvisibleStatementLexicalClass || info == CommentOpenLexicalClass;
}

bool isComment(Box const& box)
{
    Box const& content = *StripWrapperBoxes(&box);
    return content.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(content).isComment();
}

// The row that begins behind the first sign of a = b = c.
bool goesOnWithChain(Box const& row)
{
    Box const* const outer = row.parent;
    if (!outer || !outer->is(BoxTypeNumber::RowBox) || outer->children().back().get() != &row)
        return false;
    const auto signOf = [](Box const& chain) -> LexicalClass const* {
        for (BoxSlot const& child : chain.children())
            if (LexicalClassOf(*child)->type() == InfixToken)
                return LexicalClassOf(*child);
        return nullptr;
    };
    return signOf(row) && signOf(row) == signOf(*outer);
}

}

int RowIndentIncrement(int level, Box const* row)
{
    if (row->is(BoxTypeNumber::TextBox) || goesOnWithChain(*row))
        return level;
    bool isBelowRemark = false; // or an empty line: it begins as far left as that
    for (BoxSlot const& child : row->children()) {
        LexicalClass const* const info = LexicalClassOf(*child);
        const bool isBareBracket = info->type() == CallOpeningToken && &child == &row->children().front();
        if (info->type() < OperandToken)
            return keepsLevel(info) || isBareBracket ? level : level + 1;
        isBelowRemark = isBelowRemark || info == NewlineLexicalClass || isComment(*child);
    }
    return isBelowRemark ? level : level + 1;
}

int TrailingIndent(Box const* box, int level)
{
    for (box = StripPassThroughBoxes(box); box->is(BoxFlag::Row) && box->childCount() > 0;
         box = StripPassThroughBoxes(box->child(box->childCount() - 1))) {
        int unclosed = 0;
        for (BoxSlot const& child : box->children()) {
            LexicalClass const* const info = LexicalClassOf(*child);
            unclosed += int(info->opens()) - int(info->type() == ClosingToken);
        }
        level += std::max(unclosed, 0);
    }
    LexicalClass const* const last = LexicalClassOf(*box);
    const bool endsLine = last == NewlineLexicalClass || last == InvisibleStatementLexicalClass ||
                          last == LineContinuationLexicalClass;
    if (endsLine && !box->characters().ends_with(IndentingNewlineCharacter))
        return 0;
    const bool waits = last->type() == PrefixToken || last->type() == InfixToken;
    return waits && !keepsLevel(last) ? level + 1 : level;
}

BoxSlot CopyForOtherPlace(Box const& box)
{
    BoxSlot copy = box.clone();
    LinearFormBox::takeFromLines(*copy);
    Box* token = BoxFirstLeaf(copy.get());
    while (token->parent &&
           (token->parent->is(BoxFlag::PassThrough) || token->getLexicalClass() == TokenPieceLexicalClass))
        token = token->parent;
    token = StripPassThroughBoxes(token);
    if (!IsSpecialToken(token->getLexicalClass()) && token->getLexicalClass() != NumberLexicalClass)
        return copy;
    const auto scanAgain = [&copy](Box& piece) {
        Box& text = *StripPassThroughBoxes(&piece);
        ReplaceInTree(copy, text, TokenizeAndCreate(text.characters(), nullptr, {.keepsTokens = true}));
    };
    if (!token->is(BoxTypeNumber::RowBox)) {
        scanAgain(*token);
        return copy;
    }
    for (BoxSlot const& piece : token->children())
        scanAgain(*piece);
    static_cast<RowBox*>(token)->setRowKind(RowKind::Plain, nullptr);
    return copy;
}
