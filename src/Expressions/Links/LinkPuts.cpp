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

bool SYPutRealPair(SYLink* link, double a, double b)
{
    return SYPutFunction(link, "List", 2) && SYPutDouble(link, a) && SYPutDouble(link, b);
}

bool SYPutIntegerPair(SYLink* link, int a, int b)
{
    return SYPutFunction(link, "List", 2) && SYPutInteger(link, a) && SYPutInteger(link, b);
}
