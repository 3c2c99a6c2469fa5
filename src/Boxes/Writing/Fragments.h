// Parts of boxes between two of their characters: what the lines of a cell are written from.
#pragma once

#include "Boxes/Box.h"

// A child with the characters of it that belong to the part.
struct ChildFragment
{
    Box const* box;
    int start, end;
};

// Of the children that are written, those that the characters from `start` to `end` meet. Where these show
// nothing but structure, the next one stands for it, without any character.
std::vector<ChildFragment> FragmentsOfChildren(Box const& box, int start, int end);
