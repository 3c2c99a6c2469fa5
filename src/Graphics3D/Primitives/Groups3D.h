// Lists and groups of what is drawn in space.
#pragma once

#include "Graphics/GraphEditNaryBox.h"

class List3DBox final : public ConcreteBox<List3DBox, GraphEditNaryBox>
{
public:
    using ConcreteBox::ConcreteBox;
};

class GraphicsGroup3DBox final : public ConcreteBox<GraphicsGroup3DBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);
};
