#include "Kernels/Packets/ShowSelection.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"
#include "Notebook/Notebook.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct MovedSelections
{
    std::vector<LiveRef<Notebook>> notebooks;
};

MovedSelections& movedSelections()
{
    static Everlasting<MovedSelections> only;
    return *only;
}

void show()
{
    for (LiveRef<Notebook> const& notebook : std::exchange(movedSelections().notebooks, {}))
        if (notebook && notebook->display)
            notebook->display->scrollToSelection();
}

}

void ShowSelectionSoon(Notebook& notebook)
{
    auto& moved = movedSelections().notebooks;
    if (!notebook.display || std::ranges::find(moved, LiveRef<Notebook>(notebook)) != moved.end())
        return;
    moved.emplace_back(notebook);
    if (GetMainLoop() && moved.size() == 1)
        GetMainLoop()->call(show);
    else if (!GetMainLoop())
        show();
}
