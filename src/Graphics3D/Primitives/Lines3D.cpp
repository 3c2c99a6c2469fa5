#include "Graphics3D/Primitives/Lines3D.h"

#include "Graphics3D/SceneLooks.h"

void Point3DBox::addElements(SceneBuilder& builder) const
{
    builder.setDot(DotStyleFrom(cstyle));
    for (int list = 0; list < listCount(); ++list)
        for (GTVector const& point : points(list, builder.getBox()))
            builder.addDot(point);
}

void Line3DBox::addElements(SceneBuilder& builder) const
{
    builder.setLine(LineStyleFrom(cstyle));
    for (int list = 0; list < listCount(); ++list)
        builder.addLine(points(list, builder.getBox()));
}
