// What editing actions have in common.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"

#include <string>

// A caret or a range that commands can work on.
inline bool IsUsable(Selection const& selection)
{
    return selection.type > SelectNone && selection.segmentCount() > 0;
}

// Takes the selection off the screen before its ends move; its type and the style in force at the caret stay.
void HideForMotion(Selection& selection);
// Brings the moved selection into a form that the boxes accept, and shows it.
void SettleSelection(Selection& selection, RetryAction action);

// The ends of a selection that is being extended: keys move one, the other stays. Of a range that was made
// otherwise the one in the direction of the key moves.
struct SelectionEnds
{
    SelectionEnds(Selection const& selection, bool isForward);

    int fixed = 0, moving = 0;
};
// The range between them, or the caret where they meet.
void ExtendSelection(Selection& selection, SelectionEnds const& ends);

// Of the two lines that meet at the place, the one that the selection is in: a range begins in the line
// behind a break, and ends in the one before it.
Selection::SideOfLine SideOfLineAt(Selection const& selection, int place);

// Reports that the edit would take only one of two quotes that a string does not show. The screen still shows
// the selection as it was.
bool RefusesHiddenQuote(Selection const& selection);

// Puts the box in the place of the selection, or deletes what is selected. The new selection begins and ends
// so far from the end of the new content. False when nothing has changed.
bool CommitEdit(Selection& selection, BoxSlot replacement, int leftOffset = 0, int rightOffset = 0,
                bool checksDeletable = true, SplitOptions const& split = {});

// Of the one before the place, which is several tokens; 0 for other numbers, and in code.
int LengthOfNumberWithComma(Box const& root, int place);
