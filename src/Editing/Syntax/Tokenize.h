// Scans an edited line again where tokens may have run together or apart. Boxes whose characters are still
// the same token stay as they are.
#pragma once

#include "Editing/LineDEQueue.h"
#include "Expressions/LexicalInfo.h"

struct sCellStyle;

struct Retokenizing
{
    sCellStyle* style = nullptr;
    LexicalInfo const* previous = nullptr; // null: that of the last box on the left
    bool isInString = false;
    bool autoReplaces = false; // what ends at the cursor may be an abbreviation
    // Counted in characters; both go on pointing at the same ones.
    int leftCount = 0; // those of the left part
    int cursor = 0;    // from there
    int addedToRight = 0;
};

// The seam lies between the left part of one line and the right part of the other, which may be the same.
void Tokenize(LineDEQueue& left, LineDEQueue& right, Retokenizing& work);
