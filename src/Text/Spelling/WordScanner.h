// The words of a text, as a spelling checker counts them.
#pragma once

#include "Options/CommandTable.h"
#include "Options/KeywordTypes.h"

#include <string_view>

struct ScannedWord
{
    int start = 0, end = 0;
    bool startsSentence = false;
};

class WordScanner
{
public:
    WordScanner(std::u16string_view text, int start, KeywordSet<WordSplitting> splitting = {});

    // False at the end of the text.
    bool next(ScannedWord& word);

private:
    bool isSeparator(int place) const;
    bool startsPart(int place) const;
    // Behind an address or the name of a file that begins here; the place itself where none does.
    int endOfName() const;
    char16_t at(int place) const
    {
        return place >= 0 && place < int(text.size()) ? text[std::size_t(place)] : u'\0';
    }

    std::u16string_view const text;
    KeywordSet<WordSplitting> const splitting;
    int place;
};
