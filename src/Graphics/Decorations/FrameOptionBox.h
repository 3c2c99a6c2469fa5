// The frame around the plot, with ticks and labels at its sides.
#pragma once

#include "Graphics/GraphicDecoration.h"

class FrameOptionBox final : public ConcreteBox<FrameOptionBox, GraphicDecoration>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphicRoot const& root, FormatPass& info) override;
    void measureTicks(PlotMargins& edges) override;
    void placeLabels(PlotMargins& edges) override;
    void place(FormatPass& info) override;

private:
    bool areAutomatic[PlotSideCount] = {}; // the ticks
};
