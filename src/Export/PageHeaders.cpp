#include "Export/PageHeaders.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Drawing/GFX.h"
#include "Drawing/NGraphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Transform2D.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

#include <algorithm>

using enum CellStyleCommand;

// Headers and footers are the same, but for these.
struct RunningHeads::Band
{
    CellStyleCommand items, lines, distances, onFirstPage, onOtherPages;
    char const *style, *styleOfLeftPages;
    bool isFooter;
};

namespace {

constexpr RunningHeads::Band Bands[] = {
    {PageHeaders, PageHeaderLines, PrintingOptionsPageHeaderMargins, PrintingOptionsFirstPageHeader,
     PrintingOptionsRestPagesHeader, "Header", "LeftHeader", false},
    {PageFooters, PageFooterLines, PrintingOptionsPageFooterMargins, PrintingOptionsFirstPageFooter,
     PrintingOptionsRestPagesFooter, "Footer", "LeftFooter", true},
};

// Where something of that height begins: with its first line at the asked distance from the paper's edge, or
// else in the middle of the margin. It stays on the paper.
FixCoord topInBand(RunningHeads::Band const& band, NRect const& paper, NRect const& text, FixCoord distance,
                   FixCoord height, FixCoord firstLine)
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

bool IsLeftPage(sCellStyle const* notebookStyle, int page)
{
    constexpr int left = 0; // among the keywords of FirstPageFace
    const bool beginsLeft = GetCellStyleInt(notebookStyle, PrintingOptionsFirstPageFace) == left;
    return GetCellStyleBool(notebookStyle, PrintingOptionsFacingPages) && (page % 2 == 1) == beginsLeft;
}

class RunningHeads::Item
{
public:
    // -1 stands at the left, 0 in the middle, 1 at the right of the area.
    Item(Notebook& notebook, ExprObject const* expression, char const* style, int alignment,
         NRect const& area)
        : notebook(notebook), expression(expression), style(style), alignment(alignment), area(area)
    {}

    // For the next page, whose number it may show. It is read once: what is in it may take long to come.
    void prepare()
    {
        if (!std::exchange(isRead, true))
            read();
        if (!cell)
            return;
        formatAnew(*cell);
        ValidateCell(*cell);
        const FixCoord room = area.width() - margins.left - margins.right - cell->measures.width;
        left = area.left + margins.left + (alignment + 1) * room / 2;
    }

    explicit operator bool() const { return bool(cell); }
    FixCoord height() const { return cell->measures.height; }
    FixCoord firstLine() const { return cell->frame.content.top + cell->measures.baseline; }

    void draw(NGraphics& graphics, FixCoord top) const
    {
        graphics.gsave();
        graphics.concatTransform(Transform2D(1, 0, 0, 1, FixCoordToPoints(left), FixCoordToPoints(top)));
        CellDraw(graphics, *cell, {0, 0, cell->measures.width, cell->measures.height});
        graphics.grestore();
    }

    NRect margins = EmptyRect;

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
            cell->styleName = InternCString(style);
        cell->setOwnStyle(SetCellStyleDouble(cell->ownStyle(), TextAlignment, alignment));
        cell->inlineHost = std::make_unique<InlineHost>();
        cell->inlineHost->style = CellStyleWithoutValues(notebook.style());
        cell->inlineHost->formatWidth = area.width();
        ValidateCell(*cell);
        // Only now is its style known.
        margins = ScaledSides(cell->style(), CellMargins);
        cell->inlineHost->formatWidth =
            std::max(area.width() - margins.left - margins.right, FixCoordsPerPoint);
    }

    static void formatAnew(cellRecord& cell)
    {
        FormatCellAnew(cell);
        const CellScope scope(cell);
        for (cellRecord* const inside : scope.shown().inlineCells())
            formatAnew(*inside);
    }

    Notebook& notebook;
    ExprRef const expression;
    char const* const style;
    int const alignment;
    NRect const area;
    CellHandle cell;
    bool isRead = false;
    FixCoord left = 0;
};

RunningHeads::RunningHeads(Notebook& notebook, TextAreas const& text) : notebook(notebook), areas(text)
{}

RunningHeads::~RunningHeads() = default;

std::vector<RunningHeads::Item>& RunningHeads::itemsOf(Band const& band, bool isLeft)
{
    const auto [place, isNew] = made.try_emplace({&band, isLeft});
    if (!isNew)
        return place->second;
    const ExprRef pages(GetCellStyleExpr(notebook.style(), band.items));
    ExprObject const* const items = pages->isListOf(2) ? pages->part(isLeft ? 1 : 2) : nullptr;
    const int count = items && items->isList() ? std::min(items->length(), 3) : 0;
    for (int i = 1; i <= count; ++i)
        place->second.emplace_back(notebook, items->part(i), isLeft ? band.styleOfLeftPages : band.style,
                                   i - 2, areas.on(isLeft));
    return place->second;
}

void RunningHeads::drawBand(NGraphics& graphics, Band const& band, bool isLeft)
{
    sCellStyle const* const style = notebook.style();
    const NRect paper = GetNotebookPaperRect(style), text = areas.on(isLeft);
    const NPoint distances = GetCellStylePoint(style, band.distances);
    const FixCoord distance = isLeft ? distances.x : distances.y;
    FixCoord top = text.top, bottom = 0, spacing = 0;
    for (Item const& cell : itemsOf(band, isLeft)) {
        if (!cell)
            continue;
        const FixCoord cellTop = topInBand(band, paper, text, distance, cell.height(), cell.firstLine());
        cell.draw(graphics, cellTop);
        top = bottom == 0 ? cellTop : std::min(top, cellTop);
        bottom = std::max(bottom, cellTop + cell.height());
        spacing = std::max(spacing, band.isFooter ? cell.margins.top : cell.margins.bottom);
    }
    if (!GetCellStyleBools(style, band.lines)[isLeft ? 0 : 1])
        return;
    if (bottom == 0)
        top = bottom = topInBand(band, paper, text, distance, 0, 0);
    constexpr FixCoord thin = 2;
    const FixCoord y = band.isFooter ? top - spacing : bottom + spacing;
    const NPoint ends[] = {{text.right, y}, {text.left, y}};
    GFXPenNormal(graphics);
    graphics.setLineWidth(thin);
    GFXPolyLine(graphics, ends, false);
    GFXPenNormal(graphics);
}

template <class Action>
void RunningHeads::onEach(int page, Action const& act)
{
    sCellStyle const* const style = notebook.style();
    for (Band const& band : Bands)
        if (GetCellStyleBool(style, page == 1 ? band.onFirstPage : band.onOtherPages))
            act(band, IsLeftPage(style, page));
}

void RunningHeads::prepare(int page)
{
    onEach(page, [this](Band const& band, bool isLeft) {
        for (Item& item : itemsOf(band, isLeft))
            item.prepare();
    });
}

void RunningHeads::draw(NGraphics& graphics, int page)
{
    onEach(page, [&](Band const& band, bool isLeft) { drawBand(graphics, band, isLeft); });
}

void DrawRegistrationMarks(NGraphics& graphics, NRect const& paper)
{
    constexpr FixCoord near = 6 * FixCoordsPerPoint, far = 46 * FixCoordsPerPoint;
    GFXPenNormal(graphics);
    graphics.setLineWidth(FixCoordsPerPoint / 2);
    for (auto const& [x, outward] : {std::pair(paper.left, -1), std::pair(paper.right, 1)})
        for (auto const& [y, upward] : {std::pair(paper.top, -1), std::pair(paper.bottom, 1)}) {
            const NPoint level[] = {{x + outward * near, y}, {x + outward * far, y}};
            const NPoint upright[] = {{x, y + upward * near}, {x, y + upward * far}};
            GFXPolyLine(graphics, level, false);
            GFXPolyLine(graphics, upright, false);
        }
    GFXPenNormal(graphics);
}
