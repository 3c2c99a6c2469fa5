// A coordinate whose parts may be names of places: {1, 2}, {Left, 5}, Center.
#pragma once

#include "Graphics/Coordinates/CoordinateArray.h"

#include <array>

enum class PlaceName : std::uint8_t
{
    None,
    Low, // left, bottom
    Middle,
    High, // right, top
    Automatic,
    Axis,
    Baseline
};

class NamedPlace
{
public:
    // Null and a name alone stand for both parts.
    void setWritten(ExprRef const& expression);
    void update(Box& owner, FormatPass const& info);

    PlaceName name(int axis) const { return names[std::size_t(axis)]; }
    bool hasNames() const { return names[0] != PlaceName::None || names[1] != PlaceName::None; }
    // Null where a name stands for a part.
    CoordinateArray const* asPoint() const { return hasNames() ? nullptr : &point; }
    // The parts without names; none where it is no coordinate.
    std::optional<GraphicCoordinate> coordinate() const;

private:
    CoordinateArray point;
    std::array<PlaceName, 2> names = {PlaceName::Automatic, PlaceName::Automatic};
};
// Of the whole, from the left and from below; none for those that depend on what stands there.
std::optional<double> PartOfPlace(PlaceName name);
