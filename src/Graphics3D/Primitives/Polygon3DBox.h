// Flat surfaces in space, each with its corners.
#pragma once

#include "Graphics3D/Primitives/Primitive3DBox.h"

class Polygon3DBox final : public ConcreteBox<Polygon3DBox, Primitive3DBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    void addElements(SceneBuilder& builder) const override;
    std::vector<Points> outlines(PlotBox const& box) const override;
};

// Lists of normals and colours, one for each point; what is none leaves that to the surface.
std::vector<Vector3> ReadVertexNormals(ExprObject const* list);
std::vector<TypedColor> ReadVertexColors(ExprObject const* list);
