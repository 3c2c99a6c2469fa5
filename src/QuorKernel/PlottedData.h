// Lists of measured values, as points.
#pragma once

#include "Expressions/ExprObject.h"

#include <optional>
#include <vector>

// y ± 0.1 has an error.
struct MeasuredValue
{
    double value = 0, error = 0;
};
struct MeasuredPoint
{
    MeasuredValue x, y;
};

// {{1, 2}, {3, 4}} are two points; longer lists, lists of points and the columns of a table below their names
// are a series each.
std::vector<ExprRef> SeriesIn(ExprObject const* data);
// The first of the series below names, which a fit goes by; all other data as they are.
ExprRef FirstColumnsIn(ExprObject const* data);
// Of the columns of a table, or of a list of values; none where there are only values.
std::vector<ExprRef> NamesAbove(ExprObject const* data);
// Heights, or points. Nothing where something else stands among them.
std::optional<std::vector<MeasuredPoint>> PointsIn(ExprObject const* series);
// Says which text stands where a number should.
void ReportText(char const* plot, ExprObject const* data);
