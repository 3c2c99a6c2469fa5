#include "Files/Opening/KnownFile.h"

#include "Cells/Cell.h"
#include "Files/FileThread.h"
#include "Files/NotebookFile.h"
#include "Files/ReadNotebook.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Resources/Paths.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// The places of cells that are the same in both. Of several equal ones the first and last are told by where
// they stand.
static void matchCells(Notebook& known, Notebook& notebook, std::vector<PackageCell>& places)
{
    const auto isSame = [](Cell const* a, Cell const* b) {
        return a && b && a->stored.text() == b->stored.text();
    };
    for (PackageCell& place : places)
        place.cell = 0;
    Cell *from = known.cells.first(), *to = notebook.cells.first();
    auto first = places.begin(), last = places.end();
    for (; first != last && isSame(from, to); from = from->node().next, to = to->node().next)
        first++->cell = to->number;
    Cell *fromEnd = known.cells.last(), *toEnd = notebook.cells.last();
    for (; first != last && to && isSame(fromEnd, toEnd) && toEnd != to->node().previous;
         fromEnd = fromEnd->node().previous, toEnd = toEnd->node().previous)
        (--last)->cell = toEnd->number;
    std::unordered_multimap<std::string_view, PackageCell*> others;
    for (; first != last; from = from->node().next)
        others.emplace(from->stored.text(), &*first++);
    for (; to && toEnd && to != toEnd->node().next; to = to->node().next)
        if (const auto same = others.find(to->stored.text()); same != others.end()) {
            same->second->cell = to->number;
            others.erase(same);
        }
}

void ReadFileFacts(Notebook& notebook)
{
    if (notebook.fileKind != Notebook::FileKind::Text && notebook.fileKind != Notebook::FileKind::Package)
        return;
    const CountedRef<NotebookFile const> known(FileOfNotebook(notebook));
    notebook.stored = {};
    const auto look = [path = notebook.filePath] { return FileExistsAndReadable(path); };
    if (!CallOnFileThread(TextResource::readingFileProgress, look).value_or(false))
        return;
    const LiveOwner<Notebook> read = LiveOwner<Notebook>::make();
    if (!ReadNotebookFile(*read, notebook.filePath) || read->fileKind != notebook.fileKind)
        return;
    NotebookFile const& file = *FileOfNotebook(*read);
    FileFacts facts = file.facts;
    if (known) {
        facts.stamp = known->facts.stamp;
        facts.digest = known->facts.digest;
    }
    matchCells(*read, notebook, facts.package);
    notebook.stored = {CountedRef<NotebookFile>::make(std::string(file.text()), facts)};
}
