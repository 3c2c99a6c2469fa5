#include "Editing/Selecting/FindReplace.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Traversal.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionQueries.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

namespace {

// Without the mark behind the last character.
std::u16string textOf(Box const& box)
{
    std::u16string text = FlattenTree(&box);
    if (!text.empty())
        text.pop_back();
    return text;
}

using Match = std::optional<CharacterRange>;

// The first one that begins in the range, from one end to the other.
Match matchIn(std::u16string_view text, int from, int to, FindDataRepresentations const& find)
{
    for (int i = 0; i < to - from; ++i) {
        const int start = find.isForward ? from + i : to - 1 - i;
        if (const int length = MatchAt(text.substr(std::size_t(start)), find.text, find.ignoresCase))
            return CharacterRange{start, length};
    }
    return std::nullopt;
}

Match nextMatch(std::u16string_view text, int start, FindDataRepresentations const& find)
{
    const int end = int(text.size());
    start = std::clamp(start, 0, end);
    return find.isForward ? matchIn(text, start, end, find) : matchIn(text, 0, start, find);
}

int searchStart(Selection const& selection, bool isForward)
{
    if (!IsUsable(selection))
        return 0;
    return isForward ? selection.last() : selection.left();
}

void selectMatch(Selection& selection, CharacterRange const& match)
{
    HideSelection(selection);
    selection.setRange(match.start, match.end());
    SettleSelection(selection, eRetryNearest);
}

// Answers where the search goes on.
int replaceMatch(Selection& selection, CharacterRange const& match, FindDataRepresentations const& find)
{
    selectMatch(selection, match);
    const int left = selection.left(), charactersBehind = selection.root->nChars - selection.last();
    const bool isEmpty = BoxIsEmptyPlaceholderToken(find.replacement.get());
    BoxSlot replacement = isEmpty ? nullptr : find.replacement->clone();
    const int length = replacement ? replacement->nChars : 0;
    CommitEdit(selection, std::move(replacement), -length);
    return find.isForward ? selection.root->nChars - charactersBehind : left;
}

// Up to the end of the content, or to its beginning, but none that begins among so many characters there.
bool replaceFrom(Selection& selection, int start, int charactersLeft, FindDataRepresentations const& find)
{
    bool isFound = false;
    while (const Match match = nextMatch(textOf(*selection.root), start, find)) {
        const int characters = selection.root->nChars;
        if (find.isForward ? match->start >= characters - charactersLeft : match->start < charactersLeft)
            break;
        start = replaceMatch(selection, *match, find);
        isFound = true;
    }
    return isFound;
}

// Finds the names that are matched, each as a whole. A string has its text from elsewhere.
class MatchedNames final : public BasicTraverseData
{
public:
    explicit MatchedNames(std::span<CharacterRange const> matches) : matches(matches) {}

    bool visit(Box& box, int position) override
    {
        if (isComplete() || matches[names.size()].start >= position + box.nChars)
            return isComplete();
        if (!box.is(BoxTypeNumber::BasicBox))
            return box.is(BoxTypeNumber::TextBox) || box.traverseChildPositions(position, *this);
        const CharacterRange match = matches[names.size()];
        const bool isName = match == CharacterRange{position, box.nChars} &&
                            box.getLexInfo() == SymbolLexInfo && box.cstyle &&
                            GetCellStyleBool(box.cstyle, CellStyleCommand::Editable);
        if (isName)
            names.push_back(static_cast<BasicBox*>(&box));
        return !isName;
    }
    bool isComplete() const { return names.size() == matches.size(); }

    std::vector<BasicBox*> names;

private:
    std::span<CharacterRange const> matches;
};

void recomputeAllFlags(Box& box)
{
    for (BoxSlot const& child : box.children())
        if (child)
            recomputeAllFlags(*child);
    box.recomputeFlags();
}

// One name for another changes nothing around it: all of them are replaced in one edit. False when there is
// more to it than that.
bool renameAll(Selection& selection, std::span<CharacterRange const> matches,
               FindDataRepresentations const& find)
{
    Box const* const name = find.replacement.get();
    if (matches.size() < 2 || !name->is(BoxTypeNumber::BasicBox) || name->getLexInfo() != SymbolLexInfo)
        return false;
    const int length = selection.root->nChars;
    Selection all = selection;
    all.setRange(0, length);
    BoxSlot content = SelectionToBoxCopy(all);
    if (!content || content->nChars != length)
        return false;
    MatchedNames found(matches);
    found.visit(*content, 0);
    if (!found.isComplete())
        return false;
    for (BasicBox* const each : found.names)
        each->setCharacters(name->characters());
    recomputeAllFlags(*content);
    content->setNeedsFormatRecursive();
    BoxSetNeedsReparseRecursive(*content);
    const int behind = find.isForward ? length - matches.back().end()
                                      : content->nChars - matches.front().start - name->nChars;
    selectMatch(selection, {0, length});
    // Where a part is locked the others are replaced one by one.
    return CommitEdit(selection, std::move(content), -behind - name->nChars, -behind, true, SplitInfo(1));
}

// All that begin there, in the order of the text.
std::vector<CharacterRange> matchesBetween(std::u16string_view text, int from, int to,
                                           FindDataRepresentations const& find)
{
    std::vector<CharacterRange> matches;
    for (int place = from; place < to;) {
        const int length = MatchAt(text.substr(std::size_t(place)), find.text, find.ignoresCase);
        if (length > 0)
            matches.push_back({place, length});
        place += std::max(length, 1);
    }
    return matches;
}

}

FindDataRepresentations::FindDataRepresentations(BoxSlot pattern, BoxSlot replacement)
    : text(pattern ? textOf(*pattern) : std::u16string()), replacement(std::move(replacement))
{}

int MatchAt(std::u16string_view text, std::u16string_view pattern, bool ignoresCase)
{
    if (text.empty() || text.front() == EmptyOperandCharacter)
        return 0;
    const auto isSame = [ignoresCase](Unicode a, Unicode b) {
        return a == b || (ignoresCase && Latin1ToLower(a) == Latin1ToLower(b));
    };
    std::size_t length = 0;
    for (const Unicode wanted : pattern) {
        if (wanted == EmptyOperandCharacter)
            continue;
        while (length < text.size() && text[length] == EmptyOperandCharacter)
            ++length;
        if (length == text.size() || !isSame(text[length], wanted))
            return 0;
        ++length;
    }
    return int(length);
}

Match FindInBoxWithWrap(Box const& box, int start, FindDataRepresentations const& find)
{
    const std::u16string text = textOf(box);
    const Match match = nextMatch(text, start, find);
    if (match || !find.wraps)
        return match;
    return nextMatch(text, find.isForward ? 0 : int(text.size()), find);
}

Match FindBoxPattern(Box const& box, Box const& pattern)
{
    return FindInBoxWithWrap(box, 0, FindDataRepresentations(pattern.clone()));
}

bool FindNextMatch(Selection& selection, FindDataRepresentations const& find)
{
    if (!selection.root)
        return false;
    selection.normalizeCursor(CursorRight, false);
    const Match match = FindInBoxWithWrap(*selection.root, searchStart(selection, find.isForward), find);
    if (match)
        selectMatch(selection, *match);
    return match.has_value();
}

bool ReplaceMatches(Selection& selection, FindDataRepresentations const& find, bool replacesAll)
{
    if (!selection.root || !find.replacement)
        return FindNextMatch(selection, find);
    selection.normalizeCursor(CursorRight, false);
    const int start = searchStart(selection, find.isForward);
    if (!replacesAll) {
        const Match match = FindInBoxWithWrap(*selection.root, start, find);
        if (match)
            replaceMatch(selection, *match, find);
        return match.has_value();
    }
    const std::u16string text = textOf(*selection.root);
    const int end = int(text.size());
    const bool goesForward = find.isForward || find.wraps, goesBack = !find.isForward || find.wraps;
    if (renameAll(selection,
                  matchesBetween(text, goesBack ? 0 : start, goesForward ? end : std::min(start, end), find),
                  find))
        return true;
    const int charactersBehind = selection.root->nChars - start;
    const bool isFound = replaceFrom(selection, start, 0, find);
    if (!find.wraps)
        return isFound;
    // What was replaced may hold the pattern again.
    const int characters = selection.root->nChars;
    const bool isFoundBefore = find.isForward
                                   ? replaceFrom(selection, 0, characters - start, find)
                                   : replaceFrom(selection, characters, characters - charactersBehind, find);
    return isFound || isFoundBefore;
}
