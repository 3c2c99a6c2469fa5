#include "Editing/Selecting/CursorTracker.h"

#include "Drawing/Graphics.h"
#include "Expressions/ExprObject.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>

namespace {

// The numbers come from the notebook.
constexpr double LongestSeconds = 1, LargestPoints = 10000;

}

FlashCursorTracker::FlashCursorTracker(Rect const& caret, double scale, CellStyle const* style,
                                       Invalidate invalidate)
    : invalidate(std::move(invalidate))
{
    ExprObject const* const numbers = GetCellStyleExpr(style, StyleOption::CursorTrackerParameters);
    const int count = numbers && numbers->isList() ? numbers->length() : 0;
    for (int i = 1; i < count; i += 2) {
        bool hasSize = false, hasTime = false;
        const double size = numbers->partReal(i, &hasSize), seconds = numbers->partReal(i + 1, &hasTime);
        if (!hasSize || !hasTime)
            continue;
        const FixCoord reach = PointsToFixCoord(std::clamp(scale * size, 0.0, LargestPoints));
        Oval& oval = ovals.emplace_back(caret, std::clamp(seconds, 0.0, LongestSeconds));
        InsetRect(oval.bounds, -reach, -reach);
    }
    showFirst();
}

void FlashCursorTracker::showFirst()
{
    if (ovals.empty())
        return;
    invalidate(ovals.front().bounds);
    timer.emplace(ovals.front().seconds, false, [this](CallbackTimer&) {
        const Rect shown = ovals.front().bounds;
        ovals.pop_front();
        invalidate(shown);
        showFirst();
    });
}

void FlashCursorTracker::draw(Graphics& graphics) const
{
    if (!ovals.empty())
        graphics.highlightOval(ovals.front().bounds);
}
