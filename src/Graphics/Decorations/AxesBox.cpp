#include "Graphics/Decorations/AxesBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/FormatPass.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/Decorations/ResolvedOptions.h"
#include "Graphics/Decorations/TickedLine.h"
#include "Graphics2D/ArrowBox.h"
#include "Graphics2D/GraphicsBox.h"
#include "Graphics2D/InsetBox.h"

#include <algorithm>
#include <cmath>

namespace {

// In points, from the end of the axis.
constexpr double labelDistances[] = {8, 6};

// Where the other axis crosses there is no room for a label.
std::vector<Tick> automaticTicks(TickedLine const& line, double const* crossing)
{
    std::vector<Tick> ticks = line.automaticTicks();
    const double near = 1e-9 * line.interval().length();
    for (Tick& tick : ticks)
        if (crossing && std::abs(tick.place - *crossing) < near)
            tick.label = nullptr;
    return ticks;
}

// Behind the right end of the one axis, and above the other.
ExprRef makeLabel(ExprObject const* label, int axis, FloatPoint end, double plotWidth)
{
    const double distance = labelDistances[axis];
    return MakeFunctionExpr(
        "InsetBox", ExprRef(label),
        MakeFunctionExpr("Offset", axis == 0 ? MakeListExpr({distance, 0.}) : MakeListExpr({0., distance}),
                         MakeListExpr({end.x, end.y})),
        MakeFunctionExpr("ImageScaled", axis == 0 ? MakeListExpr({0., 0.5}) : MakeListExpr({0.5, 0.})),
        SizeWithin(axis == 0 ? plotWidth / 2 : plotWidth, *label));
}

}

void AxesBox::makeContent(GraphicRoot const& root, FormatPass& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    PlotRange const& range = graphic.plotRange();
    const FloatPoint crossing = graphic.axesOrigin();
    const double places[] = {crossing.x, crossing.y};
    std::uint8_t const* const asked = graphic.option(GraphicOption::Axes).boolValues();
    const bool hasFrame = graphic.hasFrame();
    FloatRect const& given = graphic.option(GraphicOption::PlotRange).doubleRectValue();
    const double lowEnds[] = {given.left, given.bottom}, highEnds[] = {given.right, given.top};
    // A range that is given cuts off an axis outside. Beside a side of the frame one would only disturb.
    const auto isShown = [&](int axis) {
        const int other = 1 - axis;
        const double place = places[other];
        PlotInterval const& across = range[std::size_t(other)];
        if (hasFrame) {
            const double near = 0.1 * across.length();
            return asked[axis] && place >= across.min + near && place <= across.max - near;
        }
        return asked[axis] && (place >= across.min || PlotRangeEndFrom(lowEnds[other]).followsContent()) &&
               (place <= across.max || PlotRangeEndFrom(highEnds[other]).followsContent());
    };
    const bool shown[] = {isShown(0), isShown(1)};
    if (!shown[0] && !shown[1])
        return setContent(nullptr, info);

    const ExprRef ticks = hasFrame ? ExprRef() : ResolvedTicks(graphic, GraphicOption::Ticks, info);
    ExprObject const* const labels = graphic.option(GraphicOption::AxesLabel).display();
    std::vector<BoxSlot> axes;
    for (int axis = 0; axis < 2; ++axis) {
        std::array<ExprRef, AxisPartCount> parts;
        const TickedLine line(graphic, axis, places[1 - axis]);
        if (shown[axis]) {
            parts[std::size_t(AxisPart::Line)] = MakeFunctionExpr("ArrowBox", line.ends());
            ExprObject const* const setting =
                ticks ? TicksOfAxis(ticks.get(), axis) : BuiltinSymbol(Symbol::None);
            areAutomatic[axis] = IsAutomaticSetting(setting);
            if (setting != BuiltinSymbol(Symbol::None)) {
                const std::vector<Tick> marks =
                    areAutomatic[axis] ? automaticTicks(line, shown[1 - axis] ? &places[axis] : nullptr)
                                       : ReadTicks(setting, line.interval());
                parts[std::size_t(AxisPart::Marks)] = line.marks(marks);
                parts[std::size_t(AxisPart::TickLabels)] = line.tickLabels(marks, areAutomatic[axis]);
            }
            if (ExprObject const* const label = LabelOfAxis(labels, axis, 2);
                label != BuiltinSymbol(Symbol::None))
                parts[std::size_t(AxisPart::Label)] = makeLabel(
                    label, axis,
                    axis == 0 ? FloatPoint{range[0].max, crossing.y} : FloatPoint{crossing.x, range[1].max},
                    graphic.expectedPlot().x);
        }
        axes.push_back(MakeLine(parts,
                                {graphic.option(GraphicOption::DefaultAxesStyle),
                                 graphic.option(GraphicOption::AxesStyle),
                                 graphic.option(GraphicOption::DefaultTicksStyle),
                                 graphic.option(GraphicOption::TicksStyle), axis},
                                graphic));
    }
    setContent(CreateBox(BoxTypeNumber::ListBox, axes), info);
}

void AxesBox::placeLabels(PlotMargins& edges)
{
    if (Box* const labels = PartOfLine(*child(), 0, AxisPart::TickLabels))
        AlignBaselines(*labels);
    // Beyond what the frame shows at its sides.
    const auto put = [&](int axis, PlotSide side, FloatPoint const& way) {
        Box* const label = PartOfLine(*child(), axis, AxisPart::Label);
        if (!label)
            return;
        ForEachInset(*label, [&](InsetBox& inset) {
            inset.moveBy({way.x * edges[side], way.y * edges[side]});
            edges[side] = axis == 0 ? inset.reach().right : inset.reach().top;
        });
    };
    put(0, Right, {1, 0});
    put(1, Top, {0, 1});
}

// Ticks and their labels make room for heads on the axis and for the other axis.
void AxesBox::place(FormatPass& info)
{
    GraphicDecoration::place(info);
    for (int axis = 0; axis < 2; ++axis) {
        std::vector<Rect> heads;
        if (Box* const line = PartOfLine(*child(), axis, AxisPart::Line))
            heads = static_cast<ArrowBox*>(line)->headRects(info.coordinateFrames());
        Box* const other = PartOfLine(*child(), 1 - axis, AxisPart::Line);
        const auto isHeadAt = [&heads](Rect const& rect) {
            return std::ranges::any_of(heads, [&](Rect const& head) { return AreOverlapping(rect, head); });
        };
        if (Box* const marks = PartOfLine(*child(), axis, AxisPart::Marks))
            ForEachElementIn(*marks,
                             [&](GraphicElement& mark) { mark.setHidden(isHeadAt(mark.boundingRect())); });
        if (Box* const labels = PartOfLine(*child(), axis, AxisPart::TickLabels)) {
            ForEachInset(*labels, [&](InsetBox& label) {
                const Rect rect = label.boundingRect();
                label.setHidden(isHeadAt(rect) || (other && AreOverlapping(rect, other->boundingRect())));
            });
            if (areAutomatic[axis])
                ThinOut(*labels, axis);
        }
    }
}
