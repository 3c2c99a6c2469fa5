// Where a word may be divided at the end of a line.
#pragma once

#include "Foundation/Geometry.h"

#include <string_view>
#include <vector>

struct CellStyle;

struct HyphenPoint
{
    int position = 0;        // in the word
    bool needsHyphen = true; // behind a dash there is none

    friend bool operator==(HyphenPoint const&, HyphenPoint const&) = default;
};

// In rising order, as the style's HyphenationOptions allow. Soft hyphens, where the word has any, are the
// only places.
std::vector<HyphenPoint> FindHyphenPoints(CellStyle const* style, std::u16string_view word);

// The places that the dictionary of the style's language knows, between letters in lower case.
std::vector<int> HyphenateWord(CellStyle const* style, std::u16string_view letters);

// What is drawn behind a divided word.
std::u16string_view GetHyphen(CellStyle const* style);
FixCoord GetHyphenWidth(CellStyle const* style);
