#include "Kernels/Packets/SuspendedScreenUpdates.h"

#include <algorithm>

static void change(Notebook& notebook, int holds)
{
    notebook.drawingHolds += holds;
    if (notebook.display)
        notebook.display->setDrawingHeld(notebook.drawingHolds > 0);
}

SuspendedScreenUpdates::~SuspendedScreenUpdates()
{
    for (LiveRef<Notebook> const& notebook : held)
        if (notebook)
            change(*notebook, -1);
}

void SuspendedScreenUpdates::hold(Notebook& notebook)
{
    held.emplace_back(notebook);
    change(notebook, 1);
}

bool SuspendedScreenUpdates::release(Notebook const& notebook)
{
    const auto found = std::ranges::find(held, &notebook, [](auto const& each) { return each.get(); });
    if (found == held.end())
        return false;
    change(**found, -1);
    held.erase(found);
    return true;
}
