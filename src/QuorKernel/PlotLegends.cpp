#include "QuorKernel/PlotLegends.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/PlotOptions.h"

#include <algorithm>

namespace {

constexpr std::string_view Legend = "PlotLegends", Label = "PlotLabel";

char const* drawingOf(LegendMark mark)
{
    switch (mark) {
    case LegendMark::Line:
        return "{AbsoluteThickness[1.5], Line[{{0, 0}, {1, 0}}]}";
    case LegendMark::Point:
        return "{AbsolutePointSize[5], Point[{0.5, 0}]}";
    default:
        return "Rectangle[{0.2, -1}, {0.8, 1}]";
    }
}

ExprRef optionOf(ExprObject const* graphics, std::string_view name)
{
    for (int i = 2; i <= graphics->length(); ++i)
        if (NameOfOption(graphics->part(i)) == name)
            return graphics->part(i)->part(2);
    return nullptr;
}

}

ExprRef MakeLegendEntry(LegendMark mark, std::vector<ExprRef> style, ExprRef name)
{
    style.push_back(ParseStringToExpr(drawingOf(mark)));
    return MakeListExpr(MakeFunctionExpr("Graphics", MakeListExpr(std::span(style)),
                                         ParseStringToExpr("PlotRange -> {{0, 1}, {-1, 1}}"),
                                         ParseStringToExpr("ImageSize -> {20, 8}"),
                                         ParseStringToExpr("AspectRatio -> Full")),
                        std::move(name));
}

ExprRef SharedLegend(std::span<ExprRef const> graphics)
{
    std::vector<ExprRef> entries;
    for (ExprRef const& each : graphics)
        if (const ExprRef own = optionOf(each.get(), Legend); own && own->isList())
            std::ranges::move(ArgumentsOf(own.get()), std::back_inserter(entries));
    return entries.empty() ? nullptr : MakeListExpr(std::span(entries));
}

ExprRef WithLegendInLabel(ExprObject const* graphics)
{
    constexpr std::size_t most = 3; // beside each other
    const ExprRef legend = optionOf(graphics, Legend);
    if (!legend)
        return graphics;
    std::vector<ExprRef> rows, row;
    for (ExprRef const& entry : ArgumentsOf(legend.get())) {
        std::ranges::move(ArgumentsOf(entry.get()), std::back_inserter(row));
        if (row.size() == 2 * most) {
            rows.push_back(MakeListExpr(std::span(row)));
            row.clear();
        }
    }
    if (!row.empty())
        rows.push_back(MakeListExpr(std::span(row)));
    ExprRef label = MakeFunctionExpr("Grid", MakeListExpr(std::span(rows)));
    if (const ExprRef title = optionOf(graphics, Label); title && title != Symbol::None)
        label = MakeFunctionExpr("Grid", MakeListExpr(MakeListExpr(title), MakeListExpr(label)));
    std::vector<ExprRef> arguments = ArgumentsOf(graphics);
    std::erase_if(arguments, [](ExprRef const& argument) {
        const std::string_view name = NameOfOption(argument.get());
        return name == Legend || name == Label;
    });
    arguments.push_back(MakeRuleExpr(MakeSymbolExpr(Label), std::move(label)));
    return MakeFunctionExpr(graphics->head(), std::span(arguments));
}
