// Replacing characters inside a box while what is around them stays correctly parsed: the box is taken apart
// into a line, the new content goes between the parts, and the line is read again.
#pragma once

#include "Boxes/Box.h"
#include "Editing/LineDEQueue.h"
#include "Editing/UpdateInfo.h"

// The common end of boxSplitLeftAndRight.
BoxSlot BoxSplitLeftAndRightFinalizer(BoxSlot box, int left, int right, LineDEQueue& line,
                                      BoxSlot replacement, int& shift, SplitInfo const& info);
