#include "Notebook/Input/AutoScroll.h"

#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

// Negative before the start, positive behind the end.
FixCoord distanceBeyond(FixCoord place, FixCoord start, FixCoord end)
{
    return place < start ? place - start : std::max(place - end, 0);
}

}

// Notebooks come from anywhere: what is no speed counts as not given.
AutoScrollSpeed ReadAutoScrollSpeed(CellStyle const* notebookStyle)
{
    AutoScrollSpeed speed;
    ExprObject const* const given =
        GetCellStyleExpr(notebookStyle, StyleOption::ScrollingOptionsSpeedParameters);
    int place = 0;
    for (double* const value : {&speed.reach, &speed.fraction, &speed.acceleration, &speed.longestStep})
        if (ExprObject const* const number = given ? given->part(++place) : nullptr)
            if (const double asked = number->realValue(); std::isfinite(asked) && asked > 0)
                *value = asked;
    return speed;
}

FixCoord AutoScroll::Run::step(AutoScrollSpeed const& speed, FixCoord beyond, FixCoord extent, double seconds)
{
    const int newDirection = (beyond > 0) - (beyond < 0);
    if (newDirection != direction) {
        *this = {newDirection, seconds, seconds};
        return 0;
    }
    if (direction == 0)
        return 0;
    const auto travelled = [&](double time) {
        return time + (std::exp(-speed.acceleration * time) - 1) / speed.acceleration;
    };
    const double from = last - start, to = std::min(seconds - start, from + speed.longestStep);
    const double distance = std::abs(beyond) / double(FixCoordsPerPoint);
    const double share =
        speed.fraction * (1 - std::exp(-speed.reach * distance)) * (travelled(to) - travelled(from));
    const double way = rest + std::min(share, 1.0) * extent / FixCoordsPerPoint;
    last = seconds;
    rest = way - std::floor(way);
    return direction * FixCoord(std::floor(way)) * FixCoordsPerPoint;
}

Point AutoScroll::stepFor(Point mouse, Rect const& inner, double seconds)
{
    return {sideways.step(speed, distanceBeyond(mouse.x, inner.left, inner.right), inner.width(), seconds),
            down.step(speed, distanceBeyond(mouse.y, inner.top, inner.bottom), inner.height(), seconds)};
}
