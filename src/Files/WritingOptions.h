// What is written of a notebook or a cell, and how. Handed down, never global.
#pragma once

#include "Foundation/Streams/LongTexts.h"

#include <vector>

struct WritingOptions
{
    bool cellWrappers = true; // Cell[…] with style and options around each content
    bool copiesStored = true; // cells that nobody has changed are written as they stand in their file
    bool writesFileOutlineCache = true; // the comments that open a file faster
    bool isShownInCell = false;         // the cell shows its own expression
    int lineWidth = 78;
    bool maintainDynamicCaches = true;
    std::vector<LongText>* longTexts = nullptr; // takes them, so that nobody copies them more than once
};
