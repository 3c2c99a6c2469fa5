// Planes that cut graphics in space.
#pragma once

#include "Drawing/Space/Matrix4.h"
#include "Expressions/ExprObject.h"

#include <vector>

namespace SpaceGeometry {

// The points where a x + b y + c z + d = 0. Where it is positive, things lie in front, and are kept.
struct PlaneEquation
{
    double a = 0, b = 0, c = 0, d = 0;

    // False for a normal without a direction, which leaves a plane that holds every point.
    bool set(Vector3 const& normal, Vector3 const& point);
    bool set(double a, double b, double c, double d);

    constexpr Vector3 normal() const { return {a, b, c}; }
    constexpr double distance(Vector3 const& point) const
    {
        return a * point.x + b * point.y + c * point.z + d;
    }

    friend constexpr bool operator==(PlaneEquation const&, PlaneEquation const&) = default;
};

}

// The planes of a `ClipPlanes` value.
class ClipPlaneList
{
public:
    // None or a list of lists {a, b, c, d}; false, and no planes, for anything else. Lists without a normal
    // are left out.
    bool set(ExprObject const* newValue);

    std::vector<SpaceGeometry::PlaneEquation> const& getPlanes() const { return planes; }

private:
    ExprRef value;
    bool isValid = true;
    std::vector<SpaceGeometry::PlaneEquation> planes;
};
