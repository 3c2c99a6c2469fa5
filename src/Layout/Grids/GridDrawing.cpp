// Drawing a grid: the backgrounds of its items, the lines over them, then the items. Only what meets the clip
// is visited, whatever the size of the grid.
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Drawing/Rules.h"
#include "Foundation/ClipPolygon.h"
#include "Foundation/Temporarily.h"
#include "Layout/Grids/GridBox.h"
#include "Layout/Grids/GridLines.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// The first and last record that meets a stretch of the axis.
template <class Record, class Start, class End>
std::pair<int, int> recordsWithin(std::span<Record const> records, FixCoord from, FixCoord to, Start start,
                                  End end)
{
    const auto first =
        std::ranges::partition_point(records, [&](Record const& each) { return end(each) < from; });
    const auto last =
        std::ranges::partition_point(records, [&](Record const& each) { return start(each) <= to; });
    return {int(first - records.begin()), int(last - records.begin()) - 1};
}

// One run of a line, from one crossing to another.
class LineDrawer
{
public:
    LineDrawer(GridBox const& grid, Point origin, DrawingWalk const& data)
        : graphics(data.graphics), grid(grid), origin(origin), frames(data.frames)
    {}

    void draw(CellStyle const* style, GridPlace from, GridPlace to, bool isRow)
    {
        GridThickness thicknessOf(grid.isPointAligned());
        if (!style || thicknessOf(style) == 0)
            return;
        const GridLineEnd start =
            GridLineEndAt(grid, from.row, from.column, isRow ? GridDirection::Right : GridDirection::Down);
        const GridLineEnd end =
            GridLineEndAt(grid, to.row, to.column, isRow ? GridDirection::Left : GridDirection::Up);
        setPen(style);
        if (IsGridLineDashed(style))
            drawDashed(style, start, end, isRow);
        else {
            ClipPolygon line;
            line.setPoints(outline(start, end), Transform2D());
            PaintRule(graphics, line.getBounds());
        }
    }

private:
    void setPen(CellStyle const* style) const
    {
        graphics.setForeground(ShownFontColor(style->font));
        graphics.setOpacity(style->font->opacity);
    }

    std::vector<Point> outline(GridLineEnd const& start, GridLineEnd const& end) const
    {
        std::vector<Point> points;
        const auto add = [&](Point point) {
            point = {point.x + origin.x, point.y + origin.y};
            if (points.empty() || points.back() != point)
                points.push_back(point);
        };
        std::ranges::for_each(start, add);
        std::for_each(end.rbegin(), end.rend(), add);
        return points;
    }

    // A line through the middle, cut off by the outline.
    void drawDashed(CellStyle const* style, GridLineEnd const& start, GridLineEnd const& end,
                    bool isRow) const
    {
        ClipPolygon clip;
        clip.setPoints(outline(start, end), Transform2D());
        const Rect bounds = clip.getBounds();
        graphics.gsave();
        graphics.clipToConvexPolygon(clip, true);
        if (frames)
            frames->applyDashing(style, StyleOption::Dashing);
        graphics.setLineWidth((isRow ? bounds.height() : bounds.width()) + 2 * FixCoordsPerPoint);
        const Point middle = RectHandlePoint(bounds, 0);
        graphics.moveTo(isRow ? bounds.left : middle.x, isRow ? middle.y : bounds.top);
        graphics.lineTo(isRow ? bounds.right : middle.x, isRow ? middle.y : bounds.bottom);
        graphics.drawPath(PathPaint::Stroke);
        graphics.grestore();
    }

    Graphics& graphics;
    GridBox const& grid;
    Point const origin;
    CoordinateFrames const* const frames;
};

}

// With the first places of items that reach into it.
GridBlock GridBox::blockWithin(Rect const* clip, Point origin) const
{
    if (!clip)
        return {0, rowCount() - 1, 0, columnCount() - 1};
    const auto [firstRow, lastRow] = recordsWithin(
        rows(), clip->top - origin.y, clip->bottom - origin.y, [](GridRow const& row) { return row.top; },
        [](GridRow const& row) { return row.bottom(); });
    const auto [firstColumn, lastColumn] = recordsWithin(
        columns(), clip->left - origin.x, clip->right - origin.x,
        [](GridColumn const& column) { return column.left; },
        [](GridColumn const& column) { return column.right(); });
    GridBlock block = {firstRow, lastRow, firstColumn, lastColumn};
    for (GridBlock const& span : itemSpans.all()) {
        const bool meets = span.firstRow <= lastRow && span.lastRow >= firstRow &&
                           span.firstColumn <= lastColumn && span.lastColumn >= firstColumn;
        if (meets) {
            block.firstRow = std::min(block.firstRow, span.firstRow);
            block.firstColumn = std::min(block.firstColumn, span.firstColumn);
        }
    }
    return block;
}

void GridBox::drawSigns(int x, int y, DrawingWalk& data) const
{
    const Point origin = isPointAligned() ? Point{RoundToPoint(x), RoundToPoint(y)} : Point{x, y};
    const GridBlock visible = blockWithin(data.knownClip(), origin);
    if (looks.hasBackgrounds())
        drawBackgrounds(visible, origin, data);
    if (!looks.hasLines())
        return;
    data.graphics.gsave();
    drawLines(visible, origin, data);
    data.graphics.grestore();
}

// Cells reach into the gaps around their items, so those beside the visible ones may show too.
void GridBox::drawBackgrounds(GridBlock const& visible, Point origin, DrawingWalk const& data) const
{
    const int lastRow = std::min(visible.lastRow + 1, rowCount() - 1);
    const int lastColumn = std::min(visible.lastColumn + 1, columnCount() - 1);
    for (int row = std::max(visible.firstRow - 1, 0); row <= lastRow; ++row) {
        for (int column = std::max(visible.firstColumn - 1, 0); column <= lastColumn; ++column) {
            TypedColor const* const color = looks.background(row, column);
            if (!color || itemSpans.isCovered(indexOf({row, column})))
                continue;
            Rect cell = itemRect(row, column);
            OffsetRect(cell, origin.x, origin.y);
            // On whole points no seam shows between two of one colour.
            for (FixCoord* const side : {&cell.left, &cell.top, &cell.right, &cell.bottom})
                *side = RoundToPoint(*side);
            FillBackgroundRect(data.graphics, data.place, cell, *color);
        }
    }
}

// Neighbours of one style are one run.
void GridBox::drawLines(GridBlock const& visible, Point origin, DrawingWalk const& data) const
{
    LineDrawer drawer(*this, origin, data);
    for (int line = visible.firstRow; line <= visible.lastRow + 1; ++line) {
        for (int start = 0, end = 0; start < columnCount(); start = end) {
            CellStyle const* const style = looks.rowLineStyle(line, start);
            while (end < columnCount() && looks.rowLineStyle(line, end) == style)
                ++end;
            drawer.draw(style, {line, start}, {line, end}, true);
        }
    }
    for (int line = visible.firstColumn; line <= visible.lastColumn + 1; ++line) {
        for (int start = 0, end = 0; start < rowCount(); start = end) {
            CellStyle const* const style = looks.columnLineStyle(start, line);
            while (end < rowCount() && looks.columnLineStyle(end, line) == style)
                ++end;
            drawer.draw(style, {start, line}, {end, line}, false);
        }
    }
}

// An item that is larger than its cell is cut off at the cell's edges.
bool GridBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    const std::optional<Rect> reach = data.reachIn(*this);
    auto* const drawing = dynamic_cast<DrawingWalk*>(&data);
    const GridBlock visible = blockWithin(reach ? &*reach : nullptr, {x, y});
    for (int row = visible.firstRow; row <= visible.lastRow; ++row) {
        int start = position + characterOffsetToChild(indexOf({row, visible.firstColumn}));
        for (int column = visible.firstColumn; column <= visible.lastColumn; ++column) {
            const int index = indexOf({row, column});
            Box* const item = child(index);
            if (!item)
                continue;
            const int end = start + item->characterCount;
            const int itemStart = std::exchange(start, end + type().charactersBetween);
            if (itemSpans.isCovered(index) || !data.concerns(itemStart, end))
                continue;
            const Point place = {x + positions[index].x, y + positions[index].y};
            const bool isStopped = drawing ? drawItem(*item, index, place, itemStart, *drawing)
                                           : data.visit(*item, place.x, place.y, itemStart);
            if (isStopped)
                return true;
        }
    }
    return false;
}

bool GridBox::drawItem(Box& item, int index, Point place, int position, DrawingWalk& data) const
{
    const GridPlace cellPlace = placeOf(index);
    Rect cell = itemRect(cellPlace.row, cellPlace.column);
    OffsetRect(cell, place.x - positions[index].x, place.y - positions[index].y);
    InsetRect(cell, -FixCoordsPerPoint, -FixCoordsPerPoint);
    const Rect extent = item.boundingRect(place.x, place.y);
    const bool fits = extent.left >= cell.left && extent.top >= cell.top && extent.right <= cell.right &&
                      extent.bottom <= cell.bottom;
    if (fits)
        return data.visit(item, place.x, place.y, position);

    Rect visible = cell;
    Rect const* const clip = data.knownClip();
    if (clip && !IntersectRects(*clip, cell, visible))
        return false;
    const Temporarily narrower(data.clip, clip ? &visible : data.clip);
    const ClipScope clipping(data.graphics, cell);
    return data.visit(item, place.x, place.y, position);
}

int GridBox::closestChild(Point point, ChildOffsets& place) const
{
    if (childCount() == 0)
        return -1;
    // Items fill their cells for the pointer, and what lies between two belongs to the nearer one.
    const auto nearest = [](auto records, FixCoord at, auto start, auto end) {
        const auto behind =
            std::ranges::partition_point(records, [&](auto const& each) { return end(each) < at; });
        if (behind == records.end())
            return int(records.size()) - 1;
        const int index = int(behind - records.begin());
        const bool isNearerBefore =
            index > 0 && start(*behind) > at && start(*behind) - at >= at - end(*(behind - 1));
        return isNearerBefore ? index - 1 : index;
    };
    const int row = nearest(
        rows(), point.y, [](GridRow const& each) { return each.top; },
        [](GridRow const& each) { return each.bottom(); });
    const int column = nearest(
        columns(), point.x, [](GridColumn const& each) { return each.left; },
        [](GridColumn const& each) { return each.right(); });
    const int item = indexOf(cellOf(indexOf({row, column}), {row, column}).first());
    place = {positions[item], characterOffsetToChild(item)};
    return item;
}
