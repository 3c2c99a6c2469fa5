#include "Export/ReferencedPages.h"

#include "Cells/Layout/CellLayout.h"
#include "Export/PrintedPages.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/WriteCell.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/Time1900.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellGroups.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"
#include "Platform/Dialogs/Progress.h"

#include <algorithm>
#include <map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

struct CountedPages
{
    double changeTime = -1;
    std::uint32_t stylesStamp = 0;
    std::vector<int> ofCells = {};

    bool isUpToDate(Notebook const& notebook) const
    {
        return changeTime == NotebookChangeTime(notebook) && stylesStamp == notebook.stylesStamp();
    }
};

CountedPages& knownPages(Notebook const& notebook)
{
    static Everlasting<std::map<int, CountedPages>> byNotebook;
    return (*byNotebook)[notebook.number];
}

// A notebook that is printed asks for each reference, and again once it knows its own pages. While pages are
// counted, numbers of pages in there have a stand-in, which takes as much room: the chapters of a book refer
// to each other.
std::vector<int> const& countPages(Notebook& notebook)
{
    static const std::vector<int> none;
    static bool isCounting = false;
    const EntryGuard counting(isCounting);
    if (!counting)
        return none;
    CountedPages& known = knownPages(notebook);
    if (known.isUpToDate(notebook))
        return known.ofCells;
    const double changeTime = NotebookChangeTime(notebook);
    const LiveRef<Notebook> counted = notebook; // its file may be let go for others meanwhile
    std::vector<int> pages = PrintedPages(notebook, PrintedPart::All).pagesOfCells();
    known = {pages.empty() || !counted ? -1 : changeTime, notebook.stylesStamp(), std::move(pages)};
    return known.ofCells;
}

// Notebooks of whose pages windows show the numbers. They are counted again while nobody types.
class ShownPages
{
public:
    void add(Notebook& notebook)
    {
        notebooks.insert(notebook);
        if (!timer && GetMainLoop())
            timer = std::make_unique<CallbackTimer>(ShortestRest, false, [this](CallbackTimer&) { look(); });
    }
    void count()
    {
        for (LiveRef<Notebook> const& notebook : std::vector(notebooks.begin(), notebooks.end()))
            if (notebook)
                countPages(*notebook);
    }

private:
    static constexpr double ShortestRest = 1, RestPerWork = 20;

    void look()
    {
        const std::unique_ptr<CallbackTimer> ended = std::move(timer);
        for (LiveRef<Notebook> const& notebook : std::exchange(notebooks, {})) {
            if (!notebook)
                continue;
            add(*notebook);
            const double start = GetSteadyTime1900();
            if (knownPages(*notebook).isUpToDate(*notebook) || SecondsSinceChange(*notebook) < rest)
                continue;
            {
                const ProgressScope unseen(u"", ProgressDelay::Never);
                const NoLoopScope walk; // no kernel is waited for
                countPages(*notebook);
            }
            rest = std::max(ShortestRest, RestPerWork * (GetSteadyTime1900() - start));
            notebook->updateCounterReaders();
            UpdateReferringCells();
        }
    }

    std::unordered_set<LiveRef<Notebook>> notebooks;
    std::unique_ptr<CallbackTimer> timer;
    double rest = ShortestRest;
};

ShownPages& shownPages()
{
    static Everlasting<ShownPages> only;
    return *only;
}

bool mayShowPages(Cell& cell)
{
    constexpr std::string_view end = "Page\""; // of the names of both counters
    const std::string_view stored = CopiedCellText(cell, {});
    return (stored.empty() ? WriteCellText(cell).find(end) : stored.find(end)) != stored.npos;
}

}

bool IsOnPaper(Notebook const& notebook)
{
    return notebook.isCopy && notebook.display && notebook.display->isPaper();
}

bool IsPageCounter(std::string_view counter)
{
    return counter == "Page" || counter == "LastPage";
}

std::optional<int> PageOnPaper(Cell& cell, std::string_view counter, Notebook const& reader)
{
    Notebook& notebook = cell.notebook();
    const bool isPrinted = IsOnPaper(reader);
    if (!isPrinted)
        shownPages().add(notebook);
    std::vector<int> const& pages = isPrinted ? countPages(notebook) : knownPages(notebook).ofCells;
    const int last = int(pages.size()) - 1;
    const int index = counter == "LastPage" ? last : notebook.cells.indexOf(OutermostCell(cell));
    if (index >= 0 && index <= last)
        return pages[std::size_t(index)];
    return isPrinted ? std::nullopt : std::optional(CellCounterValue(cell, counter));
}

void CountPagesOf(Notebook& notebook)
{
    countPages(notebook);
}

void CountPagesFor(Notebook& notebook)
{
    std::vector<LiveRef<Cell>> readers;
    for (Cell& cell : notebook.cells)
        if (mayShowPages(cell)) // texts have those of closed groups, too
            readers.emplace_back(cell);
    const auto layOut = [&] {
        for (LiveRef<Cell> const& cell : readers)
            if (cell) {
                FormatCellAnew(*cell);
                ValidateCell(cell);
            }
    };
    if (readers.empty())
        return;
    layOut(); // asks for the pages
    shownPages().count();
    layOut();
}
