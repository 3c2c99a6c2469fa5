#include "Cells/Layout/PageGeometry.h"

#include "Cells/Layout/CellLengths.h"
#include "Options/StyleOptionNumbers.h"

#include <cstdint>
#include <langinfo.h>
#include <utility>

namespace {

struct Paper
{
    int width, height; // in millimetres, as the desktop's region names them
    Point size;
};
constexpr Point points(double width, double height)
{
    return {PointsToFixCoord(width), PointsToFixCoord(height)};
}
constexpr Paper KnownPapers[] = {{216, 279, points(612, 792)}, {210, 297, points(595.28, 841.89)}};

// What the region of the user prints on.
Point desktopPaper()
{
    // These items are numbers in the place of texts.
    const auto millimetres = [](nl_item item) {
        return int(reinterpret_cast<std::intptr_t>(nl_langinfo(item)));
    };
    const int width = millimetres(_NL_PAPER_WIDTH), height = millimetres(_NL_PAPER_HEIGHT);
    for (Paper const& paper : KnownPapers)
        if (paper.width == width && paper.height == height)
            return paper.size;
    constexpr double pointsPerMillimetre = 72 / 25.4;
    return width > 0 && height > 0 ? points(width * pointsPerMillimetre, height * pointsPerMillimetre)
                                   : KnownPapers[0].size;
}

void center(FixCoord& start, FixCoord& end, FixCoord length)
{
    if (length == AutomaticLength || length <= 0)
        return;
    start += (end - start - length) / 2;
    end = start + length;
}

}

bool IsPageLandscape(CellStyle const* notebookStyle)
{
    return GetCellStyleBool(notebookStyle, StyleOption::PaperOrientation);
}

Rect GetPrinterPaperRect(CellStyle const* notebookStyle)
{
    Point size = desktopPaper();
    if (IsPageLandscape(notebookStyle))
        std::swap(size.x, size.y);
    return {0, 0, size.x, size.y};
}

Rect GetNotebookPaperRect(CellStyle const* notebookStyle)
{
    Rect paper = GetPrinterPaperRect(notebookStyle);
    const Point asked = GetCellStylePoint(notebookStyle, StyleOption::PrintingOptionsPageSize);
    center(paper.left, paper.right, asked.x);
    center(paper.top, paper.bottom, asked.y);
    return paper;
}

Point PrintableSize(CellStyle const* notebookStyle)
{
    constexpr FixCoord least = 20 * FixCoordsPerPoint;
    constexpr Point usual = points(504, 648);
    const Rect paper = GetNotebookPaperRect(notebookStyle);
    const Rect margins = GetCellStyleRect(notebookStyle, StyleOption::PrintingOptionsPrintingMargins);
    const std::int64_t width = std::int64_t(paper.width()) - margins.left - margins.right;
    const std::int64_t height = std::int64_t(paper.height()) - margins.top - margins.bottom;
    return {width > least ? BoundedFixCoord(width) : usual.x,
            height > least ? BoundedFixCoord(height) : usual.y};
}

Point PageTextSize(CellStyle const* notebookStyle)
{
    const Point size = PrintableSize(notebookStyle);
    const double scale = PrintingScale(notebookStyle);
    return {BoundedFixCoord(std::int64_t(size.x / scale)), BoundedFixCoord(std::int64_t(size.y / scale))};
}

double PrintingScale(CellStyle const* notebookStyle)
{
    const double scale = GetCellStyleDouble(notebookStyle, StyleOption::PrintingOptionsMagnification);
    return scale > 0 ? scale : 1;
}
