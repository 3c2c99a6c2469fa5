// Finding characters in a text. Objects are never found.
#pragma once

#include "Editing/Syntax/NeededBrackets.h"
#include "Text/Editing/TextMotion.h"

#include <optional>
#include <string>
#include <string_view>

struct TextQuery
{
    std::u16string_view pattern;
    bool ignoresCase = false;
    bool isForward = true;
    bool addedBrackets = false; // of formulas, with the brackets that it takes
    bool isOtherLanguage = false;
};
// The first one that lies in the range, or the last one.
std::optional<TextSpan> FindText(StyledText const& text, TextSpan range, TextQuery const& query);

// What takes the places of matches, while the text is as it was. Where the query ignores case and all is
// written in small letters, capitals are kept: "Colour" at the beginning of a sentence becomes "Color".
class TextReplacement
{
public:
    TextReplacement(std::u16string_view text, TextQuery const& query, std::u16string_view replacement);
    std::u16string at(TextSpan found);

private:
    std::u16string_view const text;
    TextQuery const query;
    std::u16string_view const replacement;
    SurroundingCode code;
};

struct TextReplaced
{
    int count = 0;
    TextSpan last{}; // where the last one stands
};
// All matches that may be edited. The new text looks like the first character of the old one.
TextReplaced ReplaceText(StyledText& text, TextQuery const& query, std::u16string_view replacement);

// A word that was just finished by the character before the caret: something stands behind it, and it is no
// part of a longer one.
std::optional<TextSpan> FindFinishedWord(StyledText const& text, int caret, std::u16string_view word,
                                         bool ignoresCase = false);
