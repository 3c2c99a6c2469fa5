// Lines across the plot, at chosen places or at the greater ticks.
#pragma once

#include "Graphics/GraphicDecoration.h"

class GridLinesBox final : public ConcreteBox<GridLinesBox, GraphicDecoration>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphicRoot const& root, FormatPass& info) override;
};
