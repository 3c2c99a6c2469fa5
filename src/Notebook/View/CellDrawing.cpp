#include "Notebook/View/CellDrawing.h"

#include "Cells/CellOperations.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Foundation/Transform2D.h"
#include "Notebook/Input/PictureResize.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellBrackets.h"
#include "Notebook/View/CellLabels.h"
#include "Notebook/View/ErrorIcons.h"
#include "Notebook/View/GroupOpeners.h"
#include "Notebook/View/PageBreaks.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

void drawContent(Graphics& graphics, Cell& cell, Rect area, FixCoord sideways)
{
    Rect content = cell.frame.content;
    if (CellOverflow(cell) == 0) {
        if (IntersectRects(area, content, area))
            DrawContentOfCell(graphics, cell, area);
        return;
    }
    content.right = cell.frame.brackets;
    if (!IntersectRects(area, content, area))
        return;
    const ClipScope clip(graphics, area);
    Transform2D aside;
    aside.translate(-FixCoordToPoints(sideways), 0);
    graphics.gsave();
    graphics.concatTransform(aside);
    OffsetRect(area, sideways, 0);
    DrawContentOfCell(graphics, cell, area);
    graphics.grestore();
}

// What is drawn counts in the cell.
class PlacedInView
{
public:
    PlacedInView(Graphics& graphics, Point corner) : graphics(graphics)
    {
        graphics.gsave();
        Transform2D placement;
        placement.translate(FixCoordToPoints(corner.x), FixCoordToPoints(corner.y));
        graphics.concatTransform(placement);
        ResetPen(graphics);
    }
    ~PlacedInView() { graphics.grestore(); }
    PlacedInView(PlacedInView const&) = delete;
    PlacedInView& operator=(PlacedInView const&) = delete;

private:
    Graphics& graphics;
};

Rect inCell(Rect area, Point corner)
{
    OffsetRect(area, -corner.x, -corner.y);
    return area;
}

void drawAroundContent(Graphics& graphics, Cell& cell, Rect const& area)
{
    DrawAttachedCells(graphics, cell, area);
    DrawCellHeaderLine(graphics, cell, area);
    DrawCellLabel(graphics, cell);
}

}

bool HasDarkLook(Notebook& notebook)
{
    return HasStylesForDarkPages(&notebook);
}

FixCoord CellOverflow(Cell const& cell)
{
    const FixCoord room = cell.frame.brackets;
    return std::max(cell.frame.content.left + cell.measures.contentWidth - room, 0);
}

void DrawCell(Graphics& graphics, Cell& cell, CellView const& place, Rect const& area)
{
    const PlacedInView placed(graphics, place.corner);
    const LegibleTextScope legible(HasDarkLook(cell.notebook()));
    const Rect shown = inCell(area, place.corner);
    DrawCellBackgroundAndFrame(graphics, cell);
    drawContent(graphics, cell, shown, place.sideways);
    drawAroundContent(graphics, cell, shown);
    DrawGroupOpener(graphics, cell);
    DrawCellBracket(graphics, cell);
    DrawEvaluationMarks(graphics, cell);
    DrawGroupBrackets(graphics, cell);
    DrawErrorIcon(graphics, cell);
    DrawPageBreaks(graphics, cell, place.pageBreaks);
    DrawCellSelection(graphics, cell);
    DrawPictureHandles(graphics, cell);
}

void DrawCellOnPaper(Graphics& graphics, Cell& cell, Point corner, Rect const& area)
{
    const PlacedInView placed(graphics, corner);
    const Rect shown = inCell(area, corner);
    DrawCellBackgroundAndFrame(graphics, cell);
    Rect content = cell.frame.content;
    content.right = std::max(content.right, content.left + cell.measures.contentWidth);
    if (IntersectRects(shown, content, content))
        DrawContentOfCell(graphics, cell, content);
    drawAroundContent(graphics, cell, shown);
}

void DrawBracketsOnPaper(Graphics& graphics, Cell const& cell, Point corner)
{
    const PlacedInView placed(graphics, corner);
    DrawCellBracket(graphics, cell);
    DrawGroupBrackets(graphics, cell);
}
