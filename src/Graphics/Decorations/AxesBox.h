// The axes of a graphic in the plane, with their ticks and labels.
#pragma once

#include "Graphics/GraphicDecoration.h"

class AxesBox final : public ConcreteBox<AxesBox, GraphicDecoration>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphicRoot const& root, FormatPass& info) override;
    void placeLabels(PlotMargins& edges) override;
    void place(FormatPass& info) override;

private:
    bool areAutomatic[2] = {}; // the ticks
};
