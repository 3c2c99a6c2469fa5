// Templates: boxes with placeholders to be filled. One of them may take what is selected.
#pragma once

#include "Boxes/BoxSearch.h"
#include "Options/KeywordTypes.h"

class Selection;

// Which placeholders count.
enum class PlaceholderKind
{
    Any = 1,
    TakesSelection = 2
};
bool IsPlaceholderOfKind(Box const& box, PlaceholderKind kind);

// The next one from the place on, or before it; with `wraps` the search goes on at the other end.
FoundBox FindPlaceholder(Box const& box, PlaceholderKind kind, int start = 0, bool isForward = true,
                         bool wraps = false);

// The template with the content in the placeholder for it, if it has one.
BoxSlot PutIntoTemplate(BoxSlot box, BoxSlot content);

// What a template gets: what is selected. A fraction or a script takes what its key would take, too, the
// operand before the caret. Null for nothing.
BoxSlot ContentForTemplate(Selection& selection, Box const& box);
// Selects what a structure can take of what is selected. An inset and an inline graphic are replaced as a
// whole.
void PrepareForInsertion(Selection& selection);

// The template with the content in the placeholder for it, in parentheses where it needs them. Of selected
// items, the parts of a list or grid, each gets a template of its own.
BoxSlot FillTemplate(Selection& selection, BoxSlot box, bool usesSelection);
// Puts it in the place of the selection. The first placeholder left is selected then, else the caret stands
// behind it; or, with `selectsAll`, all of it is selected.
void SubstituteIntoTemplate(Selection& selection, BoxSlot box, bool selectsAll = false);

// What is selected once a box has been put in.
void PlaceAfterInsert(Selection& selection, BoxSlot inserted, SelectionAfterInsert post);
