// A graphic in the plane.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Graphics/GraphicRoot.h"

using Graphic2DOption = GraphicsBoxOption::Place;

class GraphicsBox final : public ConcreteBox<GraphicsBox, GraphicRoot>
{
public:
    using ConcreteBox::ConcreteBox;

    OptionValue const& option(Graphic2DOption which) const
    {
        return *optionValues()->indexedOption(int(which));
    }
    using GraphicRoot::option;

    // Any side of it.
    bool hasFrame() const;
    FloatPoint axesOrigin() const override;
    bool clipsToPlotRange() const override;
    Box const* boxAtPoint(Point point) const override;
    // Whether tools work in it, selected or not.
    bool takesTools() const;

private:
    std::span<BoxTypeNumber const> decorationTypes() const override;
    PlotRange findRange() const override;
};
