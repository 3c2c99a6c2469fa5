// The coordinates of a primitive: a point, a list of points, or a list of such lists. They are kept as they
// are written, and as what that comes to: plain numbers in one packed array, anything else (Scaled, Offset)
// as a GraphicCoordinate for each point.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/OptionValue.h"

#include <optional>
#include <span>
#include <vector>

class Box;
struct FormatPass;

// Whether it has a place in the plot itself; a lone offset is counted from the plot's origin.
inline bool HasPlainPlace(GraphicCoordinate const& point)
{
    return point.parts == 0 || point.has(CoordinatePart::Plain) ||
           point.parts == std::uint8_t(CoordinatePart::Offset);
}

// Within a complex, whose points its primitives share, a coordinate can be the number of such a point.
enum class PointNumbers
{
    None,
    Single,
    Lists
};

// Each of its parts can be selected.
int PartCountOf(GraphicCoordinate const& point);

class CoordinateArray
{
public:
    explicit CoordinateArray(int dimension = 2) : dimension(dimension) {}
    // Of lengths: a single number stands for both.
    static CoordinateArray ofLengths()
    {
        CoordinateArray lengths;
        lengths.takesNumbers = true;
        return lengths;
    }

    ExprObject const* written() const { return source.get(); }
    // What it comes to; null as long as nobody knows.
    ExprObject const* value() const { return resolved.get(); }
    // Numbers count at once, anything else with the next update.
    void setWritten(ExprRef expression);
    // The same where only its owner can tell what it comes to.
    void setWritten(ExprRef expression, ExprRef const& value);
    // In the layout of the box that has them. False when the points are the same as before.
    bool update(Box& owner, FormatPass const& info, PointNumbers numbers = PointNumbers::None);
    // Its points are those of a complex, by their numbers.
    bool isShared() const { return isByNumbers; }
    // One for each part of a coordinate, and one behind each point.
    int characterCount() const;

    // None where the expression is no list of coordinates; that was reported.
    int listCount() const { return int(ends.size()); }
    int pointCount(int list) const { return ends[std::size_t(list)] - start(list); }
    // The number of points in the lists before it.
    int start(int list) const { return list == 0 ? 0 : ends[std::size_t(list) - 1]; }
    // The numbers of all points, one after the other; empty when some are no plain ones.
    std::span<double const> packedReals() const;
    // Around points in the plane that are plain numbers; null without any, or when others are among them.
    FloatRect const* plainBounds() const { return hasPlainBounds ? &bounds : nullptr; }

    // Calls the function with each GraphicCoordinate and the number of its list. It is the one loop over
    // points.
    template <class Function>
    void forEachPoint(Function const& function) const
    {
        for (int list = 0; list < listCount(); ++list)
            forEachPointOf(list, [&](GraphicCoordinate const& point) { function(point, list); });
    }
    template <class Function>
    void forEachPointOf(int list, Function const& function) const;
    // For who has only one.
    std::optional<GraphicCoordinate> firstPoint() const;

private:
    void clear();
    bool readAll(ExprRef const& expression);
    bool readNumbers(CoordinateArray const& shared, PointNumbers allowed);
    void reportNumber(int number, int pointCount) const;
    bool readPacked(ExprObject const* array);
    bool readList(ExprObject const* list);
    bool readPoint(ExprObject const* point);
    void findBounds();

    int dimension;
    bool isCurrent = false, isDynamic = false, isByNumbers = false, takesNumbers = false;
    ExprRef source, resolved;
    std::vector<int> ends; // of the lists, in points
    // All points: in `resolved`, when that is an array of reals, else in one of these.
    std::vector<double> numbers;
    std::vector<GraphicCoordinate> others;
    FloatRect bounds;
    bool hasPlainBounds = false;
};

template <class Function>
void CoordinateArray::forEachPointOf(int list, Function const& function) const
{
    const int first = start(list), end = ends[std::size_t(list)];
    if (!others.empty()) {
        for (int i = first; i < end; ++i)
            function(others[std::size_t(i)]);
        return;
    }
    GraphicCoordinate point;
    point.parts = std::uint8_t(CoordinatePart::Plain);
    point.dimension = std::uint8_t(dimension);
    double const* next = packedReals().data() + std::size_t(first) * std::size_t(dimension);
    for (int i = first; i < end; ++i, next += dimension) {
        std::copy_n(next, dimension, point.plain);
        function(point);
    }
}
