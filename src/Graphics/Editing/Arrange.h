// Groups, which element covers which, and what comes from elsewhere.
#pragma once

#include "Boxes/BoxSlot.h"

class Selection;

// What they change is selected afterwards. False when there is nothing to change.
bool GroupElements(Selection& selection);
bool UngroupElements(Selection& selection);
// Within the graphic or group that they are in.
bool MoveElements(Selection& selection, bool isToFront);
// In front of all others, beside what is selected. What is no element itself becomes an inset in the middle.
bool PasteElements(Selection& selection, BoxSlot pasted);
