#include "Notebook/View/CellBrackets.h"

#include "Cells/Layout/CellGeometry.h"
#include "Drawing/Graphics.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/BracketMarks.h"
#include "Notebook/View/CellLabels.h"
#include "Notebook/View/ErrorIcons.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/SystemAppearance.h"

#include <algorithm>

namespace {

constexpr FixCoord Pixel = FixCoordsPerPoint;

FixCoord levelWidth(Cell const& cell)
{
    return GetCellStylePoint(cell.style(), StyleOption::CellBracketOptionsWidths).y;
}

Cell const* shownNeighbour(Cell const& cell, Cell* CellNode::*side)
{
    Cell const* at = cell.node().*side;
    while (at && at->isHidden)
        at = at->node().*side;
    return at;
}

// A group as one of its cells shows it.
struct GroupPart
{
    Cell const& head;
    bool starts, ends; // with the cell, of those that show
    bool hidesBefore, hidesAfter;
};

GroupPart partOf(Cell const& cell, int level)
{
    Cell const& head = *CellNthParent(const_cast<Cell&>(cell), level);
    const auto isIn = [&](Cell const* other) { return other && CellIsInGroupOf(head, *other); };
    const bool hides = CellGroupState(head) != GroupState::Open;
    const auto isHiddenIn = [&](Cell const* other) { return hides && isIn(other) && other->isHidden; };
    return {head, !isIn(shownNeighbour(cell, &CellNode::previous)),
            !isIn(shownNeighbour(cell, &CellNode::next)), isHiddenIn(cell.node().previous),
            isHiddenIn(cell.node().next)};
}

// Of the cell's own bracket, which an error makes red and a fifth thicker, or of a group's.
void setPen(Graphics& graphics, Cell const& cell, bool isOwn = false)
{
    constexpr RGBColor errorRed = {0xFFFF, 0x4CCC, 0x051E};
    constexpr FixCoord thick = 5 * Pixel;
    FixCoord thickness = GetCellStyleInt(cell.style(), StyleOption::CellBracketOptionsThickness);
    if (isOwn && CellEmphasizesErrors(cell)) {
        if (thickness < thick)
            thickness = CeilToPoint(thickness * 6 / 5);
        graphics.setForeground(errorRed);
    } else {
        graphics.setColor(GetCellStyleColor(cell.style(), StyleOption::CellBracketOptionsColor));
    }
    graphics.setLineWidth(thickness);
}

void line(Graphics& graphics, Point from, Point to)
{
    const Point ends[] = {from, to};
    graphics.polyLine(ends);
}

// Where a closed group hides cells: a triangle that points to them.
void drawTriangle(Graphics& graphics, FixCoord left, FixCoord right, FixCoord y, bool isDown)
{
    const FixCoord tip = isDown ? Pixel : -Pixel, base = isDown ? left - right : right - left;
    const Point corners[] = {{right, y + tip}, {left - Pixel, y + base}, {right, y + base}};
    graphics.fillPolygon(corners, nullptr);
}

}

// The bracket alone is easily overlooked.
static void layTintOver(Graphics& graphics, Rect const& place)
{
    graphics.gsave();
    graphics.setForeground(GetSystemColor("Highlight"));
    graphics.setOpacity(0.12);
    graphics.paintRect(place);
    graphics.grestore();
}

// Behind the cell's own bracket, or that of a group around it.
static void drawHighlight(Graphics& graphics, Cell const& cell, int level)
{
    const Rect own = cell.frame.bracket, bounds = CellBounds(cell);
    const FixCoord left = own.left + level * levelWidth(cell) - Pixel;
    if (level == 0)
        return graphics.highlightRect(
            {left, own.top - 2 * Pixel, own.right + 2 * Pixel, own.bottom + 2 * Pixel},
            {.top = true, .bottom = true});
    const GroupPart part = partOf(cell, level);
    const Rect strip = {left, part.starts ? own.top - 2 * Pixel : 0, left + levelWidth(cell),
                        part.ends ? own.bottom + 2 * Pixel : bounds.bottom};
    graphics.highlightRect(strip, {.top = part.starts, .bottom = part.ends});
}

void DrawCellBracket(Graphics& graphics, Cell const& cell)
{
    const Rect bracket = cell.frame.bracket;
    if (bracket.isEmpty())
        return;
    if (GetCellStyleKeyword<Toggle>(cell.style(), StyleOption::DrawHighlighted) == Toggle::True)
        drawHighlight(graphics, cell, 0);
    setPen(graphics, cell, true);
    const Point corners[] = {{bracket.left, bracket.top},
                             {bracket.right, bracket.top},
                             {bracket.right, bracket.bottom},
                             {bracket.left, bracket.bottom}};
    graphics.polyLine(corners);
    if (!CellEmphasizesErrors(cell))
        DrawBracketMarks(graphics, cell, bracket);
}

void DrawGroupBrackets(Graphics& graphics, Cell const& cell)
{
    const Rect own = cell.frame.bracket;
    const FixCoord bottom = CellBounds(cell).bottom;
    const int depth = CellGroupDepth(cell);
    for (int level = 1; level <= depth; ++level) {
        const GroupPart part = partOf(cell, level);
        if (!CellShowsBracket(part.head))
            continue;
        setPen(graphics, part.head);
        const FixCoord left = own.left + level * levelWidth(cell),
                       right = own.right + level * levelWidth(cell);
        const FixCoord top = part.starts ? own.top : 0, end = part.ends ? own.bottom : bottom;
        if (part.hidesBefore)
            drawTriangle(graphics, left, right, top, false);
        else if (part.starts)
            line(graphics, {left, top}, {right, top});
        line(graphics, {right, top}, {right, end});
        if (part.hidesAfter)
            drawTriangle(graphics, left, right, end, true);
        else if (part.ends)
            line(graphics, {right, end}, {left, end});
    }
    if (const Rect hidden = cell.frame.groupIcon; !hidden.isEmpty() && !CellIsClosed(cell)) {
        setPen(graphics, cell);
        graphics.frameRect(hidden);
    }
}

// A bold bracket while it waits, a broken one while it runs.
void DrawEvaluationMarks(Graphics& graphics, Cell const& cell)
{
    const Rect bracket = cell.frame.bracket;
    if (bracket.isEmpty() || cell.queuedEvaluations + cell.runningEvaluations == 0)
        return;
    const Point corners[] = {{bracket.left, bracket.top},
                             {bracket.right, bracket.top},
                             {bracket.right, bracket.bottom},
                             {bracket.left, bracket.bottom}};
    constexpr FixCoord dashes[] = {2 * Pixel, 2 * Pixel};
    setPen(graphics, cell);
    graphics.setLineWidth(3 * Pixel);
    if (cell.runningEvaluations > 0)
        graphics.setDashing(dashes);
    graphics.polyLine(corners);
    graphics.setDashing({});
}

int BracketLevelAt(Cell const& cell, FixCoord x)
{
    const FixCoord width = levelWidth(cell), left = cell.frame.bracket.left - Pixel;
    if (!CellShowsBracket(cell) || x < left || width <= 0)
        return -1;
    return std::min((x - left) / width, CellGroupDepth(cell));
}

// The icon of a closed group has a line for each cell that it hides; those of selected cells are marked.
static void drawHiddenSelection(Graphics& graphics, Cell const& head)
{
    const Rect icon = head.frame.groupIcon;
    if (icon.isEmpty() || CellIsClosed(head))
        return;
    FixCoord x = icon.left + Pixel;
    for (Cell const* cell = head.node().next; cell && x < icon.right - Pixel; cell = cell->node().next) {
        if (!CellIsInGroupOf(head, *cell))
            return;
        if (cell->isHidden && cell->selectionLevel >= 0)
            graphics.invertRect({x, icon.top + Pixel, x + Pixel, icon.bottom - Pixel});
        x += Pixel;
    }
}

void DrawCellSelection(Graphics& graphics, Cell const& cell)
{
    NotebookSelection const& selection = cell.notebook().selection;
    drawHiddenSelection(graphics, cell);
    const Rect bounds = CellBounds(cell);
    const auto shows = [](CellStyle const* style) {
        return GetCellStyleBool(style, StyleOption::ShowSelection);
    };
    if (selection.isGap() && selection.anchorCell == &cell) {
        if (!shows(cell.notebook().style()))
            return;
        const bool isAbove = selection.cellPart == NotebookSelection::AboveCell;
        const FixCoord top = isAbove ? 0 : bounds.bottom - Pixel;
        return graphics.invertRect({bounds.left, top, bounds.right, top + Pixel});
    }
    if (cell.selectionLevel < 0 || !shows(cell.style()))
        return;
    if (selection.type == NotebookSelection::AtCell && selection.cellPart != NotebookSelection::OnCell) {
        const bool isLabel = selection.cellPart == NotebookSelection::OnCellLabel;
        Rect part = isLabel ? cell.frame.label : cell.frame.header;
        InsetRect(part, -Pixel, isLabel ? -Pixel : 0);
        return graphics.invertRect(part);
    }
    layTintOver(graphics, {bounds.left, 0, cell.frame.brackets, bounds.bottom});
    graphics.setFont(cell.style()->font); // whose background tells how dark the ground is
    drawHighlight(graphics, cell, cell.selectionLevel);
}
