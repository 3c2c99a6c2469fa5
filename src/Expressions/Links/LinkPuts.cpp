#include "Expressions/Links/LinkPuts.h"

#include "Foundation/Geometry.h"
#include "Synaptor/Synaptor.h"

bool SYPutClampedInteger(SYLink* link, long value)
{
    constexpr long most = 67108861;
    if (value >= -most && value <= most)
        return SYPutLongInteger(link, value);
    return SYPutFunction(link, "System`DirectedInfinity", 1) && SYPutInteger(link, value > 0 ? 1 : -1);
}

bool SYPutPoint(SYLink* link, NPoint const& point)
{
    return SYPutFunction(link, "List", 2) && SYPutClampedInteger(link, point.x >> 4) &&
           SYPutClampedInteger(link, point.y >> 4);
}

bool SYPutRect(SYLink* link, NRect const& rect)
{
    return SYPutFunction(link, "List", 2) && SYPutPoint(link, {rect.left, rect.top}) &&
           SYPutPoint(link, {rect.right, rect.bottom});
}

bool SYPutRectCorners(SYLink* link, NRect const& rect)
{
    return SYPutFunction(link, "List", 4) && SYPutPoint(link, {rect.left, rect.top}) &&
           SYPutPoint(link, {rect.right, rect.top}) && SYPutPoint(link, {rect.right, rect.bottom}) &&
           SYPutPoint(link, {rect.left, rect.bottom});
}

bool SYPutIntegerRect(SYLink* link, int c1, int c2, int c3, int c4)
{
    return SYPutFunction(link, "List", 2) && SYPutIntegerPair(link, c1, c3) && SYPutIntegerPair(link, c2, c4);
}

bool SYPutRealRect(SYLink* link, double d1, double d2, double d3, double d4)
{
    return SYPutFunction(link, "List", 2) && SYPutRealPair(link, d1, d2) && SYPutRealPair(link, d4, d3);
}

bool SYPutRealPair(SYLink* link, double a, double b)
{
    return SYPutFunction(link, "List", 2) && SYPutDouble(link, a) && SYPutDouble(link, b);
}

bool SYPutRealPoints(SYLink* link, std::span<SYRealPoint const> points)
{
    if (!SYPutFunction(link, "List", int(points.size())))
        return false;
    for (SYRealPoint const& point : points)
        if (!SYPutRealPair(link, point.x, point.y))
            return false;
    return true;
}

bool SYPutIntegerPair(SYLink* link, int a, int b)
{
    return SYPutFunction(link, "List", 2) && SYPutInteger(link, a) && SYPutInteger(link, b);
}
