// Moves, turns and stretches what is in it.
#pragma once

#include "Drawing/Space/Matrix4.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphicElement.h"

class BoxArguments;

class GeometricTransformation3DBox final
    : public ConcreteBox<GeometricTransformation3DBox, ElementWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    Matrix4 const& transformation() const { return matrix; }

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void addTo(SceneBuilder& builder) const override;
    std::vector<ExprRef> writtenArguments() const override { return {ExprRef(written.written())}; }

private:
    EvaluatedArgument written;
    Matrix4 matrix;
};
