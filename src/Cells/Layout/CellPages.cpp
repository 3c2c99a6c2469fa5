#include "Cells/Layout/CellPages.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Text/StyledText.h"

#include <algorithm>

namespace {

constexpr FixCoord LeastPage = 20 * FixCoordsPerPoint;
constexpr FixCoord UsualPage = 648 * FixCoordsPerPoint;

// The tops of the lines, and the bottom of the last one. A table that stands in a line, and that no page can
// hold, has lines of its own.
std::vector<FixCoord> linesOf(Cell& cell, FixCoord pageHeight)
{
    const CellScope scope(cell);
    std::vector<FixCoord> places = scope.shown().pageBreaks();
    const FixCoord top = cell.frame.content.top;
    for (FixCoord& place : places)
        place += top;
    StyledText const* const text = scope.shown().styledText();
    for (Cell* const inside : text ? scope.shown().inlineCells() : std::vector<Cell*>()) {
        if (inside->measures.contentHeight <= pageHeight)
            continue;
        const FixCoord start = top + text->objectRect(scope.shown().rangeOfInlineCell(*inside).start).top;
        std::vector<FixCoord> const rows = linesOf(*inside, pageHeight);
        for (std::size_t i = 1; i + 1 < rows.size(); ++i)
            places.push_back(start + rows[i]);
    }
    std::ranges::sort(places);
    return places;
}

class PageCutter
{
public:
    PageCutter(FixCoord pageHeight, FixCoord placeOnPage) : pageHeight(pageHeight), pageTop(-placeOnPage) {}

    void cutBetween(std::vector<FixCoord> const& lines, bool keepsPairs)
    {
        const int count = int(lines.size()) - 1;
        for (int line = 0; line < count; ++line) {
            if (lines[std::size_t(line) + 1] - pageTop < pageHeight)
                continue;
            const int moved = keepsPairs ? withNeighbour(line, count) : line;
            const FixCoord place = placeOf(lines, moved);
            const bool isFurther = place > pageTop && (breaks.empty() || place > breaks.back());
            cutAt(isFurther ? place : placeOf(lines, line));
            if (isFurther)
                line = moved;
            cutWithin(lines[std::size_t(line) + 1]);
        }
    }

    // What no page can hold is cut where the page ends.
    void cutWithin(FixCoord bottom)
    {
        while (bottom - pageTop > pageHeight)
            cutAt(pageTop + pageHeight);
    }

    std::vector<FixCoord> breaks;

private:
    static int withNeighbour(int line, int count)
    {
        if (line == count - 1)
            --line;
        return line == 1 ? 0 : line;
    }
    static FixCoord placeOf(std::vector<FixCoord> const& lines, int line)
    {
        return line <= 0 ? 0 : lines[std::size_t(line)];
    }
    void cutAt(FixCoord place)
    {
        if (place <= pageTop)
            return; // a page begins there already
        breaks.push_back(place);
        pageTop = place;
    }

    FixCoord const pageHeight;
    FixCoord pageTop; // from the cell's top
};

}

std::vector<FixCoord> CellPageBreaks(Cell& cell, FixCoord pageHeight, FixCoord placeOnPage)
{
    constexpr std::size_t fewPlaces = 2;
    if (cell.isHidden)
        return {};
    LayoutCell(cell);
    if (pageHeight <= LeastPage)
        pageHeight = UsualPage;
    PageCutter cutter(pageHeight, placeOnPage);
    const std::vector<FixCoord> lines = linesOf(cell, pageHeight);
    const bool hasManyLines = lines.size() > fewPlaces;
    if (hasManyLines || cell.measures.contentHeight < pageHeight)
        cutter.cutBetween(lines, hasManyLines);
    if (cutter.breaks.empty() && cell.measures.height >= pageHeight)
        cutter.cutWithin(cell.measures.height);
    return std::move(cutter.breaks);
}
