// What a click on text does that acts: a link calls its function, a counter or value that names another place
// leads there.
#pragma once

#include "Cells/ContentSelection.h"
#include "Expressions/ExprObject.h"

#include <string>
#include <vector>

class BoxMetaclass;
class EvaluationContext;
class Notebook;
struct HotText;
class VXRec;
struct cellRecord;

// It takes place when the walk is over.
void FollowLink(cellRecord& cell, VXRec const& text, HotText const& link);
void FollowLink(cellRecord& cell, ExprRef const& call);
// The one in which the caret stands, or that is selected; null without one.
ExprRef CallOfSelectedLink(Notebook& notebook);
// All that act, from front to back.
std::vector<ContentSelection::Range> LinksIn(cellRecord& cell);
// Those that readers of a document can follow: to an address on the web, or to the cell that has the tag.
// Also in formulas and tables.
struct ReadersLink
{
    std::vector<NRect> areas; // in the outermost cell
    std::string address, tag;
};
std::vector<ReadersLink> LinksForReaders(cellRecord& cell);
// By the options of a counter or value; null when it names no place.
ExprRef CallOfReference(BoxMetaclass const& options);

// Where a call leads on the web, as readers are told; empty for any other.
std::u16string ShownAddressOf(EvaluationContext const& context, ExprObject const& call);
std::u16string WebAddressOfLink(cellRecord& cell, VXRec const& text, HotText const& link);
// What the status line says of it: where it leads on the web, else what its author has written.
std::u16string NoteOfLink(cellRecord& cell, VXRec const& text, HotText const& link);
