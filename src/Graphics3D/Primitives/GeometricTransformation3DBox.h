// Moves, turns and stretches what is in it.
#pragma once

#include "Drawing/Space/GTMatrix.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphEditBox.h"

class BoxArguments;

class GeometricTransformation3DBox final
    : public ConcreteBox<GeometricTransformation3DBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    GTMatrix const& transformation() const { return matrix; }

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void addTo(SceneBuilder& builder) const override;
    std::vector<ExprRef> writtenArguments() const override { return {ExprRef(written.written())}; }

private:
    EvaluatedArgument written;
    GTMatrix matrix;
};
