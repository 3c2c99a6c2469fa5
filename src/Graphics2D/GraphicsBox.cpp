#include "Graphics2D/GraphicsBox.h"

#include "Boxes/BoxQueries.h"
#include "Controls/TickSpacing.h"
#include "Graphics/Decorations/AxisTicks.h"
#include "Graphics/Editing/ElementAt.h"
#include "Graphics/GraphicDecoration.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

PlotRange GraphicsBox::findRange() const
{
    PlotRangeRequest request;
    FloatRect const& asked = option(GraphicOption::PlotRange).doubleRectValue();
    request.axes[0].low = PlotRangeEndFrom(asked.left);
    request.axes[0].high = PlotRangeEndFrom(asked.right);
    request.axes[1].low = PlotRangeEndFrom(asked.bottom);
    request.axes[1].high = PlotRangeEndFrom(asked.top);
    ReadPlotRangePadding(option(GraphicOption::PlotRangePadding).display(), request);
    request.aspectRatio = std::max(option(GraphicOption::AspectRatio).doubleValue(), 0.0);

    std::uint8_t const* const axes = option(GraphicOption::Axes).boolValues();
    FloatPoint const& origin = option(Graphic2DOption::AxesOrigin).doublePairValue();
    const auto showOrigin = [&](PlotRangeRequest::Axis& axis, double place) {
        axis.showsOrigin = axes[0] && axes[1] && place != OptionCode::Automatic;
        axis.origin = place;
    };
    showOrigin(request.axes[0], origin.x);
    showOrigin(request.axes[1], origin.y);

    PlotRangeProbe probe(request);
    VisitElements(std::as_const(*child(0)),
                  [&probe](GraphicElement const& box) { box.findPlotRange(probe); });
    return probe.range();
}

bool GraphicsBox::clipsToPlotRange() const
{
    return option(Graphic2DOption::PlotRangeClipping).boolValue();
}

bool GraphicsBox::hasFrame() const
{
    std::uint8_t const* const sides = option(Graphic2DOption::Frame).boolValues();
    return std::any_of(sides, sides + PlotSideCount, [](std::uint8_t side) { return side != 0; });
}

// Where the option leaves it open, at 0, or at the first tick of a plot without that.
FloatPoint GraphicsBox::axesOrigin() const
{
    FloatPoint origin = option(Graphic2DOption::AxesOrigin).doublePairValue();
    const auto settle = [](double& place, PlotInterval const& axis) {
        if (place != OptionCode::Automatic)
            return;
        place = 0;
        if (axis.min <= 0 && axis.max >= 0)
            return;
        const TickSpacing ticks = ComputeTickSpacing(axis.min, axis.max, MostMajorTicks);
        if (ticks.step > 0)
            place = std::round(ticks.first / ticks.step + ticks.firstMajor) * ticks.step;
        place = std::clamp(place, axis.min, axis.max);
    };
    settle(origin.x, plotRange()[0]);
    settle(origin.y, plotRange()[1]);
    return origin;
}

Box const* GraphicsBox::boxAtPoint(Point point) const
{
    Box const* const element = ElementAt(*this, point);
    return element ? element : this;
}

bool GraphicsBox::takesTools() const
{
    return IsFreelySelectable(resolvedStyle) && GetCellStyleBool(resolvedStyle, StyleOption::Editable) &&
           option(GraphicOption::ContentSelectable).keywordValue<Decision>() != Decision::False;
}

std::span<BoxTypeNumber const> GraphicsBox::decorationTypes() const
{
    using enum BoxTypeNumber;
    static constexpr BoxTypeNumber types[] = {GridLinesBox, FrameOptionBox, AxesBox,
                                              PlotLabelBox, PrologBox,      EpilogBox};
    return types;
}
