// Plots of functions and lists, as graphics.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/PlotOptions.h"
#include "QuorKernel/PlottedCurve.h"
#include "QuorKernel/PlottedSurface.h"
#include "QuorKernel/Remarks.h"

#include <algorithm>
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
constexpr std::string_view OptionsOfSurfaces = "{Axes -> True, BoxRatios -> {1, 1, 0.4}}";

bool readRange(ExprObject const* list, PlottedRange& range)
{
    if (!list->isListOf(3) || !list->part(1)->isSymbol())
        return false;
    const ExprRef from = Evaluate(MakeFunctionExpr("N", list->part(2)).get());
    const ExprRef to = Evaluate(MakeFunctionExpr("N", list->part(3)).get());
    range = {list->part(1), std::min(from->realValue(), to->realValue()),
             std::max(from->realValue(), to->realValue())};
    return from->fitsMachineNumber() && to->fitsMachineNumber() && range.from < range.to;
}

// Says what a value would need to be a number. Dynamic contents stay empty until it is one.
bool refusesToPlot(char const* plot, ExprRef const& value)
{
    Kernel& kernel = Kernel::running();
    if (kernel.dynamics.current())
        return false;
    std::optional<Remark> remark = RemarkOn(value.get());
    if (!remark) {
        ExprObject const* const unset = FindUnsetSymbol(value.get());
        remark = Remark{"empty", unset ? "There is nothing to plot: " + WhyUnset(unset) + "."
                                       : "There are no real values to plot."};
    }
    kernel.report(plot, remark->tag, remark->text);
    return true;
}

std::vector<ExprRef> functionsIn(ExprObject const* functions)
{
    return functions->isList() ? ArgumentsOf(functions) : std::vector<ExprRef>{functions};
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

ExprRef plot(ExprObject const* call, EvaluationData&)
{
    PlottedRange range;
    if (call->length() < 2 || !readRange(call->part(2), range))
        return nullptr;
    PlotOptions options("Plot", call, 3);
    const int samples = options.points(SamplesOfCurve, MostOfCurve);
    std::vector<PlottedCurve> curves;
    for (ExprRef const& function : functionsIn(call->part(1)))
        std::ranges::move(PlottedCurve::of(function.get(), range, samples), std::back_inserter(curves));
    const std::vector<double> heights = heightsOf(curves);
    const auto missing = std::ranges::find_if(
        curves, [](PlottedCurve const& curve) { return curve.firstValue() && curve.heights().empty(); });
    if (missing != curves.end() && refusesToPlot("Plot", missing->firstValue()) && heights.empty())
        return nullptr;

    const Extent usual = usualExtentOf(heights), all = ExtentOf(heights);
    std::vector<ExprRef> contents = {MakeFunctionExpr(Symbol::AbsoluteThickness, MakeRealExpr(1.5))};
    for (std::size_t i = 0; i < curves.size(); ++i) {
        curves[i].refine(usual, all, !options.hasPoints());
        std::vector<ExprRef> drawn = options.styleOf(i, curves.size());
        std::ranges::move(curves[i].lines(), std::back_inserter(drawn));
        contents.push_back(MakeListExpr(std::span(drawn)));
    }
    const Extent reached = ExtentOf(heightsOf(curves));
    if (hidesRest(curves, usual, all))
        options.showHeights(withNearEnds(usual, reached));
    options.showAxes({range.from, range.to}, reached);
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), OptionsOfPlots);
}

ExprRef asOne(std::vector<ExprRef> const& parts)
{
    return parts.size() == 1 ? parts[0] : MakeListExpr(std::span(parts));
}

ExprRef plotSurface(ExprObject const* call, EvaluationData&)
{
    PlottedRange x, y;
    if (call->length() < 3 || !readRange(call->part(2), x) || !readRange(call->part(3), y))
        return nullptr;
    PlotOptions options("Plot3D", call, 4);
    const int count = options.points(SamplesOfSurface, MostOfSurface);
    const std::vector<ExprRef> functions = functionsIn(call->part(1));
    std::vector<ExprRef> surfaces;
    for (std::size_t i = 0; i < functions.size(); ++i) {
        std::vector<ExprRef> styled;
        if (count > MostWithEdges)
            styled.push_back(MakeFunctionExpr("EdgeForm", MakeSymbolExpr("None")));
        std::ranges::move(options.givenStyleOf(i, functions.size()), std::back_inserter(styled));
        const PlottedSurface surface(functions[i].get(), x, y, count);
        if (surface.isEmpty() && refusesToPlot("Plot3D", surface.firstValue()))
            return nullptr;
        styled.push_back(surface.graphics());
        surfaces.push_back(asOne(styled));
    }
    return options.makeGraphics("Graphics3D", asOne(surfaces), OptionsOfSurfaces);
}

// Heights, or points. False where something else stands among them.
bool readPoints(ExprObject const* data, std::vector<ExprRef>& points)
{
    int place = 0; // below the names, empty fields included
    for (ExprRef const& element : ArgumentsOf(data)) {
        if (place == 0 && IsHeading(element.get()) && !IsGap(element))
            continue;
        ++place;
        if (IsGap(element) || (element->isList() && std::ranges::any_of(ArgumentsOf(element.get()), IsGap)))
            continue;
        if (element->isVector(2))
            points.push_back(element);
        else if (element->fitsMachineNumber())
            points.push_back(MakeListExpr({double(place), element->realValue()}));
        else
            return false;
    }
    return true;
}

bool isText(ExprRef const& value)
{
    return value->isString() && !IsGap(value);
}

// {{1, 2}, {3, 4}} are two points; longer lists, and lists of points, are a series each. What has a name or a
// date among its numbers is a row of a spreadsheet.
bool isSeries(ExprObject const* element)
{
    return element->isList() && element->length() > 0 && !element->isVector(2) &&
           std::ranges::none_of(ArgumentsOf(element), isText);
}

// Below the names of several columns: the first has the places, and each other one is a series.
std::vector<ExprRef> seriesOfColumns(ExprObject const* table)
{
    std::vector<ExprRef> rows = ArgumentsOf(table), series;
    const int columns = rows.front()->length();
    for (int column = 2; column <= columns; ++column) {
        std::vector<ExprRef> points;
        for (std::size_t i = 1; i < rows.size(); ++i) {
            const std::vector<ExprRef> values = ArgumentsOf(rows[i].get());
            if (int(values.size()) != columns)
                return {ExprRef(table)};
            points.push_back(MakeListExpr(values[0], values[std::size_t(column) - 1]));
        }
        series.push_back(MakeListExpr(std::span(points)));
    }
    return series;
}

bool hasNamedColumns(ExprObject const* data)
{
    constexpr int fewest = 3; // two are points
    return data->length() > 1 && data->part(1)->isList() && data->part(1)->length() >= fewest &&
           IsHeading(data->part(1));
}

// Says which text stands where a number should.
void reportText(char const* plot, ExprObject const* data)
{
    for (ExprRef const& row : ArgumentsOf(data)) {
        const std::vector<ExprRef> values = ArgumentsOf(row.get());
        const auto text = std::ranges::find_if(values, isText);
        if (text == values.end() || IsHeading(row.get()) || Kernel::running().dynamics.current())
            continue;
        Kernel::running().report(plot, "text",
                                 std::string("Only numbers can be plotted, and \"") + (*text)->text() +
                                     "\" is a text.");
        return;
    }
}

template <bool isJoined>
ExprRef drawList(ExprObject const* call)
{
    const ExprRef data = Evaluate(MakeFunctionExpr("N", call->part(1)).get());
    std::vector<ExprRef> series = ArgumentsOf(data.get());
    if (series.empty() || !std::ranges::all_of(series, isSeries, &ExprRef::get))
        series = hasNamedColumns(data.get()) ? seriesOfColumns(data.get()) : std::vector{data};
    PlotOptions options(isJoined ? "ListLinePlot" : "ListPlot", call, 2);
    std::vector<ExprRef> contents = {MakeFunctionExpr("AbsolutePointSize", MakeRealExpr(5)),
                                     MakeFunctionExpr(Symbol::AbsoluteThickness, MakeRealExpr(1.5))};
    std::vector<double> places, heights;
    for (std::size_t i = 0; i < series.size(); ++i) {
        std::vector<ExprRef> points, drawn = options.styleOf(i, series.size());
        if (!readPoints(series[i].get(), points)) {
            reportText(isJoined ? "ListLinePlot" : "ListPlot", series[i].get());
            return nullptr;
        }
        for (ExprRef const& point : points) {
            places.push_back(point->partReal(1));
            heights.push_back(point->partReal(2));
        }
        drawn.push_back(
            MakeFunctionExpr(options.isJoined(isJoined) ? "Line" : "Point", MakeListExpr(std::span(points))));
        contents.push_back(MakeListExpr(std::span(drawn)));
    }
    options.showAxes(ExtentOf(places), ExtentOf(heights));
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), OptionsOfPlots);
}

// The rows of a chart, whose values stand below each other: one value is a row, too. Empty where there is
// something else among them.
std::vector<std::vector<ExprRef>> readRows(char const* chart, ExprObject const* call)
{
    const ExprRef data = Evaluate(MakeFunctionExpr("N", call->part(1)).get());
    std::vector<std::vector<ExprRef>> rows;
    for (ExprRef const& row : ArgumentsOf(data.get())) {
        rows.push_back(row->isList() ? ArgumentsOf(row.get()) : std::vector{row});
        if (std::ranges::all_of(
                rows.back(), [](ExprRef const& value) { return IsGap(value) || value->fitsMachineNumber(); }))
            continue;
        reportText(chart, row->isList() ? data.get() : MakeListExpr(data).get());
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
    options.labelPlaces(rows.size());
    options.showAxes({0, double(rows.size())}, ExtentOf(heights));
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), OptionsOfPlots);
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
    return options.makeGraphics("Graphics", MakeListExpr(std::span(contents)), "{}");
}

// What can't be drawn stays as it is.
template <ExprRef (*draw)(ExprObject const*)>
ExprRef plotData(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    ExprRef evaluated = ExprReplacePart(call, 1, Evaluate(call->part(1)));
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
                else if (!place->isNumber() || std::abs(own->realValue()) < std::abs(place->realValue()))
                    place = own;
            }
        }
    return MakeListExpr(std::span(shared));
}

// Several graphics in one, with the options of the call and then of the first. They may stand in a list.
ExprRef show(ExprObject const* call, EvaluationData& data)
{
    if (call->length() > 0 && call->part(1)->isList()) {
        std::vector<ExprRef> arguments = ArgumentsOf(call->part(1));
        std::ranges::copy(ArgumentsOf(call) | std::views::drop(1), std::back_inserter(arguments));
        return show(MakeFunctionExpr(call->head(), std::span(arguments)).get(), data);
    }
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
            options.push_back(isOrigin(first->part(i))
                                  ? MakeRuleExpr(first->part(i, 1), sharedOrigin(ArgumentsOf(call)))
                                  : ExprRef(first->part(i)));
    options.insert(options.begin(), MakeListExpr(std::span(contents)));
    return MakeFunctionExpr(first->head(), std::span(options));
}

constexpr FunctionRow rows[] = {
    {"Plot", plot, true},
    {"Plot3D", plotSurface, true},
    {"ListPlot", plotData<drawList<false>>, true},
    {"ListLinePlot", plotData<drawList<true>>, true},
    {"BarChart", plotData<drawBars>, true},
    {"PieChart", plotData<drawSectors>, true},
    {"Show", show},
};

}

void RegisterPlotFunctions()
{
    RegisterFunctions(rows, Numbers::Decimal);
}
