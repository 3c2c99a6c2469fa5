// What holds primitives of the plane together.
#pragma once

#include "Graphics/ComplexBox.h"

class GraphicsGroupBox final : public ConcreteBox<GraphicsGroupBox, ElementWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);
};

class GraphicsComplexBox final : public ConcreteBox<GraphicsComplexBox, ComplexBox>
{
public:
    using ConcreteBox::ConcreteBox;
};
