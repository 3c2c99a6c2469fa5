// The content of a cell in the parts in which it is stored and evaluated. Line breaks that end statements
// divide it; one within a statement, as in a list over several lines, does not.
#pragma once

#include "Boxes/Box.h"

#include <vector>

class BoxDataBox;

struct Statement
{
    std::vector<Box const*> boxes; // side by side on its lines
    int start = 0, end = 0;        // the characters of the content that it takes up
    bool isLineBreak = false;      // which is stored between the others
};

struct Statements
{
    // Styles and the like around all of them that go to the kernel too, from the outermost on.
    std::vector<Box const*> wrappers;
    std::vector<Statement> all;
};

// Everything but what a parser put in, with the line breaks.
Statements StoredStatements(BoxDataBox const& root);
// Without line breaks, space and comments.
Statements InputStatements(BoxDataBox const& root);
