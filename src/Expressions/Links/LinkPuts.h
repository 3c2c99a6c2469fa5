// Numbers, points and rectangles as the kernel expects them. Each function puts one expression; points and
// rectangles count in whole points.
#pragma once

#include <span>

class SYLink;
struct NPoint;
struct NRect;

// An integer; DirectedInfinity[1] or [-1] beyond ±67108861.
bool SYPutClampedInteger(SYLink* link, long value);
bool SYPutPoint(SYLink* link, NPoint const& point);
// {{left, top}, {right, bottom}}
bool SYPutRect(SYLink* link, NRect const& rect);
// The four corners, clockwise from the top left.
bool SYPutRectCorners(SYLink* link, NRect const& rect);
// {{c1, c3}, {c2, c4}}
bool SYPutIntegerRect(SYLink* link, int c1, int c2, int c3, int c4);
// {{d1, d2}, {d4, d3}}
bool SYPutRealRect(SYLink* link, double d1, double d2, double d3, double d4);
bool SYPutRealPair(SYLink* link, double a, double b);
struct SYRealPoint
{
    double x, y;
};
bool SYPutRealPoints(SYLink* link, std::span<SYRealPoint const> points);
bool SYPutIntegerPair(SYLink* link, int a, int b);
