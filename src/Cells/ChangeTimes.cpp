#include "Cells/ChangeTimes.h"

#include "Cells/Cell.h"
#include "Expressions/MakeExpr.h"
#include "Options/StyleOptionNumbers.h"

#include <vector>

namespace {

ExprRef firstTimeOf(ExprObject const& entry)
{
    return ExprRef(entry.isListOf(2) ? entry.part(1) : &entry);
}

// Negative when the entry has an unknown form.
double lastTimeOf(ExprObject const& entry)
{
    ExprObject const* const last = entry.isListOf(2) ? entry.part(2) : &entry;
    return last->isNumber() ? last->realValue() : -1;
}

}

bool RecordChangeTimeOfCell(Cell& cell, double now)
{
    constexpr StyleOption changeTimes = StyleOption::CellChangeTimes;
    if (!cell.isOn(StyleOption::TrackCellChangeTimes)) {
        if (!CellStyleSetsOption(cell.ownStyle(), changeTimes))
            return false;
        cell.recordOwnStyle(MarkCellStyleOption(cell.ownStyle(), changeTimes, false));
        return true;
    }
    ExprObject const* const known = GetCellStyleExpr(cell.ownStyle(), changeTimes);
    std::vector<ExprRef> times;
    for (int i = 1; known->isList() && i <= known->length(); ++i)
        times.emplace_back(known->part(i));
    const double last = times.empty() ? -1 : lastTimeOf(*times.back());
    const double interval = GetCellStyleDouble(cell.style(), StyleOption::CellChangeTimeMergeInterval);
    if (last < 0 || now - last > interval)
        times.push_back(MakeRealExpr(now));
    else
        times.back() = MakeListExpr(firstTimeOf(*times.back()), MakeRealExpr(now));
    cell.recordOwnStyle(
        SetCellStyleExprUncached(cell.ownStyle(), changeTimes, MakeListExpr(std::span(times)).get()));
    return true;
}
