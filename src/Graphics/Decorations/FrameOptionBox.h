// The frame around the plot, with ticks and labels at its sides.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class FrameOptionBox final : public ConcreteBox<FrameOptionBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& root, FormatInfo& info) override;
    void measureTicks(PlotEdges& edges) override;
    void placeLabels(PlotEdges& edges) override;
    void place(FormatInfo& info) override;

private:
    bool areAutomatic[PlotSideCount] = {}; // the ticks
};
