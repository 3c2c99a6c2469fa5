#include "Editing/EditWindow.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Syntax/LexToken.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

// How many tokens at either side of an edit the scanner may look at, and some that must stay as they are.
constexpr int TokensBefore = 6, TokensBehind = 8;

// Characters that mean the same whatever comes before and behind.
bool isPlainCharacter(Unicode c)
{
    constexpr std::u16string_view others = u" +-*/^=,.@#%~'";
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
           (c > 0xA0 && c < 0x2000) || c == TypedSpaceCharacter || others.find(c) != others.npos;
}

bool isPlainToken(Box const* box)
{
    constexpr std::size_t longest = 100;
    return box && box->is(BoxTypeNumber::BasicBox) && box->characters().size() <= longest &&
           std::ranges::all_of(box->characters(), isPlainCharacter);
}

// It may open, close, or stand between two operands, and another one decides that; two of them may be one
// sign.
bool isBar(Box const& box)
{
    LexicalClass const* const info = LexicalClassOf(box);
    return info->type() == MatchfixToken || (info->next && info->next->type() == MatchfixToken) ||
           box.characters() == u"||";
}

// It has its class by its own text, and gives none to what follows.
bool isOrdinary(Box const* box)
{
    if (!box)
        return true;
    LexicalClass const* const info = LexicalClassOf(*box);
    return !isBar(*box) && info->scanMode == LexicalScan::Token && !IsSpecialToken(info) &&
           info != AliasTextLexicalClass && info != AliasDelimiterLexicalClass &&
           info != DoubleQuoteLexicalClass;
}

// "(*" and "*)" enclose comments.
bool makesCommentMark(Box const* before, Box const* typed, Box const* behind)
{
    std::u16string text;
    if (before)
        text += before->characters().substr(std::max<std::size_t>(before->characters().size(), 1) - 1);
    if (typed)
        text += typed->characters();
    if (behind)
        text += behind->characters().substr(0, 1);
    return text.find(u"(*") != text.npos || text.find(u"*)") != text.npos;
}

bool isOperand(Box const& box)
{
    return LexicalClassOf(box)->type() == OperandToken;
}

class WindowSearch
{
public:
    WindowSearch(int left, int right) : left(left), right(right) {}

    enum class RowPlace
    {
        Outermost,
        InRow,
        InBrackets
    };
    void search(Box& box, int start, RowPlace rowPlace = RowPlace::Outermost)
    {
        if (!IsParsedRow(box))
            return;
        auto& row = static_cast<RowBox&>(box);
        const std::span<BoxSlot> children = row.children();
        std::size_t index = 0;
        int place = start;
        while (index + 1 < children.size() && place + children[index]->characterCount < right)
            place += children[index++]->characterCount;
        consider(row, int(index), place, rowPlace);
        if (place > left)
            return;
        const bool isBracketed = index > 0 && index + 1 < children.size() &&
                                 LexicalClassOf(*children[index - 1])->opens() &&
                                 LexicalClassOf(*children[index + 1])->type() == ClosingToken;
        search(*children[index], place, isBracketed ? RowPlace::InBrackets : RowPlace::InRow);
    }

    EditWindow found;

private:
    // The innermost one that is long enough is the best.
    void consider(RowBox& row, int index, int place, RowPlace rowPlace)
    {
        const auto child = [&](int i) -> Box const& { return *row.child(i); };
        const auto isSpace = [&](int i) { return child(i).getLexicalClass()->type() == WhitespaceToken; };
        if (std::ranges::any_of(row.children(), [](BoxSlot const& part) { return isBar(*part); }))
            return;
        const int count = row.childCount();
        int first = index, last = index + 1;
        for (int tokens = 0; first > 0 && (tokens < TokensBefore || !isOperand(child(first)));) {
            --first;
            place -= child(first).characterCount;
            tokens += !isSpace(first);
        }
        for (int tokens = 0; last < count && (tokens < TokensBehind || !isOperand(child(last - 1))); ++last)
            tokens += !isSpace(last);
        const bool isEnclosed = rowPlace == RowPlace::InBrackets;
        const bool isCut =
            rowPlace == RowPlace::Outermost ? first > 0 || last < count : first > 0 && last < count;
        if (isCut || isEnclosed)
            found = {&row, first, last, place, isEnclosed};
    }

    int const left, right;
};

}

EditWindow FindEditWindow(Box& content, int left, int right, Box const* replacement)
{
    if (replacement && !isPlainToken(replacement))
        return {};
    Box const* const before = BoxBeforePosition(content, left);
    Box const* const behind = BoxAfterPosition(content, right);
    if (!isOrdinary(before) || !isOrdinary(behind))
        return {};
    if (left < right) {
        const FoundBox deleted = FindSpanningBox(content, left, right);
        if (!isPlainToken(deleted.box) || !isOrdinary(deleted.box))
            return {};
    }
    if (makesCommentMark(before, replacement, behind))
        return {};
    WindowSearch search(left, right);
    search.search(content, 0);
    return search.found;
}
