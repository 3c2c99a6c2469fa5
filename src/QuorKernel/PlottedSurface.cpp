#include "QuorKernel/PlottedSurface.h"

#include "Expressions/MakeExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Functions.h"

#include <span>

PlottedSurface::PlottedSurface(ExprObject const* function, PlottedRange const& x, PlottedRange const& y,
                               int count)
    : function(MakeFunctionExpr("N", function)), x(x), y(y)
{
    const ExprRef rows =
        Evaluate(MakeFunctionExpr("Table", this->function, x.iterator(count), y.iterator(count)).get());
    first = rows->part(1, 1);
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < count; ++j) {
            const bool isThere = rows->part(i + 1, j + 1)->fitsMachineNumber();
            isUnfinished = isUnfinished || AwaitsAlgebra(rows->part(i + 1, j + 1));
            corners.push_back({x.placeAt(i, count), y.placeAt(j, count),
                               isThere ? rows->partReal(i + 1, j + 1) : 0, isThere});
        }
    for (int i = 1; i < count; ++i)
        for (int j = 1; j < count; ++j) {
            const int corner = i * count + j;
            addFace({corner - count - 1, corner - 1, corner, corner - count});
        }
}

PlottedSurface::Corner PlottedSurface::cornerAt(double placeX, double placeY) const
{
    const auto only = [](PlottedRange const& range, double place) {
        return MakeListExpr(range.variable, MakeListExpr(MakeRealExpr(place)));
    };
    const ExprRef value =
        Evaluate(MakeFunctionExpr("Table", function, only(x, placeX), only(y, placeY)).get());
    const bool isThere = value->isListOf(1) && value->part(1, 1)->fitsMachineNumber();
    return {placeX, placeY, isThere ? value->partReal(1, 1) : 0, isThere};
}

// The last corner with a height on the way to one without. None where the heights come to no end.
std::optional<int> PlottedSurface::findEnd(int there, int missing)
{
    constexpr int halvings = 10;
    const auto [known, isNew] = ends.try_emplace({there, missing});
    if (!isNew)
        return known->second;
    const Corner from = corners[std::size_t(there)];
    Corner last = from, outside = corners[std::size_t(missing)];
    for (int i = 0; i < halvings; ++i) {
        const Corner middle = cornerAt((last.x + outside.x) / 2, (last.y + outside.y) / 2);
        (middle.isThere ? last : outside) = middle;
    }
    constexpr double part = 1.0 / (1 << (halvings / 2));
    const Corner half = cornerAt(last.x + (from.x - last.x) * part, last.y + (from.y - last.y) * part);
    if (half.isThere && HaveLimit(from.height, half.height, last.height)) {
        known->second = int(corners.size());
        corners.push_back(last);
    }
    return known->second;
}

void PlottedSurface::addFace(std::array<int, 4> const& square)
{
    std::vector<ExprRef> face;
    for (std::size_t i = 0; i < square.size(); ++i) {
        const int corner = square[i], next = square[(i + 1) % square.size()];
        const bool isThere = corners[std::size_t(corner)].isThere;
        if (isThere)
            face.push_back(MakeIntegerExpr(corner + 1));
        if (isThere == corners[std::size_t(next)].isThere)
            continue;
        const std::optional<int> end = isThere ? findEnd(corner, next) : findEnd(next, corner);
        if (!end)
            return;
        face.push_back(MakeIntegerExpr(*end + 1));
    }
    if (!face.empty())
        faces.push_back(MakeListExpr(std::span(face)));
}

ExprRef PlottedSurface::graphics() const
{
    std::vector<ExprRef> points;
    for (Corner const& corner : corners)
        points.push_back(MakeListExpr({corner.x, corner.y, corner.height}));
    return MakeFunctionExpr("GraphicsComplex", MakeListExpr(std::span(points)),
                            MakeFunctionExpr("Polygon", MakeListExpr(std::span(faces))));
}
