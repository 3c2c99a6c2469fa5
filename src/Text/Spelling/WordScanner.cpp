#include "Text/Spelling/WordScanner.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Text/Spelling/Letters.h"

namespace {

constexpr int LongestWord = 128;

bool endsSentence(char16_t character)
{
    return character == '.' || character == '!' || character == '?';
}

}

WordScanner::WordScanner(std::u16string_view text, int start, int splitting)
    : text(text), splitting(splitting), place(start)
{}

bool WordScanner::isSeparator(int position) const
{
    return IsWordBreakCharacter(at(position), at(position - 1), at(position + 1), splitting & SplitsAtHyphens,
                                splitting & SplitsAtUnderscores);
}

// In "partOfHTMLParser": Of, HTML, Parser.
bool WordScanner::startsPart(int position) const
{
    if (!(splitting & SplitsAtCapitals) || !IsUpperCase(at(position)))
        return false;
    return !IsUpperCase(at(position - 1)) || IsLowerCase(at(position + 1));
}

bool WordScanner::next(ScannedWord& word)
{
    const int size = int(text.size());
    bool isSentence = place == 0;
    for (; place < size && isSeparator(place); ++place)
        isSentence |= endsSentence(at(place)) || at(place) == '\n';
    if (place >= size)
        return false;
    // A full stop within the word before, as in "etc.", is part of it.
    isSentence |= place > 1 && at(place - 1) == ' ' && endsSentence(at(place - 2));
    word = {place, place + 1, isSentence};
    while (word.end < size && word.end - word.start < LongestWord && !isSeparator(word.end) &&
           !startsPart(word.end))
        ++word.end;
    place = word.end;
    // 'word' stands in quotes.
    if (word.end - word.start > 2 && at(word.start) == '\'' && at(word.end - 1) == '\'') {
        ++word.start;
        --word.end;
    }
    return true;
}
