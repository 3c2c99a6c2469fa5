#include "Graphics3D/Primitives/Lines3D.h"

#include "Graphics/Ranges/ImageRange.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/SceneLooks.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

void Point3DBox::addElements(SceneBuilder& builder) const
{
    builder.setDot(DotStyleFrom(resolvedStyle));
    for (int list = 0; list < listCount(); ++list)
        for (Vector3 const& point : points(list, builder.getBox()))
            builder.addDot(point);
}

void Point3DBox::findImageRange(ImageRangeProbe& probe) const
{
    addMarks(probe, GetStyleLengthCoefficients(resolvedStyle, StyleOption::PointSize));
}

void Line3DBox::findImageRange(ImageRangeProbe& probe) const
{
    addMarks(probe, GetStyleLengthCoefficients(resolvedStyle, StyleOption::Thickness));
}

void Line3DBox::addElements(SceneBuilder& builder) const
{
    builder.setLine(LineStyleFrom(resolvedStyle));
    for (int list = 0; list < listCount(); ++list)
        builder.addLine(points(list, builder.getBox()));
}
