#include "Graphics/Editing/RangePress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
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
        DrawingWorld world;
        BoxComputeRootOffset(graphic.child(0), world);
        toPlot = world.frame().inverseKind(CoordinateKind::Plain);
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
        const NoteCommandData options[] = {
            {NMenuCommand::GraphicsBoxOptionsPlotRange, false,
             MakeListExpr(side(range[0], start.x, now.x), side(range[1], start.y, now.y))},
            {NMenuCommand::GraphicsBoxOptionsPlotRangePadding, false, BuiltinSymbol(Symbol::None)},
            {NMenuCommand::GraphicsBoxOptionsPlotRangeClipping, false, BuiltinSymbol(Symbol::True)}};
        ChangeGraphicOptions(*graphic, options);
        return true;
    }

private:
    FloatPoint inPlot(NPoint point) const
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
