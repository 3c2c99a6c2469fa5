#include "Graphics2D/NamedPlace.h"

#include "Expressions/MakeExpr.h"

#include <string_view>

namespace {

constexpr int EitherAxis = -1;
constexpr struct
{
    std::string_view text;
    PlaceName name;
    int axis = EitherAxis; // the only one along which it is a place
} rows[] = {{"Left", PlaceName::Low, 0},   {"Bottom", PlaceName::Low, 1},
            {"Center", PlaceName::Middle}, {"Right", PlaceName::High, 0},
            {"Top", PlaceName::High, 1},   {"Automatic", PlaceName::Automatic},
            {"Axis", PlaceName::Axis},     {"Baseline", PlaceName::Baseline, 1}};

PlaceName nameOf(ExprObject const* expression, int axis = EitherAxis)
{
    for (auto const& row : rows)
        if (expression->isSymbol() && row.text == expression->text())
            return axis == EitherAxis || row.axis == EitherAxis || row.axis == axis ? row.name
                                                                                    : PlaceName::None;
    return PlaceName::None;
}

}

void NamedPlace::setWritten(ExprRef const& expression)
{
    names = {};
    point = CoordinateArray();
    if (!expression || nameOf(expression.get()) != PlaceName::None) {
        const PlaceName name = expression ? nameOf(expression.get()) : PlaceName::Automatic;
        const std::string_view text = expression ? expression->text() : std::string_view();
        const bool isAcross = text == "Left" || text == "Right", isUp = text == "Bottom" || text == "Top";
        names = {isUp ? PlaceName::Middle : name, isAcross ? PlaceName::Middle : name};
        return;
    }
    if (expression->isListOf(2))
        for (int axis = 0; axis < 2; ++axis)
            names[std::size_t(axis)] = nameOf(expression->part(axis + 1), axis);
    if (!hasNames())
        return point.setWritten(expression);
    const auto number = [&](int axis) {
        return names[std::size_t(axis)] == PlaceName::None ? ExprRef(expression->part(axis + 1))
                                                           : MakeIntegerExpr(0);
    };
    point.setWritten(MakeListExpr(number(0), number(1)));
}

void NamedPlace::update(Box& owner, FormatPass const& info)
{
    if (point.written())
        point.update(owner, info, PointNumbers::Single);
}

std::optional<GraphicCoordinate> NamedPlace::coordinate() const
{
    if (!point.written())
        return hasNames() ? std::optional(GraphicCoordinate()) : std::nullopt;
    return point.firstPoint();
}

std::optional<double> PartOfPlace(PlaceName name)
{
    switch (name) {
    case PlaceName::Low:
        return 0;
    case PlaceName::Middle:
    case PlaceName::Automatic:
        return 0.5;
    case PlaceName::High:
        return 1;
    default:
        return std::nullopt;
    }
}
