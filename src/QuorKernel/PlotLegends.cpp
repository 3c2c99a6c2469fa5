#include "QuorKernel/PlotLegends.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/PlotOptions.h"

#include <algorithm>

namespace {

constexpr std::string_view Legend = "PlotLegends", Label = "PlotLabel", Epilog = "Epilog";
constexpr char const* Placed = "Placed";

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

struct LegendOfPlot
{
    std::vector<ExprRef> entries;
    ExprRef place; // null above it
};
LegendOfPlot legendOf(ExprObject const* graphics)
{
    const ExprRef legend = OptionOf(graphics, Legend);
    if (legend && legend->isCallOf(Placed, 2))
        return {ArgumentsOf(legend->part(1)), legend->part(2)};
    return {legend && legend->isList() ? ArgumentsOf(legend.get()) : std::vector<ExprRef>(), nullptr};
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

ExprRef PlaceOfLegend(ExprObject const* place)
{
    constexpr struct
    {
        std::string_view name;
        double part;
    } sides[] = {{"Left", 0.05}, {"Bottom", 0.05}, {"Center", 0.5}, {"Right", 0.95}, {"Top", 0.95}};
    if (!place->isListOf(2))
        return nullptr;
    std::vector<ExprRef> parts = ArgumentsOf(place);
    for (ExprRef& part : parts)
        for (auto const& side : sides)
            if (part->isSymbol() && side.name == part->text())
                part = MakeRealExpr(side.part);
    ExprRef numbers = MakeListExpr(std::span(parts));
    return numbers->isVector(2) ? numbers : nullptr;
}

ExprRef MakeLegend(std::span<ExprRef> entries, ExprRef place)
{
    ExprRef legend = MakeListExpr(entries);
    return place ? MakeFunctionExpr(Placed, std::move(legend), std::move(place)) : legend;
}

ExprRef SharedLegend(std::span<ExprRef const> graphics)
{
    std::vector<ExprRef> entries;
    ExprRef place;
    for (ExprRef const& each : graphics) {
        const LegendOfPlot own = legendOf(each.get());
        std::ranges::copy(own.entries, std::back_inserter(entries));
        place = place ? place : own.place;
    }
    return entries.empty() ? nullptr : MakeLegend(entries, std::move(place));
}

ExprRef WithLegendDrawn(ExprObject const* graphics)
{
    constexpr std::size_t most = 3; // beside each other
    const LegendOfPlot legend = legendOf(graphics);
    if (legend.entries.empty())
        return graphics;
    const std::size_t columns = legend.place ? 1 : most;
    std::vector<ExprRef> rows, row;
    for (ExprRef const& entry : legend.entries) {
        std::ranges::move(ArgumentsOf(entry.get()), std::back_inserter(row));
        if (row.size() == 2 * columns) {
            rows.push_back(MakeListExpr(std::span(row)));
            row.clear();
        }
    }
    if (!row.empty())
        rows.push_back(MakeListExpr(std::span(row)));
    const ExprRef grid =
        MakeFunctionExpr("Grid", MakeListExpr(std::span(rows)), ParseStringToExpr("Alignment -> Left"));
    const std::string_view option = legend.place ? Epilog : Label;
    const ExprRef given = OptionOf(graphics, option);
    const bool isAlone = !given || given == Symbol::None;
    ExprRef drawn;
    if (legend.place) { // what lies there in the legend lies there in the plot
        const ExprRef inset = MakeFunctionExpr("Inset", grid, MakeFunctionExpr("Scaled", legend.place),
                                               MakeFunctionExpr("ImageScaled", legend.place));
        drawn = isAlone ? inset : MakeListExpr(given, inset);
    } else {
        drawn =
            isAlone ? grid : MakeFunctionExpr("Grid", MakeListExpr(MakeListExpr(given), MakeListExpr(grid)));
    }
    std::vector<ExprRef> arguments = ArgumentsOf(graphics);
    std::erase_if(arguments, [option](ExprRef const& argument) {
        const std::string_view name = NameOfOption(argument.get());
        return name == Legend || name == option;
    });
    arguments.push_back(MakeRuleExpr(MakeSymbolExpr(option), std::move(drawn)));
    return MakeFunctionExpr(graphics->head(), std::span(arguments));
}
