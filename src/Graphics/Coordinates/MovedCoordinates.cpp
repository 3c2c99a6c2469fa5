#include "Graphics/Coordinates/MovedCoordinates.h"

#include "Boxes/DrawingWorld.h"
#include "Expressions/MakeExpr.h"

#include <vector>

namespace {

struct Movement
{
    DrawingWorldFrame const& frame;
    FloatPoint way;

    FloatPoint in(CoordinateKind kind) const
    {
        FloatPoint result;
        frame.inverseKind(kind).mapVector(way, result);
        return result;
    }
};

ExprRef movedPair(ExprObject const& pair, FloatPoint const& way)
{
    return MakeListExpr({pair.partReal(1) + way.x, pair.partReal(2) + way.y});
}

ExprRef movedArray(ExprObject const& array, FloatPoint const& way)
{
    const std::span<double const> before = array.packedReals();
    std::vector<double> numbers(before.begin(), before.end());
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
        numbers[i] += way.x;
        numbers[i + 1] += way.y;
    }
    return MakePackedArrayExpr(array.dimensions(), numbers);
}

ExprRef moved(ExprObject const& written, Movement const& movement)
{
    constexpr struct
    {
        char const* head;
        CoordinateKind kind;
    } relative[] = {{"Scaled", CoordinateKind::Scaled},
                    {"ImageScaled", CoordinateKind::ImageScaled},
                    {"Offset", CoordinateKind::Offset}};
    for (auto const& [head, kind] : relative) {
        if (written.isCallOf(head, 1) && written.part(1)->isVector(2))
            return MakeFunctionExpr(head, movedPair(*written.part(1), movement.in(kind)));
        // So far from another place, and that moves.
        if (!written.isCallOf(head, 2))
            continue;
        const ExprRef place = moved(*written.part(2), movement);
        return place ? MakeFunctionExpr(head, ExprRef(written.part(1)), place) : nullptr;
    }
    if (written.isPackedArray() && !written.packedReals().empty() && written.dimensions().back() == 2)
        return movedArray(written, movement.in(CoordinateKind::Plain));
    if (written.isVector(2))
        return movedPair(written, movement.in(CoordinateKind::Plain));
    if (!written.isList())
        return nullptr;
    std::vector<ExprRef> elements;
    for (int i = 1; i <= written.length(); ++i) {
        elements.push_back(moved(*written.part(i), movement));
        if (!elements.back())
            return nullptr;
    }
    return MakeListExpr(elements);
}

}

ExprRef MovedCoordinates(ExprObject const& written, DrawingWorldFrame const& frame, FloatPoint const& way)
{
    return moved(written, {frame, way});
}
