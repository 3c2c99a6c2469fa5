// Drawing in a window that shows its content larger counts in the content's points, the window in its own.
#pragma once

#include "Platform/DesktopWindow.h"

#include <cmath>

// Outward to the next unit.
inline Rect ScaledArea(Rect const& rect, double factor)
{
    if (factor == 1)
        return rect;
    const auto down = [&](FixCoord coordinate) { return FixCoord(std::floor(coordinate * factor)); };
    const auto up = [&](FixCoord coordinate) { return FixCoord(std::ceil(coordinate * factor)); };
    return {down(rect.left), down(rect.top), up(rect.right), up(rect.bottom)};
}

inline Rect ToWindowArea(DesktopWindow const& window, Rect const& drawn)
{
    return ScaledArea(drawn, window.magnification());
}

inline Rect FromWindowArea(DesktopWindow const& window, Rect const& area)
{
    return ScaledArea(area, 1 / window.magnification());
}
