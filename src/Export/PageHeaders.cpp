#include "Export/PageHeaders.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Transform2D.h"
#include "Notebook/Notebook.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Synaptor/Handles.h"

#include <algorithm>

using enum StyleOption;

// Headers and footers are the same, but for these.
struct PrintedHeadersAndFooters::Band
{
    StyleOption items, lines, distances, onFirstPage, onOtherPages;
    char const *style, *styleOfLeftPages;
    bool isFooter;
};

namespace {

constexpr PrintedHeadersAndFooters::Band Bands[] = {
    {PageHeaders, PageHeaderLines, PrintingOptionsPageHeaderMargins, PrintingOptionsFirstPageHeader,
     PrintingOptionsRestPagesHeader, "Header", "LeftHeader", false},
    {PageFooters, PageFooterLines, PrintingOptionsPageFooterMargins, PrintingOptionsFirstPageFooter,
     PrintingOptionsRestPagesFooter, "Footer", "LeftFooter", true},
};

// Where something of that height begins: with its first line at the asked distance from the paper's edge, or
// else in the middle of the margin. It stays on the paper.
FixCoord topInBand(PrintedHeadersAndFooters::Band const& band, Rect const& paper, Rect const& text,
                   FixCoord distance, FixCoord height, FixCoord firstLine)
{
    if (band.isFooter) {
        const FixCoord top = distance == AutomaticLength ? (text.bottom + paper.bottom - height) / 2
                                                         : paper.bottom - distance - firstLine;
        return std::min(top, paper.bottom - height);
    }
    const FixCoord top =
        distance == AutomaticLength ? (paper.top + text.top - height) / 2 : paper.top + distance - firstLine;
    return std::max(top, paper.top);
}

}

bool IsLeftPage(CellStyle const* notebookStyle, int page)
{
    const bool beginsLeft =
        GetCellStyleKeyword<PageFace>(notebookStyle, PrintingOptionsFirstPageFace) == PageFace::Left;
    return GetCellStyleBool(notebookStyle, PrintingOptionsFacingPages) && (page % 2 == 1) == beginsLeft;
}

ExprRef PageItemsOf(Notebook& notebook, CellStyle const* style, StyleOption option)
{
    const ExprRef own(GetCellStyleExpr(style, option));
    if (!own->contains(BuiltinSymbol(Symbol::Inherited)))
        return own;
    const ExprRef below(GetCellStyleExpr(GetNamedCellStyle({.place = notebook, .name = "Notebook"}), option));
    std::vector<ExprRef> pages;
    for (int page = 1; page <= own->length(); ++page) {
        std::vector<ExprRef> items = ArgumentsOf(own->part(page));
        for (std::size_t i = 0; i < items.size(); ++i)
            if (items[i] == Symbol::Inherited)
                items[i] = ExprRef(below->part(page, int(i) + 1));
        pages.push_back(MakeListExpr(std::span(items)));
    }
    return MakeListExpr(std::span(pages));
}

class PrintedHeadersAndFooters::Item
{
public:
    // -1 stands at the left, 0 in the middle, 1 at the right of the area.
    Item(Notebook& notebook, ExprObject const* expression, char const* style, int alignment, Rect const& area)
        : notebook(notebook), expression(expression), style(style), alignment(alignment), area(area)
    {}

    // For the next page, whose number it may show. It is read once: what is in it may take long to come.
    void prepare(FixCoord width)
    {
        if (!std::exchange(isRead, true))
            read();
        if (!cell)
            return;
        cell->inlinePlacement->formatWidth =
            std::max(width - margins.left - margins.right, FixCoordsPerPoint);
        formatAnew(*cell);
        ValidateCell(*cell);
        const FixCoord room = area.width() - margins.left - margins.right - cell->measures.width;
        left = area.left + margins.left + (alignment + 1) * room / 2;
    }

    explicit operator bool() const { return bool(cell); }
    FixCoord height() const { return cell->measures.height; }
    FixCoord start() const { return left; }
    FixCoord end() const { return left + cell->measures.width; }
    FixCoord firstLine() const { return cell->frame.content.top + cell->measures.baseline; }

    void draw(Graphics& graphics, FixCoord top) const
    {
        graphics.gsave();
        graphics.concatTransform(Transform2D(1, 0, 0, 1, FixCoordToPoints(left), FixCoordToPoints(top)));
        DrawContentOfCell(graphics, *cell, {0, 0, cell->measures.width, cell->measures.height});
        graphics.grestore();
    }

    Rect margins = EmptyRect;

private:
    void read()
    {
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        if (expression == Symbol::None || !link || !expression->putToLink(link.get()))
            return;
        cell = ReadCellFromExpression(link.get(), notebook);
        if (!cell)
            return;
        if (!cell->styleName || std::string_view(cell->styleName) == "NotebookDefault")
            cell->styleName = InternText(style);
        cell->setOwnStyle(SetCellStyleDouble(cell->ownStyle(), TextAlignment, alignment));
        cell->inlinePlacement = std::make_unique<InlinePlacement>();
        cell->inlinePlacement->style = CellStyleWithNothingSet(notebook.style());
        cell->inlinePlacement->formatWidth = area.width();
        ValidateCell(*cell);
        // Only now is its style known.
        margins = ScaledSides(cell->style(), CellMargins);
    }

    static void formatAnew(Cell& cell)
    {
        FormatCellAnew(cell);
        const CellScope scope(cell);
        for (Cell* const inside : scope.shown().inlineCells())
            formatAnew(*inside);
    }

    Notebook& notebook;
    ExprRef const expression;
    char const* const style;
    int const alignment;
    Rect const area;
    CellOwner cell;
    bool isRead = false;
    FixCoord left = 0;
};

PrintedHeadersAndFooters::PrintedHeadersAndFooters(Notebook& notebook, TextAreas const& text)
    : notebook(notebook), areas(text)
{}

PrintedHeadersAndFooters::~PrintedHeadersAndFooters() = default;

std::vector<PrintedHeadersAndFooters::Item>& PrintedHeadersAndFooters::itemsOf(Band const& band, bool isLeft)
{
    const auto [place, isNew] = made.try_emplace({&band, isLeft});
    if (!isNew)
        return place->second;
    const ExprRef pages = PageItemsOf(notebook, notebook.style(), band.items);
    ExprObject const* const items = pages->isListOf(2) ? pages->part(isLeft ? 1 : 2) : nullptr;
    const int count = items && items->isList() ? std::min(items->length(), 3) : 0;
    for (int i = 1; i <= count; ++i)
        place->second.emplace_back(notebook, items->part(i), isLeft ? band.styleOfLeftPages : band.style,
                                   i - 2, areas.on(isLeft));
    return place->second;
}

// Beside each other: where they would meet, each has its share of the width.
void PrintedHeadersAndFooters::prepareBand(Band const& band, bool isLeft)
{
    constexpr FixCoord gap = 10 * FixCoordsPerPoint;
    std::vector<Item>& items = itemsOf(band, isLeft);
    const FixCoord width = areas.on(isLeft).width();
    Item const* before = nullptr;
    bool meet = false;
    for (Item& item : items) {
        item.prepare(width);
        if (!item)
            continue;
        meet |= before && before->end() + gap > item.start();
        before = &item;
    }
    if (!meet)
        return;
    const int shares = items[1] ? 3 : 2; // what stands in the middle has as much at both sides
    for (Item& item : items)
        item.prepare((width - (shares - 1) * gap) / shares);
}

void PrintedHeadersAndFooters::drawBand(Graphics& graphics, Band const& band, bool isLeft)
{
    CellStyle const* const style = notebook.style();
    const Rect paper = GetNotebookPaperRect(style), text = areas.on(isLeft);
    const Point distances = GetCellStylePoint(style, band.distances);
    const FixCoord distance = isLeft ? distances.x : distances.y;
    const auto topOf = [&](Item const& cell) {
        return topInBand(band, paper, text, distance, cell.height(), cell.firstLine());
    };
    std::vector<Item> const& items = itemsOf(band, isLeft);
    const bool hasLine = GetCellStyleBools(style, band.lines)[isLeft ? 0 : 1];
    FixCoord top = paper.bottom, bottom = paper.top, spacing = 0;
    for (Item const& cell : items)
        if (cell) {
            top = std::min(top, topOf(cell));
            bottom = std::max(bottom, topOf(cell) + cell.height());
            spacing = std::max(spacing, band.isFooter ? cell.margins.top : cell.margins.bottom);
        }
    if (top > bottom)
        top = bottom = topInBand(band, paper, text, distance, 0, 0);
    // Narrow margins have them nearer to the edge than asked, and not upon the text.
    const FixCoord between = hasLine ? spacing : 0;
    const FixCoord moved = band.isFooter ? std::clamp(text.bottom - (top - between), 0, paper.bottom - bottom)
                                         : -std::clamp(bottom + between - text.top, 0, top - paper.top);
    for (Item const& cell : items)
        if (cell)
            cell.draw(graphics, topOf(cell) + moved);
    if (!hasLine)
        return;
    constexpr FixCoord thin = 2;
    const FixCoord y = moved + (band.isFooter ? top - spacing : bottom + spacing);
    const Point ends[] = {{text.right, y}, {text.left, y}};
    ResetPen(graphics);
    graphics.setLineWidth(thin);
    graphics.polyLine(ends);
    ResetPen(graphics);
}

template <class Action>
void PrintedHeadersAndFooters::onEach(int page, Action const& act)
{
    CellStyle const* const style = notebook.style();
    for (Band const& band : Bands)
        if (GetCellStyleBool(style, page == 1 ? band.onFirstPage : band.onOtherPages))
            act(band, IsLeftPage(style, page));
}

void PrintedHeadersAndFooters::prepare(int page)
{
    onEach(page, [this](Band const& band, bool isLeft) { prepareBand(band, isLeft); });
}

void PrintedHeadersAndFooters::draw(Graphics& graphics, int page)
{
    onEach(page, [&](Band const& band, bool isLeft) { drawBand(graphics, band, isLeft); });
}

void DrawRegistrationMarks(Graphics& graphics, Rect const& paper)
{
    constexpr FixCoord near = 6 * FixCoordsPerPoint, far = 46 * FixCoordsPerPoint;
    ResetPen(graphics);
    graphics.setLineWidth(FixCoordsPerPoint / 2);
    for (auto const& [x, outward] : {std::pair(paper.left, -1), std::pair(paper.right, 1)})
        for (auto const& [y, upward] : {std::pair(paper.top, -1), std::pair(paper.bottom, 1)}) {
            const Point level[] = {{x + outward * near, y}, {x + outward * far, y}};
            const Point upright[] = {{x, y + upward * near}, {x, y + upward * far}};
            graphics.polyLine(level);
            graphics.polyLine(upright);
        }
    ResetPen(graphics);
}
