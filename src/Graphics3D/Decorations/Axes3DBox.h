// The axes of a graphic in space, along edges of its box: lines, ticks with their values, and labels.
#pragma once

#include "Graphics/GraphicDecoration.h"
#include "Graphics3D/Decorations/AxesEdges.h"

#include <optional>

class Axes3DBox final : public ConcreteBox<Axes3DBox, GraphicDecoration>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphicRoot const& graphic, FormatPass& info) override;

    void measureTicks(PlotMargins& edges) override;
    void place(FormatPass& info) override;

    // Those on edges that the content hides, which come before it.
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void drawInFront(DrawingWalk& data) { drawAxes(data, true); }

private:
    void drawAxes(DrawingWalk& data, bool areInFront);

    // From the last layout, of those that show. While the view is moved they stay there, unless the option
    // Method says otherwise.
    std::array<std::optional<AxisEdge>, 3> boxEdges;
    std::array<bool, 3> areAutomatic = {}; // the ticks
};
