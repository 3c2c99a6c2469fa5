// The axes of a graphic in the plane, with their ticks and labels.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class AxesBox final : public ConcreteBox<AxesBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& root, FormatInfo& info) override;
    void placeLabels(PlotEdges& edges) override;
    void place(FormatInfo& info) override;

private:
    bool areAutomatic[2] = {}; // the ticks
};
