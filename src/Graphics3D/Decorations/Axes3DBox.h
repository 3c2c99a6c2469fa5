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

private:
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;

    // From the last layout. While the view is moved they stay there, unless the option Method says otherwise.
    std::array<std::optional<AxisEdge>, 3> edges;
};
