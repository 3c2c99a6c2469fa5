// Selections that grow by what people read: a word, the expression around it, the structure around that.
#pragma once

class Box;
class Selection;

// The word or the run of signs at the caret becomes the selection; otherwise the smallest structure around
// what is selected. False when there is none.
bool ExpandToStructure(Selection& selection);
// For a caret in a token. At the end of a word it is that word.
bool SelectWordAt(Selection& selection);
