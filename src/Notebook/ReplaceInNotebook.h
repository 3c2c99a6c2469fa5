// All places of a notebook where something stands, and something else in their place.
#pragma once

#include "Cells/CellContent.h"
#include "Options/KeywordTypes.h"

class Notebook;

// What of a cell is searched.
constexpr KeywordSet<FindElement> InContents{FindElement::CellContents};
bool IsCellFound(Cell& cell, ContentQuery const& query, KeywordSet<FindElement> elements);
// Selects the cells. False, with the selection as it was, when there are none.
bool FindAllInNotebook(Notebook& notebook, ContentQuery const& query,
                       KeywordSet<FindElement> elements = InContents);

// What is selected in a content; false where it must stay as it is. A formula that was looked for is replaced
// by one.
bool ReplaceSelectedText(Notebook& notebook, std::u16string_view replacement,
                         std::u16string_view formula = {});
// Only when what is selected is a match.
bool ReplaceMatch(Notebook& notebook, ContentQuery const& query, std::u16string_view replacement);
// From the beginning; answers how many there were. One Undo takes all of it back.
int ReplaceAllInNotebook(Notebook& notebook, ContentQuery query, std::u16string_view replacement);
