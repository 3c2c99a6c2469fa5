#include "QuorKernel/PlottedData.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

std::optional<MeasuredValue> readValue(ExprObject const* value)
{
    if (value->fitsMachineNumber())
        return MeasuredValue{value->realValue()};
    if (value->isCallOf("PlusMinus", 2) && value->part(1)->fitsMachineNumber() &&
        value->part(2)->fitsMachineNumber())
        return MeasuredValue{value->partReal(1), std::abs(value->partReal(2))};
    return std::nullopt;
}

std::optional<MeasuredPoint> readPoint(ExprObject const* element)
{
    if (element->isVector(2))
        return MeasuredPoint{{element->partReal(1)}, {element->partReal(2)}};
    if (!element->isListOf(2))
        return std::nullopt;
    const std::optional<MeasuredValue> x = readValue(element->part(1)), y = readValue(element->part(2));
    return x && y ? std::optional(MeasuredPoint{*x, *y}) : std::nullopt;
}

bool isText(ExprRef const& value)
{
    return TextIn(value.get()) && !IsGap(value);
}

// What has a name or a date among its numbers is a row of a spreadsheet.
bool isSeries(ExprObject const* element)
{
    return element->isList() && element->length() > 0 && !readPoint(element) &&
           std::ranges::none_of(ArgumentsOf(element), isText);
}

// Below the names of several columns: the first has the places, and each other one is a series with its name.
std::vector<ExprRef> seriesOfColumns(ExprObject const* table)
{
    std::vector<ExprRef> rows = ArgumentsOf(table), series;
    const int columns = rows.front()->length();
    for (int column = 2; column <= columns; ++column) {
        std::vector<ExprRef> points;
        for (ExprRef const& row : rows) {
            const std::vector<ExprRef> values = ArgumentsOf(row.get());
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

}

std::vector<ExprRef> SeriesIn(ExprObject const* data)
{
    std::vector<ExprRef> series = ArgumentsOf(data);
    if (!series.empty() && std::ranges::all_of(series, isSeries, &ExprRef::get))
        return series;
    return hasNamedColumns(data) ? seriesOfColumns(data) : std::vector{ExprRef(data)};
}

ExprRef FirstColumnsIn(ExprObject const* data)
{
    return hasNamedColumns(data) ? seriesOfColumns(data).front() : ExprRef(data);
}

std::vector<ExprRef> NamesAbove(ExprObject const* data)
{
    return HeadingCount(data) == 0 ? std::vector<ExprRef>() : ItemsOf(data->part(1));
}

std::optional<std::vector<MeasuredPoint>> PointsIn(ExprObject const* series)
{
    std::vector<MeasuredPoint> points;
    int place = 0; // below the names, empty fields included
    for (ExprRef const& element : ArgumentsOf(series)) {
        if (place == 0 && IsHeading(element.get()) && !IsGap(element))
            continue;
        ++place;
        if (const std::optional<MeasuredPoint> point = readPoint(element.get()))
            points.push_back(*point);
        else if (const std::optional<MeasuredValue> height = readValue(element.get()))
            points.push_back({{double(place)}, *height});
        else if (!IsGap(element) && !IsRowWithGap(element))
            return std::nullopt;
    }
    return points;
}

void ReportText(char const* plot, ExprObject const* data)
{
    for (ExprRef const& row : ArgumentsOf(data)) {
        const std::vector<ExprRef> values = ArgumentsOf(row.get());
        const auto text = std::ranges::find_if(values, isText);
        if (text == values.end() || IsHeading(row.get()) || Kernel::running().dynamics.current())
            continue;
        Kernel::running().report(
            plot, "text",
            Told("Only numbers can be plotted, and \"{1}\" is a text.", {TextIn(text->get())->text()}));
        return;
    }
}
