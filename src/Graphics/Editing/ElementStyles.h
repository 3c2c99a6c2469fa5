// Styles for elements of graphics. Lines have a colour, a width and dashes; areas have these for their edges,
// and a filling. What is meant for one of them leaves the other alone.
#pragma once

#include "Boxes/Writing/GraphicsDirectives.h"

#include <optional>

class Box;
class Selection;

// That of all elements in the box; none when they differ.
std::optional<ElementKind> KindOfElements(Box const& box);
// The colour of texts colours all that is selected in a graphic, as a directive would.
CellStyle* WithWholeColor(CellStyle* options);
// What of the options is meant for such elements.
CellStyle* StyleForElements(CellStyle* options, ElementKind kind);
// The options that a directive sets. What it says of edges holds for lines as well. Null, after a message,
// for one that is wrong.
CellStyle* StyleOfDirective(ExprObject const* directive);

// How many of the selected elements can have these options, and how many look so.
struct StyledElements
{
    int able = 0, styled = 0;
};
StyledElements CountStyledElements(Selection const& selection, CellStyle* options);
