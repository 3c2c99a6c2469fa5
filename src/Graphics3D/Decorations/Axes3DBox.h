// The axes of a graphic in space, along edges of its box: lines, ticks with their values, and labels.
#pragma once

#include "Graphics/GraphEditOptionBox.h"
#include "Graphics3D/Decorations/AxesEdges.h"

#include <optional>

class Axes3DBox final : public ConcreteBox<Axes3DBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) override;

    void measureTicks(PlotEdges& edges) override;
    void place(FormatInfo& info) override;

    // Those on edges that the content hides, which come before it.
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    void drawInFront(DrawData& data) { drawAxes(data, true); }

private:
    void drawAxes(DrawData& data, bool areInFront);

    // From the last layout, of those that show. While the view is moved they stay there, unless the option
    // Method says otherwise.
    std::array<std::optional<AxisEdge>, 3> boxEdges;
    std::array<bool, 3> areAutomatic = {}; // the ticks
};
