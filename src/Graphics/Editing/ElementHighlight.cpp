#include "Graphics/Editing/ElementHighlight.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Graphics.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Selection.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicElement.h"
#include "Graphics/GraphicsTools.h"
#include "Graphics/ShapeTools.h"
#include "Graphics2D/PointsBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr FixCoord HalfMark = 2 * FixCoordsPerPoint;
constexpr int MostPoints = 2000; // of more of them only the frame shows

Point toFixPoint(FloatPoint const& point)
{
    return {PointsToFixCoord(point.x), PointsToFixCoord(point.y)};
}

class OutlinePainter final : public ShapeVisitor
{
public:
    explicit OutlinePainter(Graphics& graphics) : graphics(graphics) {}

    void line(std::span<FloatPoint const> points, bool isClosed, ShapePart, PointColors const&) override
    {
        std::vector<Point> outline;
        std::ranges::transform(points, std::back_inserter(outline), toFixPoint);
        if (isClosed && !outline.empty())
            outline.push_back(outline.front());
        graphics.polyLine(outline);
    }
    void area(std::span<FloatPoint const> points, PointColors const& colors) override
    {
        line(points, true, ShapePart::Edge, colors);
    }
    void dots(std::span<FloatPoint const> centers, PointColors const&) override
    {
        constexpr FixCoord radius = 4 * FixCoordsPerPoint;
        for (FloatPoint const& center : centers) {
            const auto [x, y] = toFixPoint(center);
            graphics.frameOval({x - radius, y - radius, x + radius, y + radius});
        }
    }
    void ellipse(ShapeEllipse const& ellipse, ShapePart) override
    {
        constexpr int steps = 48;
        std::vector<FloatPoint> outline;
        for (int i = 0; i <= steps; ++i)
            outline.push_back(
                PointOfEllipse(ellipse, ellipse.start + i * (ellipse.end - ellipse.start) / steps));
        line(outline, false, ShapePart::Line, {});
    }

private:
    Graphics& graphics;
};

int pointCountOf(GraphicElement const& element)
{
    int count = 0;
    for (CoordinateArray const* const places : element.places())
        for (int list = 0; list < places->listCount(); ++list)
            count += places->pointCount(list);
    return count;
}

void drawElement(Graphics& graphics, SelectedElement const& selected)
{
    GraphicElement const& element = *selected.element;
    if (auto const* const points = dynamic_cast<PointsBox const*>(&element); points && points->isUnfinished())
        return;
    auto const* const primitive = dynamic_cast<PrimitiveBox const*>(&element);
    if (!primitive)
        return graphics.frameRect(RectOfElement(element));
    if (pointCountOf(element) > MostPoints)
        return;
    CoordinateFrames frames;
    BoxComputeRootOffset(&element, frames);
    OutlinePainter outline(graphics);
    primitive->shape(frames, outline);
    if (selected.chosen.empty())
        return;
    ForEachElementPoint(element, frames, [&](ElementPoint const& point) {
        const auto [x, y] = toFixPoint(point.shown);
        const Rect mark = {x - HalfMark, y - HalfMark, x + HalfMark, y + HalfMark};
        if (selected.chosen[std::size_t(point.number)])
            graphics.paintRect(mark);
        else
            graphics.frameRect(mark);
    });
}

void setPen(Graphics& graphics, Box const& highlighted)
{
    if (CellStyle const* const style = highlighted.resolvedStyle)
        graphics.setColor(GetCellStyleColor(style, StyleOption::GraphicsHighlightColor));
    graphics.setLineWidth(FixCoordsPerPoint);
}

}

void FrameGraphic(Graphics& graphics, Box const& graphic)
{
    graphics.gsave();
    setPen(graphics, graphic);
    graphics.frameRect(RectOfBox(graphic));
    graphics.grestore();
}

void DrawSelectedElements(Graphics& graphics, Selection const& selection)
{
    const std::vector<SelectedElement> elements = SelectedElements(selection);
    if (elements.empty())
        return;
    graphics.gsave();
    setPen(graphics, *elements.front().element);
    constexpr std::size_t most = 200;
    if (elements.size() <= most)
        for (SelectedElement const& each : elements)
            drawElement(graphics, each);
    const std::optional<Rect> frame = FrameOfElements(selection);
    if (frame && !IsDrawingTool(CurrentGraphicsTool(Tools2D))) {
        graphics.frameRect(*frame);
        PaintHandles(graphics, HandlesAround(*frame));
    }
    graphics.grestore();
}
