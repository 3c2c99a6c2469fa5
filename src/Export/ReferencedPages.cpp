#include "Export/ReferencedPages.h"

#include "Export/PrintedPages.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellGroups.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"

#include <map>
#include <utility>
#include <vector>

namespace {

struct CountedPages
{
    double changeTime = -1;
    std::uint32_t stylesStamp = 0;
    std::vector<int> ofCells = {};
};

// A notebook that is printed asks for each reference, and again once it knows its own pages. While pages are
// counted, numbers of pages in there have a stand-in, which takes as much room: the chapters of a book refer
// to each other.
std::vector<int> const& pagesOf(Notebook& notebook)
{
    static const std::vector<int> none;
    static bool isCounting = false;
    const EntryGuard counting(isCounting);
    if (!counting)
        return none;
    static Everlasting<std::map<int, CountedPages>> byNotebook;
    CountedPages& known = (*byNotebook)[notebook.number];
    const double changeTime = NotebookChangeTime(notebook);
    if (known.changeTime == changeTime && known.stylesStamp == notebook.stylesStamp())
        return known.ofCells;
    const LiveRef<Notebook> counted = notebook; // its file may be let go for others meanwhile
    std::vector<int> pages = PrintedPages(notebook, PrintedPart::All).pagesOfCells();
    known = {pages.empty() || !counted ? -1 : changeTime, notebook.stylesStamp(), std::move(pages)};
    return known.ofCells;
}

}

int PageOnPaper(cellRecord& cell)
{
    const int index = cell.notebook().cells.indexOf(OutermostCell(cell));
    std::vector<int> const& pages = pagesOf(cell.notebook());
    return index >= 0 && index < int(pages.size()) ? pages[std::size_t(index)] : 0;
}

int LastPageOnPaper(Notebook& notebook)
{
    std::vector<int> const& pages = pagesOf(notebook);
    return pages.empty() ? 0 : pages.back();
}
