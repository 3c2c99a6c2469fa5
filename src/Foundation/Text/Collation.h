// The order in which lists of names are shown: letters without regard to case and accents, then punctuation,
// then digits, and whatever decorates the beginning of a name does not count. Names are UTF-8 unless said
// otherwise.
#pragma once

#include <string_view>

// The part of a name that decides its place: "$Version" is found under V, "\[Alpha]" under A.
std::string_view GetNameSortKey(std::string_view name);

// For the help index: names that begin with "+++" and a Japanese reading come last, in the order of the
// reading.
int CompareIndexNames(const char* a, const char* b);
// Voiced and unvoiced sounds count as the same at first, and a prolonged vowel as that vowel.
int CompareJapaneseNames(std::string_view a, std::string_view b);

// The code in Shift-JIS that stands for a katakana and its voiced forms; any other code is itself.
int FoldKatakanaVoicing(int shiftJISCode);
