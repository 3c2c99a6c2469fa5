#include "Text/Spelling/WordScanner.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Text/Spelling/Letters.h"

#include <algorithm>

namespace {

constexpr int LongestWord = 128;

bool endsSentence(char16_t character)
{
    return character == '.' || character == '!' || character == '?';
}

// Addresses and names of files, which have an ending of a few small letters.
bool isName(std::u16string_view text)
{
    constexpr std::size_t shortestEnding = 2, longestEnding = 4;
    if (text.find(u"://") != text.npos || text.starts_with(u"www."))
        return true;
    const std::size_t stop = text.rfind(u'.');
    const std::u16string_view ending = text.substr(std::min(stop, text.size() - 1) + 1);
    return stop > 0 && stop != text.npos && ending.size() >= shortestEnding &&
           ending.size() <= longestEnding && IsLowerCase(ending.front()) &&
           std::ranges::all_of(ending, [](char16_t c) { return IsLowerCase(c) || (c >= u'0' && c <= u'9'); });
}

}

WordScanner::WordScanner(std::u16string_view text, int start, KeywordSet<WordSplitting> splitting)
    : text(text), splitting(splitting), place(start)
{}

bool WordScanner::isSeparator(int position) const
{
    return IsWordBreakCharacter(at(position), at(position - 1), at(position + 1),
                                splitting.has(WordSplitting::Hyphen),
                                splitting.has(WordSplitting::Underscore));
}

// In "partOfHTMLParser": Of, HTML, Parser.
bool WordScanner::startsPart(int position) const
{
    if (!splitting.has(WordSplitting::InternalCapitals) || !IsUpperCase(at(position)))
        return false;
    return !IsUpperCase(at(position - 1)) || IsLowerCase(at(position + 1));
}

int WordScanner::endOfName() const
{
    constexpr std::size_t longestName = 2000;
    std::u16string_view name = text.substr(std::size_t(place), longestName);
    name = name.substr(0, name.find_first_of(u" \t\n\u00A0\"<>"));
    name = name.substr(0, name.find_last_not_of(u".,;:!?)'\u2019\u201D") + 1);
    return !name.empty() && isName(name) ? place + int(name.size()) : place;
}

bool WordScanner::next(ScannedWord& word)
{
    const int size = int(text.size());
    bool isSentence = place == 0;
    for (int end = place; place < size && (isSeparator(place) || (end = endOfName()) > place);) {
        isSentence |= endsSentence(at(place)) || at(place) == '\n';
        place = std::max(end, place + 1);
    }
    if (place >= size)
        return false;
    // The scan may begin behind the end of a sentence.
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
