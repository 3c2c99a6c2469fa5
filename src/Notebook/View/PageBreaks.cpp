#include "Notebook/View/PageBreaks.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellPages.h"
#include "Cells/Layout/PageGeometry.h"
#include "Drawing/DrawingCalls.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

constexpr FixCoord OnePoint = FixCoordsPerPoint;

bool says(Cell const* cell, StyleOption option, Decision decision)
{
    return cell && GetCellStyleKeyword<Decision>(cell->style(), option) == decision;
}

bool isForced(Cell const* before, Cell const& cell)
{
    return says(&cell, StyleOption::PageBreakAbove, Decision::True) ||
           says(before, StyleOption::PageBreakBelow, Decision::True);
}

bool staysWithCellAbove(Cell const& cell)
{
    return says(&cell, StyleOption::PageBreakAbove, Decision::False);
}

// Whether a formula stays with whatever is above, or only with the text that introduces it, but not with a
// picture or another formula. The words below a picture always stay with it.
enum class Ties
{
    All,
    ToText
};

bool isForbidden(Cell const& before, Cell const& cell, Ties ties)
{
    const auto isWhole = [](Cell const& each) {
        return says(&each, StyleOption::PageBreakWithin, Decision::False);
    };
    const bool isBelowText = !staysWithCellAbove(before) && !isWhole(before);
    return says(&before, StyleOption::PageBreakBelow, Decision::False) ||
           (staysWithCellAbove(cell) && (ties == Ties::All || isBelowText || !isWhole(cell)));
}

FixCoord heightOfGroup(Cell& head)
{
    CellList const& cells = head.notebook().cells;
    Cell const& last = LastCellOfGroup(head);
    return BoundedFixCoord(cells.topOf(last) + (last.isHidden ? 0 : last.measures.height) -
                           cells.topOf(head));
}

// An input stays with its output, as long as a page has room for both.
bool isKeptTogether(Cell const* before, Cell const& cell, FixCoord pageHeight)
{
    return before && cell.parentCell && CellIsInGroupOf(*cell.parentCell, *before) &&
           says(cell.parentCell, StyleOption::GroupPageBreakWithin, Decision::False) &&
           heightOfGroup(*cell.parentCell) <= pageHeight;
}

// Its style may ask for it, as long as a page has room for all of it.
bool isKeptWhole(Cell const& cell, FixCoord pageHeight)
{
    return says(&cell, StyleOption::PageBreakWithin, Decision::False) && cell.measures.height <= pageHeight;
}

// Where a text that begins so far down the page lets its last lines go; 0 for one that stays whole.
FixCoord lastPlaceWithin(Cell& cell, FixCoord top)
{
    if (top < 0 || says(&cell, StyleOption::PageBreakWithin, Decision::False) ||
        says(&cell, StyleOption::PageBreakBelow, Decision::False))
        return 0;
    const FixCoord end = cell.frame.content.top + cell.measures.contentHeight;
    const std::vector<FixCoord> places = CellPageBreaks(cell, top + end - 1, top);
    return places.size() == 1 ? std::max(places.front(), 0) : 0;
}

// As much as comes onto paper, at the window's magnification.
FixCoord heightInWindow(Notebook& notebook)
{
    CellStyle const* const style = notebook.style();
    return BoundedFixCoord(
        std::int64_t(PrintableSize(style).y * GetFontMagnificationRatio(style->font) / PrintingScale(style)));
}

}

PageBreaks::PageBreaks(Notebook& notebook, Cell const& last)
    : PageBreaks(notebook, last, heightInWindow(notebook))
{}

PageBreaks::PageBreaks(Notebook& notebook, Cell const& last, FixCoord height)
{
    std::vector<Cell*> onPage;
    FixCoord offset = 0;
    int page = 1;
    const auto beginPage = [&](Cell& cell, FixCoord within) {
        CellPages& begun = pages[cell.number];
        if (within == 0)
            begun.breaks.clear();
        begun.breaks.push_back(within);
        begun.last = ++page;
    };
    // The nearest place above at which the page may end: before a cell, or between the lines of a text that
    // stays with what follows. The cell itself where there is none.
    struct End
    {
        std::size_t first;
        FixCoord within = 0;
    };
    const auto lastPlace = [&](Cell& cell, Ties ties) {
        Cell const* below = &cell;
        FixCoord top = offset;
        for (std::size_t i = onPage.size(); i-- > 0; below = onPage[i]) {
            const bool isGroup = isKeptTogether(onPage[i], *below, height);
            if (!isForbidden(*onPage[i], *below, ties) && !isGroup)
                return End{i + 1};
            top -= onPage[i]->measures.height;
            if (const FixCoord place = isGroup ? 0 : lastPlaceWithin(*onPage[i], top))
                return End{i, place};
        }
        return End{onPage.size()};
    };
    const auto placeToBreak = [&](Cell& cell) {
        const End end = lastPlace(cell, Ties::All);
        FixCoord moved = -end.within;
        for (std::size_t i = end.first; i < onPage.size(); ++i)
            moved += onPage[i]->measures.height;
        return moved > height / 4 ? lastPlace(cell, Ties::ToText) : end;
    };
    // A text behind a heading begins there, when lines of it fit.
    const auto beginsOnPage = [&](Cell& cell) {
        if (isKeptWhole(cell, height) || (!onPage.empty() && isKeptTogether(onPage.back(), cell, height)))
            return false;
        const std::vector<FixCoord> places = CellPageBreaks(cell, height, offset);
        return !places.empty() && places.front() > 0;
    };
    for (Cell* cell = notebook.cells.first(); cell; cell = cell->node().next) {
        if (cell->isHidden)
            continue;
        if (offset > 0 && isForced(onPage.empty() ? nullptr : onPage.back(), *cell)) {
            beginPage(*cell, 0);
            onPage.clear();
            offset = 0;
        }
        pages[cell->number].last = page;
        if (offset > 0 && offset + cell->measures.height > height) {
            const auto [first, within] = beginsOnPage(*cell) ? End{onPage.size()} : placeToBreak(*cell);
            const bool takesOthersAlong = first < onPage.size();
            if (takesOthersAlong || isKeptWhole(*cell, height)) {
                beginPage(takesOthersAlong ? *onPage[first] : *cell, within);
                onPage.erase(onPage.begin(), onPage.begin() + std::ptrdiff_t(first));
                offset = -within;
                for (Cell const* const moved : onPage) {
                    pages[moved->number].last = page;
                    offset += moved->measures.height;
                }
                pages[cell->number].last = page;
            }
        }
        offset += cell->measures.height;
        onPage.push_back(cell);
        if (offset > height) {
            CellPages& split = pages[cell->number];
            const FixCoord top = offset - cell->measures.height;
            const std::vector<FixCoord> places = CellPageBreaks(*cell, height, top);
            for (const FixCoord place : places) {
                split.breaks.push_back(place);
                split.last = ++page;
                offset = cell->measures.height - place;
            }
            // Only its margin may reach over the end, and then it still goes with what follows.
            if (!places.empty())
                onPage = {cell};
        }
        if (cell == &last)
            return;
    }
}

std::span<FixCoord const> PageBreaks::in(Cell const& cell) const
{
    auto const found = pages.find(cell.number);
    return found == pages.end() ? std::span<FixCoord const>() : found->second.breaks;
}

int PageBreaks::pageOf(Cell const& cell) const
{
    Cell const* shown = &cell;
    while (shown && shown->isHidden)
        shown = shown->node().previous;
    auto const found = shown ? pages.find(shown->number) : pages.end();
    return found == pages.end() ? 0 : found->second.last;
}

void DrawPageBreaks(Graphics& graphics, Cell const& cell, std::span<FixCoord const> breaks)
{
    constexpr FixCoord shortMark = 8 * OnePoint;
    constexpr std::uint16_t greys[] = {0, 0x5555, 0x7FFF, 0};
    const Rect bounds = CellBounds(cell);
    for (const FixCoord place : breaks) {
        FixCoord y = place - OnePoint;
        for (const std::uint16_t grey : greys) {
            const Point ends[] = {{place == 0 ? bounds.left : bounds.right - shortMark, y},
                                  {bounds.right, y}};
            graphics.setForeground({grey, grey, grey});
            graphics.polyLine(ends);
            y += OnePoint;
        }
    }
    ResetPen(graphics);
}
