#include "Graphics/Decorations/PlotLabelBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/GraphEditRootBox.h"
#include "Graphics2D/InsetBox.h"
#include "Options/CommandNumbers.h"

void PlotLabelBox::makeContent(GraphEditRootBox const& graphic, FormatInfo& info)
{
    ExprObject const* const label = graphic.option(GraphicOption::PlotLabel).display();
    if (label == BuiltinSymbol(Symbol::None))
        return setContent(nullptr, info);
    constexpr double larger = 1.2;
    auto const& [x, y, z] = graphic.shownRange();
    const ExprRef size =
        MakeRuleExpr(MakeSymbolExpr("FontSize"),
                     MakeFunctionExpr("Times", MakeRealExpr(larger), MakeSymbolExpr("Inherited")));
    const ExprRef inset = MakeFunctionExpr("InsetBox", ExprRef(label), MakeListExpr({x.at(0.5), y.max}),
                                           MakeFunctionExpr("ImageScaled", MakeListExpr({0.5, 0.})));
    setContent(StyledAsLabel(PieceFrom(MakeFunctionExpr("StyleBox", inset, size)), graphic), info);
}

void PlotLabelBox::placeLabels(PlotEdges& edges)
{
    constexpr double above = 4; // in points
    // It stays while a plot moves under it.
    if (!static_cast<GraphEditRootBox const&>(*parent).holdsRange())
        distance = edges[Top] + above;
    ForEachInset(*child(), [&](InsetBox& label) {
        label.moveBy({0, distance});
        edges[Top] = label.reach().top;
    });
}

NoteCommandData PlotLabelBox::optionFromContent() const
{
    ExprRef label = Symbol::None;
    ForEachInset(*const_cast<PlotLabelBox*>(this)->child(),
                 [&](InsetBox& inset) { label = ReadExprThroughLoopback(*StripAdminBoxes(inset.child())); });
    return {NMenuCommand::GraphicsBoxOptionsPlotLabel, false, std::move(label)};
}
