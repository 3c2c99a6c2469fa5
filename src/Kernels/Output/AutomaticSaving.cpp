#include "Kernels/Output/AutomaticSaving.h"

#include "Files/SaveNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/WriterFirst.h"

#include <set>

namespace {

struct Savings
{
    std::set<int> due, refused; // numbers of notebooks
};

Savings& savings()
{
    static Everlasting<Savings> only;
    return *only;
}

void save(LiveRef<Notebook> const& notebook)
{
    if (!notebook)
        return;
    savings().due.erase(notebook->number);
    const WriterFirst writerFirst;
    if (!notebook->filePath.empty())
        SaveNotebookUnlessOthersWrote(notebook);
    else if (savings().refused.insert(notebook->number).second)
        ReportError(TextResource::autoSaveNeedsFile, NotebookTitle(*notebook, TitleUse::Name).toUTF8());
}

}

void SaveWithNewOutput(Notebook& notebook)
{
    if (notebook.isOn(StyleOption::NotebookAutoSave) && savings().due.insert(notebook.number).second)
        CallOnMainThread([saved = LiveRef<Notebook>(notebook)] { save(saved); });
}
