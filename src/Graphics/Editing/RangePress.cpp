#include "Graphics/Editing/RangePress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CommandNumbers.h"

#include <cmath>

namespace {

class RangePress final : public GraphicsPress
{
public:
    RangePress(GraphicsBox const& graphic, RangeMotion motion)
        : place(graphic), motion(motion), range(graphic.plotRange())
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
        const auto side = [&](PlotInterval const& axis, double from, double to) {
            const double moved = motion == RangeMotion::Pan ? from - to : 0;
            return MakeListExpr(
                {from + (axis.min - from) * factor + moved, from + (axis.max - from) * factor + moved});
        };
        // The range that shows has its padding already.
        const OptionRule options[] = {
            {CommandOrOption::GraphicsBoxOptionsPlotRange, false,
             MakeListExpr(side(range[0], start.x, now.x), side(range[1], start.y, now.y))},
            {CommandOrOption::GraphicsBoxOptionsPlotRangePadding, false, BuiltinSymbol(Symbol::None)},
            {CommandOrOption::GraphicsBoxOptionsPlotRangeClipping, false, BuiltinSymbol(Symbol::True)}};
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
    Transform2D toPlot;
};

}

std::unique_ptr<GraphicsPress> PressRange(GraphicsBox const& graphic, RangeMotion motion)
{
    return std::make_unique<RangePress>(graphic, motion);
}
