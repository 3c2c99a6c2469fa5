// How commands run on a notebook. The rooms name their functions in rows (Platform/Commands.h):
//
//     {CommandOrOption::CellSplit, OnNotebook<SplitCellAtSelection>},
#pragma once

#include "Platform/Commands.h"

#include <type_traits>

// Hands all of them to the dispatcher, with the rules by which they run.
void InitNotebookCommands();

// What was being composed counts as typed before. What would break up a structure that warns of it asks, and
// begins again. A window scrolls to what is selected then.
bool RunOnNotebook(CommandCall& call, bool (*run)(Notebook& notebook, CommandRecord const& record));

template <auto run>
bool OnNotebook(CommandCall& call)
{
    if constexpr (std::is_invocable_v<decltype(run), Notebook&>)
        return RunOnNotebook(call,
                             [](Notebook& notebook, CommandRecord const&) { return bool(run(notebook)); });
    else
        return RunOnNotebook(call, run);
}
