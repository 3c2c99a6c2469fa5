// Numbers, points and rectangles as the kernel expects them. Each function puts one expression; points and
// rectangles count in whole points.
#pragma once

class SYLink;
struct NPoint;
struct NRect;

// An integer; DirectedInfinity[1] or [-1] beyond ±67108861.
bool SYPutClampedInteger(SYLink* link, long value);
bool SYPutPoint(SYLink* link, NPoint const& point);
// {{d1, d2}, {d4, d3}}
bool SYPutRealPair(SYLink* link, double a, double b);
struct SYRealPoint
{
    double x, y;
};
bool SYPutIntegerPair(SYLink* link, int a, int b);
