// Plots of functions and lists, as graphics.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/LogarithmicAxes.h"
#include "QuorKernel/PlotOptions.h"
#include "QuorKernel/PlottedCurve.h"
#include "QuorKernel/PlottedData.h"
#include "QuorKernel/PlottedSurface.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>
#include <ranges>
#include <span>
#include <string>
#include <vector>

namespace {

constexpr int SamplesOfCurve = 400, SamplesOfSurface = 25;
constexpr int MostOfCurve = 100'000, MostOfSurface = 300;
constexpr int MostWithEdges = 50; // more would leave nothing to be seen between them

// What options say of a plot that its call leaves open.
constexpr std::string_view OptionsOfPlots = "{AspectRatio -> 0.618, Axes -> True}";
constexpr Scales LogarithmicHeights = {Scale::Linear, Scale::Logarithmic};
constexpr Scales LogarithmicPlaces = {Scale::Logarithmic, Scale::Linear};
constexpr Scales LogarithmicBoth = {Scale::Logarithmic, Scale::Logarithmic};
constexpr std::string_view OptionsOfSurfaces = "{Axes -> True, BoxRatios -> {1, 1, 0.4}}";

bool readRange(ExprObject const* list, PlottedRange& range, Scale scale = Scale::Linear)
{
    ExprRef variable = list->isListOf(3) ? VariableNamed(list->part(1)) : nullptr;
    if (!variable)
        return false;
    const ExprRef from = Evaluate(MakeFunctionExpr("N", list->part(2)).get());
    const ExprRef to = Evaluate(MakeFunctionExpr("N", list->part(3)).get());
    if (!from->fitsMachineNumber() || !to->fitsMachineNumber())
        return false;
    range = {std::move(variable), PlaceOf(std::min(from->realValue(), to->realValue()), scale),
             PlaceOf(std::max(from->realValue(), to->realValue()), scale), scale};
    return range.from < range.to;
}

// Says what a value would need to be a number. Dynamic contents stay empty until it is one.
bool refusesToPlot(char const* plot, ExprRef const& value)
{
    Kernel& kernel = Kernel::running();
    if (kernel.dynamics.current())
        return false;
    WaitForParametersIn(value.get()); // each call has its own plot
    const bool isComplex = value->containsSymbolNamed("I");
    std::optional<Remark> remark = isComplex ? std::nullopt : RemarkOn(value.get());
    if (!remark) {
        ExprObject const* const unset = FindUnsetSymbol(value.get());
        remark = Remark{"empty",
                        value->isCallOf(Symbol::Equal)
                            ? Told("An equation is plotted as a formula with a name: y = 5 - 2 x. "
                                   "That is what solve(2 x + y = 5, y) finds.")
                        : unset ? Told("There is nothing to plot: {1} has no value.", {NameAsTyped(unset)})
                        : value->fitsMachineNumber()
                            ? Told("A logarithmic axis shows positive numbers, and there are none.")
                        : value->isCallOf(Symbol::Function) || value->head()->hasHead("Derivative") // f'
                            ? Told("A function is written with its letter, as in f(t).")
                            : Told("There are no real values to plot.")};
    }
    kernel.report(plot, remark->tag, remark->text);
    return true;
}

// y and f(x), which reads as a product where nobody has defined f.
bool isNameOfCurve(ExprObject const* written, std::span<PlottedRange const> ranges)
{
    const auto isVariable = [ranges](ExprRef const& part) {
        return std::ranges::any_of(ranges, [&](PlottedRange const& range) { return range.variable == part; });
    };
    if (written->isAtom())
        return written->isSymbol() && !isVariable(written);
    std::vector<ExprRef> parts = ArgumentsOf(written);
    if (!written->isCallOf(Symbol::Times))
        parts.insert(parts.begin(), written->head());
    return parts[0]->isSymbol() && !IsFunctionName(parts[0]->text()) && !isVariable(parts[0]) &&
           std::ranges::all_of(parts | std::views::drop(1), isVariable);
}

// In y = x^2 the name is one for people, and gets no value. Other equations stay as they are.
std::vector<ExprRef> functionsIn(ExprObject const* plotted, std::span<PlottedRange const> ranges)
{
    if (plotted->hasHead("Algebra`Answer"))
        return functionsIn(plotted->part(1), ranges);
    std::vector<ExprRef> functions = ItemsOf(plotted);
    for (ExprRef& function : functions)
        if (function->isCallOf(Symbol::Set, 2) || function->isCallOf(Symbol::Equal, 2))
            function = isNameOfCurve(function->part(1), ranges)
                           ? ExprRef(function->part(2))
                           : MakeFunctionExpr(Symbol::Equal, function->part(1), function->part(2));
    return functions;
}

bool refusesEquation(char const* plot, std::vector<ExprRef> const& functions)
{
    const auto equation = std::ranges::find_if(
        functions, [](ExprRef const& function) { return function->isCallOf(Symbol::Equal); });
    return equation != functions.end() && refusesToPlot(plot, *equation);
}

ExprRef asOne(std::vector<ExprRef> const& parts)
{
    return parts.size() == 1 ? parts[0] : MakeListExpr(std::span(parts));
}

bool isEmpty(std::vector<PlottedCurve> const& curves)
{
    return std::ranges::all_of(
        curves, [](PlottedCurve const& curve) { return curve.heights().empty() && curve.firstValue(); });
}

// Whether there is nothing to be seen, or a part of it is missing that the algebra can tell.
bool isOpen(std::vector<PlottedCurve> const& curves)
{
    return isEmpty(curves) || std::ranges::any_of(curves, &PlottedCurve::awaitsAlgebra);
}
bool isOpen(PlottedSurface const& surface)
{
    return surface.isEmpty() || surface.awaitsAlgebra();
}

ExprRef firstValueOf(std::vector<PlottedCurve> const& curves)
{
    return curves.empty() ? nullptr : curves[0].firstValue();
}
ExprRef firstValueOf(PlottedSurface const& surface)
{
    return surface.firstValue();
}

// What gives no numbers as it stands is plotted as what it comes to: the formula that an equation tells, as
// dsolve finds them, then what the algebra makes of it, and what is real in that.
template <class Plot>
auto plotted(ExprRef& function, std::span<PlottedRange const> ranges, Plot const& plot)
{
    Kernel& kernel = Kernel::running();
    auto shown = plot(function.get());
    const auto plotAs = [&](bool isExact, auto const& comesTo) {
        const ExprRef former = function;
        {
            OpenSymbols open(kernel.values.open);
            for (PlottedRange const& range : ranges)
                open.add(range.variable.get());
            const Temporarily exact(kernel.keepsExact, isExact);
            function = comesTo(former);
        }
        if (function != former)
            shown = plot(function.get());
    };
    const auto formulaTold = [ranges](ExprRef const& value) {
        return asOne(functionsIn(value.get(), ranges));
    };
    const ExprRef first = firstValueOf(shown);
    if (first && first->isCallOf(Symbol::Equal))
        plotAs(false, [&](ExprRef const& given) { return formulaTold(Evaluate(given.get())); });
    if (isOpen(shown) && kernel.algebra.isFree())
        plotAs(true, [&](ExprRef const& given) {
            return formulaTold(WithExactValues(Evaluate(given.get()).get()));
        });
    if (isOpen(shown) && function->containsSymbolNamed("I") && kernel.algebra.isFree())
        plotAs(true, [](ExprRef const& given) { // e^(i t) + e^(-i t)
            return WithExactValues(MakeFunctionExpr("ComplexExpand", given).get());
        });
    return shown;
}

// What had to be worked out first stands in the legend as it is drawn. Where that gives no formula, as a root
// that is sought for each x, the algebra is asked at each place.
std::vector<PlottedCurve> curvesOf(ExprRef& function, PlottedRange const& range, Scale scale, int samples)
{
    Kernel& kernel = Kernel::running();
    const auto plot = [&](ExprObject const* formula) {
        return PlottedCurve::of(formula, range, scale, samples);
    };
    HeldReports reasons(kernel);
    try {
        function = WorkedOutFor(range.variable.get(), function.get());
        std::vector<PlottedCurve> curves = plotted(function, {&range, 1}, plot);
        reasons.tell();
        return curves;
    } catch (NoValueSignal) {
        const Temporarily exact(kernel.keepsExact, kernel.algebra.isFree());
        try {
            const HeldReports silent(kernel);
            std::vector<PlottedCurve> curves = plot(function.get());
            if (!isEmpty(curves))
                return curves;
        } catch (NoValueSignal) {
        }
        reasons.tell();
        throw;
    }
}

// A table of functions has a curve for each of them.
std::vector<ExprRef> namesOf(ExprRef const& function, PlottedRange const& range, std::size_t curveCount)
{
    if (curveCount == 1)
        return {function};
    OpenSymbols open(Kernel::running().values.open);
    open.add(range.variable.get());
    std::vector<ExprRef> names = ArgumentsOf(Evaluate(function.get()).get());
    names.resize(curveCount);
    return names;
}

std::vector<double> heightsOf(std::vector<PlottedCurve> const& curves)
{
    std::vector<double> heights;
    for (PlottedCurve const& curve : curves)
        std::ranges::copy(curve.heights(), std::back_inserter(heights));
    return heights;
}

// What most of them lie in.
Extent usualExtentOf(std::vector<double> heights)
{
    constexpr double most = 0.9;
    if (heights.empty())
        return {};
    std::ranges::sort(heights);
    const auto count = double(heights.size() - 1);
    return {heights[std::size_t(count * (1 - most) / 2)], heights[std::size_t(count * (1 + most) / 2)]};
}

// What lies near to it belongs to it: a pole cuts off its own side alone.
Extent withNearEnds(Extent const& usual, Extent const& all)
{
    return {usual.low - all.low <= usual.length() ? all.low : usual.low,
            all.high - usual.high <= usual.length() ? all.high : usual.high};
}

// Whether poles would leave nothing to be seen of the rest.
bool hidesRest(std::vector<PlottedCurve> const& curves, Extent const& usual, Extent const& all)
{
    constexpr double steep = 10;
    return all.length() > steep * usual.length() && usual.length() > 0 &&
           std::ranges::any_of(curves, &PlottedCurve::hasPole);
}

template <Scales scales = {}>
ExprRef plot(ExprObject const* call, EvaluationData&)
{
    char const* const plot = call->head()->text();
    PlottedRange range;
    if (call->length() < 2 || !readRange(call->part(2), range, scales.x)) {
        if (std::isnan(range.from))
            Kernel::running().report(plot, "range", Told("A logarithmic axis begins above 0."));
        return nullptr;
    }
    PlotOptions options(plot, call, 3, scales);
    const int samples = options.points(SamplesOfCurve, MostOfCurve);
    std::vector<ExprRef> functions = functionsIn(call->part(1), {&range, 1});
    if (refusesEquation(plot, functions))
        return nullptr;
    std::vector<PlottedCurve> curves;
    std::vector<ExprRef> names, missing;
    for (ExprRef& function : functions) {
        std::vector<PlottedCurve> own = curvesOf(function, range, scales.y, samples);
        for (PlottedCurve const& curve : own)
            if (curve.firstValue() && curve.heights().empty() &&
                (isEmpty(own) || !curve.firstValue()->containsSymbolNamed("I"))) // as some solutions are
                missing.push_back(curve.firstValue());
        std::ranges::move(namesOf(function, range, own.size()), std::back_inserter(names));
        std::ranges::move(own, std::back_inserter(curves));
    }
    const std::vector<double> heights = heightsOf(curves);
    if (!missing.empty() && refusesToPlot(plot, missing[0]) && heights.empty())
        return nullptr;

    const Extent usual = usualExtentOf(heights), all = ExtentOf(heights);
    std::vector<ExprRef> contents = {MakeFunctionExpr(Symbol::AbsoluteThickness, MakeRealExpr(1.5))};
    for (std::size_t i = 0; i < curves.size(); ++i) {
        curves[i].refine(usual, all, !options.hasPoints());
        std::vector<ExprRef> drawn = options.styleOf(i, curves.size());
        std::ranges::move(curves[i].lines(), std::back_inserter(drawn));
        contents.push_back(MakeListExpr(std::span(drawn)));
    }
    options.addLegend(std::vector(curves.size(), LegendMark::Line), names, {range.variable});
    const Extent reached = ExtentOf(heightsOf(curves));
    if (hidesRest(curves, usual, all))
        options.showHeights(withNearEnds(usual, reached));
    options.showAxes({range.from, range.to}, reached.withRoom());
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), OptionsOfPlots);
}

ExprRef plotSurface(ExprObject const* call, EvaluationData&)
{
    PlottedRange x, y;
    if (call->length() < 3 || !readRange(call->part(2), x) || !readRange(call->part(3), y))
        return nullptr;
    PlotOptions options("Plot3D", call, 4);
    const int count = options.points(SamplesOfSurface, MostOfSurface);
    std::vector<ExprRef> functions = functionsIn(call->part(1), std::array{x, y});
    if (refusesEquation("Plot3D", functions))
        return nullptr;
    std::vector<ExprRef> surfaces;
    for (std::size_t i = 0; i < functions.size(); ++i) {
        std::vector<ExprRef> styled;
        if (count > MostWithEdges)
            styled.push_back(MakeFunctionExpr("EdgeForm", MakeSymbolExpr("None")));
        std::ranges::move(functions.size() > 1 ? options.styleOf(i, functions.size())
                                               : options.givenStyleOf(i, functions.size()),
                          std::back_inserter(styled));
        const PlottedSurface surface =
            plotted(functions[i], std::array{x, y},
                    [&](ExprObject const* formula) { return PlottedSurface(formula, x, y, count); });
        if (surface.isEmpty() && refusesToPlot("Plot3D", surface.firstValue()))
            return nullptr;
        styled.push_back(surface.graphics());
        surfaces.push_back(asOne(styled));
    }
    options.addLegend(std::vector(functions.size(), LegendMark::Area), functions, {x.variable, y.variable});
    return options.makeGraphics("Graphics3D", asOne(surfaces), OptionsOfSurfaces);
}

// A bar that reaches down to 0 has no end on a logarithmic axis: a decade of it shows.
Extent reachOf(MeasuredValue const& measured, Scale scale)
{
    const double low = PlaceOf(measured.value - measured.error, scale);
    return {std::isnan(low) ? PlaceOf(measured.value, scale) - 1 : low,
            PlaceOf(measured.value + measured.error, scale)};
}

// Lines as long as the errors, with ends of the same length everywhere, where they have any.
void addErrorBar(std::vector<ExprRef>& drawn, MeasuredPoint const& point, Scales const& scales)
{
    constexpr double halfEnd = 3;
    const auto add = [&](MeasuredValue const& measured, Scale scale, auto const& at, ExprRef const& before,
                         ExprRef const& behind) {
        const Extent reach = reachOf(measured, scale);
        drawn.push_back(MakeFunctionExpr("Line", MakeListExpr(at(reach.low), at(reach.high))));
        for (const double end : {measured.value - measured.error, measured.value + measured.error})
            if (const double place = PlaceOf(end, scale); !std::isnan(place))
                drawn.push_back(
                    MakeFunctionExpr("Line", MakeListExpr(MakeFunctionExpr("Offset", before, at(place)),
                                                          MakeFunctionExpr("Offset", behind, at(place)))));
    };
    const double x = PlaceOf(point.x.value, scales.x), y = PlaceOf(point.y.value, scales.y);
    if (point.y.error > 0)
        add(
            point.y, scales.y,
            [x](double height) {
                return MakeListExpr({x, height});
            },
            MakeListExpr({-halfEnd, 0.}), MakeListExpr({halfEnd, 0.}));
    if (point.x.error > 0)
        add(
            point.x, scales.x,
            [y](double place) {
                return MakeListExpr({place, y});
            },
            MakeListExpr({0., -halfEnd}), MakeListExpr({0., halfEnd}));
}

template <bool isJoined, Scales scales = {}>
ExprRef drawList(ExprObject const* call)
{
    char const* const plot = call->head()->text();
    const ExprRef data = Evaluate(MakeFunctionExpr("N", call->part(1)).get());
    const std::vector<ExprRef> series = SeriesIn(data.get());
    PlotOptions options(plot, call, 2, scales);
    std::vector<ExprRef> contents = {MakeFunctionExpr("AbsolutePointSize", MakeRealExpr(5)),
                                     MakeFunctionExpr(Symbol::AbsoluteThickness, MakeRealExpr(1.5))};
    std::vector<double> places, heights;
    std::vector<LegendMark> marks;
    std::vector<ExprRef> names;
    for (std::size_t i = 0; i < series.size(); ++i) {
        const std::vector<ExprRef> above = NamesAbove(series[i].get());
        names.push_back(above.empty() ? nullptr : above.back());
        marks.push_back(options.isJoined(i, isJoined) ? LegendMark::Line : LegendMark::Point);
        const std::optional<std::vector<MeasuredPoint>> measured = PointsIn(series[i].get());
        if (!measured) {
            ReportText(plot, series[i].get());
            return nullptr;
        }
        std::vector<double> points; // x and y of each
        std::vector<ExprRef> drawn = options.styleOf(i, series.size());
        for (MeasuredPoint const& point : *measured) {
            const double x = PlaceOf(point.x.value, scales.x), y = PlaceOf(point.y.value, scales.y);
            if (std::isnan(x) || std::isnan(y))
                continue;
            points.insert(points.end(), {x, y});
            const Extent width = reachOf(point.x, scales.x), height = reachOf(point.y, scales.y);
            places.insert(places.end(), {width.low, width.high});
            heights.insert(heights.end(), {height.low, height.high});
            addErrorBar(drawn, point, scales);
        }
        const int dimensions[] = {int(points.size() / 2), 2};
        drawn.push_back(
            MakeFunctionExpr(marks[i] == LegendMark::Line ? "Line" : "Point",
                             points.empty() ? MakeListExpr() : MakePackedArrayExpr(dimensions, points)));
        contents.push_back(MakeListExpr(std::span(drawn)));
    }
    options.addLegend(marks, names);
    options.showAxes(ExtentOf(places).withRoom(), ExtentOf(heights).withRoom());
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), OptionsOfPlots);
}

// The rows of a chart, whose values stand below each other: one value is a row, too. The names above them are
// none. Empty where there is something else among them.
std::vector<std::vector<ExprRef>> readRows(char const* chart, ExprObject const* call)
{
    const ExprRef data = Evaluate(MakeFunctionExpr("N", call->part(1)).get());
    std::vector<std::vector<ExprRef>> rows;
    for (ExprRef const& row : ArgumentsOf(data.get()) | std::views::drop(HeadingCount(data.get()))) {
        rows.push_back(ItemsOf(row.get()));
        if (std::ranges::all_of(
                rows.back(), [](ExprRef const& value) { return IsGap(value) || value->fitsMachineNumber(); }))
            continue;
        ReportText(chart, row->isList() ? data.get() : MakeListExpr(data).get());
        return {};
    }
    return rows;
}

// A row has its bars side by side, each in the colour of its column.
ExprRef drawBars(ExprObject const* call)
{
    constexpr double widthOfRow = 0.8;
    const std::vector<std::vector<ExprRef>> rows = readRows("BarChart", call);
    std::size_t columns = 0;
    for (std::vector<ExprRef> const& row : rows)
        columns = std::max(columns, row.size());
    if (columns == 0)
        return nullptr;
    PlotOptions options("BarChart", call, 2);
    options.leaveOutHeadings(call->part(1), false);
    const double width = widthOfRow / double(columns);
    std::vector<double> heights = {0};
    std::vector<ExprRef> contents;
    for (std::size_t column = 0; column < columns; ++column) {
        std::vector<ExprRef> drawn = options.styleOf(column, columns);
        for (std::size_t i = 0; i < rows.size(); ++i) {
            if (column >= rows[i].size() || IsGap(rows[i][column]))
                continue;
            heights.push_back(rows[i][column]->realValue());
            const double left = double(i + 1) - widthOfRow / 2 + width * double(column);
            std::vector<ExprRef> bar =
                columns == 1 ? options.givenStyleOf(i, rows.size()) : std::vector<ExprRef>();
            bar.push_back(MakeFunctionExpr("Rectangle", MakeListExpr({left, 0.0}),
                                           MakeListExpr({left + width, heights.back()})));
            drawn.push_back(asOne(bar));
        }
        contents.push_back(MakeListExpr(std::span(drawn)));
    }
    options.addLegend(std::vector(columns, LegendMark::Area), NamesAbove(call->part(1)));
    options.labelPlaces(rows.size());
    options.showAxes({0, double(rows.size())}, ExtentOf(heights));
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), OptionsOfPlots);
}

// Where classes begin and how wide they are: {1} has the width, {0, 10, 1} the range too, and a number says
// how many there are. Without any there are about as many as the root of the number of values.
struct Classes
{
    double from = 0, width = 1;
    std::size_t count = 0;
};
Classes classesFor(std::vector<double> const& values, ExprObject const* wanted)
{
    constexpr double most = 10'000;
    Extent extent = ExtentOf(values);
    const ExprRef given = wanted ? Evaluate(MakeFunctionExpr("N", wanted).get()) : nullptr;
    double width = 0;
    if (given && given->isVector(3)) {
        extent = {given->partReal(1), given->partReal(2)};
        width = given->partReal(3);
    } else if (given && given->isVector(1)) {
        width = given->partReal(1);
    }
    if (given && given->isNumber() && given->realValue() >= 1 && extent.length() > 0) {
        const double count = std::floor(std::min(given->realValue(), most));
        return {extent.low, extent.length() / count, std::size_t(count)};
    }
    if (!(width > 0))
        width = extent.length() > 0 ? RoundStep(extent.length() / std::sqrt(double(values.size()))) : 1;
    const double from = given && given->isVector(3) ? extent.low : width * std::floor(extent.low / width);
    const double count =
        std::floor((extent.high - from) / width * (1 + 1e-12)) + !(given && given->isVector(3));
    return {from, width, std::size_t(std::clamp(count, 1., most))};
}

// How many values lie in each class: from its lower end to below the next one. The last one holds its end,
// too.
ExprRef drawHistogram(ExprObject const* call)
{
    std::vector<double> values;
    for (std::vector<ExprRef> const& row : readRows("Histogram", call)) {
        if (row.size() > 1) { // times and lengths are not to be counted together
            Kernel::running().report("Histogram", "list",
                                     Told("A list has braces: {1}[{1, 2, 6}].", {"Histogram"}));
            return nullptr;
        }
        for (ExprRef const& value : row)
            if (!IsGap(value))
                values.push_back(value->realValue());
    }
    if (values.empty())
        return nullptr;
    const bool hasClasses = call->length() > 1 && !call->part(2)->isRule() && !call->part(2)->isString();
    const Classes classes = classesFor(values, hasClasses ? call->part(2) : nullptr);
    std::vector<double> heights(classes.count);
    for (const double value : values)
        if (const double place = (value - classes.from) / classes.width * (1 + 1e-12);
            place >= 0 && place <= double(heights.size()) * (1 + 1e-9))
            ++heights[std::min(std::size_t(place), heights.size() - 1)];
    PlotOptions options("Histogram", call, hasClasses ? 3 : 2);
    std::vector<ExprRef> drawn = options.styleOf(0, 1);
    drawn.push_back(MakeFunctionExpr("EdgeForm", MakeFunctionExpr("GrayLevel", MakeIntegerExpr(1))));
    const auto edge = [&](std::size_t i) { return classes.from + double(i) * classes.width; };
    for (std::size_t i = 0; i < heights.size(); ++i)
        if (heights[i] > 0)
            drawn.push_back(MakeFunctionExpr("Rectangle", MakeListExpr({edge(i), 0.}),
                                             MakeListExpr({edge(i + 1), heights[i]})));
    options.addLegend({LegendMark::Area}, NamesAbove(call->part(1)));
    options.showAxes(MakeListExpr({edge(0), 0.}).get()); // beside the bars, which would hide its numbers
    return options.makeGraphics("Graphics", MakeListExpr(std::span(drawn)), OptionsOfPlots);
}

ExprRef onCircle(double radius, double angle)
{
    return MakeListExpr({radius * std::cos(angle), radius * std::sin(angle)});
}

// Clockwise from the top.
ExprRef drawSectors(ExprObject const* call)
{
    constexpr double top = std::numbers::pi / 2, placeOfLabels = 1.1;
    std::vector<double> values;
    for (std::vector<ExprRef> const& row : readRows("PieChart", call))
        for (ExprRef const& value : row)
            values.push_back(IsGap(value) ? 0 : value->realValue());
    const double sum = std::accumulate(values.begin(), values.end(), 0.0);
    if (values.empty() || std::ranges::min(values) < 0 || !(sum > 0))
        return nullptr;
    PlotOptions options("PieChart", call, 2);
    options.leaveOutHeadings(call->part(1), true);
    const ExprRef white = MakeFunctionExpr("GrayLevel", MakeIntegerExpr(1));
    std::vector<ExprRef> contents = {MakeFunctionExpr("EdgeForm", white)}, labels;
    double reached = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const double begin = top - 2 * std::numbers::pi * reached / sum;
        reached += values[i];
        const double end = top - 2 * std::numbers::pi * reached / sum, middle = (begin + end) / 2;
        std::vector<ExprRef> drawn = options.styleOf(i, values.size());
        drawn.push_back(
            MakeFunctionExpr("Disk", MakeListExpr({0, 0}), MakeIntegerExpr(1), MakeListExpr({end, begin})));
        contents.push_back(MakeListExpr(std::span(drawn)));
        if (ExprObject const* const label = options.labelOf(i))
            labels.push_back(MakeFunctionExpr("Text", ExprRef(label), onCircle(placeOfLabels, middle),
                                              onCircle(-1, middle)));
    }
    std::ranges::move(labels, std::back_inserter(contents));
    options.addLegend(std::vector(values.size(), LegendMark::Area));
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), "{}");
}

// What can't be drawn stays as it is.
template <ExprRef (*draw)(ExprObject const*)>
ExprRef plotData(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    ExprRef evaluated = ExprReplacePart(call, 1, ValueToDraw(call->part(1)));
    const ExprRef drawn = evaluated->part(1)->isList() ? draw(evaluated.get()) : nullptr;
    return drawn ? drawn : evaluated;
}

bool isOrigin(ExprObject const* option)
{
    const auto isPlace = [](ExprRef const& part) { return part->isNumber() || part == Symbol::Automatic; };
    return NameOfOption(option) == "AxesOrigin" && option->part(2)->isListOf(2) &&
           std::ranges::all_of(ArgumentsOf(option->part(2)), isPlace);
}

// Where the axes cross that several graphics share: nothing lies on both sides but at 0. Those that leave it
// open have no say.
ExprRef sharedOrigin(std::vector<ExprRef> const& graphics)
{
    ExprRef shared[] = {Symbol::Automatic, Symbol::Automatic};
    for (ExprRef const& each : graphics)
        for (ExprRef const& option : ArgumentsOf(each.get())) {
            if (!isOrigin(option.get()))
                continue;
            const std::vector<ExprRef> origin = ArgumentsOf(option->part(2));
            for (std::size_t axis = 0; axis < origin.size(); ++axis) {
                ExprRef const& own = origin[axis];
                ExprRef& place = shared[axis];
                if (!own->isNumber())
                    continue;
                if (place->isNumber() && (own->realValue() < 0) != (place->realValue() < 0))
                    place = MakeRealExpr(0);
                else if (!place->isNumber() || own->realValue() < place->realValue())
                    place = own;
            }
        }
    return MakeListExpr(std::span(shared));
}

// A place on a logarithmic axis is another one beside it. Drawings have no axes of their own.
bool haveSameAxes(std::vector<ExprRef> const& graphics)
{
    std::vector<ExprRef> scales;
    for (ExprRef const& each : graphics)
        if (std::ranges::any_of(ArgumentsOf(each.get()), isOrigin, &ExprRef::get))
            scales.push_back(NamedScalesOf(each.get()));
    return std::ranges::adjacent_find(scales, std::not_equal_to()) == scales.end();
}

// Several graphics in one, with the options of the call and then of the first. They may stand in a list.
ExprRef show(ExprObject const* call, EvaluationData& data)
{
    if (call->length() > 0 && call->part(1)->isList()) {
        std::vector<ExprRef> arguments = ArgumentsOf(call->part(1));
        std::ranges::copy(ArgumentsOf(call) | std::views::drop(1), std::back_inserter(arguments));
        return show(MakeFunctionExpr(call->head(), std::span(arguments)).get(), data);
    }
    std::vector<ExprRef> contents, given, graphics;
    for (ExprRef const& argument : ArgumentsOf(call)) {
        if (argument->isRule()) {
            given.push_back(argument);
            continue;
        }
        if (argument->length() == 0 || argument->head() != call->part(1)->head() ||
            !IsGraphics(argument.get()))
            return nullptr;
        contents.push_back(argument->part(1));
        graphics.push_back(argument);
    }
    if (contents.empty())
        return nullptr;
    if (!haveSameAxes(graphics)) {
        Kernel::running().report(
            "Show", "axes",
            Told("Plots in one picture need the same axes, as LogLogPlot and ListLogLogPlot have."));
        throw NoValueSignal();
    }
    ExprObject const* const first = graphics.front().get();
    PlotOptions options("Show", MakeFunctionExpr(call->head(), std::span(given)).get(), 1, ScalesOf(first));
    if (ExprRef legend = SharedLegend(graphics))
        options.set("PlotLegends", std::move(legend));
    bool hasAxes = false;
    for (ExprRef const& option : ArgumentsOf(first))
        if (isOrigin(option.get()))
            hasAxes = true;
        else if (const std::string_view name = NameOfOption(option.get()); !name.empty())
            options.set(name, option->part(2));
    if (hasAxes)
        options.showAxes(sharedOrigin(graphics).get());
    return options.makeGraphics(first->head()->text(), MakeListExpr(std::span(contents)), "{}");
}

constexpr FunctionRow rows[] = {
    {"Plot", plot<>, true},
    {"LogPlot", plot<LogarithmicHeights>, true},
    {"LogLinearPlot", plot<LogarithmicPlaces>, true},
    {"LogLogPlot", plot<LogarithmicBoth>, true},
    {"Plot3D", plotSurface, true},
    {"ListPlot", plotData<drawList<false>>, true},
    {"ListLinePlot", plotData<drawList<true>>, true},
    {"ListLogPlot", plotData<drawList<false, LogarithmicHeights>>, true},
    {"ListLogLinearPlot", plotData<drawList<false, LogarithmicPlaces>>, true},
    {"ListLogLogPlot", plotData<drawList<false, LogarithmicBoth>>, true},
    {"Histogram", plotData<drawHistogram>, true},
    {"BarChart", plotData<drawBars>, true},
    {"PieChart", plotData<drawSectors>, true},
    {"Show", show},
};

}

void RegisterPlotFunctions()
{
    RegisterFunctions(rows, Numbers::Decimal);
}
