#include "Graphics/Decorations/AxesBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/GraphEditRootBox.h"

void AxesBox::makeContent(GraphEditRootBox const& graphic, FormatInfo& info)
{
    std::uint8_t const* const shown = graphic.option(GraphicOption::Axes).boolValues();
    auto const& [x, y, z] = graphic.plotRange();
    const FloatPoint origin = graphic.axesOrigin();
    const auto line = [](FloatPoint from, FloatPoint to) {
        return MakeFunctionExpr("LineBox",
                                MakeListExpr(MakeListExpr({from.x, from.y}), MakeListExpr({to.x, to.y})));
    };
    std::vector<ExprRef> lines;
    if (shown[0])
        lines.push_back(line({x.min, origin.y}, {x.max, origin.y}));
    if (shown[1])
        lines.push_back(line({origin.x, y.min}, {origin.x, y.max}));
    setContent(lines.empty() ? nullptr
                             : BoxFromBoxExpr(MakeListExpr(std::span<ExprRef const>(lines)).get(),
                                              BoxContext::Graphics2D),
               info);
}

sCellStyle* AxesBox::childStyle(sCellStyle* style, int, FormatInfo* info) const
{
    auto const& graphic = static_cast<GraphEditRootBox const&>(*parent);
    return graphic.styleWith(style, GraphicOption::DefaultAxesStyle, GraphicOption::AxesStyle, *info);
}
