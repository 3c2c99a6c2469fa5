#include "Graphics3D/Primitives/Solids3D.h"

#include "Graphics3D/SceneLooks.h"

#include <algorithm>

namespace {

// How far a ball reaches along each axis once it is mapped or, with an axis of length 1, a disc across that.
Vector3 reachOf(double radius, Matrix4 const& mapping, Vector3 const& across = {})
{
    Vector3 reach;
    for (int i = 0; i < 3; ++i) {
        const Vector3 row = {mapping[i][0], mapping[i][1], mapping[i][2]};
        reach[i] = std::abs(radius) * Length(row - across * Dot(row, across));
    }
    return reach;
}

}

void Sphere3DBox::addElements(SceneBuilder& builder) const
{
    if (listCount() == 0)
        return;
    builder.setSurface(SurfaceStyleFrom(resolvedStyle, builder.getBox()));
    for (Vector3 const& center : points(0, builder.getBox()))
        builder.addBall(center, radius());
}

Primitive3DBox::Points Sphere3DBox::outermostPoints(Matrix4 const& mapping) const
{
    const Vector3 reach = reachOf(radius(), mapping);
    Points found;
    for (Vector3 const& center : Primitive3DBox::outermostPoints(mapping))
        found.insert(found.end(), {center - reach, center + reach});
    return found;
}

void Cylinder3DBox::addElements(SceneBuilder& builder) const
{
    if (listCount() == 0)
        return;
    const Points ends = points(0, builder.getBox());
    if (ends.size() < 2)
        return;
    builder.setSurface(SurfaceStyleFrom(resolvedStyle, builder.getBox()));
    builder.addTube(ends[0], ends[1], radius());
}

Primitive3DBox::Points Cylinder3DBox::outermostPoints(Matrix4 const& mapping) const
{
    const Points unmapped = Primitive3DBox::outermostPoints({}),
                 ends = Primitive3DBox::outermostPoints(mapping);
    if (ends.size() < 2 || !(Distance(unmapped[0], unmapped[1]) > 0))
        return ends;
    const Vector3 reach = reachOf(radius(), mapping, Normalized(unmapped[1] - unmapped[0]));
    return {ends[0] - reach, ends[0] + reach, ends[1] - reach, ends[1] + reach};
}

Primitive3DBox::Points Cuboid3DBox::corners(PlotBox const& box) const
{
    Points found = listCount() > 0 ? points(0, box) : Points();
    if (found.empty())
        return found;
    if (ExprObject const* const opposite = secondArgument(); opposite && opposite->isVector(3))
        return {found[0], {opposite->partReal(1), opposite->partReal(2), opposite->partReal(3)}};
    return {found[0], found.size() > 1 ? found[1] : found[0] + Vector3{1, 1, 1}};
}

void Cuboid3DBox::addElements(SceneBuilder& builder) const
{
    const Points opposite = corners(builder.getBox());
    if (opposite.empty())
        return;
    builder.setSurface(SurfaceStyleFrom(resolvedStyle, builder.getBox()));
    builder.addCuboid(opposite[0], opposite[1]);
}

// All eight: a transformation may turn any of them outward.
Primitive3DBox::Points Cuboid3DBox::outermostPoints(Matrix4 const& mapping) const
{
    if (Primitive3DBox::outermostPoints(mapping).empty())
        return {};
    const Points opposite = corners({});
    Points found;
    for (int i = 0; i < 8; ++i)
        found.push_back(
            mapping.mapPoint({opposite[i & 1].x, opposite[i >> 1 & 1].y, opposite[i >> 2 & 1].z}));
    return found;
}
