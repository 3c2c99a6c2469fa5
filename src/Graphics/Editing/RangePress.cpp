#include "Graphics/Editing/RangePress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CommandNumbers.h"
#include "Options/OptionValue.h"

#include <cmath>
#include <vector>

namespace {

class RangePress final : public GraphicsPress
{
public:
    RangePress(GraphicsBox const& graphic, RangeMotion motion)
        : place(graphic), motion(motion), range(graphic.plotRange()),
          crossing(graphic.option(Graphic2DOption::AxesOrigin).doublePairValue())
    {
        CoordinateFrames frames;
        BoxComputeRootOffset(graphic.child(0), frames);
        toPlot = frames.frame().inverseKind(CoordinateKind::Plain);
    }

    bool isAdjustment() const override { return true; }
    bool dragTo(Box& root, GraphicsDrag const& drag) override
    {
        auto* const graphic = static_cast<GraphicsBox*>(place.findIn(root));
        if (!graphic)
            return false;
        const FloatPoint start = inPlot(drag.start), now = inPlot(drag.now);
        constexpr double wayToDouble = 100;
        const double factor = motion == RangeMotion::Pan
                                  ? 1
                                  : std::exp2(FixCoordToPoints(drag.now.y - drag.start.y) / wayToDouble);
        const auto sideFrom = [&](PlotInterval const& axis, double from, double to) {
            const double moved = motion == RangeMotion::Pan ? from - to : 0;
            return PlotInterval{from + (axis.min - from) * factor + moved,
                                from + (axis.max - from) * factor + moved};
        };
        const PlotInterval across = sideFrom(range[0], start.x, now.x);
        const PlotInterval up = sideFrom(range[1], start.y, now.y);
        // The range that shows has its padding already.
        std::vector<OptionRule> options = {
            {CommandOrOption::GraphicsBoxOptionsPlotRange, false,
             MakeListExpr(MakeListExpr({across.min, across.max}), MakeListExpr({up.min, up.max}))},
            {CommandOrOption::GraphicsBoxOptionsPlotRangePadding, false, BuiltinSymbol(Symbol::None)},
            {CommandOrOption::GraphicsBoxOptionsPlotRangeClipping, false, BuiltinSymbol(Symbol::True)}};
        // An axis that crosses the other one outside of the range would not be seen.
        const auto crossingIn = [](PlotInterval const& axis, double place) {
            return place != OptionCode::Automatic && place >= axis.min && place <= axis.max
                       ? MakeRealExpr(place)
                       : ExprRef(Symbol::Automatic);
        };
        if (crossing.x != OptionCode::Automatic || crossing.y != OptionCode::Automatic)
            options.push_back({CommandOrOption::GraphicsBoxOptionsAxesOrigin, false,
                               MakeListExpr(crossingIn(across, crossing.x), crossingIn(up, crossing.y))});
        ChangeGraphicOptions(*graphic, options);
        return true;
    }

private:
    FloatPoint inPlot(Point point) const
    {
        FloatPoint place;
        toPlot.mapPoint({FixCoordToPoints(point.x), FixCoordToPoints(point.y)}, place);
        return place;
    }

    BoxPlace const place;
    RangeMotion const motion;
    PlotRange const range; // at the click
    FloatPoint const crossing;
    Transform2D toPlot;
};

}

std::unique_ptr<GraphicsPress> PressRange(GraphicsBox const& graphic, RangeMotion motion)
{
    return std::make_unique<RangePress>(graphic, motion);
}
