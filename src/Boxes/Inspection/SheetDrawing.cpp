// The page of a formula sheet: formulas stand in lines on common baselines, headings before them.
#include "Boxes/BoxWalks.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/PageFile.h"
#include "Options/CellStyle.h"

#include <algorithm>

namespace {

constexpr FixCoord Margin = 24 * FixCoordsPerPoint;
constexpr FixCoord Indentation = 16 * FixCoordsPerPoint;
constexpr FixCoord LineWidth = 720 * FixCoordsPerPoint;
constexpr FixCoord GapBetweenFormulas = 36 * FixCoordsPerPoint;
constexpr FixCoord GapBetweenLines = 14 * FixCoordsPerPoint;
constexpr FixCoord HeadingHeight = 22 * FixCoordsPerPoint;

Font* headingFont()
{
    return DefaultSheetStyle("Subsubsection", "TextForm")->font;
}

// One line of formulas after the other, from the top.
class PageFiller
{
public:
    void addHeading(SheetFormula& heading)
    {
        endLine();
        if (bottom > Margin)
            bottom += GapBetweenLines;
        bottom += HeadingHeight;
        heading.place = {Margin, bottom};
        bottom += GapBetweenLines / 2;
    }
    void addFormula(SheetFormula& formula)
    {
        if (!line.empty() && right + formula.box->width > Margin + LineWidth)
            endLine();
        formula.place.x = right;
        right += formula.box->width + GapBetweenFormulas;
        width = std::max(width, right - GapBetweenFormulas);
        line.push_back(&formula);
    }
    void endLine()
    {
        if (line.empty())
            return;
        FixCoord ascent = 0, descent = 0;
        for (SheetFormula const* const formula : line) {
            ascent = std::max(ascent, formula->box->ascent);
            descent = std::max(descent, formula->box->descent);
        }
        for (SheetFormula* const formula : line)
            formula->place.y = bottom + ascent;
        bottom += ascent + descent + GapBetweenLines;
        right = Margin + Indentation;
        line.clear();
    }

    FixCoord bottom = Margin, width = 0;

private:
    FixCoord right = Margin + Indentation;
    std::vector<SheetFormula*> line;
};

}

void FormulaSheet::placeItems()
{
    PageFiller page;
    for (SheetFormula& item : items)
        if (item.box)
            page.addFormula(item);
        else
            page.addHeading(item);
    page.endLine();
    pageWidth = CeilToPoint(std::max(page.width, LineWidth / 2) + Margin);
    pageHeight = CeilToPoint(page.bottom + Margin);
}

void FormulaSheet::draw(Graphics& graphics) const
{
    const GraphicsScope port(graphics);
    ResetPen(graphics);
    for (SheetFormula const& item : items) {
        if (item.box) {
            DrawBox(graphics, *item.box, item.place.x, item.place.y, {}, page());
            continue;
        }
        graphics.moveTo(item.place.x, item.place.y);
        DrawTextAtCurrentPoint(graphics, headingFont(), FromUTF8(item.source));
    }
}

bool FormulaSheet::drawToFile(std::string const& path) const
{
    return DrawPageToFile(path, page(), [this](Graphics& graphics) { draw(graphics); });
}
