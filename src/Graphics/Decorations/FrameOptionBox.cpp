#include "Graphics/Decorations/FrameOptionBox.h"

#include "Boxes/BoxMakers.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/Decorations/ResolvedOptions.h"
#include "Graphics/Decorations/TickedLine.h"
#include "Graphics2D/GraphicsBox.h"
#include "Graphics2D/InsetBox.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

// {{left, right}, {bottom, top}}
ExprObject const* partOfPairs(ExprObject const* pairs, int side)
{
    return pairs->part(side % 2 == 0 ? 2 : 1)->part(side < Top ? 1 : 2);
}
bool isOfPairs(ExprObject const* setting)
{
    return setting->isListOf(2) && setting->part(1)->isListOf(2) && setting->part(2)->isListOf(2);
}

ExprObject const* ticksFor(ExprObject const* setting, int side)
{
    if (isOfPairs(setting))
        return partOfPairs(setting, side);
    if (setting->isListOf(PlotSideCount))
        return setting->part(side + 1);
    if (setting->isListOf(2))
        return setting->part(side % 2 + 1);
    return setting->isSymbol() ? setting : BuiltinSymbol(Symbol::None);
}

ExprObject const* labelFor(ExprObject const* setting, int side)
{
    if (isOfPairs(setting))
        return partOfPairs(setting, side);
    if (setting->isList())
        return side < setting->length() ? setting->part(side + 1) : BuiltinSymbol(Symbol::None);
    return side == Bottom ? setting : BuiltinSymbol(Symbol::None);
}

// How far it reaches away from the plot.
double reachBeyond(InsetBox const& inset, int side)
{
    const FloatRect reach = inset.reach();
    return side == Bottom ? -reach.bottom
           : side == Left ? -reach.left
           : side == Top  ? reach.top
                          : reach.right;
}

}

void FrameOptionBox::makeContent(GraphicRoot const& root, FormatPass& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    if (!graphic.hasFrame())
        return setContent(nullptr, info);
    PlotRange const& range = graphic.plotRange();
    std::uint8_t const* const shown = graphic.option(Graphic2DOption::Frame).boolValues();
    const ExprRef allTicks = ResolvedTicks(graphic, GraphicOption(Graphic2DOption::FrameTicks), info);
    ExprObject const* const labels = graphic.option(Graphic2DOption::FrameLabel).display();
    const bool turnsLabels = graphic.option(Graphic2DOption::RotateLabel).boolValue();

    std::vector<BoxSlot> sides;
    for (int side = 0; side < PlotSideCount; ++side) {
        const int axis = side % 2;
        const bool isAtEnd = side >= Top;
        PlotInterval const& across = range[std::size_t(1 - axis)];
        const TickedLine line(graphic, axis, isAtEnd ? across.max : across.min, isAtEnd);
        std::array<ExprRef, AxisPartCount> parts;
        if (shown[side]) {
            parts[std::size_t(AxisPart::Line)] = MakeFunctionExpr("LineBox", line.ends());
            // The two sides at the end repeat no labels unasked.
            ExprObject const* const setting = ticksFor(allTicks.get(), side);
            const bool isAutomatic = areAutomatic[side] = IsAutomaticSetting(setting);
            const bool isAll = setting->isSymbol() && std::string_view(setting->text()) == "All";
            std::vector<Tick> ticks;
            if (isAutomatic)
                ticks = line.automaticTicks();
            else if (setting != BuiltinSymbol(Symbol::None) && setting != BuiltinSymbol(Symbol::False))
                ticks = ReadTicks(setting, line.interval());
            parts[std::size_t(AxisPart::Marks)] = line.marks(ticks);
            if (!isAtEnd || !isAutomatic || isAll)
                parts[std::size_t(AxisPart::TickLabels)] = line.tickLabels(ticks, isAutomatic);
            if (ExprObject const* const label = labelFor(labels, side); label != BuiltinSymbol(Symbol::None))
                parts[std::size_t(AxisPart::Label)] = line.label(ExprRef(label), axis == 1 && turnsLabels);
        }
        sides.push_back(MakeLine(parts,
                                 {graphic.option(Graphic2DOption::DefaultFrameStyle),
                                  graphic.option(Graphic2DOption::FrameStyle),
                                  graphic.option(Graphic2DOption::DefaultFrameTicksStyle),
                                  graphic.option(Graphic2DOption::FrameTicksStyle), FrameSideStyle + side},
                                 graphic));
    }
    setContent(CreateBox(BoxTypeNumber::ListBox, sides), info);
}

void FrameOptionBox::measureTicks(PlotMargins& edges)
{
    for (int side = 0; side < PlotSideCount; ++side)
        if (Box* const labels = PartOfLine(*child(), side, AxisPart::TickLabels)) {
            if (side == Bottom)
                AlignBaselines(*labels);
            double& edge = edges[std::size_t(side)];
            ForEachInset(*labels, [&](InsetBox& label) { edge = std::max(edge, reachBeyond(label, side)); });
        }
}

void FrameOptionBox::placeLabels(PlotMargins& edges)
{
    constexpr FloatPoint ways[] = {{0, -1}, {-1, 0}, {0, 1}, {1, 0}};
    for (int side = 0; side < PlotSideCount; ++side)
        if (Box* const labels = PartOfLine(*child(), side, AxisPart::Label)) {
            double& edge = edges[std::size_t(side)];
            ForEachInset(*labels, [&](InsetBox& label) {
                label.moveBy({ways[side].x * edge, ways[side].y * edge});
                edge = reachBeyond(label, side);
            });
        }
}

void FrameOptionBox::place(FormatPass& info)
{
    GraphicDecoration::place(info);
    for (int side = 0; side < PlotSideCount; ++side)
        if (Box* const labels = PartOfLine(*child(), side, AxisPart::TickLabels);
            labels && areAutomatic[side]) {
            ForEachInset(*labels, [](InsetBox& label) { label.setHidden(false); });
            ThinOut(*labels, side % 2);
        }
}
