#include "Notebook/View/CellDrawing.h"

#include "Cells/CellOperations.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Drawing/GFX.h"
#include "Drawing/LegibleText.h"
#include "Drawing/NGraphics.h"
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

void drawContent(NGraphics& graphics, cellRecord& cell, NRect area, FixCoord sideways)
{
    NRect content = cell.frame.content;
    if (CellOverflow(cell) == 0) {
        if (SectNRect(area, content, area))
            CellDraw(graphics, cell, area);
        return;
    }
    content.right = cell.frame.brackets;
    if (!SectNRect(area, content, area))
        return;
    const ClipScope clip(graphics, area);
    Transform2D aside;
    aside.translate(-FixCoordToPoints(sideways), 0);
    graphics.gsave();
    graphics.concatTransform(aside);
    OffsetNRect(area, sideways, 0);
    CellDraw(graphics, cell, area);
    graphics.grestore();
}

// What is drawn counts in the cell.
class PlacedInView
{
public:
    PlacedInView(NGraphics& graphics, NPoint corner) : graphics(graphics)
    {
        graphics.gsave();
        Transform2D placement;
        placement.translate(FixCoordToPoints(corner.x), FixCoordToPoints(corner.y));
        graphics.concatTransform(placement);
        GFXPenNormal(graphics);
    }
    ~PlacedInView() { graphics.grestore(); }
    PlacedInView(PlacedInView const&) = delete;
    PlacedInView& operator=(PlacedInView const&) = delete;

private:
    NGraphics& graphics;
};

NRect inCell(NRect area, NPoint corner)
{
    OffsetNRect(area, -corner.x, -corner.y);
    return area;
}

void drawAroundContent(NGraphics& graphics, cellRecord& cell, NRect const& area)
{
    CellDrawAttached(graphics, cell, area);
    CellDrawHeaderLine(graphics, cell, area);
    NoteDrawCellLabel(graphics, cell);
}

}

bool HasDarkLook(Notebook& notebook)
{
    return HasStylesForDarkPages(&notebook);
}

FixCoord CellOverflow(cellRecord const& cell)
{
    const FixCoord room = cell.frame.brackets;
    return std::max(cell.frame.content.left + cell.measures.contentWidth - room, 0);
}

void NoteDrawCell(NGraphics& graphics, cellRecord& cell, CellView const& place, NRect const& area)
{
    const PlacedInView placed(graphics, place.corner);
    const LegibleTextScope legible(HasDarkLook(cell.notebook()));
    const NRect shown = inCell(area, place.corner);
    NoteDrawCellBackgroundAndFrame(graphics, cell);
    drawContent(graphics, cell, shown, place.sideways);
    drawAroundContent(graphics, cell, shown);
    NoteDrawGroupOpener(graphics, cell);
    NoteDrawCellBracket(graphics, cell);
    NoteDrawEvaluationMarks(graphics, cell);
    NoteDrawGroupBrackets(graphics, cell);
    NoteDrawErrorIcon(graphics, cell);
    NoteDrawPageBreaks(graphics, cell, place.pageBreaks);
    NoteDrawCellSelection(graphics, cell);
    DrawPictureGrips(graphics, cell);
}

void DrawCellOnPaper(NGraphics& graphics, cellRecord& cell, NPoint corner, NRect const& area)
{
    const PlacedInView placed(graphics, corner);
    const NRect shown = inCell(area, corner);
    NoteDrawCellBackgroundAndFrame(graphics, cell);
    NRect content = cell.frame.content;
    content.right = std::max(content.right, content.left + cell.measures.contentWidth);
    if (SectNRect(shown, content, content))
        CellDraw(graphics, cell, content);
    drawAroundContent(graphics, cell, shown);
}

void DrawBracketsOnPaper(NGraphics& graphics, cellRecord const& cell, NPoint corner)
{
    const PlacedInView placed(graphics, corner);
    NoteDrawCellBracket(graphics, cell);
    NoteDrawGroupBrackets(graphics, cell);
}
