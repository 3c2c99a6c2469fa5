#include "Notebook/View/RulerView.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/WindowArea.h"
#include "Notebook/CellGroups.h"
#include "Notebook/View/MarginPress.h"
#include "Notebook/View/NotebookView.h"
#include "Notebook/View/RulerUnits.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Cursors.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventUtilities.h"
#include "Resources/SystemAppearance.h"

#include <cmath>

namespace {

constexpr FixCoord Pixel = FixCoordsPerPoint;
constexpr FixCoord StripHeight = 14 * Pixel; // of the ticks; the marks stand below
constexpr FixCoord MarkReach = 6 * Pixel;    // how near a click has to be

void line(Graphics& graphics, Point from, Point to)
{
    const Point ends[] = {from, to};
    graphics.polyLine(ends);
}

RGBColor between(RGBColor const& a, RGBColor const& b)
{
    const auto middle = [](std::uint16_t x, std::uint16_t y) { return std::uint16_t((x + y) / 2); };
    return {middle(a.red, b.red), middle(a.green, b.green), middle(a.blue, b.blue)};
}

double magnificationOf(Notebook& notebook)
{
    return GetFontMagnificationRatio(notebook.style()->font);
}

RulerMarks marksOf(Notebook& notebook, FixCoord scrolled)
{
    Cell* const selected = FirstSelectedCell(notebook);
    if (!selected)
        return {};
    Cell const& cell = OutermostCell(*selected);
    const Rect margins = ScaledSides(cell.style(), StyleOption::CellMargins);
    const FixCoord pageEnd = cell.frame.labelled.right + margins.right - scrolled;
    return {CellSides(cell).indent + margins.left - scrolled, pageEnd - margins.right, pageEnd, true};
}

}

RulerView::RulerView(DesktopWindow* window, NotebookView& cells, Notebook& notebook)
    : DrawnView(window, {}), cells(cells), notebook(notebook)
{}

void RulerView::update()
{
    const FixCoord scrolled = cells.scrollLeft();
    const Shown now = {marksOf(notebook, scrolled), scrolled, magnificationOf(notebook), int(GetRulerUnit())};
    if (now == shown)
        return;
    shown = now;
    invalidate();
}

void RulerView::drawTicks(Graphics& graphics, Rect const& strip) const
{
    constexpr FixCoord heights[] = {2 * Pixel, 4 * Pixel, 6 * Pixel, StripHeight};
    constexpr FixCoord labelGap = 2 * Pixel, labelSize = 9 * Pixel;
    const RGBColor text = GetSystemColor("DialogText");
    const RGBColor pale = between(text, GetSystemColor("Toolbar"));
    Font* const font =
        SetFontColor(SetFontMagnification(SetFontSize(PlainFontOf(GetDefaultFont()), labelSize), 1), text);

    const RulerUnit unit = GetRulerUnit();
    const RulerTicks ticks = RulerTicksFor(unit, shown.magnification);
    const int ofMajor = ticks.ofMiddle * ticks.ofMajor, ofLabelled = ofMajor * ticks.ofLabelled;
    const double scale = shown.magnification * FixCoordsPerPoint;
    const FixCoord margin =
        GetCellStyleRect(notebook.style(), StyleOption::PrintingOptionsPrintingMargins).left;
    const double first = FixCoordToPoints(margin) + shown.scrolled / scale;
    // A label may reach in from the left.
    const std::int64_t start = std::int64_t(std::floor(first / ticks.step)) / ofLabelled * ofLabelled;
    ResetPen(graphics);
    for (std::int64_t tick = start;; ++tick) {
        const FixCoord x = PointsToFixCoord((double(tick) * ticks.step - first) * shown.magnification);
        if (x > strip.right)
            break;
        const int kind = tick % ofLabelled == 0       ? 3
                         : tick % ofMajor == 0        ? 2
                         : tick % ticks.ofMiddle == 0 ? 1
                                                      : 0;
        graphics.setForeground(pale);
        line(graphics, {x, strip.bottom - heights[kind]}, {x, strip.bottom - Pixel});
        if (kind < 3)
            continue;
        const String number(int(std::lround(RulerUnitsFromPoints(double(tick) * ticks.step, unit))), 10);
        graphics.moveTo(x + labelGap, strip.bottom - 4 * Pixel);
        DrawTextAtCurrentPoint(graphics, font, number.view());
    }
}

// A post at each margin with a foot towards the text, and a wedge where the page ends.
void RulerView::drawMarks(Graphics& graphics) const
{
    constexpr FixCoord width = 5 * Pixel;
    if (!shown.marks.areShown)
        return;
    const FixCoord top = StripHeight + Pixel, bottom = Height - 2 * Pixel;
    const RGBColor text = GetSystemColor("DialogText"), blue = GetSystemColor("Highlight");
    const auto wedge = [&](FixCoord x, FixCoord towards, RGBColor const& color) {
        const Point corners[] = {{x, top}, {x + towards, (top + bottom) / 2}, {x, bottom}};
        graphics.fillPolygon(corners, &color);
    };
    wedge(shown.marks.left, width, blue);
    wedge(shown.marks.right, -width, blue);
    graphics.setForeground(between(text, GetSystemColor("Toolbar")));
    line(graphics, {shown.marks.pageEnd, top}, {shown.marks.pageEnd, bottom});
}

void RulerView::draw(Graphics& graphics, Rect const& dirty)
{
    const Rect area = FromWindowArea(*window(), bounds());
    const RGBColor background = GetSystemColor("Toolbar");
    graphics.setForeground(background);
    graphics.paintRect(dirty);
    drawTicks(graphics, {area.left, area.top, area.right, area.top + StripHeight});
    graphics.setForeground(between(GetSystemColor("DialogText"), background));
    line(graphics, {area.left, area.bottom - Pixel}, {area.right, area.bottom - Pixel});
    drawMarks(graphics);
}

void RulerView::beginPress(DesktopEvent const& event)
{
    const Point point = GetEventPosition(this, window()->magnification(), &event);
    const auto isNear = [&](FixCoord mark) { return std::abs(point.x - mark) <= MarkReach; };
    if (!shown.marks.areShown)
        return;
    const bool isForStyle = event.modifiers & AltKey;
    if (isNear(shown.marks.left))
        BeginMarginPress(*this, cells, notebook, {MarginDrag::Left, shown.marks, point.x, isForStyle});
    else if (isNear(shown.marks.right))
        BeginMarginPress(*this, cells, notebook, {MarginDrag::Right, shown.marks, point.x, isForStyle});
}

bool RulerView::handleEvent(DesktopEvent& event)
{
    switch (event.kind) {
    case EventKind::MouseDown:
        if (event.button == MouseButton::Primary)
            beginPress(event);
        return true;
    case EventKind::MouseMoved: {
        const Point point = GetEventPosition(this, window()->magnification(), &event);
        const bool isOnMark = shown.marks.areShown && (std::abs(point.x - shown.marks.left) <= MarkReach ||
                                                       std::abs(point.x - shown.marks.right) <= MarkReach);
        SetMouseCursor(isOnMark ? MouseCursor::ResizeHorizontally : MouseCursor::Arrow);
        return true;
    }
    default:
        return DrawnView::handleEvent(event);
    }
}
