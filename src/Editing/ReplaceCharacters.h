// Replacing characters inside a box while what is around them stays correctly parsed: the box is taken apart
// into a line, the new content goes between the parts, the tokens that meet there are scanned again, and the
// line is parsed.
#pragma once

#include "Boxes/Box.h"
#include "Editing/EditReport.h"
#include "Editing/SplitLine.h"

// Puts the replacement, null for a deletion, in the place of the characters [left, right) of the box and
// parses again what it meets there. The slot holds what stands from then on, and `selected` says where in it
// the selection lies. With a style everything is laid out. Without one the language is that of a style that
// is only read.
void ReplaceCharacters(BoxSlot& slot, int left, int right, BoxSlot replacement, CharacterRange& selected,
                       EditReport* update, CellStyle* style, CellStyle* language = nullptr);

// Whether a split at the beginning of a text takes that apart.
enum class TextSplit
{
    Never,
    Unquoted,
    Always
};

// Puts what lies before the character onto the left part of the line, and what lies behind it onto the right
// part; the rest goes. Each answers the replacement, wrapped as the box was if need be. Without a box the one
// at the gap is taken apart at the gap.
BoxSlot SplitBoxLeft(BoxSlot box, int character, SplitLine& line, BoxSlot replacement,
                     SplitOptions const& info);
BoxSlot SplitBoxRight(BoxSlot box, int character, SplitLine& line, BoxSlot replacement, TextSplit texts,
                      SplitOptions const& info);

// The common end of splitAround.
BoxSlot SplitFinisher(BoxSlot box, int left, int right, SplitLine& line, BoxSlot replacement,
                      SplitOptions const& info);

// What an edit has changed of a line, in characters.
struct SplicedRegion
{
    int start = 0, length = 0;
    int selected = 0; // behind it: a placeholder that waits to be filled
};
// Puts the new content into the gap and scans again what meets there. `start` comes with the place of the
// gap.
void FillGap(SplitLine& line, BoxSlot content, CellStyle* style, bool autoReplaces, SplicedRegion& region);

// Everything that a parser has put into rows stands side by side on the right, to be parsed anew.
void OpenAllRows(SplitLine& line);

// White space, and what the parser puts between operands: whoever looks for a neighbour steps over it.
bool IsTransparentToken(Box const& box);
// The place behind that neighbour on the left; the same place where none is between them.
int SkipTransparentBefore(Box const& root, int place);
