// The axes of a graphic in the plane.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class AxesBox final : public ConcreteBox<AxesBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    // They cover the plot range, whatever that is.
    void findPlotRange(PlotRangeProbe&) const override {}
};
