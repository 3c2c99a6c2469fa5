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
    LexicalInfo const* const info = LexToken(SymbolLexInfo, token.characters()).info;
    return info && (info->type() == ePostfix || info->type() == eCloseQE);
}

bool IsFunction(Box const& box)
{
    Box const& function = *StripAdminBoxes(&box);
    const bool hasSign = function.is(BoxTypeNumber::RowBox) && function.childCount() == 2 &&
                         (function.child(1)->characters().starts_with(u'\'') ||
                          (function.child(1)->is(BoxFlag::SubSuperscript) &&
                           LexInfoOf(*function.child(1))->type() == ePostfix));
    if (hasSign || function.is(BoxFlag::SubSuperscript))
        return IsFunction(*function.child(0));
    LexicalInfo const* const info = LexInfoOf(function);
    return info == SymbolLexInfo || info == TextBoxLexInfo;
}

void SetLexicalClass(BoxSlot& slot, LexicalInfo const* info)
{
    Box* const box = StripWrapperBoxes(slot.get());
    if (box->is(BoxTypeNumber::BasicBox)) {
        static_cast<BasicBox&>(*box).setLexInfo(info);
    } else if (box->is(BoxFlag::Span)) {
        static_cast<SpanBox&>(*box).setLexInfo(info);
    } else if (box->is(BoxTypeNumber::RowBox)) {
        auto& row = static_cast<RowBox&>(*box);
        // Comments count as space, or as the product that it stands for.
        if (row.rowKind() == RowKind::Comment || row.rowKind() == RowKind::OneToken)
            row.setRowKind(row.rowKind(), info);
    } else if (box->is(BoxFlag::Scripts) && box->childCount() > 0 && box->children().front()) {
        SetLexicalClass(box->children().front(), info);
        box->recomputeFlags();
    }
    // The wrappers have to know that it changed.
    for (Box* each = box; each != slot.get();) {
        each = each->parent;
        each->recomputeFlags();
    }
}

void SetLexicalClassToPartner(BoxSlot& slot, LexicalType type)
{
    LexicalInfo const* const info = LexInfoOf(*slot);
    if (info->next && info->type() != type && info->next->type() == type)
        SetLexicalClass(slot, info->next);
}

BoxSlot JuxtapositionOperator(Box const* leftOperand, LexicalInfo const* left, BoxSlot& between,
                              Box const& rightOperand, LexicalInfo const* right, bool allowsNewline)
{
    if (!StandSideBySide(left->type(), right->type()))
        return nullptr;
    LexicalInfo const* const space = between ? LexInfoOf(*between) : nullptr;
    if (space && space->type() == eWhitespace) {
        if (space != NewlineLexInfo || allowsNewline)
            SetLexicalClass(between, InvisibleProductFor(space));
        return nullptr;
    }
    Box const& neighbour = leftOperand ? *leftOperand : rightOperand;
    return WrapLike(MakeImplicitTimes(), neighbour);
}

namespace {

// Lists and statements go on at the place where they began.
bool keepsLevel(LexicalInfo const* info)
{
    return info == CommaLexInfo || info == SemicolonLexInfo || info == InvisibleStatementLexInfo ||
           info == CommentOpenLexInfo;
}

bool isComment(Box const& box)
{
    Box const& content = *StripWrapperBoxes(&box);
    return content.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(content).isComment();
}

}

int RowIndentIncrement(int level, Box const* row)
{
    if (row->is(BoxTypeNumber::TextBox))
        return level;
    bool isBelowRemark = false; // or an empty line: it begins as far left as that
    for (BoxSlot const& child : row->children()) {
        LexicalInfo const* const info = LexInfoOf(*child);
        const bool isBareBracket = info->type() == eInfixOpen && &child == &row->children().front();
        if (info->type() < eOperand)
            return keepsLevel(info) || isBareBracket ? level : level + 1;
        isBelowRemark = isBelowRemark || info == NewlineLexInfo || isComment(*child);
    }
    return isBelowRemark ? level : level + 1;
}

int TrailingIndent(Box const* box, int level)
{
    for (box = StripAdminBoxes(box); box->is(BoxFlag::Row) && box->childCount() > 0;
         box = StripAdminBoxes(box->child(box->childCount() - 1))) {
        int unclosed = 0;
        for (BoxSlot const& child : box->children()) {
            LexicalInfo const* const info = LexInfoOf(*child);
            unclosed += int(info->opens()) - int(info->type() == eCloseQE);
        }
        level += std::max(unclosed, 0);
    }
    LexicalInfo const* const last = LexInfoOf(*box);
    const bool endsLine =
        last == NewlineLexInfo || last == InvisibleStatementLexInfo || last == LineContinuationLexInfo;
    if (endsLine && !box->characters().ends_with(IndentingNewlineCharacter))
        return 0;
    const bool waits = last->type() == ePrefix || last->type() == eInfix;
    return waits && !keepsLevel(last) ? level + 1 : level;
}

BoxSlot CopyForOtherPlace(Box const& box)
{
    BoxSlot copy = box.clone();
    LinearFormBox::takeFromLines(*copy);
    Box* token = BoxFirstLeaf(copy.get());
    while (token->parent && (token->parent->is(BoxFlag::Admin) || token->getLexInfo() == TokenPieceLexInfo))
        token = token->parent;
    token = StripAdminBoxes(token);
    if (!IsSpecialToken(token->getLexInfo()) && token->getLexInfo() != NumberLexInfo)
        return copy;
    const auto scanAgain = [&copy](Box& piece) {
        Box& text = *StripAdminBoxes(&piece);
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
