#include "Graphics/Decorations/FrameOptionBox.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/StyledPieces.h"
#include "Graphics/Decorations/TickedLine.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CellStyle.h"

namespace {

// In the order of options with four parts.
enum Side
{
    Bottom,
    Left,
    Top,
    Right,
    SideCount
};

constexpr double labelDistance = 6; // in points, from the ticks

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
    if (setting->isListOf(SideCount))
        return setting->part(side + 1);
    if (setting->isListOf(2))
        return setting->part(side % 2 + 1);
    return setting->isList() ? BuiltinSymbol(Symbol::None) : setting;
}

ExprObject const* labelFor(ExprObject const* setting, int side)
{
    if (isOfPairs(setting))
        return partOfPairs(setting, side);
    if (setting->isList())
        return side < setting->length() ? setting->part(side + 1) : BuiltinSymbol(Symbol::None);
    return side == Bottom ? setting : BuiltinSymbol(Symbol::None);
}

}

void FrameOptionBox::makeContent(GraphEditRootBox const& root, FormatInfo& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    PlotRange const& range = graphic.plotRange();
    std::uint8_t const* const shown = graphic.option(Graphic2DOption::Frame).boolValues();
    ExprObject const* const allTicks = SettledOption(graphic.option(Graphic2DOption::FrameTicks));
    ExprObject const* const labels = SettledOption(graphic.option(Graphic2DOption::FrameLabel));
    const bool turnsLabels = graphic.option(Graphic2DOption::RotateLabel).boolValue();

    std::vector<BoxSlot> sides;
    for (int side = 0; side < SideCount; ++side) {
        if (!shown[side])
            continue;
        const int axis = side % 2;
        const bool isAtEnd = side >= Top;
        PlotInterval const& across = range[std::size_t(1 - axis)];
        const TickedLine line(range, axis, isAtEnd ? across.max : across.min, isAtEnd);
        // The two sides at the end repeat no labels unasked.
        ExprObject const* const setting = ticksFor(allTicks, side);
        const bool withLabels = !isAtEnd || setting->isList() || setting == BuiltinSymbol(Symbol::All);
        const std::vector<ExprRef> ticks = line.ticks(setting, withLabels);

        std::vector<ExprRef> rest = {line.line()};
        if (ExprObject const* const label = labelFor(labels, side); label != BuiltinSymbol(Symbol::None))
            rest.push_back(line.textBeside(ExprRef(label), range[std::size_t(axis)].at(0.5),
                                           line.labelRoom(ticks, graphic.cstyle->font) + labelDistance,
                                           axis == 1 && turnsLabels));
        sides.push_back(StyledPieces(ticks, graphic.option(Graphic2DOption::DefaultFrameTicksStyle),
                                     graphic.option(Graphic2DOption::FrameTicksStyle), side));
        sides.push_back(StyledPieces(rest, graphic.option(Graphic2DOption::DefaultFrameStyle),
                                     graphic.option(Graphic2DOption::FrameStyle), side));
    }
    setContent(ListOfPieces(std::move(sides)), info);
}
