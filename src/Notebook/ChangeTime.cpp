#include "Notebook/ChangeTime.h"

#include "Foundation/Everlasting.h"
#include "Foundation/Time1900.h"

#include <unordered_map>
#include <unordered_set>

static std::unordered_map<Notebook const*, double>& times()
{
    static Everlasting<std::unordered_map<Notebook const*, double>> only;
    return *only;
}

double NotebookChangeTime(Notebook const& notebook)
{
    auto const found = times().find(&notebook);
    return found == times().end() ? 0 : found->second;
}

void NoteNotebookChange(Notebook const& notebook)
{
    times()[&notebook] = GetCurrentTime1900();
}

void ForgetNotebookChange(Notebook const& notebook)
{
    times().erase(&notebook);
    ForgetChosenValues(notebook);
}

static std::unordered_set<Notebook const*>& notebooksWithChoices()
{
    static Everlasting<std::unordered_set<Notebook const*>> only;
    return *only;
}

bool HoldsChosenValues(Notebook const& notebook)
{
    return notebooksWithChoices().contains(&notebook);
}

void NoteChosenValue(Notebook const& notebook)
{
    NoteNotebookChange(notebook);
    notebooksWithChoices().insert(&notebook);
}

void ForgetChosenValues(Notebook const& notebook)
{
    notebooksWithChoices().erase(&notebook);
}
