// Tables in a text mostly hold words and numbers, which are no formulas: x in cm, 12,5.
#pragma once

class Box;
struct CellStyle;

// The same, or for words one with the blanks that were typed, and upright letters.
CellStyle* StyleInTable(CellStyle* style, Box const& item);
// Whether it is such a style.
bool IsStyleOfWords(CellStyle const* style);
