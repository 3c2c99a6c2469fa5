// Tables in a text mostly hold words and numbers, which are no formulas: x in cm, 12,5.
#pragma once

class Box;
struct sCellStyle;

// The same, or for words one with the blanks that were typed, and upright letters.
sCellStyle* StyleInTable(sCellStyle* style, Box const& item);
// Whether it is such a style.
bool IsStyleOfWords(sCellStyle const* style);
