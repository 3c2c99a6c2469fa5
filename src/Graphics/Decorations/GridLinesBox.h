// Lines across the plot, at chosen places or at the greater ticks.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class GridLinesBox final : public ConcreteBox<GridLinesBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& root, FormatInfo& info) override;
};
