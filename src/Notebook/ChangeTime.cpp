#include "Notebook/ChangeTime.h"

#include "Foundation/Everlasting.h"
#include "Foundation/Time1900.h"
#include "Notebook/Notebook.h"

#include <unordered_map>

struct Change
{
    double time, steadyTime;
};

static std::unordered_map<Notebook const*, Change>& changes()
{
    static Everlasting<std::unordered_map<Notebook const*, Change>> only;
    return *only;
}

double NotebookChangeTime(Notebook const& notebook)
{
    auto const found = changes().find(&notebook);
    return found == changes().end() ? 0 : found->second.time;
}

double SecondsSinceChange(Notebook const& notebook)
{
    auto const found = changes().find(&notebook);
    return GetSteadyTime1900() - (found == changes().end() ? 0 : found->second.steadyTime);
}

void NoteNotebookChange(Notebook const& notebook)
{
    changes()[&notebook] = {GetCurrentTime1900(), GetSteadyTime1900()};
}

void ForgetNotebookChange(Notebook const& notebook)
{
    changes().erase(&notebook);
    ForgetChosenValues(notebook);
}

static std::unordered_map<Notebook const*, int>& choices()
{
    static Everlasting<std::unordered_map<Notebook const*, int>> only;
    return *only;
}

int ChosenValues(Notebook const& notebook)
{
    auto const found = choices().find(&notebook);
    return found == choices().end() ? 0 : found->second;
}

bool HoldsChosenValues(Notebook const& notebook)
{
    return ChosenValues(notebook) != 0;
}

void NoteChosenValue(Notebook const& notebook)
{
    static int last = 0;
    NoteNotebookChange(notebook);
    if (!HoldsChosenValues(notebook))
        choices()[&notebook] = ++last;
}

void ForgetChosenValues(Notebook const& notebook)
{
    choices().erase(&notebook);
}

void NoteLateValue(Notebook& notebook, int chosen)
{
    if (chosen == ChosenValues(notebook))
        NoteNotebookChange(notebook);
    else
        notebook.setModified(true);
}
