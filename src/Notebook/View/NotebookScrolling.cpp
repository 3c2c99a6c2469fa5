// Where a notebook's view stands, and what moves it.
#include "Notebook/View/NotebookView.h"

#include "Boxes/LayoutMoment.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/LongLayout.h"
#include "Cells/Layout/PageGeometry.h"
#include "Cells/Pictures/PicturesAhead.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Time1900.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

constexpr FixCoord LeastPage = 32;
constexpr FixCoord HighestLine = 40 * FixCoordsPerPoint; // over which the caret may leave the page

// What the user does, and timers, come first. A new window is drawn before its cells are read.
constexpr double BetweenMoments = 0.001, UntilWindowShows = 0.02; // seconds

bool layOutForMoment(Cell& cell)
{
    LayoutMoment moment;
    return LayoutCellWithin(moment, cell);
}

}

FixCoord NotebookView::pageStep() const
{
    return std::max(area().height() * 7 / 8, LeastPage);
}

std::int64_t NotebookView::scrollTop() const
{
    return topCell && topCell->isLinked() ? notebook.cells.topOf(*topCell) + topOffset : lastTop;
}

// The last lines can be brought up to the upper part of the window.
std::int64_t NotebookView::lastScrollTop() const
{
    const int range = GetCellStyleInt(notebook.style(), StyleOption::ScrollingOptionsVerticalScrollRange);
    const std::int64_t height = notebook.cells.totals().height;
    const bool endsWithContent = range == OptionCode::FitSize || range == OptionCode::AllSize;
    const std::int64_t last = range == OptionCode::AutomaticSize ? height + pageStep() - area().height()
                              : endsWithContent                  ? height - area().height()
                                                                 : range;
    return std::max<std::int64_t>(last, 0);
}

int NotebookView::pageCount() const
{
    Cell const* const last = notebook.cells.last();
    return last ? notebook.cells.pageBreaksBefore(*last) + 1 : 1;
}

int NotebookView::pageInView() const
{
    return topCell && topCell->isLinked() ? notebook.cells.pageBreaksBefore(*topCell) : 0;
}

Cell* NotebookView::firstCellOfPage(int number) const
{
    CellList const& cells = notebook.cells;
    int first = 0, behind = cells.size();
    while (first < behind) {
        const int middle = (first + behind) / 2;
        if (cells.pageBreaksBefore(*cells.at(middle)) < number)
            first = middle + 1;
        else
            behind = middle;
    }
    Cell* const cell = cells.at(first);
    return cell && cell->isHidden ? cells.nextShown(*cell) : cell;
}

// Styles begin pages, also those of cells that were never shown.
void NotebookView::countPages()
{
    CellList& cells = notebook.cells;
    for (Cell const& cell : cells)
        cell.style();
    if (!cells.isEmpty())
        cells.contributionsChanged(*cells.first(), *cells.last());
}

void NotebookView::scrollToPage(int number)
{
    Cell* const first = firstCellOfPage(std::clamp(number, 0, pageCount() - 1));
    if (!first)
        return;
    topCell = first;
    topOffset = 0;
    update();
}

Cell* NotebookView::nextInView(Cell const& cell) const
{
    Cell* const next = notebook.cells.nextShown(cell);
    const bool isOnOtherPage =
        next && showsOnePage() && notebook.cells.pageBreaksBefore(*next) != pageInView();
    return isOnOtherPage ? nullptr : next;
}

NotebookView::Range NotebookView::scrollRange() const
{
    CellList const& cells = notebook.cells;
    if (!scrollsByPages() && !showsOnePage())
        return {0, lastScrollTop()};
    Cell const* const first = firstCellOfPage(pageInView());
    Cell const* const behind = firstCellOfPage(pageInView() + 1);
    const std::int64_t top = first ? cells.topOf(*first) : 0;
    const std::int64_t bottom = behind ? cells.topOf(*behind) : cells.totals().height;
    return {top, std::max(top, bottom - area().height())};
}

FixCoord NotebookView::lastScrollLeft() const
{
    const int range = GetCellStyleInt(notebook.style(), StyleOption::ScrollingOptionsHorizontalScrollRange);
    const bool followsContent =
        range == OptionCode::AutomaticSize || range == OptionCode::FitSize || range == OptionCode::AllSize;
    const FixCoord ofPage = std::max(width() - area().width(), 0);
    const FixCoord last = followsContent ? notebook.cells.totals().width + ofPage : range;
    return last > FixCoordsPerPoint ? last : 0;
}

bool NotebookView::isPaper() const
{
    return isOn(StyleOption::ShowPageBreaks);
}

FixCoord NotebookView::width() const
{
    return widthToMeasure ? widthToMeasure : isPaper() ? PageTextSize(notebook.style()).x : area().width();
}

void NotebookView::standAt(std::int64_t top)
{
    CellList const& cells = notebook.cells;
    Cell* cell = cells.atHeight(top);
    if (cell && cells.topOf(*cell) < top)
        if (Cell* const next = nextInView(*cell); next && cells.topOf(*next) < top + area().height())
            cell = next;
    topCell = cell;
    topOffset = cell ? FixCoord(top - cells.topOf(*cell)) : 0;
    lastTop = top;
}

// False when the cell was lost by it, or comes later.
bool NotebookView::layOut(Cell& cell, Patience patience)
{
    if (IsCellValid(cell))
        return true;
    const LiveRef<Cell> held(cell);
    const bool comesLater = patience != Patience::ForAll && IsLayoutLong(cell) &&
                            !(patience == Patience::ForMoment && layOutForMoment(cell));
    if (comesLater) {
        comingCell = cell;
        updateAfter(cell.unreadText().empty() ? BetweenMoments : UntilWindowShows);
        return false;
    }
    if (patience == Patience::None)
        LayoutCell(cell);
    else
        ValidateCell(held);
    return held && held->isLinked();
}

// Heights may change by it, so the cells around the one that the view stands at come first.
bool NotebookView::layOutWhatShows(Patience patience)
{
    CellList const& cells = notebook.cells;
    comingCell = nullptr;
    if (!topCell || !topCell->isLinked() || topCell->isHidden)
        standAt(std::min(scrollTop(), lastScrollTop()));
    if (!topCell)
        return true;
    for (Cell* cell = topCell.get(); cell; cell = cells.previousShown(*cell)) {
        if (!layOut(*cell, patience))
            return bool(comingCell);
        if (cells.topOf(*cell) <= scrollTop())
            break;
    }
    for (Cell* cell = nextInView(*topCell); cell; cell = nextInView(*cell))
        if (cells.topOf(*cell) - scrollTop() >= area().height())
            break;
        else if (!layOut(*cell, patience))
            return bool(comingCell);
    return true;
}

FixCoord NotebookView::shownHeight() const
{
    return comingCell ? std::min(placeOf(*comingCell).y, area().height()) : area().height();
}

// Invalidates each cell that is new in view or stands elsewhere now.
void NotebookView::noteWhatShows()
{
    const FixCoord height = shownHeight();
    std::vector<Shown> now;
    for (Cell* cell = cellAt({}); cell; cell = nextInView(*cell)) {
        const FixCoord top = placeOf(*cell).y;
        if (top >= height)
            break;
        now.push_back({cell->number, top, cell->measures.height, cell->surroundings});
    }
    if (now == shown)
        return;
    const bool areSameCells = std::ranges::equal(now, shown, [](Shown const& a, Shown const& b) {
        return a.cell == b.cell && a.surroundings == b.surroundings;
    });
    // Brackets depend on the cells around, so others than before, or in other groups, concern all.
    if (!areSameCells)
        invalidateArea(area());
    for (std::size_t i = 0; areSameCells && i < now.size(); ++i)
        if (now[i] != shown[i])
            invalidateArea({0, std::min(now[i].top, shown[i].top), area().right,
                            i + 1 < now.size()
                                ? std::max(now[i].top + now[i].height, shown[i].top + shown[i].height)
                                : height});
    shown = std::move(now);
}

// As many of the cells above as take a moment, and the cell itself. False when others are left.
bool NotebookView::layOutSomeBefore(Cell& last)
{
    constexpr std::size_t moment = 60'000, ofCell = 100; // in characters to be read
    std::size_t done = 0;
    for (LiveRef<Cell> cell = last; cell; cell = cell->node().previous) {
        if (cell->isHidden || IsCellValid(*cell))
            continue;
        if (done > moment || (IsLayoutLong(*cell) && !layOutForMoment(*cell)))
            return false;
        done += ofCell + cell->unreadText().size();
        LayoutCell(*cell);
        if (!cell || !cell->isLinked())
            return false;
    }
    return true;
}

// Pages follow from all heights above. Keys are answered while these are found out.
void NotebookView::findPages()
{
    Cell* const last = isPaper() ? cellAt({0, area().height()}) : nullptr;
    if (!last) {
        page = 0;
        pages = {};
        return;
    }
    if (!layOutSomeBefore(*last))
        return updateAfter(BetweenMoments);
    pages = PageBreaks(notebook, *last);
    if (std::exchange(page, pages.pageOf(*last)) != page)
        invalidateArea(area());
}

void NotebookView::update(Patience patience)
{
    constexpr int mostPasses = 4; // values may take cells away, and bring others
    if (const FixCoord now = width(); std::exchange(laidOutWidth, now) != now)
        notebook.raiseGeneration();
    isUpdateDue = false;
    if (std::exchange(drawnGeneration, notebook.generation()) != notebook.generation())
        invalidateArea(area()); // its background too
    if (scrollsByPages() || showsOnePage())
        countPages();
    for (int pass = 0; pass < mostPasses && !layOutWhatShows(patience); ++pass)
        ;
    if (comingCell)
        return; // until then the window keeps what it shows
    const auto [first, last] = scrollRange();
    if (const std::int64_t top = scrollTop(); top < first || top > last) {
        standAt(std::clamp(top, first, last));
        layOutWhatShows(patience);
    }
    left = std::clamp(left, 0, lastScrollLeft());
    findPages();
    lastTop = scrollTop();
    noteWhatShows();
    if (Cell const* const last = cellAt({0, area().height()}))
        PreparePicturesBelow(*last);
    if (tellScrolled)
        tellScrolled();
    if (GetSteadyTime1900() < toldUntil)
        readableTextChanged();
}

Point NotebookView::sizeOfContent()
{
    Point size;
    {
        const Temporarily measuring(widthToMeasure, GetMainScreenBounds().width());
        notebook.raiseGeneration();
        for (Cell& cell : notebook.cells) {
            if (cell.isHidden)
                continue;
            LayoutCell(cell);
            const FixCoord right = cell.frame.content.left + cell.measures.contentWidth;
            const CellSides sides(cell);
            size.x = std::max(size.x, right + sides.sum().right + sides.brackets);
            size.y += cell.measures.height;
        }
    }
    notebook.raiseGeneration();
    return {CeilToPoint(size.x), CeilToPoint(size.y)};
}

void NotebookView::scrollTo(std::int64_t top, Patience patience)
{
    constexpr std::int64_t belowPoint = FixCoordsPerPoint - 1;
    const auto [first, last] = scrollRange();
    top = std::clamp(top >= last ? last : top & ~belowPoint, first, last);
    if (top == scrollTop())
        return;
    standAt(top);
    update(patience);
    if (comingCell)
        noteWhatShows();
}

void NotebookView::scrollSidewaysTo(FixCoord position)
{
    if (laidOutWidth != width())
        update(); // how far it goes has changed
    position = std::clamp(FloorToPoint(position), 0, lastScrollLeft());
    if (std::exchange(left, position) == position)
        return;
    invalidateArea(area());
    if (tellScrolled)
        tellScrolled();
}

// A slide that is higher than the screen is seen to its end before the next one comes.
bool NotebookView::scrollWithinPage(bool isForward)
{
    // How far it goes is known once all of it has its height.
    for (LiveRef<Cell> cell = topCell; isForward && cell && cell->isLinked(); cell = nextInView(*cell)) {
        ValidateCell(*cell);
        if (!cell || !cell->isLinked())
            break;
    }
    const std::int64_t before = scrollTop();
    scrollBy(isForward ? pageStep() : -pageStep());
    return scrollTop() != before;
}

void NotebookView::scroll(Part part)
{
    if (scrollsByPages()) {
        const bool isForward = part == DownArrow || part == PageDown;
        const int other = pageInView() + (isForward ? 1 : -1);
        if (!scrollWithinPage(isForward) && other >= 0 && other < pageCount())
            scrollToPage(other);
        return;
    }
    switch (part) {
    case UpArrow:
        return scrollBy(-LeastStep);
    case DownArrow:
        return scrollBy(LeastStep);
    case PageUp:
        return scrollBy(-pageStep());
    case PageDown:
        return scrollBy(pageStep());
    default:
        return;
    }
}

// A field keeps its caret, however often an arrow key would lead it out.
static bool staysAt(RememberedSelection const& place, NotebookSelection const& selection)
{
    if (!selection.content || !place.isInside(*selection.anchorCell))
        return false;
    const ContentSelection::Range range = selection.content->range();
    return range.start == place.range.start && range.end == place.range.end;
}

// By lines, as arrow keys lead it, as many at once as have room if all are as high. Answers how far it came:
// it stays before what is higher than the rest of the way.
std::int64_t NotebookView::moveCaret(std::int64_t distance, bool selects)
{
    using enum CommandOrOption;
    const bool isForward = distance > 0;
    const CommandOrOption command = selects ? (isForward ? SelectNextLine : SelectPreviousLine)
                                            : (isForward ? MoveNextLine : MovePreviousLine);
    std::int64_t way = 0;
    std::int64_t lines = 1, most = std::numeric_limits<int>::max();
    while (notebook.selection.anchorCell && std::abs(way) < std::abs(distance)) {
        const RememberedSelection saved = RememberSelection(notebook);
        const Extent before = selectionExtent();
        const int left = DoEditingCommand(notebook, command, int(lines));
        if (left >= lines || !notebook.selection.anchorCell || staysAt(saved, notebook.selection))
            break;
        const Extent after = selectionExtent();
        const std::int64_t step =
            after.bottom != before.bottom ? after.bottom - before.bottom : after.top - before.top;
        if (std::abs(way + step) > std::abs(distance) + (lines == 1 ? HighestLine : 0)) {
            RestoreSelection(notebook, saved);
            if (lines == 1)
                break;
            lines = most = lines / 2;
            continue;
        }
        way += step;
        if (left > 0)
            break;
        const std::int64_t height = std::max<std::int64_t>(std::abs(step) / lines, 1);
        lines = std::clamp<std::int64_t>((std::abs(distance) - std::abs(way)) / height, 1, most);
    }
    return way;
}

void NotebookView::turnPage(bool isForward, bool selects)
{
    const bool hasCaret = notebook.selection.anchorCell && takesKeys && !scrollsByPages() &&
                          !showsOnePage() && !OutermostCell(*notebook.selection.anchorCell).isDocked &&
                          !IsControlSelected(notebook);
    const bool wasInside = notebook.selection.content != nullptr;
    if (scrollsByPages() && !selects && (!wasInside || showsSlides()))
        DeselectAll(notebook); // no slide shows a mark that nobody wants there
    const std::int64_t top = scrollTop();
    const Extent caretBefore = hasCaret ? selectionExtent() : Extent();
    if (!selects)
        scroll(isForward ? PageDown : PageUp);
    if (!hasCaret)
        return;
    const bool wasSeen = caretBefore.bottom > top && caretBefore.top < top + area().height();
    const FixCoord page = isForward ? pageStep() : -pageStep();
    moveCaret(wasSeen || selects ? page : scrollTop() - caretBefore.top, selects);
    // Not between paragraphs, where a new cell would begin.
    if (wasInside && notebook.selection.isGap())
        DoEditingCommand(notebook,
                         isForward ? CommandOrOption::MoveNextLine : CommandOrOption::MovePreviousLine);
    if (selects)
        scrollToSelection();
    caret.restart();
}

void NotebookView::scrollSideways(Part part)
{
    const FixCoord page = std::max(area().width() / 2, LeastPage);
    const FixCoord step = part == UpArrow || part == DownArrow ? SidewaysStep : page;
    scrollSidewaysTo(left + (part == UpArrow || part == PageUp ? -step : step));
}

// Fine movements add up to the next of the usual sizes.
void NotebookView::zoomBy(FixCoord movement)
{
    constexpr FixCoord step = 3 * LeastStep;
    wheelZoom = (wheelZoom ^ movement) < 0 ? movement : wheelZoom + movement;
    if (std::abs(wheelZoom) < step)
        return;
    CommandRecord record{CommandOrOption::Magnification};
    record.argument = MakeSymbolExpr(std::exchange(wheelZoom, 0) > 0 ? "Larger" : "Smaller");
    record.scope = OptionScope::NotebookDefault;
    DoNotebookCommand(notebook, record);
}

void NotebookView::handleWheel(DesktopEvent const& event)
{
    const Point movement = wheelMovement(event);
    if (event.modifiers & CtrlKey)
        return zoomBy(movement.y);
    if (movement.x)
        scrollSidewaysTo(left - movement.x);
    if (movement.y && scrollsByPages())
        scroll(movement.y > 0 ? PageUp : PageDown);
    else if (movement.y)
        scrollBy(-movement.y);
}

void NotebookView::standStillAt(Cell* held)
{
    const std::int64_t top = scrollTop();
    if (!held || !held->isLinked() || held->isHidden)
        return standAt(top);
    topCell = held;
    topOffset = FixCoord(top - notebook.cells.topOf(*held));
}

void NotebookView::scrollWhileDragging(Point step)
{
    if (step.x != 0)
        scrollSidewaysTo(left + step.x);
    if (step.y != 0)
        scrollTo(scrollTop() + step.y, Patience::ForAll);
}

NotebookView::Extent NotebookView::selectionExtent() const
{
    NotebookSelection const& selection = notebook.selection;
    CellList const& cells = notebook.cells;
    if (selection.type == NotebookSelection::Range)
        if (Cell* const first = cells.nextSelected(), * const last = cells.previousSelected(); first && last)
            return {cells.topOf(*first), cells.topOf(*last) + last->measures.height};
    Cell& cell = OutermostCell(*selection.anchorCell);
    const std::int64_t top = cells.topOf(cell), bottom = top + cell.measures.height;
    if (selection.type == NotebookSelection::Content && selection.content) {
        const CellScope scope(*selection.anchorCell);
        const Rect rect =
            RectInOutermostCell(*selection.anchorCell, scope.shown().selectionRect(*selection.content));
        return {top + rect.top, top + rect.bottom};
    }
    if (selection.cellPart == NotebookSelection::AboveCell)
        return {top, top};
    return {selection.cellPart == NotebookSelection::BelowCell ? bottom : top, bottom};
}

// Lines that go on beyond the window follow the caret, a little ahead of it.
void NotebookView::scrollSidewaysToSelection()
{
    constexpr FixCoord ahead = 15 * FixCoordsPerPoint, nearStart = 100 * FixCoordsPerPoint;
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content || !selection.content)
        return;
    Cell const& cell = OutermostCell(*selection.anchorCell);
    Rect rect;
    {
        const CellScope scope(*selection.anchorCell);
        rect = RectInOutermostCell(*selection.anchorCell, scope.shown().selectionRect(*selection.content));
    }
    const FixCoord room = cell.frame.brackets;
    const FixCoord start = sidewaysOf(cell), end = start + room;
    if (rect.left >= start && rect.right <= end)
        return;
    FixCoord wanted = rect.right > end ? rect.right + ahead - room : start;
    if (rect.left < wanted)
        wanted = rect.left < nearStart ? 0 : rect.left - ahead;
    scrollSidewaysTo(wanted);
}

// Null when it doesn't scroll with the others.
Cell* NotebookView::selectedOutermostCell() const
{
    Cell* const selected = notebook.selection.anchorCell;
    Cell* const cell = selected ? &OutermostCell(*selected) : nullptr;
    return cell && cell->isLinked() && !cell->isDocked ? cell : nullptr;
}

// What fills so much above the cell, and the cell itself: it would move away while they get their heights.
static void layOutAbove(CellList const& cells, Cell& last, FixCoord height)
{
    for (LiveRef<Cell> cell = last; cell && height > 0; cell = cells.previousShown(*cell)) {
        ValidateCell(*cell);
        if (!cell || !cell->isLinked())
            break;
        height -= cell->measures.height;
    }
}

void NotebookView::scrollToSelection()
{
    constexpr FixCoord margin = 3 * FixCoordsPerPoint;
    constexpr int mostPasses = 4; // cells on the way may turn out to be higher or lower
    update();
    Cell* const cell = selectedOutermostCell();
    if (!cell)
        return;
    ValidateCell(*cell);
    // A gap between two pages is the end of the one that shows.
    Cell const* const before = notebook.selection.cellPart == NotebookSelection::AboveCell
                                   ? notebook.cells.previousShown(*cell)
                                   : nullptr;
    const auto shows = [this](Cell const& each) {
        return notebook.cells.pageBreaksBefore(each) == pageInView();
    };
    if ((scrollsByPages() || showsOnePage()) && !shows(*cell) && !(before && shows(*before)))
        scrollToPage(notebook.cells.pageBreaksBefore(*cell));
    scrollSidewaysToSelection();
    for (int pass = 0; pass < mostPasses; ++pass) {
        const Extent extent = selectionExtent();
        const std::int64_t height = area().height(), top = scrollTop(), bottom = top + height;
        const bool fits = extent.bottom - extent.top < height;
        const bool isSeen = extent.bottom >= top + margin && extent.top <= bottom - margin &&
                            (!fits || (extent.top >= top && extent.bottom <= bottom));
        if (isSeen)
            break;
        if (pass == 0) {
            layOutAbove(notebook.cells, *cell, area().height());
            continue;
        }
        std::int64_t wanted = top;
        if (wanted + pageStep() < extent.bottom)
            wanted = extent.bottom - pageStep();
        if (extent.top < wanted + height - pageStep())
            wanted = extent.top - (height - pageStep());
        scrollTo(std::max<std::int64_t>(wanted, 0), Patience::ForAll);
        if (scrollTop() == top)
            break;
    }
}

void NotebookView::scrollSelectionToTop()
{
    scrollToSelection();
    if (selectedOutermostCell())
        scrollTo(selectionExtent().top, Patience::ForAll);
}
