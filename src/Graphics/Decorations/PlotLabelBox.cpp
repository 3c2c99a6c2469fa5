#include "Graphics/Decorations/PlotLabelBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics2D/InsetBox.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <vector>

void PlotLabelBox::makeContent(GraphicRoot const& graphic, FormatPass& info)
{
    ExprObject const* const label = graphic.option(GraphicOption::PlotLabel).display();
    const double width = graphic.expectedPlot().x;
    if (shownLabel != label || room != width)
        lineWidth = 0;
    shownLabel = label;
    room = width;
    setContent(label == BuiltinSymbol(Symbol::None) ? nullptr : makeLabel(), info);
}

BoxSlot PlotLabelBox::makeLabel() const
{
    constexpr double larger = 1.2;
    auto const& [x, y, z] = graphic().shownRange();
    const ExprRef size =
        MakeRuleExpr(MakeSymbolExpr("FontSize"),
                     MakeFunctionExpr("Times", MakeRealExpr(larger), MakeSymbolExpr("Inherited")));
    std::vector<ExprRef> arguments = {shownLabel, MakeListExpr({x.at(0.5), y.max}),
                                      MakeFunctionExpr("ImageScaled", MakeListExpr({0.5, 0.}))};
    if (lineWidth > 0)
        arguments.push_back(
            MakeFunctionExpr("Offset", MakeListExpr(MakeRealExpr(lineWidth), ExprRef(Symbol::Automatic))));
    const ExprRef inset = MakeFunctionExpr(MakeSymbolExpr("InsetBox"), std::span<ExprRef const>(arguments));
    return StyledAsLabel(PieceFrom(MakeFunctionExpr("StyleBox", inset, size)), graphic());
}

void PlotLabelBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    GraphicDecoration::format(slot, style, offset, info);
    if (slot.get() != this || lineWidth > 0)
        return;
    double width = 0;
    ForEachInset(*child(), [&width](InsetBox const& label) {
        const FloatRect reach = label.reach();
        width = std::max(width, reach.right - reach.left);
    });
    if (width <= room)
        return;
    constexpr double besidePlot = 40; // about what ticks take there
    lineWidth = std::max(room - besidePlot, room / 2);
    setContent(makeLabel(), *info);
    recomputeMarks();
    GraphicDecoration::format(slot, style, offset, info);
}

void PlotLabelBox::placeLabels(PlotMargins& edges)
{
    constexpr double above = 4; // in points
    // It stays while a plot moves under it.
    if (!static_cast<GraphicRoot const&>(*parent).holdsRange())
        distance = edges[Top] + above;
    ForEachInset(*child(), [&](InsetBox& label) {
        label.moveBy({0, distance});
        edges[Top] = label.reach().top;
    });
}

OptionRule PlotLabelBox::optionFromContent() const
{
    ExprRef label = Symbol::None;
    ForEachInset(*const_cast<PlotLabelBox*>(this)->child(),
                 [&](InsetBox& inset) { label = ExpressionFromBox(*StripPassThroughBoxes(inset.child())); });
    return {CommandOrOption::GraphicsBoxOptionsPlotLabel, false, std::move(label)};
}
