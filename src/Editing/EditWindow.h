// The part of a row that an edit can change. An operator binds its neighbours: as long as the operands at
// both ends of that part come out of the parser as they went in, side by side in one row, nothing beyond them
// is concerned. So a key press costs what is near it, however long the formula is.
#pragma once

#include "Boxes/Box.h"

class RowBox;

struct EditWindow
{
    RowBox* row = nullptr;
    int first = 0, last = 0; // its children [first, last)
    int start = 0;           // the place of the first one in the content
    bool isEnclosed = false; // the row fills a pair of brackets

    explicit operator bool() const { return row != nullptr; }
};

// None where the text can concern more than its neighbours, as quotes and brackets do, and where there is
// nothing to be saved.
EditWindow FindEditWindow(Box& content, int left, int right, Box const* replacement);
