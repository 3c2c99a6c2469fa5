// Pages of other notebooks, to which a printed one refers.
#pragma once

class Notebook;
struct cellRecord;

// Its number where the cell's notebook is printed. 0 while the pages of that are being counted, since it may
// refer back.
int PageOnPaper(cellRecord& cell);
int LastPageOnPaper(Notebook& notebook);
