// Finding what someone typed in the content of a cell, and putting something else in its place. Patterns are
// boxes too; what counts is their text.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Boxes/BoxTypes.h"

#include <optional>
#include <string>

struct CharacterRange;
class Selection;

struct FindRequest
{
    explicit FindRequest(BoxSlot pattern, BoxSlot replacement = nullptr);

    // The characters that are looked for; empty finds nothing.
    std::u16string text;
    BoxSlot replacement;
    bool ignoresCase = false;
    bool isForward = true;
    bool wraps = false; // goes on at the other end
    bool ignoresSpacing = false;
};

// How many characters the pattern takes at the start of the text; 0 when it does not match. Operands that the
// system put in count on neither side, nor do blanks that part no words when spacing is ignored.
int MatchAt(std::u16string_view text, std::u16string_view pattern, bool ignoresCase,
            bool ignoresSpacing = false);

// From the place on, in the direction of the search.
std::optional<CharacterRange> FindInBoxWithWrap(Box const& box, int start, FindRequest const& find);

// Selects the next occurrence; without one the selection stays.
bool FindNextMatch(Selection& selection, FindRequest const& find);
// With brackets where the replacement would fall apart. The caret stands behind it.
bool ReplaceSelected(Selection& selection, BoxSlot replacement);
// Replaces the next occurrence, or all that follow. Answers how many there were.
int ReplaceMatches(Selection& selection, FindRequest const& find, bool replacesAll);
