#include "Editing/Selecting/FindReplace.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Selecting/ReplaceRanges.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/LexicalClass.h"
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
Match matchIn(std::u16string_view text, int from, int to, FindRequest const& find)
{
    for (int i = 0; i < to - from; ++i) {
        const int start = find.isForward ? from + i : to - 1 - i;
        if (const int length =
                MatchAt(text.substr(std::size_t(start)), find.text, find.ignoresCase, find.ignoresSpacing))
            return CharacterRange{start, length};
    }
    return std::nullopt;
}

Match nextMatch(std::u16string_view text, int start, FindRequest const& find)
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
    HideForMotion(selection);
    selection.setRange(match.start, match.end());
    SettleSelection(selection, RetryNearest);
}

struct Replacement
{
    bool isDone = false;
    int next = 0; // where the search goes on
};

// Null for one that deletes.
BoxSlot fitted(BoxSlot replacement, Selection const& selection)
{
    if (BoxIsEmptyPlaceholderToken(replacement.get()))
        return nullptr;
    KeepTogether(replacement, NeighboursOf(selection));
    return replacement;
}

Replacement replaceMatch(Selection& selection, CharacterRange const& match, FindRequest const& find)
{
    selectMatch(selection, match);
    const int left = selection.left(), charactersBehind = selection.root->characterCount - selection.last();
    BoxSlot replacement = fitted(find.replacement->clone(), selection);
    const int length = replacement ? replacement->characterCount : 0;
    const bool isDone = CommitEdit(selection, std::move(replacement), -length);
    return {isDone, find.isForward ? selection.root->characterCount - charactersBehind : left};
}

// Up to the end of the content, or to its beginning, but none that begins among so many characters there.
int replaceFrom(Selection& selection, int start, int charactersLeft, FindRequest const& find)
{
    int count = 0;
    while (const Match match = nextMatch(textOf(*selection.root), start, find)) {
        const int characters = selection.root->characterCount;
        if (find.isForward ? match->start >= characters - charactersLeft : match->start < charactersLeft)
            break;
        auto const [isDone, next] = replaceMatch(selection, *match, find);
        start = next;
        count += int(isDone);
    }
    return count;
}

bool isLocked(Box const& box)
{
    return (box.resolvedStyle && !GetCellStyleBool(box.resolvedStyle, StyleOption::Editable)) ||
           std::ranges::any_of(box.children(),
                               [](BoxSlot const& child) { return child && isLocked(*child); });
}

int writtenIn(std::u16string_view text)
{
    return int(text.size() - std::size_t(std::ranges::count(text, EmptyOperandCharacter)));
}

// Where so many characters that somebody wrote stand behind.
int placeBefore(int written, std::u16string_view text)
{
    std::size_t place = text.size();
    while (place > 0 && (written > 0 || text[place - 1] == EmptyOperandCharacter))
        written -= int(text[--place] != EmptyOperandCharacter);
    return int(place);
}

// Where the replacement would fall apart it is another one, with brackets.
std::vector<ReplacedRange> replacedRanges(Box const& formula, std::span<CharacterRange const> matches,
                                          Box const& replacement, std::vector<BoxSlot>& bracketed)
{
    std::vector<ReplacedRange> ranges;
    for (CharacterRange const& match : matches)
        ranges.push_back({match, BoxIsEmptyPlaceholderToken(&replacement) ? nullptr : &replacement});
    if (StripWrapperBoxes(&replacement)->is(BoxFlag::Leaf))
        return ranges;
    const std::vector<Neighbours> neighbours = NeighboursOf(formula, matches);
    for (std::size_t i = 0; i < ranges.size(); ++i) {
        BoxSlot kept = replacement.clone();
        KeepTogether(kept, neighbours[i]);
        if (kept->characterCount == replacement.characterCount)
            continue;
        ranges[i].replacement = kept.get();
        bracketed.push_back(std::move(kept));
    }
    return ranges;
}

// In one edit; the last one is selected. False where a part is locked, so that only the others can be
// replaced, and where cells stand in the text, which are to stay the same ones.
bool replaceAtOnce(Selection& selection, std::u16string_view text, std::span<CharacterRange const> matches,
                   FindRequest const& find)
{
    Box const& root = *selection.root;
    if (matches.size() < 2 || root.has(BoxMark::HoldsInlineCell) || isLocked(root))
        return false;
    const int length = root.characterCount;
    Selection all = selection;
    all.setRange(0, length);
    BoxSlot content = CopySelectedBoxes(all);
    if (!content || content->characterCount != length)
        return false;
    std::vector<BoxSlot> bracketed;
    std::vector<ReplacedRange> ranges = replacedRanges(*content, matches, *find.replacement, bracketed);
    const int lastLength = ranges.back().replacement ? ranges.back().replacement->characterCount : 0;
    ReplaceRanges(content, std::move(ranges));
    content->setNeedsFormatRecursive();
    const int behind =
        content->characterCount -
        placeBefore(writtenIn(text.substr(std::size_t(matches.back().end()))), textOf(*content));
    selectMatch(selection, {0, length});
    return CommitEdit(selection, std::move(content), -behind - lastLength, -behind, true, SplitOptions(1));
}

// All that begin there, in the order of the text.
std::vector<CharacterRange> matchesBetween(std::u16string_view text, int from, int to,
                                           FindRequest const& find)
{
    std::vector<CharacterRange> matches;
    for (int place = from; place < to;) {
        const int length =
            MatchAt(text.substr(std::size_t(place)), find.text, find.ignoresCase, find.ignoresSpacing);
        if (length > 0)
            matches.push_back({place, length});
        place += std::max(length, 1);
    }
    return matches;
}

}

FindRequest::FindRequest(BoxSlot pattern, BoxSlot replacement)
    : text(pattern ? textOf(*pattern) : std::u16string()), replacement(std::move(replacement))
{}

namespace {

// Whether the blank there stands between two parts of words.
bool partsWords(std::u16string_view text, std::size_t place)
{
    const auto isWord = [&](std::size_t at) { return at < text.size() && !IsNameDelimiter(text[at], 0, 0); };
    const std::size_t next = std::min(text.find_first_not_of(u' ', place), text.size());
    return place > 0 && isWord(place - 1) && isWord(next);
}

}

int MatchAt(std::u16string_view text, std::u16string_view pattern, bool ignoresCase, bool ignoresSpacing)
{
    if (text.empty() || text.front() == EmptyOperandCharacter)
        return 0;
    const auto isSame = [ignoresCase](Unicode a, Unicode b) {
        return a == b || (ignoresCase && Latin1ToLower(a) == Latin1ToLower(b));
    };
    const auto isLooseBlank = [ignoresSpacing](std::u16string_view of, std::size_t place) {
        return ignoresSpacing && place > 0 && of[place] == ' ' && !partsWords(of, place);
    };
    std::size_t length = 0;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == EmptyOperandCharacter || isLooseBlank(pattern, i))
            continue;
        while (length < text.size() && (text[length] == EmptyOperandCharacter || isLooseBlank(text, length)))
            ++length;
        if (length == text.size() || !isSame(text[length], pattern[i]))
            return 0;
        ++length;
    }
    return int(length);
}

Match FindInBoxWithWrap(Box const& box, int start, FindRequest const& find)
{
    const std::u16string text = textOf(box);
    const Match match = nextMatch(text, start, find);
    if (match || !find.wraps)
        return match;
    return nextMatch(text, find.isForward ? 0 : int(text.size()), find);
}

bool FindNextMatch(Selection& selection, FindRequest const& find)
{
    if (!selection.root)
        return false;
    selection.normalizeCaret(CursorRight, false);
    const Match match = FindInBoxWithWrap(*selection.root, searchStart(selection, find.isForward), find);
    if (match)
        selectMatch(selection, *match);
    return match.has_value();
}

bool ReplaceSelected(Selection& selection, BoxSlot replacement)
{
    return CommitEdit(selection, fitted(std::move(replacement), selection));
}

int ReplaceMatches(Selection& selection, FindRequest const& find, bool replacesAll)
{
    if (!selection.root || !find.replacement)
        return FindNextMatch(selection, find);
    selection.normalizeCaret(CursorRight, false);
    const int start = searchStart(selection, find.isForward);
    if (!replacesAll) {
        const Match match = FindInBoxWithWrap(*selection.root, start, find);
        return match && replaceMatch(selection, *match, find).isDone;
    }
    const std::u16string text = textOf(*selection.root);
    const int end = int(text.size());
    const bool goesForward = find.isForward || find.wraps, goesBack = !find.isForward || find.wraps;
    const std::vector<CharacterRange> matches =
        matchesBetween(text, goesBack ? 0 : start, goesForward ? end : std::min(start, end), find);
    if (replaceAtOnce(selection, text, matches, find))
        return int(matches.size());
    const int charactersBehind = selection.root->characterCount - start;
    const int count = replaceFrom(selection, start, 0, find);
    if (!find.wraps)
        return count;
    // What was replaced may hold the pattern again.
    const int characters = selection.root->characterCount;
    return count + (find.isForward ? replaceFrom(selection, 0, characters - start, find)
                                   : replaceFrom(selection, characters, characters - charactersBehind, find));
}
