#include "Notebook/ChangeTime.h"

#include "Foundation/Everlasting.h"
#include "Foundation/Time1900.h"
#include "Notebook/Notebook.h"

#include <unordered_map>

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
