// A table in brackets or bars is a matrix. In any other of a text the entries are words, until one holds a
// structure, such as a power.
#pragma once

class Box;
class GridBox;
struct CellStyle;

// A column of two in round brackets. In texts it is as small as a fraction, so that it keeps their lines
// together.
bool IsBinomial(GridBox const& grid);
// Of the style of the text around it.
bool HoldsWords(Box const& table, CellStyle const* style);
// The same, or for words one with the blanks that were typed, and upright letters.
CellStyle* StyleInTableOfWords(CellStyle* style, Box const& entry);
// Whether it is such a style.
bool IsStyleOfWords(CellStyle const* style);
