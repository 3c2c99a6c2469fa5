// Plots of functions and lists, as graphics.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

namespace {

using Data = FullFormEvaluationData;

constexpr int SamplesOfCurve = 400, SamplesOfSurface = 25;

// What options say of a plot that its call leaves open.
constexpr std::string_view OptionsOfPlots = "{AspectRatio -> 0.618, Axes -> True}";
constexpr std::string_view OptionsOfSurfaces = "{Axes -> True, BoxRatios -> {1, 1, 0.4}}";

ExprRef makeGraphics(char const* head, ExprRef contents, ExprObject const* call, int firstOption,
                     ExprRef const& usualOptions)
{
    std::vector<ExprRef> arguments = {std::move(contents)};
    for (int i = firstOption; i <= call->length(); ++i)
        arguments.push_back(Evaluate(call->part(i)));
    for (ExprRef& usual : ArgumentsOf(usualOptions.get()))
        if (std::ranges::none_of(arguments, [&](ExprRef const& given) {
                return given->isRule() && given->part(1) == usual->part(1);
            }))
            arguments.push_back(std::move(usual));
    return MakeFunctionExpr(MakeSymbolExpr(head), std::span(arguments));
}

ExprRef makeColor(std::size_t index)
{
    constexpr double GoldenPart = 0.618034; // neighbours differ as much as they can
    const double turns = 0.6 + double(index) * GoldenPart;
    return MakeFunctionExpr("Hue", MakeRealExpr(turns - int(turns)), MakeRealExpr(0.7), MakeRealExpr(0.7));
}

struct Range
{
    ExprRef variable;
    double from = 0, to = 0;

    double valueAt(int step, int count) const { return from + (to - from) * step / (count - 1); }
    // {x, from, to, step} with so many values.
    ExprRef iterator(int count) const
    {
        // A little further, so that rounding does not lose the last one.
        const double step = (to - from) / (count - 1);
        return MakeListExpr(variable, MakeRealExpr(from), MakeRealExpr(to + step / 4), MakeRealExpr(step));
    }
};

bool readRange(ExprObject const* list, Range& range)
{
    if (!list->isListOf(3) || !list->part(1)->isSymbol())
        return false;
    const ExprRef from = Evaluate(MakeFunctionExpr("N", list->part(2)).get());
    const ExprRef to = Evaluate(MakeFunctionExpr("N", list->part(3)).get());
    range = {list->part(1), from->realValue(), to->realValue()};
    return from->fitsMachineNumber() && to->fitsMachineNumber() && range.from < range.to;
}

// Lines through the points; where a value is no number they end.
void addLines(std::vector<ExprRef>& contents, std::vector<ExprRef> const& values,
              std::function<double(int)> const& place)
{
    std::vector<ExprRef> points;
    const auto endLine = [&] {
        if (points.size() > 1)
            contents.push_back(MakeFunctionExpr("Line", MakeListExpr(std::span(points))));
        points.clear();
    };
    for (int i = 0; i < int(values.size()); ++i) {
        if (values[std::size_t(i)]->fitsMachineNumber())
            points.push_back(MakeListExpr({place(i), values[std::size_t(i)]->realValue()}));
        else
            endLine();
    }
    endLine();
}

// Poles would leave nothing to be seen of the rest: then the range holds what most values have. Null without.
ExprRef rangeWithoutPoles(std::vector<double> heights)
{
    constexpr double most = 0.9, steep = 10;
    if (heights.size() < 2)
        return nullptr;
    std::ranges::sort(heights);
    const auto count = double(heights.size() - 1);
    const double low = heights[std::size_t(count * (1 - most) / 2)],
                 high = heights[std::size_t(count * (1 + most) / 2)];
    if (heights.back() - heights.front() <= steep * (high - low) || high == low)
        return nullptr;
    return MakeListExpr(Symbol::All, MakeListExpr({low, high}));
}

ExprRef plot(ExprObject const* call, Data&)
{
    Range range;
    if (call->length() < 2 || !readRange(call->part(2), range))
        return nullptr;
    const std::vector<ExprRef> functions =
        call->part(1)->isList() ? ArgumentsOf(call->part(1)) : std::vector<ExprRef>{call->part(1)};
    std::vector<ExprRef> contents = {MakeFunctionExpr(Symbol::AbsoluteThickness, MakeRealExpr(1.5))};
    std::vector<double> heights;
    for (std::size_t i = 0; i < functions.size(); ++i) {
        const ExprRef value = MakeFunctionExpr("N", functions[i]);
        const ExprRef values =
            Evaluate(MakeFunctionExpr("Table", value, range.iterator(SamplesOfCurve)).get());
        for (ExprRef const& height : ArgumentsOf(values.get()))
            if (height->fitsMachineNumber())
                heights.push_back(height->realValue());
        contents.push_back(makeColor(i));
        addLines(contents, ArgumentsOf(values.get()),
                 [&](int step) { return range.valueAt(step, SamplesOfCurve); });
    }
    ExprRef options = ParseStringToExpr(OptionsOfPlots);
    if (ExprRef heightRange = rangeWithoutPoles(std::move(heights))) {
        ExprAppendInPlace(options, MakeRuleExpr(MakeSymbolExpr("PlotRange"), std::move(heightRange)));
        ExprAppendInPlace(options, MakeRuleExpr(MakeSymbolExpr("PlotRangeClipping"), Symbol::True));
    }
    return makeGraphics("Graphics", MakeListExpr(std::span(contents)), call, 3, options);
}

ExprRef plotSurface(ExprObject const* call, Data&)
{
    constexpr int count = SamplesOfSurface;
    Range x, y;
    if (call->length() < 3 || !readRange(call->part(2), x) || !readRange(call->part(3), y))
        return nullptr;
    const ExprRef value = MakeFunctionExpr("N", call->part(1));
    const ExprRef rows =
        Evaluate(MakeFunctionExpr("Table", value, x.iterator(count), y.iterator(count)).get());
    std::vector<ExprRef> points, faces;
    const auto hasValue = [&](int i, int j) { return rows->part(i + 1, j + 1)->fitsMachineNumber(); };
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < count; ++j) {
            const double height = hasValue(i, j) ? rows->partReal(i + 1, j + 1) : 0;
            points.push_back(MakeListExpr({x.valueAt(i, count), y.valueAt(j, count), height}));
            const int corner = i * count + j + 1;
            if (i > 0 && j > 0 && hasValue(i, j) && hasValue(i - 1, j) && hasValue(i, j - 1) &&
                hasValue(i - 1, j - 1))
                faces.push_back(MakeListExpr({corner - count - 1, corner - 1, corner, corner - count}));
        }
    const ExprRef surface = MakeFunctionExpr("GraphicsComplex", MakeListExpr(std::span(points)),
                                             MakeFunctionExpr("Polygon", MakeListExpr(std::span(faces))));
    return makeGraphics("Graphics3D", surface, call, 4, ParseStringToExpr(OptionsOfSurfaces));
}

// Heights, or points.
template <bool isJoined>
ExprRef plotList(ExprObject const* call, Data&)
{
    if (call->length() < 1 || !call->part(1)->isList())
        return nullptr;
    std::vector<ExprRef> points;
    for (ExprRef const& element : ArgumentsOf(Evaluate(MakeFunctionExpr("N", call->part(1)).get()).get())) {
        if (element->isVector(2))
            points.push_back(element);
        else if (element->fitsMachineNumber())
            points.push_back(MakeListExpr({double(points.size() + 1), element->realValue()}));
        else
            return nullptr;
    }
    const ExprRef drawn = MakeFunctionExpr(isJoined ? "Line" : "Point", MakeListExpr(std::span(points)));
    return makeGraphics("Graphics", MakeListExpr(makeColor(0), drawn), call, 2,
                        ParseStringToExpr(OptionsOfPlots));
}

// Several graphics in one, with the options of the call and then of the first.
ExprRef show(ExprObject const* call, Data&)
{
    std::vector<ExprRef> contents, options;
    for (ExprRef const& argument : ArgumentsOf(call)) {
        if (argument->isRule()) {
            options.push_back(argument);
            continue;
        }
        if (argument->length() == 0 || argument->head() != call->part(1)->head() ||
            !(argument->hasHead("Graphics") || argument->hasHead("Graphics3D")))
            return nullptr;
        contents.push_back(argument->part(1));
    }
    if (contents.empty())
        return nullptr;
    ExprObject const* const first = call->part(1);
    for (int i = 2; i <= first->length(); ++i)
        if (std::ranges::none_of(options, [&](ExprRef const& given) {
                return first->part(i)->isRule() && given->part(1) == first->part(i, 1);
            }))
            options.push_back(first->part(i));
    options.insert(options.begin(), MakeListExpr(std::span(contents)));
    return MakeFunctionExpr(first->head(), std::span(options));
}

constexpr FunctionRow rows[] = {
    {"Plot", plot, true},
    {"Plot3D", plotSurface, true},
    {"ListPlot", plotList<false>},
    {"ListLinePlot", plotList<true>},
    {"Show", show},
};

}

void RegisterPlotFunctions()
{
    RegisterFunctions(rows);
}
