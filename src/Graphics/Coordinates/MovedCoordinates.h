// Coordinates that were moved by hand, written as they were before: lists, Scaled, Offset stay what they are,
// and what Dynamic gives goes to where that comes from.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Transform2D.h"

#include <vector>

class Box;
class CoordinateArray;
struct CoordinateFrame;

// Where points go, in drawing coordinates.
struct PointMotion
{
    Transform2D map;
    std::vector<bool> chosen; // by their numbers; empty for all

    bool moves(std::size_t point) const { return chosen.empty() || (point < chosen.size() && chosen[point]); }
    // That point or the first behind it; as large as can be when no other moves.
    std::size_t nextMoved(std::size_t point) const;
    FloatPoint wayOf(FloatPoint const& place) const;
};

// The value of a Dynamic in coordinates that were moved.
struct MovedVariable
{
    ExprRef dynamic, value;
};

class MovedCoordinates
{
public:
    explicit MovedCoordinates(CoordinateFrame const& frame) : frame(frame) {}

    // Null where a point is given by anything but numbers. `point` is the number of the first.
    ExprRef move(ExprObject const& written, ExprObject const& value, PointMotion const& motion,
                 std::size_t point = 0);
    // A radius or a size that becomes so much longer. What a name leaves open stays so unless it changes.
    ExprRef lengthen(ExprObject const& written, ExprObject const& value, FloatPoint const& way);

    std::vector<MovedVariable> const& variables() const { return changed; }

private:
    ExprRef moved(ExprObject const& written, ExprObject const& value);
    ExprRef movedPair(ExprObject const& pair, char const* head);
    ExprRef movedArray(ExprObject const& array);
    FloatPoint next(FloatPoint const& point, char const* head);

    CoordinateFrame const& frame;
    PointMotion const* motion = nullptr;
    std::size_t number = 0;
    std::vector<MovedVariable> changed;
};

// Sets them, in the place of the box that has the coordinates.
void SetMovedVariables(Box& owner, std::vector<MovedVariable> const& variables);
