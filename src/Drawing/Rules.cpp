#include "Drawing/Rules.h"

#include "Drawing/Graphics.h"

#include <algorithm>
#include <cmath>

namespace {

// The edges of the line in user space, which begins so far from the first pixel.
void alignEdges(FixCoord& start, FixCoord& end, double origin, double density)
{
    const double pixels = std::max(std::round(FixCoordToPoints(end - start) * density), 1.0);
    const double middle = (FixCoordToPoints(start) + FixCoordToPoints(end)) / 2 + origin;
    const double first = std::round(middle * density - pixels / 2);
    start = PointsToFixCoord(first / density - origin);
    end = PointsToFixCoord((first + pixels) / density - origin);
}

}

Rect AlignedRule(Graphics const& graphics, Rect const& rule)
{
    Transform2D const& transform = graphics.getState()->transform;
    if (!graphics.hasPixels() || transform.hasLinearPart())
        return rule;
    Rect aligned = rule;
    if (rule.height() > rule.width())
        alignEdges(aligned.left, aligned.right, transform.tx, graphics.getPixelDensity());
    else
        alignEdges(aligned.top, aligned.bottom, transform.ty, graphics.getPixelDensity());
    return aligned;
}

void PaintRule(Graphics& graphics, Rect const& rule)
{
    graphics.paintRect(AlignedRule(graphics, rule));
}
