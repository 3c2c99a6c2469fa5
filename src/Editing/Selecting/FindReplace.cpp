#include "Editing/Selecting/FindReplace.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/Traversal.h"
#include "Editing/Actions/ActionSteps.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>
#include <utility>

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
