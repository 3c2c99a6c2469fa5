#include "Notebook/ChangeTime.h"

#include "Foundation/Everlasting.h"
#include "Foundation/Time1900.h"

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
}
