// A graphic in the plane.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Graphics/GraphEditRootBox.h"

using Graphic2DOption = GraphicsBoxOption::Place;

class GraphicsBox final : public ConcreteBox<GraphicsBox, GraphEditRootBox>
{
public:
    using ConcreteBox::ConcreteBox;

    FullFormPlusCache const& option(Graphic2DOption which) const
    {
        return *metaclass()->indexedOption(int(which));
    }
    using GraphEditRootBox::option;

    // Any side of it.
    bool hasFrame() const;
    FloatPoint axesOrigin() const override;
    bool clipsToPlotRange() const override;
    Box const* boxAtPoint(NPoint point) const override;
    // Whether tools work in it, selected or not.
    bool takesTools() const;

private:
    std::span<BoxTypeNumber const> optionBoxTypes() const override;
    PlotRange findRange() const override;
};
