#include "Notebook/View/BracketMarks.h"

#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/Layout/CellGeometry.h"
#include "Drawing/Graphics.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr FixCoord Pixel = FixCoordsPerPoint;

void line(Graphics& graphics, Point from, Point to)
{
    const Point ends[] = {from, to};
    graphics.polyLine(ends);
}

void drawHatching(Graphics& graphics, Rect const& bracket)
{
    constexpr FixCoord width = 2 * Pixel, distance = 4 * Pixel;
    for (FixCoord x = bracket.left; x <= bracket.right - 3 * Pixel; x += distance) {
        std::vector<Point> corners = {{x, bracket.top + Pixel}};
        while (corners.back().y <= bracket.bottom - 3 * Pixel)
            corners.push_back({corners.size() % 2 ? x + width : x, corners.back().y + width});
        graphics.polyLine(corners);
    }
}

// Each is drawn where the one before it ends.
class Marks
{
public:
    Marks(Graphics& graphics, Rect const& bracket) : graphics(graphics), bracket(bracket), y(bracket.top) {}

    void skip(FixCoord height) { y += height; }
    void graphicsLine()
    {
        y += Pixel;
        line(graphics, {bracket.left, y}, {bracket.right - Pixel, y});
    }
    void diagonal()
    {
        const FixCoord side = std::clamp(bracket.height() - 6 * Pixel, 0, bracket.width());
        if (side > 0)
            line(graphics, {bracket.right - side - Pixel, y}, {bracket.right, y + side + Pixel});
        y += side;
    }
    void cross()
    {
        const FixCoord side = std::clamp(bracket.height() - 5 * Pixel, 0, bracket.width() - Pixel);
        const FixCoord right = bracket.right - Pixel;
        y += Pixel;
        if (side > 0) {
            line(graphics, {right - side, y}, {right, y + side});
            line(graphics, {right, y}, {right - side, y + side});
        }
        y += side;
    }
    void bar()
    {
        y += 2 * Pixel;
        line(graphics, {bracket.left + Pixel, y}, {bracket.right, y});
    }
    void stroke()
    {
        const FixCoord x = bracket.right - 2 * Pixel;
        line(graphics, {x, y}, {x, y + 3 * Pixel});
        y += 2 * Pixel;
    }
    void letterA()
    {
        const FixCoord start = bracket.right - 4 * Pixel, end = bracket.right - 2 * Pixel;
        const FixCoord middle = y + 2 * Pixel, bottom = y + 4 * Pixel;
        const Point letter[] = {
            {start, bottom}, {start, middle}, {start + Pixel, y}, {end, middle}, {end, bottom}};
        graphics.polyLine(letter);
        line(graphics, {start, middle}, {end, middle});
    }

private:
    Graphics& graphics;
    Rect const& bracket;
    FixCoord y;
};

// Results in a form that is not for reading back in.
bool isForReading(Cell const& cell)
{
    if (!cell.isNative || !cell.content || cell.type != CellType::Typeset)
        return false;
    char const* const format = cell.content->formatName();
    return format && std::string_view(format) != "StandardForm" && std::string_view(format) != "InputForm";
}

}

Rect CellSizeHandleRect(Cell const& cell)
{
    const Rect bracket = cell.frame.bracket;
    const bool hasHandle = !bracket.isEmpty() && cell.isOn(StyleOption::CellOpen) &&
                           CellStyleSetsOption(cell.ownStyle(), StyleOption::CellSize);
    return hasHandle ? Rect{bracket.left, bracket.bottom - bracket.width(), bracket.right, bracket.bottom}
                     : EmptyRect;
}

void DrawBracketMarks(Graphics& graphics, Cell const& cell, Rect const& bracket)
{
    const bool isEvaluatable = cell.isOn(StyleOption::Evaluatable);
    if (isForReading(cell) && (isEvaluatable || cell.isOn(StyleOption::CellAutoOverwrite)))
        drawHatching(graphics, bracket);
    Marks marks(graphics, bracket);
    const CellType shown = cell.isNative ? cell.type : CellType::Text;
    for (int lines = IsGraphicsType(shown) + (shown == CellType::Bitmap); lines > 0; --lines)
        marks.graphicsLine();
    if (shown == CellType::Typeset)
        marks.diagonal();
    if (!cell.isOn(StyleOption::Editable))
        marks.cross();
    if (!isEvaluatable)
        marks.bar();
    if (cell.isOn(StyleOption::InitializationCell)) {
        marks.skip(isEvaluatable ? 0 : 2 * Pixel);
        marks.stroke();
    }
    marks.skip(2 * Pixel);
    if (cell.isOn(StyleOption::Active) || cell.isOn(StyleOption::Deployed))
        marks.letterA();
    if (const Rect handle = CellSizeHandleRect(cell); !handle.isEmpty())
        graphics.paintRect(handle);
}
