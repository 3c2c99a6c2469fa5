// Dots and lines in space.
#pragma once

#include "Graphics3D/Primitives/Primitive3DBox.h"

class Point3DBox final : public ConcreteBox<Point3DBox, Primitive3DBox>
{
public:
    using ConcreteBox::ConcreteBox;
    void findImageRange(ImageRangeProbe& probe) const override;

private:
    void addElements(SceneBuilder& builder) const override;
};

class Line3DBox final : public ConcreteBox<Line3DBox, Primitive3DBox>
{
public:
    using ConcreteBox::ConcreteBox;
    void findImageRange(ImageRangeProbe& probe) const override;

private:
    void addElements(SceneBuilder& builder) const override;
};
