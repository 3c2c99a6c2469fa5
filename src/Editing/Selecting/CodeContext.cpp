#include "Editing/Selecting/CodeContext.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>

namespace {

bool isAliasRow(Box const& box)
{
    Box const* const first = box.is(BoxFlag::Row) ? StripWrapperBoxes(box.child(0)) : nullptr;
    return first && first->characters().starts_with(AliasDelimiterCharacter);
}

// The opening bracket's index; -1 in a row that is no call.
int callBracketIndex(Box const& row)
{
    if (!row.is(BoxFlag::Row) || !row.child(0))
        return -1;
    int index = 1;
    while (row.child(index) && row.child(index)->getLexicalClass()->type() == WhitespaceToken)
        ++index;
    const bool isCall = !row.child(0)->getLexicalClass()->opens() && row.child(index) &&
                        row.child(index)->getLexicalClass()->type() == CallOpeningToken;
    return isCall ? index : -1;
}

// Of the row's own separators those that end before the place, which is counted from the row's start.
int separatorsBefore(Box const* row, int place)
{
    if (!row || !row->is(BoxFlag::Row))
        return 0;
    int count = 0;
    for (int i = 0; i < row->childCount(); ++i) {
        Box const& child = *row->child(i);
        count += child.getLexicalClass() == CommaLexicalClass &&
                 row->characterOffsetToChild(i) + child.characterCount <= place;
    }
    return count;
}

int separatorsBefore(Box const& row, int index, int place)
{
    Box const* const content = row.child(index);
    return content ? separatorsBefore(content, place - row.characterOffsetToChild(index)) : 0;
}

}

FunctionAtCaret FindFunctionAtCaret(Selection const& selection)
{
    FunctionAtCaret found;
    if (!IsUsable(selection))
        return found;
    const int place = selection.last();
    for (Box const* box = SelectedBoxForRange(*selection.root, selection.left(), place); box;
         box = box->parent) {
        const int inside = place - box->characterOffsetInAncestor(selection.root);
        const int bracket = isAliasRow(*box) ? -1 : callBracketIndex(*box);
        const bool isClosed = box->childCount() > 0 && box->child(box->childCount() - 1) &&
                              box->child(box->childCount() - 1)->getLexicalClass()->type() == ClosingToken;
        if (isClosed && inside == box->characterCount)
            continue;
        if (bracket >= 0) {
            found.head = StripWrapperBoxes(box->child(0));
            found.argument = separatorsBefore(*box, bracket + 1, inside);
            return found;
        }
        const bool isList = box->is(BoxFlag::Row) && box->childCount() > 1 &&
                            box->child(0)->getLexicalClass() == OpenBraceLexicalClass;
        if (isList)
            found.listItem = separatorsBefore(*box, 1, inside);
    }
    return {};
}

// Where the name begins that is open at the place; -1 where none is. Names are plain characters between two
// marks, which may stand among other text in strings and comments.
static int startOfAlias(Box const& root, int place)
{
    Box const* outer = nullptr;
    FindBoxAround(root, std::max(place - 1, 0), place, [&](Box const& box) {
        const bool isText =
            box.is(BoxTypeNumber::TextBox) ||
            (box.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(box).rowKind() == RowKind::Comment);
        if (isText || isAliasRow(box))
            outer = &box;
        return isText;
    });
    int start = -1;
    const Box::FindPredicate visit = [&](Box const& box, int position, bool) {
        if (position >= place)
            return true;
        const bool isStructure = &box == &StructureToken();
        if (!isStructure && !box.is(BoxFlag::Leaf))
            return box.find(position, true, visit);
        const bool isMark = !isStructure && box.getLexicalClass() == AliasDelimiterLexicalClass;
        if (isStructure || isMark)
            start = isMark && start < 0 ? position + box.characterCount : -1;
        return false;
    };
    if (outer)
        visit(*outer, outer->characterOffsetInAncestor(&root), true);
    return start;
}

CompletionContext FindCompletionContext(Selection const& selection)
{
    if (!IsUsable(selection))
        return {};
    Box const& root = *selection.root;
    const int place = selection.last();
    if (const int alias = startOfAlias(root, place); alias >= 0)
        return {CompletionKind::Alias, {alias, place - alias}};
    const FoundBox token = place > 0 ? FindSpanningBox(root, place - 1, place) : FoundBox();
    const bool isOther = selection.isRange() && (selection.left() != token.left || place != token.right);
    if (!token || isOther || !token.box->is(BoxTypeNumber::BasicBox) ||
        token.box->getLexicalClass()->implicit)
        return {};

    const std::u16string_view text = token.box->characters();
    const int end = place - token.left;
    const int start = std::min(TrailingSymbolStart(text.substr(0, std::size_t(end))), end);
    if (start == end)
        return {};
    const CharacterRange range = {token.left + start, end - start};
    Box const* const before = start > 0 ? token.box : BoxBeforePosition(root, token.left);
    const std::u16string_view sign =
        before ? before->characters().substr(0, start > 0 ? std::size_t(start) : before->characters().npos)
               : std::u16string_view();
    if (sign.ends_with(u"\\["))
        return {CompletionKind::NamedCharacter, range};
    if (sign.ends_with(u"<<") || sign.ends_with(u">>"))
        return {CompletionKind::FileName, range};
    return {CompletionKind::Name, range};
}
