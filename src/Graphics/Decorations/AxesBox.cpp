#include "Graphics/Decorations/AxesBox.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/StyledPieces.h"
#include "Graphics/Decorations/TickedLine.h"
#include "Graphics2D/GraphicsBox.h"

#include <algorithm>

namespace {

// In points, from the end of the axis.
constexpr double labelDistances[] = {8, 6};

// The part for one axis; a value for both is Automatic or None.
ExprObject const* ticksFor(ExprObject const* setting, int axis)
{
    if (setting->isList())
        return setting->length() > axis ? setting->part(axis + 1) : BuiltinSymbol(Symbol::Automatic);
    return setting;
}

// A single label is that of the upright axis.
ExprObject const* labelFor(ExprObject const* setting, int axis)
{
    ExprObject const* const none = BuiltinSymbol(Symbol::None);
    if (setting->isList())
        return setting->length() > axis ? setting->part(axis + 1) : none;
    return axis == 1 ? setting : none;
}

// Behind the right end of the one axis, and above the other.
ExprRef makeLabel(ExprObject const* label, int axis, FloatPoint end)
{
    const double distance = labelDistances[axis];
    return MakeFunctionExpr(
        "InsetBox", ExprRef(label),
        MakeFunctionExpr("Offset", axis == 0 ? MakeListExpr({distance, 0.}) : MakeListExpr({0., distance}),
                         MakeListExpr({end.x, end.y})),
        MakeFunctionExpr("ImageScaled", axis == 0 ? MakeListExpr({0., 0.5}) : MakeListExpr({0.5, 0.})));
}

}

void AxesBox::makeContent(GraphEditRootBox const& root, FormatInfo& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    PlotRange const& range = graphic.plotRange();
    const FloatPoint crossing = graphic.axesOrigin();
    const double places[] = {crossing.x, crossing.y};
    std::uint8_t const* const shown = graphic.option(GraphicOption::Axes).boolValues();
    std::uint8_t const* const sides = graphic.option(Graphic2DOption::Frame).boolValues();
    const bool hasFrame = std::any_of(sides, sides + 4, [](std::uint8_t side) { return side != 0; });
    // Beside a side of the frame an axis would only disturb.
    const auto isShown = [&](int axis) {
        const double place = places[1 - axis];
        PlotInterval const& across = range[std::size_t(1 - axis)];
        const double near = hasFrame ? 0.1 * across.length() : 0;
        return shown[axis] && place >= across.min + near && place <= across.max - near;
    };

    std::vector<BoxSlot> axes;
    for (int axis = 0; axis < 2; ++axis) {
        if (!isShown(axis))
            continue;
        const int other = 1 - axis;
        const TickedLine line(range, axis, places[other]);
        // Where the other axis runs on through the labels, it would cross the one that stands there.
        const bool isCrossed = isShown(other) && places[other] > range[std::size_t(other)].min;
        std::vector<ExprRef> ticks;
        if (!hasFrame)
            ticks = line.ticks(ticksFor(SettledOption(graphic.option(GraphicOption::Ticks)), axis), true,
                               isCrossed ? &places[axis] : nullptr);
        std::vector<ExprRef> rest = {line.line()};
        ExprObject const* const label =
            labelFor(SettledOption(graphic.option(GraphicOption::AxesLabel)), axis);
        if (label != BuiltinSymbol(Symbol::None))
            rest.push_back(makeLabel(label, axis,
                                     axis == 0 ? FloatPoint{range[0].max, crossing.y}
                                               : FloatPoint{crossing.x, range[1].max}));
        FullFormPlusCache const &defaults = graphic.option(GraphicOption::DefaultAxesStyle),
                                &own = graphic.option(GraphicOption::AxesStyle);
        axes.push_back(StyledPieces(ticks, graphic.option(GraphicOption::DefaultTicksStyle),
                                    graphic.option(GraphicOption::TicksStyle), axis));
        axes.push_back(StyledPieces(rest, defaults, own, axis));
    }
    setContent(ListOfPieces(std::move(axes)), info);
}
