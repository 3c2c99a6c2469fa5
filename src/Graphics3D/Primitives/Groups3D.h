// Lists and groups of what is drawn in space.
#pragma once

#include "Graphics/GraphicList.h"

class List3DBox final : public ConcreteBox<List3DBox, GraphicList>
{
public:
    using ConcreteBox::ConcreteBox;
};

class GraphicsGroup3DBox final : public ConcreteBox<GraphicsGroup3DBox, ElementWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);
};
