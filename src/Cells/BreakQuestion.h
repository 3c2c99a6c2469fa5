// Some structures warn before a change breaks them up. A change runs no loop: at first it leaves them whole,
// and the question waits. Whoever carries out the command asks it then, and runs the command once more.
#pragma once

#include "Foundation/Temporarily.h"

// In a change: whether it may go on.
bool MayBreakStructure();

// Whether the user agrees to what was in the way since the last time; also no when nothing was.
bool AskToBreakStructure();

// While it lives the answer is yes.
class BreakPermission
{
public:
    BreakPermission();

private:
    Temporarily<bool> const permission;
};
