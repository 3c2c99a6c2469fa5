// Primitives that options add to a graphic, behind its content and in front of it.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class PrologBox final : public ConcreteBox<PrologBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) override;
};

class EpilogBox final : public ConcreteBox<EpilogBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) override;
};
