#include "Editing/Selecting/Delimiters.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Actions/Templates.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <vector>

namespace {

bool closes(LexicalType type)
{
    return type == ClosingToken || type == InfixClosingToken;
}

bool matchesStrictly(Selection const& selection)
{
    return GetCellStyleBool(GetCellServices().environmentStyle(selection.place),
                            StyleOption::DelimiterMatching);
}

// Brackets with at most one child between them.
bool isBracketed(Box const& box, bool isStrict)
{
    Box const* const row = StripWrapperBoxes(&box);
    const int count = row->childCount();
    return row->is(BoxTypeNumber::RowBox) && (count == 2 || count == 3) &&
           IsMatchingPair(row->child(0), row->child(count - 1), isStrict);
}

// The pair around the child, or the one that it belongs to itself; null when there is none.
struct DelimiterPair
{
    Box const* open = nullptr;
    Box const* close = nullptr;
};
DelimiterPair pairAround(Box const& row, int index, bool isStrict)
{
    Box const* const child = row.child(index);
    if (Box const* const partner = FindMatchingDelimiter(child, isStrict))
        return row.childIndex(partner) < index ? DelimiterPair{partner, child}
                                               : DelimiterPair{child, partner};
    for (int i = index + 1; i < row.childCount(); ++i) {
        Box const* const partner = FindMatchingDelimiter(row.child(i), isStrict);
        if (partner && row.childIndex(partner) < index)
            return {partner, row.child(i)};
    }
    return {};
}

}

bool IsMatchingPair(Box const* open, Box const* close, bool isStrict)
{
    if (!open || !close)
        return false;
    LexicalClass const* const first = open->getLexicalClass();
    LexicalClass const* const last = close->getLexicalClass();
    if (first->type() == MatchfixToken && last->type() == MatchfixToken)
        return true;
    return first->opens() && last->type() == ClosingToken &&
           (!isStrict || ClosingLexicalClass(first) == last);
}

Box const* FindMatchingDelimiter(Box const* token, bool isStrict)
{
    Box const* const row = token ? token->parent : nullptr;
    const int index = row ? row->childIndex(token) : -1;
    if (index < 0)
        return nullptr;
    const LexicalType type = token->getLexicalClass()->type();
    if (closes(type) || type == MatchfixToken)
        for (int i = index - 1; i >= 0; --i)
            if (IsMatchingPair(row->child(i), token, isStrict))
                return row->child(i);
    if (token->getLexicalClass()->opens() || type == MatchfixToken)
        for (int i = index + 1; i < row->childCount(); ++i)
            if (IsMatchingPair(token, row->child(i), isStrict))
                return row->child(i);
    return nullptr;
}

FoundBox FindMatchingDelimiterBefore(Selection const& selection, int position)
{
    Box const* token = position > 0 ? BoxBeforePosition(*selection.root, position) : nullptr;
    // A styled bracket stands in the row by way of its style box.
    while (token && token->parent && token->parent->isWrapper())
        token = token->parent;
    const bool isInText = token && token->parent && token->parent->is(BoxTypeNumber::TextBox);
    if (!token || (isInText && token->getLexicalClass() != DoubleQuoteLexicalClass))
        return {};
    Box const* const partner = FindMatchingDelimiter(token, matchesStrictly(selection));
    const int start = partner ? partner->characterOffsetInAncestor(selection.root) : 0;
    return {partner, start, partner ? start + partner->characterCount : 0};
}

bool SelectDelimiterPair(Selection& selection)
{
    if (!IsUsable(selection) || !selection.computeSelectedBox())
        return false;
    const bool isStrict = matchesStrictly(selection);
    for (Box const* box = selection.box; box->parent; box = box->parent) {
        const DelimiterPair pair = pairAround(*box->parent, box->parent->childIndex(box), isStrict);
        if (!pair.open)
            continue;
        const int left = pair.open->characterOffsetInAncestor(selection.root);
        const int right = pair.close->characterOffsetInAncestor(selection.root) + pair.close->characterCount;
        if (selection.segments.contains(left, right))
            continue;
        HideForMotion(selection);
        selection.setRange(left, right);
        SettleSelection(selection, RetryNearest);
        return true;
    }
    return false;
}

bool RemoveDelimiters(Selection& selection)
{
    Box const* group = IsUsable(selection) ? selection.selectedBox() : nullptr;
    if (!group) {
        ReportError(TextResource::QEinternalSelectionError);
        return false;
    }
    const bool isStrict = matchesStrictly(selection);
    if (!isBracketed(*group, isStrict) && group->parent)
        group = group->parent;
    if (!isBracketed(*group, isStrict)) {
        ReportError(TextResource::cantFindMatchParenthesis);
        return false;
    }
    const int start = group->characterOffsetInAncestor(selection.root);
    HideForMotion(selection);
    selection.setRange(start, start + group->characterCount);
    group = StripWrapperBoxes(group);
    BoxSlot content = group->childCount() == 3 ? group->child(1)->clone() : nullptr;
    const int length = content ? content->characterCount : 0;
    CommitEdit(selection, std::move(content), -length);
    return true;
}

int InsertAround(Selection& selection, std::u16string_view before, std::u16string_view after)
{
    if (!IsUsable(selection))
        return 0;
    PrepareForInsertion(selection);
    BoxSlot content = CopySelectedBoxes(selection);
    const int length = content ? content->characterCount : 0;
    std::vector<BoxSlot> parts;
    const auto add = [&parts](BoxSlot part) {
        if (part)
            parts.push_back(std::move(part));
    };
    add(before.empty() ? nullptr : TokenizeAndCreate(before));
    add(std::move(content));
    add(after.empty() ? nullptr : TokenizeAndCreate(after));
    if (parts.empty())
        return 0;
    const int end = int(after.size());
    CommitEdit(selection, CreateBox(BoxTypeNumber::RowBox, parts), -length - end, -end);
    return 1;
}
