// Balls, cylinders and blocks.
#pragma once

#include "Graphics3D/Primitives/Primitive3DBox.h"

// As many balls as there are centres.
class Sphere3DBox final : public ConcreteBox<Sphere3DBox, Primitive3DBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    void addElements(SceneBuilder& builder) const override;
    Points outermostPoints(Matrix4 const& mapping) const override;
    std::vector<Points> outlines(PlotBox const&) const override { return edgesAround(); }
};

class Cylinder3DBox final : public ConcreteBox<Cylinder3DBox, Primitive3DBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    void addElements(SceneBuilder& builder) const override;
    Points outermostPoints(Matrix4 const& mapping) const override;
    std::vector<Points> outlines(PlotBox const&) const override { return edgesAround(); }
};

// Between two opposite corners; one corner makes a cube of side 1.
class Cuboid3DBox final : public ConcreteBox<Cuboid3DBox, Primitive3DBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    void addElements(SceneBuilder& builder) const override;
    Points outermostPoints(Matrix4 const& mapping) const override;
    std::vector<Points> outlines(PlotBox const&) const override { return edgesAround(); }
    bool isSecondArgument(ExprObject const& value) const override { return value.isVector(3); }
    Points corners(PlotBox const& box) const;
};
