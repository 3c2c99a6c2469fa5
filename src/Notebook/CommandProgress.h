// For commands on many cells: a window shows how far they are, and the key for it stops them there. What was
// done so far stays, and is one step of Undo.
#pragma once

#include "Platform/Dialogs/Progress.h"
#include "Platform/UserInterrupt.h"

class CommandProgress
{
public:
    explicit CommandProgress(std::size_t cells) : cells(long(cells)) {}

    // Before each cell; false when the user has stopped the command.
    bool goesOn()
    {
        scope.show(done++, cells);
        return !IsUserInterrupting();
    }

    // Before what nothing can stop or follow.
    void showAhead() { scope.showAhead(); }

private:
    ProgressScope scope{u"", ProgressDelay::Short, true};
    long const cells;
    long done = 0;
};
