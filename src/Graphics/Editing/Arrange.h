// Groups, and which element covers which.
#pragma once

class Selection;

// What they change is selected afterwards. False when there is nothing to change.
bool GroupElements(Selection& selection);
bool UngroupElements(Selection& selection);
// Within the graphic or group that they are in.
bool MoveElements(Selection& selection, bool isToFront);
