#include "Export/PrintedPages.h"

#include "Cells/CellContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Styled/TextLinks.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Export/DocumentAppearance.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Transform2D.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellTags.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/View/CellDrawing.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

namespace {

using enum StyleOption;

void hideOthers(Notebook& copy, std::vector<int> const& chosen)
{
    int index = 0;
    for (Cell& cell : copy.cells) {
        if (std::ranges::binary_search(chosen, index++))
            continue;
        cell.isHidden = true;
        copy.cells.contributionChanged(cell);
    }
}

std::vector<int> placesOfSelected(Notebook const& notebook)
{
    std::vector<int> places;
    for (Cell const* const cell : SelectedCells(notebook))
        places.push_back(notebook.cells.indexOf(*cell));
    return places;
}

// Between the margins. Where these leave no room, it has a usual size in the middle of the paper.
Rect textAreaOf(CellStyle const* style)
{
    const Rect paper = GetNotebookPaperRect(style);
    const Point size = PrintableSize(style);
    Rect const& margins = GetCellStyleRect(style, PrintingOptionsPrintingMargins);
    Rect area = {paper.left + margins.left, paper.top + margins.top, paper.right - margins.right,
                 paper.bottom - margins.bottom};
    if (area.width() != size.x)
        area.left = paper.left + std::max((paper.width() - size.x) / 2, 0);
    if (area.height() != size.y)
        area.top = paper.top + std::max((paper.height() - size.y) / 2, 0);
    return {area.left, area.top, area.left + size.x, area.top + size.y};
}

TextAreas textAreasOf(CellStyle const* style)
{
    const Rect paper = GetNotebookPaperRect(style), right = textAreaOf(style);
    const FixCoord moved = paper.right - right.right - (right.left - paper.left);
    return {right, {right.left + moved, right.top, right.right + moved, right.bottom}};
}

FixCoord divided(FixCoord length, double scale)
{
    return BoundedFixCoord(std::int64_t(length / scale));
}

// A little smaller will do: the same paper has other measures in inches.
Transform2D placedOn(Point given, Rect const& paper)
{
    constexpr FixCoord tolerance = 2 * FixCoordsPerPoint;
    const bool hasRoom = given.x + tolerance >= paper.width() && given.y + tolerance >= paper.height();
    const double scale =
        hasRoom ? 1 : std::min(double(given.x) / paper.width(), double(given.y) / paper.height());
    const auto start = [scale](FixCoord room, FixCoord from, FixCoord to) {
        return (room - scale * (from + to)) / 2 / FixCoordsPerPoint;
    };
    return {
        scale, 0, 0, scale, start(given.x, paper.left, paper.right), start(given.y, paper.top, paper.bottom)};
}

// The whole notebook, or what is selected inside of a cell.
LiveOwner<Notebook> copyOf(Notebook& notebook, PrintedPart part)
{
    Clipboard piece;
    const bool isPiece = part == PrintedPart::Selection &&
                         notebook.selection.type == NotebookSelection::Content &&
                         !notebook.selection.content->range().isCaret();
    const std::string name = NameOfNotebook(notebook); // which headers may show
    LiveOwner<Notebook> copy =
        CopyNotebook(isPiece && CopySelection(notebook, piece) ? piece.notebook() : notebook);
    if (copy)
        copy->name = name;
    return copy;
}

void turnLike(Point paper, Notebook& copy)
{
    const Rect own = PaperFor(copy.style());
    if (paper.x == paper.y || (paper.x > paper.y) == (own.width() > own.height()))
        return;
    const Point size = GetCellStylePoint(copy.style(), PrintingOptionsPageSize);
    CellStyle* const style =
        SetCellStyleBool(copy.ownStyle(), PaperOrientation, !IsPageLandscape(copy.style()));
    copy.setOwnStyle(SetCellStylePoint(style, PrintingOptionsPageSize, {size.y, size.x}));
}

}

Rect PaperFor(CellStyle const* notebookStyle)
{
    Rect paper = GetNotebookPaperRect(notebookStyle);
    const Point printed = PrintableSize(notebookStyle);
    const bool hasNoRoom = paper.width() < printed.x || paper.height() < printed.y;
    if (hasNoRoom || GetCellStyleBool(notebookStyle, PrintingOptionsPrintRegistrationMarks))
        paper.unionWith(GetPrinterPaperRect(notebookStyle));
    return paper;
}

PrintedPages::PrintedPages(Notebook& notebook, PrintedPart part, Point chosenPaper,
                           std::optional<Rect> const& chosenMargins)
    : copy(copyOf(notebook, part))
{
    if (!copy)
        return;
    turnLike(chosenPaper, *copy);
    if (chosenMargins)
        copy->setOwnStyle(SetCellStyleRect(copy->ownStyle(), PrintingOptionsPrintingMargins, *chosenMargins));
    LookAsOnPaper(*copy);
    if (part == PrintedPart::Selection && copy->cells.size() == notebook.cells.size())
        hideOthers(*copy, placesOfSelected(notebook));
    CellStyle const* const style = copy->style();
    areas = textAreasOf(style);
    scale = PrintingScale(style);
    textSize = PageTextSize(style);
    display.emplace(*copy, textSize.x);
    headers.emplace(*copy, areas);
    if (!copy->cells.isEmpty() && layOut())
        divide();
}

// False when the user has stopped it.
bool PrintedPages::layOut()
{
    ProgressScope progress(String(GetTextResourceString(TextResource::formattingProgress)),
                           ProgressDelay::Short, true);
    const int interrupts = UserInterruptCount(); // also while a cell waited for its values
    const auto layOutCells = [&] {
        long done = 0;
        for (Cell& cell : copy->cells) {
            if (!cell.isHidden) {
                ValidateCell(cell);
                AwaitPictures(cell);
            }
            if (IsUserInterrupting() || interrupts != UserInterruptCount())
                return false;
            progress.show(++done, copy->cells.size());
        }
        return true;
    };
    if (!layOutCells())
        return false;
    display->breaks = PageBreaks(*copy, *copy->cells.last(), textSize.y);
    display->drawn.pages = display->breaks.pageOf(*copy->cells.last());
    // What shows page numbers has them only now. The pages stay as they are.
    copy->updateCounterReaders();
    return layOutCells();
}

void PrintedPages::divide()
{
    FixCoord top = 0;
    for (Cell& cell : copy->cells) {
        if (cell.isHidden)
            continue;
        if (pages.empty())
            pages.emplace_back();
        FixCoord from = 0;
        const auto endPiece = [&](FixCoord to) {
            if (to > from)
                pages.back().push_back({&cell, from, to, top});
            top += to - from;
            from = to;
        };
        for (const FixCoord place : display->breaks.in(cell)) {
            endPiece(std::min(place, cell.measures.height));
            pages.emplace_back();
            top = 0;
        }
        endPiece(cell.measures.height);
    }
}

FixCoord PrintedPages::widthOf(Page const& page) const
{
    FixCoord width = 0;
    for (Piece const& piece : page)
        width = std::max(width, piece.cell->frame.content.left + piece.cell->measures.contentWidth);
    return width;
}

int PrintedPages::columnsOf(Page const& page) const
{
    constexpr int most = 100;
    return copy->isOn(PrintingOptionsPrintMultipleHorizontalPages)
               ? std::clamp((widthOf(page) + textSize.x - 1) / textSize.x, 1, most)
               : 1;
}

int PrintedPages::firstCutPage(std::vector<PrintedSheet> const& sheets) const
{
    const auto isCut = [&](PrintedSheet const& sheet) {
        Page const& page = pages[std::size_t(sheet.page) - 1];
        CellStyle const* const style = copy->style();
        const FixCoord room = PaperFor(style).right - areas.on(IsLeftPage(style, sheet.page)).left;
        return columnsOf(page) == 1 && widthOf(page) > divided(room, scale);
    };
    const auto cut = std::ranges::find_if(sheets, isCut);
    return cut == sheets.end() ? 0 : cut->page + numbers().first - 1;
}

std::vector<PrintedSheet> PrintedPages::sheets(std::vector<PageRange> const& ranges) const
{
    std::vector<PrintedSheet> sheets;
    if (pages.empty())
        return sheets;
    const auto [least, most] = numbers();
    const auto add = [&](PageRange range) {
        if (range.first && range.last && range.first > range.last)
            std::swap(range.first, range.last);
        const int first = std::max(range.first ? range.first : least, least) - least + 1,
                  last = std::min(range.last ? range.last : most, most) - least + 1;
        for (int page = first; page <= last; ++page)
            for (int column = 0; column < columnsOf(pages[std::size_t(page) - 1]); ++column)
                sheets.push_back({page, column});
    };
    if (ranges.empty())
        add({});
    for (PageRange const& range : ranges)
        add(range);
    return sheets;
}

PageRange PrintedPages::numbers() const
{
    const int first = copy ? GetCellStyleInteger(copy->style(), PrintingStartingPageNumber) : 1;
    return {first, first + pageCount() - 1};
}

std::vector<int> PrintedPages::pagesOfCells() const
{
    std::vector<int> numbers;
    for (Cell* cell = pages.empty() ? nullptr : copy->cells.first(); cell; cell = cell->node().next)
        numbers.push_back(cell->isHidden && !numbers.empty() ? numbers.back()
                                                             : CellCounterValue(*cell, "Page"));
    return numbers;
}

Point PrintedPages::paper() const
{
    const Rect paper = copy ? PaperFor(copy->style()) : EmptyRect;
    return {paper.width(), paper.height()};
}

// They count from the corner of the text.
void PrintedPages::drawPieces(Graphics& graphics, PrintedSheet const& sheet) const
{
    Page const& page = pages[std::size_t(sheet.page) - 1];
    CellStyle const* const style = copy->style();
    const Rect area = areas.on(IsLeftPage(style, sheet.page)), paper = PaperFor(style);
    const Rect all = {divided(paper.left - area.left, scale), divided(paper.top - area.top, scale),
                      divided(paper.right - area.left, scale), divided(paper.bottom - area.top, scale)};
    const bool isWide = columnsOf(page) > 1;
    graphics.gsave();
    graphics.concatTransform({scale, 0, 0, scale, FixCoordToPoints(area.left), FixCoordToPoints(area.top)});
    for (Piece const& piece : page) {
        const Point corner = {-sheet.column * textSize.x, piece.top - piece.from};
        // Only where something is cut off: letters may reach a little out of their cells.
        const bool isWhole = piece.from == 0 && piece.to == piece.cell->measures.height;
        Rect shown = all;
        if (!isWhole)
            shown.top = piece.top, shown.bottom = piece.top + piece.to - piece.from;
        if (isWide)
            shown.left = 0, shown.right = textSize.x;
        // The line between two rows of a table ends one page and begins the other.
        const FixCoord shared = isWhole || piece.cell->type != CellType::Typeset ? 0 : FixCoordsPerPoint / 4;
        const ClipScope clip(graphics, {shown.left, shown.top - shared, shown.right, shown.bottom + shared});
        DrawCellOnPaper(graphics, *piece.cell, corner, shown);
        DrawBracketsOnPaper(graphics, *piece.cell, corner);
    }
    graphics.grestore();
}

std::vector<PDFLink> PrintedPages::links(std::vector<PrintedSheet> const& sheets, Point given) const
{
    const Transform2D placed = placedOn(given, PaperFor(copy->style()));
    const auto onSheet = [&](PrintedSheet const& sheet, Piece const& piece, Rect const& inCell) {
        const Rect area = areas.on(IsLeftPage(copy->style(), sheet.page));
        const auto across = [&](FixCoord x) {
            const double place = area.left + scale * (x - sheet.column * textSize.x);
            return placed.a * place / FixCoordsPerPoint + placed.tx;
        };
        const auto down = [&](FixCoord y) {
            const double place =
                area.top + scale * (piece.top + std::clamp(y, piece.from, piece.to) - piece.from);
            return placed.d * place / FixCoordsPerPoint + placed.ty;
        };
        return FloatRect{.left = across(inCell.left),
                         .right = across(inCell.right),
                         .bottom = down(inCell.bottom),
                         .top = down(inCell.top)};
    };
    std::vector<PDFLink> links;
    std::map<Cell const*, std::pair<int, double>> places; // where cells begin
    std::vector<std::pair<std::size_t, Cell const*>> targets;
    for (int number = 0; number < int(sheets.size()); ++number) {
        PrintedSheet const& sheet = sheets[std::size_t(number)];
        for (Piece const& piece : pages[std::size_t(sheet.page) - 1]) {
            Cell& cell = *piece.cell;
            places.try_emplace(&cell, number, onSheet(sheet, piece, {}).top);
            for (ReadersLink const& link : LinksForReaders(cell)) {
                Cell const* const target = link.address.empty() ? FindTaggedCell(*copy, link.tag) : nullptr;
                if (link.address.empty() && !target)
                    continue;
                for (Rect const& inCell : link.areas) {
                    const FloatRect area = onSheet(sheet, piece, inCell);
                    if (area.top == area.bottom)
                        continue;
                    if (target)
                        targets.emplace_back(links.size(), target);
                    links.push_back({.page = number, .area = area, .address = link.address});
                }
            }
        }
    }
    for (auto const& [link, target] : targets)
        if (const auto place = places.find(target); place != places.end())
            std::tie(links[link].toPage, links[link].toTop) = place->second;
        else
            links[link].area = {}; // on no sheet
    std::erase_if(links, [](PDFLink const& link) { return link.area == FloatRect(); });
    return links;
}

void PrintedPages::draw(Graphics& graphics, PrintedSheet const& sheet, Point given)
{
    Page const& page = pages[std::size_t(sheet.page) - 1];
    display->drawn.page = sheet.page;
    display->drawn.column = sheet.column + 1;
    display->drawn.firstCell = page.empty() ? nullptr : page.front().cell;
    headers->prepare(sheet.page);
    const GraphicsScope port(graphics);
    const DrawingPurposeScope purpose(DrawingPurpose::PrintedPage);
    FillPage(graphics, *copy, {0, 0, given.x, given.y});
    graphics.gsave();
    graphics.concatTransform(placedOn(given, PaperFor(copy->style())));
    drawPieces(graphics, sheet);
    headers->draw(graphics, sheet.page);
    if (copy->isOn(PrintingOptionsPrintRegistrationMarks))
        DrawRegistrationMarks(graphics, GetNotebookPaperRect(copy->style()));
    graphics.grestore();
}
