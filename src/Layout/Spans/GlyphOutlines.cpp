#include "Layout/Spans/GlyphOutlines.h"

#include "Drawing/Fonts/GlyphMetrics.h"
#include "Drawing/GraphicsPath.h"

#include <algorithm>
#include <vector>

namespace {

using Operation = GraphicsPath::Operation;
using OperationKind = GraphicsPath::OperationKind;

void append(GraphicsPath& path, Operation const& operation)
{
    if (operation.kind == OperationKind::Move)
        path.moveTo(operation.end());
    else if (operation.kind == OperationKind::Curve)
        path.curveTo(std::span(operation.points).last<3>());
    else if (operation.points[0] != operation.end())
        path.lineTo(operation.end());
}

// One of two shapes that are joined: its contours all run the same way, and the straight edges that face the
// other shape are to go.
class FacingShape
{
public:
    enum class Side
    {
        Bottom,
        Top,
        Right,
        Left
    };

    FacingShape(GraphicsPath const& path, Side side) : side(side)
    {
        split(path);
        findEdges();
    }

    std::size_t edgeCount() const { return edges.size(); }
    FloatPoint endOf(std::size_t edge) const { return edges[edge].end; }

    // The contour from the end of one edge to the start of the next, which is answered.
    std::size_t appendTo(GraphicsPath& path, std::size_t edge) const
    {
        const int contour = edges[edge].contour;
        Array<Operation> const& operations = contours[std::size_t(contour)]->getOperations();
        for (int at = edges[edge].operation;;) {
            at = at + 1 < operations.getSize() ? at + 1 : 1;
            const auto next = std::ranges::find_if(
                edges, [&](Edge const& other) { return other.contour == contour && other.operation == at; });
            if (next != edges.end())
                return std::size_t(next - edges.begin());
            append(path, operations[at]);
        }
    }

    void appendUntouchedTo(GraphicsPath& path) const
    {
        for (int contour = 0; contour < int(contours.size()); ++contour) {
            if (std::ranges::any_of(edges, [&](Edge const& edge) { return edge.contour == contour; }))
                continue;
            contours[std::size_t(contour)]->walkOperations([&](Operation const& operation, int) {
                append(path, operation);
                return false;
            });
            path.closePath();
        }
    }

private:
    struct Edge
    {
        int contour, operation;
        FloatPoint start, end;
    };

    bool isUpright() const { return side == Side::Right || side == Side::Left; }
    double across(FloatPoint const& point) const { return isUpright() ? point.x : point.y; }
    double along(FloatPoint const& point) const { return isUpright() ? point.y : point.x; }
    // Larger for what lies closer to the other shape.
    double nearness(FloatPoint const& point) const
    {
        return side == Side::Bottom || side == Side::Right ? across(point) : -across(point);
    }

    void split(GraphicsPath const& path)
    {
        path.walkOperations([&](Operation const& operation, int) {
            if (operation.kind == OperationKind::Move)
                contours.push_back(CountedRef<GraphicsPath>::make());
            append(*contours.back(), operation);
            return false;
        });
        for (CountedRef<GraphicsPath>& contour : contours) {
            contour->closePath();
            if (contour->isPositive())
                contour = contour->reversed();
        }
    }

    void findEdges()
    {
        for (int contour = 0; contour < int(contours.size()); ++contour)
            contours[std::size_t(contour)]->walkSegments(
                [&](FloatPoint const& start, FloatPoint const& end, int operation) {
                    if (across(start) != across(end) || start == end)
                        return false;
                    if (!edges.empty() && nearness(start) < nearness(edges.front().start))
                        return false;
                    if (!edges.empty() && nearness(start) > nearness(edges.front().start))
                        edges.clear();
                    edges.push_back({contour, operation, start, end});
                    return false;
                });
        std::ranges::sort(edges, {}, [this](Edge const& edge) { return along(edge.start); });
    }

    Side const side;
    std::vector<CountedRef<GraphicsPath>> contours;
    std::vector<Edge> edges;
};

}

CountedRef<GraphicsPath> CreateGlyphOutline(Font* font, std::uint16_t glyph, FixCoord x, FixCoord y)
{
    const CountedRef<GraphicsPath> outline = GetGlyphOutline(font, glyph);
    return outline ? outline->translated(x, y) : nullptr;
}

CountedRef<GraphicsPath> MergeOutlines(GraphicsPath const& first, GraphicsPath const& second,
                                       bool isHorizontal)
{
    using Side = FacingShape::Side;
    const FacingShape a(first, isHorizontal ? Side::Right : Side::Bottom);
    const FacingShape b(second, isHorizontal ? Side::Left : Side::Top);
    const std::size_t count = a.edgeCount();
    if (count == 0 || count != b.edgeCount())
        return nullptr;

    // Where an edge of one shape began, that of the other ended: each contour leads over into the other shape
    // and back until it is where it started.
    CountedRef<GraphicsPath> merged = CountedRef<GraphicsPath>::make();
    std::vector<bool> isDone(count);
    for (std::size_t first = 0; first < count; ++first) {
        if (isDone[first])
            continue;
        merged->moveTo(a.endOf(first));
        std::size_t edge = first;
        do {
            isDone[edge] = true;
            if (edge != first)
                merged->lineTo(a.endOf(edge));
            edge = a.appendTo(*merged, edge);
            merged->lineTo(b.endOf(edge));
            edge = b.appendTo(*merged, edge);
        } while (edge != first);
        merged->closePath();
    }
    a.appendUntouchedTo(*merged);
    b.appendUntouchedTo(*merged);
    return merged;
}
