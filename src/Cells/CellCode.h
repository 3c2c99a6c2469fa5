// Code in cells that come from others, as Boxes/HarmlessContent.h tells it.
#pragma once

#include <vector>

class Notebook;
struct Cell;
struct CellStyle;

// Also where the cell could be evaluated and nobody can read it. A picture is never looked into: only its
// options can hold some.
bool HoldsCode(Cell& cell);
// Without its options. What was found out about texts of files stays known.
bool ContentHoldsCode(Cell& cell);
// In its cells, options or styles.
bool HoldsCode(Notebook& notebook);
// Of those that nobody has looked at yet, as many as a reader wants to hear of.
std::vector<Cell*> UnreadCellsWithCode(Notebook& notebook);
// What a style sets without code, over one without values.
CellStyle* StyleWithoutCode(CellStyle* style);

// Words among others that nobody sees, and that become code where both are pasted into an input.
bool HoldsUnseenWords(Cell& cell);
// The same of what becomes input where it is pasted, and hides words by other means than their styles.
bool HidesCodeInInput(Cell& piece);
// Whether evaluating it does more than it shows.
bool HidesCode(Cell& cell);
