#include "Graphics/Decorations/PlotLabelBox.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/StyledPieces.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"

void PlotLabelBox::makeContent(GraphEditRootBox const& root, FormatInfo& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    ExprObject const* const label = SettledOption(graphic.option(GraphicOption::PlotLabel));
    if (label == BuiltinSymbol(Symbol::None)) {
        setContent(nullptr, info);
        return;
    }
    // It stands above the label of the upright axis.
    constexpr double axisLabelDistance = 6, larger = 1.2;
    sNoteFont* const font = graphic.cstyle->font;
    const bool hasAxisLabel =
        graphic.option(GraphicOption::Axes).boolValues()[1] &&
        SettledOption(graphic.option(GraphicOption::AxesLabel)) != BuiltinSymbol(Symbol::None);
    const double distance = hasAxisLabel ? axisLabelDistance + FixCoordToPoints(GetNoteFontLineHeight(font)) /
                                                                   GetNoteFontMagnificationRatio(font)
                                         : 0;
    auto const& [x, y, z] = graphic.plotRange();
    const ExprRef size =
        MakeRuleExpr(MakeSymbolExpr("FontSize"),
                     MakeFunctionExpr("Times", MakeRealExpr(larger), MakeSymbolExpr("Inherited")));
    const ExprRef inset = MakeFunctionExpr(
        "InsetBox", MakeFunctionExpr("StyleBox", ExprRef(label), size),
        MakeFunctionExpr("Offset", MakeListExpr({0., distance}), MakeListExpr({x.at(0.5), y.max})),
        MakeFunctionExpr("ImageScaled", MakeListExpr({0.5, 0.})));
    setContent(StyledPieces({&inset, 1}, graphic.option(GraphicOption::DefaultLabelStyle),
                            graphic.option(GraphicOption::LabelStyle), 0),
               info);
}
