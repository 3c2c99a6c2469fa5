// The title above a plot.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class PlotLabelBox final : public ConcreteBox<PlotLabelBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& root, FormatInfo& info) override;
};
