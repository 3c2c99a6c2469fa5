// Scans an edited line again where tokens may have run together or apart. Boxes whose characters are still
// the same token stay as they are.
#pragma once

#include "Editing/SplitLine.h"

struct CellStyle;

struct Retokenizing
{
    CellStyle* style = nullptr;
    bool goesOn = false;       // there is more of the line behind the right part: a string may end there
    bool autoReplaces = false; // a token that ends at the cursor may stand for something else
    bool isText = false;       // within a string: styled words are boxes of their own
    // Counted in characters; both go on pointing at the same ones.
    int leftCount = 0; // those of the left part
    int cursor = 0;    // from there
    int selected = 0;  // from the cursor on: a placeholder that came with what a text stands for
};

// The seam lies between the left part of one line and the right part of the other, which may be the same.
void Tokenize(SplitLine& left, SplitLine& right, Retokenizing& work);
