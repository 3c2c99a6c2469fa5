#include "Graphics3D/Primitives/Solids3D.h"

#include "Graphics3D/SceneLooks.h"

#include <algorithm>

void Sphere3DBox::addElements(SceneBuilder& builder) const
{
    if (listCount() == 0)
        return;
    builder.setSurface(SurfaceStyleFrom(cstyle, builder.getBox()));
    const Points centers = points(0, builder.getBox());
    if (!centers.empty())
        builder.addBall(centers[0], radius());
}

Primitive3DBox::Points Sphere3DBox::outermostPoints() const
{
    const Points centers = Primitive3DBox::outermostPoints();
    if (centers.empty())
        return {};
    const double r = radius();
    return {centers[0] - GTVector{r, r, r}, centers[0] + GTVector{r, r, r}};
}

void Cylinder3DBox::addElements(SceneBuilder& builder) const
{
    if (listCount() == 0)
        return;
    const Points ends = points(0, builder.getBox());
    if (ends.size() < 2)
        return;
    builder.setSurface(SurfaceStyleFrom(cstyle, builder.getBox()));
    builder.addTube(ends[0], ends[1], radius());
}

// A disc across the axis reaches less far along an axis the more it is tilted against that.
Primitive3DBox::Points Cylinder3DBox::outermostPoints() const
{
    const Points ends = Primitive3DBox::outermostPoints();
    if (ends.size() < 2 || Distance(ends[0], ends[1]) < 1e-10)
        return ends;
    const GTVector axis = Normalized(ends[1] - ends[0]);
    GTVector reach;
    for (int i = 0; i < 3; ++i)
        reach[i] = radius() * std::sqrt(std::max(1 - axis[i] * axis[i], 0.0));
    return {ends[0] - reach, ends[0] + reach, ends[1] - reach, ends[1] + reach};
}

Primitive3DBox::Points Cuboid3DBox::corners(PlotBox const& box) const
{
    Points found = listCount() > 0 ? points(0, box) : Points();
    if (found.empty())
        return found;
    if (ExprObject const* const opposite = secondArgument(); opposite && opposite->isVector(3))
        return {found[0], {opposite->partReal(1), opposite->partReal(2), opposite->partReal(3)}};
    return {found[0], found.size() > 1 ? found[1] : found[0] + GTVector{1, 1, 1}};
}

void Cuboid3DBox::addElements(SceneBuilder& builder) const
{
    const Points opposite = corners(builder.getBox());
    if (opposite.empty())
        return;
    builder.setSurface(SurfaceStyleFrom(cstyle, builder.getBox()));
    builder.addCuboid(opposite[0], opposite[1]);
}

// All eight: a transformation may turn any of them outward.
Primitive3DBox::Points Cuboid3DBox::outermostPoints() const
{
    if (Primitive3DBox::outermostPoints().empty())
        return {};
    const Points opposite = corners({});
    Points found;
    for (int i = 0; i < 8; ++i)
        found.push_back({opposite[i & 1].x, opposite[i >> 1 & 1].y, opposite[i >> 2 & 1].z});
    return found;
}
