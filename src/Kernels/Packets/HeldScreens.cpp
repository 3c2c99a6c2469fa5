#include "Kernels/Packets/HeldScreens.h"

#include <algorithm>

static void change(Notebook& notebook, int holds)
{
    notebook.drawingHolds += holds;
    if (notebook.display)
        notebook.display->setDrawingHeld(notebook.drawingHolds > 0);
}

HeldScreens::~HeldScreens()
{
    for (LiveRef<Notebook> const& notebook : held)
        if (notebook)
            change(*notebook, -1);
}

void HeldScreens::hold(Notebook& notebook)
{
    held.emplace_back(notebook);
    change(notebook, 1);
}

bool HeldScreens::release(Notebook const& notebook)
{
    const auto found = std::ranges::find(held, &notebook, [](auto const& each) { return each.get(); });
    if (found == held.end())
        return false;
    change(**found, -1);
    held.erase(found);
    return true;
}
