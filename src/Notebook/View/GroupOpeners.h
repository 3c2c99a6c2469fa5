// The triangle beside a group's first cell that opens and closes it, where ShowGroupOpener asks for one.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
struct cellRecord;

// Empty without one.
NRect NoteGroupOpenerRect(cellRecord const& cell);
void NoteDrawGroupOpener(NGraphics& graphics, cellRecord const& cell);
// While the mouse is held down on it; null when it is on none.
void SetPressedGroupOpener(cellRecord* cell);
