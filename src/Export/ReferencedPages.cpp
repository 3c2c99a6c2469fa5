#include "Export/ReferencedPages.h"

#include "Export/PrintedPages.h"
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
    bool isBeingCounted = false;
};

// A notebook that is printed asks for each reference, and again once it knows its own pages.
std::vector<int> const& pagesOf(Notebook& notebook)
{
    static Everlasting<std::map<int, CountedPages>> byNotebook;
    CountedPages& known = (*byNotebook)[notebook.number];
    const double changeTime = NotebookChangeTime(notebook);
    const bool isKnown = known.changeTime == changeTime && known.stylesStamp == notebook.stylesStamp();
    if (isKnown || known.isBeingCounted)
        return known.ofCells;
    known = {.isBeingCounted = true};
    std::vector<int> pages = PrintedPages(notebook, PrintedPart::All).pagesOfCells();
    known = {pages.empty() ? -1 : changeTime, notebook.stylesStamp(), std::move(pages)};
    return known.ofCells;
}

}

int PageOnPaper(cellRecord& cell)
{
    Notebook& notebook = cell.notebook();
    std::vector<int> const& pages = pagesOf(notebook);
    const int index = notebook.cells.indexOf(OutermostCell(cell));
    return index >= 0 && index < int(pages.size()) ? pages[std::size_t(index)] : 0;
}

int LastPageOnPaper(Notebook& notebook)
{
    std::vector<int> const& pages = pagesOf(notebook);
    return pages.empty() ? 0 : pages.back();
}
