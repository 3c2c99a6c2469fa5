#include "Graphics/Coordinates/MovedCoordinates.h"

#include "Boxes/CellServices.h"
#include "Boxes/CoordinateFrames.h"
#include "Controls/DynamicModuleBox.h"
#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/OptionValue.h"

#include <algorithm>
#include <limits>
#include <string_view>

namespace {

CoordinateKind kindOf(std::string_view head)
{
    return head == "Scaled"        ? CoordinateKind::Scaled
           : head == "ImageScaled" ? CoordinateKind::ImageScaled
           : head == "Offset"      ? CoordinateKind::Offset
                                   : CoordinateKind::Plain;
}

char const* relativeHead(ExprObject const& written)
{
    for (char const* const head : {"Scaled", "ImageScaled", "Offset"})
        if (written.isCallOf(head, 1) || written.isCallOf(head, 2))
            return head;
    return nullptr;
}

// The same part of what it comes to, where that has one.
ExprRef partOf(ExprObject const& value, int part, ExprObject const& otherwise)
{
    const bool hasParts = value.isList() || value.isPackedArray();
    return hasParts && part <= value.length() ? ExprRef(value.part(part)) : ExprRef(&otherwise);
}

}

std::size_t PointMotion::nextMoved(std::size_t point) const
{
    if (chosen.empty())
        return point;
    const auto from = chosen.begin() + std::ptrdiff_t(std::min(point, chosen.size()));
    const auto next = std::find(from, chosen.end(), true);
    return next == chosen.end() ? std::numeric_limits<std::size_t>::max()
                                : std::size_t(next - chosen.begin());
}

FloatPoint PointMotion::wayOf(FloatPoint const& place) const
{
    if (!map.hasLinearPart())
        return {map.tx, map.ty};
    FloatPoint moved;
    map.mapPoint(place, moved);
    return {moved.x - place.x, moved.y - place.y};
}

ExprRef MovedCoordinates::move(ExprObject const& written, ExprObject const& value, PointMotion const& how,
                               std::size_t point)
{
    motion = &how;
    number = point;
    return moved(written, value);
}

FloatPoint MovedCoordinates::next(FloatPoint const& point, char const* head)
{
    if (!motion->moves(number++))
        return point;
    const CoordinateKind kind = kindOf(head);
    FloatPoint shown, way;
    frame.kind(kind).mapPoint(point, shown);
    frame.inverseKind(kind).mapVector(motion->wayOf(shown), way);
    return {point.x + way.x, point.y + way.y};
}

ExprRef MovedCoordinates::movedPair(ExprObject const& pair, char const* head)
{
    const FloatPoint before = {pair.partReal(1), pair.partReal(2)};
    const FloatPoint after = next(before, head);
    return after == before ? ExprRef(&pair) : MakeListExpr({after.x, after.y});
}

ExprRef MovedCoordinates::movedArray(ExprObject const& array)
{
    const std::span<double const> before = array.packedReals();
    std::vector<double> numbers(before.begin(), before.end());
    const std::size_t first = number, end = first + numbers.size() / 2;
    for (number = motion->nextMoved(first); number < end; number = motion->nextMoved(number)) {
        double* const point = numbers.data() + 2 * (number - first);
        const FloatPoint after = next({point[0], point[1]}, "");
        point[0] = after.x;
        point[1] = after.y;
    }
    number = end;
    return MakePackedArrayExpr(array.dimensions(), numbers);
}

ExprRef MovedCoordinates::moved(ExprObject const& written, ExprObject const& value)
{
    if (written.hasHead("Dynamic") && written.length() > 0) {
        if (value.containsDynamic())
            return nullptr;
        ExprRef after = moved(value, value);
        if (after && after.get() != &value)
            changed.push_back({&written, std::move(after)});
        return &written;
    }
    if (char const* const head = relativeHead(written)) {
        ExprObject const& way = *written.part(1);
        if (written.length() == 1)
            return way.isVector(2) ? MakeFunctionExpr(head, movedPair(way, head)) : nullptr;
        // So far from another place, and that moves.
        const ExprRef place = moved(*written.part(2), *written.part(2));
        return place ? MakeFunctionExpr(head, ExprRef(&way), place) : nullptr;
    }
    if (written.isPackedArray() && !written.packedReals().empty() && written.dimensions().back() == 2)
        return movedArray(written);
    if (written.isVector(2))
        return movedPair(written, "");
    if (!written.isList() && !written.isPackedArray())
        return nullptr;
    std::vector<ExprRef> elements;
    for (int i = 1; i <= written.length(); ++i) {
        const ExprRef element(written.part(i));
        elements.push_back(moved(*element, *partOf(value, i, *element)));
        if (!elements.back())
            return nullptr;
    }
    return MakeListExpr(elements);
}

ExprRef MovedCoordinates::lengthen(ExprObject const& written, ExprObject const& value, FloatPoint const& way)
{
    if (way == FloatPoint())
        return &written;
    if (written.hasHead("Dynamic")) {
        if (ExprRef after = value.containsDynamic() ? nullptr : lengthen(value, value, way))
            changed.push_back({&written, std::move(after)});
        return &written;
    }
    char const* const head = relativeHead(written);
    ExprRef const length = head ? ExprRef(written.part(1)) : ExprRef(&written);
    ExprRef const known = head && value.hasHead(head) ? ExprRef(value.part(1)) : ExprRef(&value);
    if (!known->isNumber() && !known->isVector(2))
        return nullptr;
    FloatPoint more;
    frame.inverseKind(kindOf(head ? head : "")).mapVector(way, more);
    const auto changed = [&](int axis, double by) {
        if (by == 0 && length->isListOf(2) && length->part(axis)->isSymbol())
            return ExprRef(length->part(axis));
        return MakeRealExpr(std::abs((known->isNumber() ? known->realValue() : known->partReal(axis)) + by));
    };
    const ExprRef both = MakeListExpr(changed(1, more.x), changed(2, more.y));
    if (!head)
        return both;
    return written.length() == 1 ? MakeFunctionExpr(head, both)
                                 : MakeFunctionExpr(head, both, ExprRef(written.part(2)));
}

void SetMovedVariables(Box& owner, std::vector<MovedVariable> const& variables)
{
    for (MovedVariable const& each : variables) {
        EvaluationContext context(owner);
        OptionValueRequest request;
        request.option = CommandOrOption::FEFullFormNumericalPreserveScaled;
        request.owner = &owner;
        OptionValueRef value = MakeOptionValue(context, each.dynamic.get(), request);
        OptionChange change;
        change.throughDynamic = true;
        if (value && SetOptionValue(context, value, value->option(), each.value.get(), change) &&
            IsKeptAsAnswer(owner, *each.dynamic))
            GetCellServices().contentEdited(Place::current());
    }
}
