// Notebooks whose changes a kernel does not want to show yet. They show when it has gone.
#pragma once

#include "Notebook/Notebook.h"

#include <vector>

class SuspendedScreenUpdates
{
public:
    SuspendedScreenUpdates() = default;
    ~SuspendedScreenUpdates();
    SuspendedScreenUpdates(SuspendedScreenUpdates const&) = delete;
    SuspendedScreenUpdates& operator=(SuspendedScreenUpdates const&) = delete;

    void hold(Notebook& notebook);
    // Takes one hold back; false when there was none.
    bool release(Notebook const& notebook);

private:
    std::vector<LiveRef<Notebook>> held;
};
