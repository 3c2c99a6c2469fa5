#include "Graphics/Editing/AxisPress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CommandNumbers.h"

#include <algorithm>

namespace {

class AxisPress final : public GraphicsPress
{
public:
    AxisPress(GraphicsBox const& graphic, AxesAtPoint axes)
        : place(graphic), axes(axes), range(graphic.plotRange()), crossing(graphic.axesOrigin()),
          origin(graphic.option(Graphic2DOption::AxesOrigin).display())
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
        FloatPoint way;
        toPlot.mapVector(
            {FixCoordToPoints(drag.now.x - drag.start.x), FixCoordToPoints(drag.now.y - drag.start.y)}, way);
        // The other one stays as it is written.
        const auto moved = [&](int axis, bool isMoved, double to) {
            PlotInterval const& within = range[std::size_t(axis)];
            return isMoved               ? MakeRealExpr(std::clamp(to, within.min, within.max))
                   : origin->isListOf(2) ? ExprRef(origin->part(axis + 1))
                                         : ExprRef(Symbol::Automatic);
        };
        const OptionRule option = {
            CommandOrOption::GraphicsBoxOptionsAxesOrigin, false,
            MakeListExpr(moved(0, axes.up, crossing.x + way.x), moved(1, axes.across, crossing.y + way.y))};
        ChangeGraphicOptions(*graphic, {&option, 1});
        graphic->holdRange(true);
        return true;
    }
    void end(Box& root) override
    {
        if (Box* const graphic = place.findIn(root))
            static_cast<GraphicsBox&>(*graphic).holdRange(false);
    }

private:
    BoxPlace const place;
    AxesAtPoint const axes;
    PlotRange const range; // at the click
    FloatPoint const crossing;
    ExprRef const origin;
    Transform2D toPlot;
};

}

AxesAtPoint AxesAt(GraphicsBox const& graphic, Point point)
{
    GraphicDecoration const* const axes = graphic.decorationBox(BoxTypeNumber::AxesBox);
    const auto isAt = [&](int axis) {
        constexpr FixCoord nearby = 2 * FixCoordsPerPoint;
        Box* const line = axes ? PartOfLine(*axes->child(), axis, AxisPart::Line) : nullptr;
        if (!line)
            return false;
        Rect around = RectOfElement(static_cast<GraphicElement&>(*line));
        InsetRect(around, -nearby, -nearby);
        return around.contains(point);
    };
    return {isAt(0), isAt(1)};
}

std::unique_ptr<GraphicsPress> PressAxes(GraphicsBox const& graphic, AxesAtPoint axes)
{
    return std::make_unique<AxisPress>(graphic, axes);
}
