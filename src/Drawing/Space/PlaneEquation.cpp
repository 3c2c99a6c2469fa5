#include "Drawing/Space/PlaneEquation.h"

#include "Expressions/BuiltinSymbols.h"

bool SpaceGeometry::PlaneEquation::set(Vector3 const& normal, Vector3 const& point)
{
    return set(normal.x, normal.y, normal.z, -Dot(normal, point));
}

bool SpaceGeometry::PlaneEquation::set(double newA, double newB, double newC, double newD)
{
    const double length = std::hypot(newA, newB, newC);
    if (!(length > 0) || !std::isfinite(length) || !std::isfinite(newD / length)) {
        *this = {};
        return false;
    }
    a = newA / length, b = newB / length, c = newC / length, d = newD / length;
    return true;
}

bool ClipPlaneList::set(ExprObject const* newValue)
{
    if (value && value == newValue)
        return isValid;
    value = ExprRef(newValue);
    planes.clear();
    int shape[2] = {};
    isValid = value == ExprRef(Symbol::None) ||
              (newValue && newValue->arrayShape(2, ElementTest::Number, shape) && shape[1] == 4);
    for (int i = 1; i <= shape[0] && isValid; ++i) {
        SpaceGeometry::PlaneEquation plane;
        if (plane.set(newValue->partReal(i, 1), newValue->partReal(i, 2), newValue->partReal(i, 3),
                      newValue->partReal(i, 4)))
            planes.push_back(plane);
    }
    return isValid;
}
