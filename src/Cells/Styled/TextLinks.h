// What a click on text does that acts: a link calls its function, a counter or value that names another place
// leads there.
#pragma once

#include "Cells/ContentSelection.h"
#include "Expressions/ExprObject.h"

#include <string>
#include <vector>

class BoxOptions;
class EvaluationContext;
class Notebook;
struct HotText;
class StyledText;
struct Cell;

// It takes place when the walk is over.
void FollowLink(Cell& cell, StyledText const& text, HotText const& link);
void FollowLink(Cell& cell, ExprRef const& call);
// The one in which the caret stands, or that is selected; null without one.
ExprRef CallOfSelectedLink(Notebook& notebook);
// All that act, from front to back.
std::vector<ContentSelection::Range> LinksIn(Cell& cell);
// Those that readers of a document can follow: to an address on the web, or to the cell that has the tag.
// Also in formulas and tables.
struct ReadersLink
{
    std::vector<Rect> areas; // in the outermost cell
    std::string address, tag;
};
std::vector<ReadersLink> LinksForReaders(Cell& cell);
// By the options of a counter or value; null when it names no place.
ExprRef CallOfReference(BoxOptions const& options);

// Where a call leads on the web, as readers are told; empty for any other.
std::u16string ShownAddressOf(EvaluationContext const& context, ExprObject const& call);
std::u16string WebAddressOfLink(Cell& cell, StyledText const& text, HotText const& link);
// What the status line says of it: where it leads on the web, else what its author has written.
std::u16string NoteOfLink(Cell& cell, StyledText const& text, HotText const& link);
