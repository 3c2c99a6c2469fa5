// The page of a formula sheet: formulas stand in lines on common baselines, headings before them.
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Boxes/Traversal.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/BackEnds/SVGGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Foundation/NData.h"
#include "Images/ImageFiles.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <fstream>

namespace {

constexpr FixCoord Margin = 24 * FixCoordsPerPoint;
constexpr FixCoord Indentation = 16 * FixCoordsPerPoint;
constexpr FixCoord LineWidth = 720 * FixCoordsPerPoint;
constexpr FixCoord GapBetweenFormulas = 36 * FixCoordsPerPoint;
constexpr FixCoord GapBetweenLines = 14 * FixCoordsPerPoint;
constexpr FixCoord HeadingHeight = 22 * FixCoordsPerPoint;
constexpr int PixelsPerPoint = 2;

sNoteFont* headingFont()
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

template <class Document>
std::string document(FormulaSheet const& sheet)
{
    Document graphics(nullptr);
    graphics.startDocument();
    graphics.startPage(sheet.page(), 1);
    sheet.draw(graphics);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

std::string drawingCalls(FormulaSheet const& sheet)
{
    DumpGraphics graphics;
    sheet.draw(graphics);
    return graphics.takeText();
}

bool writePicture(FormulaSheet const& sheet, std::string const& path)
{
    const NRect page = sheet.page();
    const FERef<NBitmap> bitmap = NBitmap::create(int(FixCoordToPoints(page.right)) * PixelsPerPoint,
                                                  int(FixCoordToPoints(page.bottom)) * PixelsPerPoint, false);
    if (!bitmap)
        return false;
    bitmap->pixels->getGWorld()->setScale(PixelsPerPoint);
    const std::unique_ptr<NGraphics> graphics = CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
    sheet.draw(*graphics);
    graphics->flush();
    return ExportBitmapToFile(bitmap.get(), path.c_str(), ImageFormat::PNG);
}

}

void FormulaSheet::placeItems()
{
    PageFiller page;
    for (SheetFormula& item : items)
        item.box ? page.addFormula(item) : page.addHeading(item);
    page.endLine();
    pageWidth = CeilToPoint(std::max(page.width, LineWidth / 2) + Margin);
    pageHeight = CeilToPoint(page.bottom + Margin);
}

void FormulaSheet::draw(NGraphics& graphics) const
{
    const PortScope port(graphics);
    GFXPenNormal(&graphics);
    for (SheetFormula const& item : items) {
        if (item.box) {
            DrawBox(*item.box, item.place.x, item.place.y, {}, page());
            continue;
        }
        GFXMoveTo(&graphics, item.place.x, item.place.y, false);
        UnicodeDrawText(headingFont(), FromUTF8(item.source));
    }
}

bool FormulaSheet::drawToFile(std::string const& path) const
{
    if (path.ends_with(".png"))
        return writePicture(*this, path);
    std::ofstream file(path, std::ios::binary);
    if (path.ends_with(".pdf"))
        file << document<PDFGraphics>(*this);
    else if (path.ends_with(".svg"))
        file << document<SVGGraphics>(*this);
    else
        file << drawingCalls(*this);
    return file.good();
}
